/*
 * Tests how a board is planned from a brand's brief, its product photos and the model's decisions,
 * and how those photos get described beforehand. Image files are written once for all tests, and
 * the decision route gets its usual answer back before each one. The numbered photos already have
 * a stored description, so planning with them needs no chat request, while the lettered ones have
 * none and serve the tests about describing. Plans are returned by planBoard, and the tests store
 * them where a later batch should build on them.
 */
import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import { planBoard } from '#main/brands/board-planning.ts'
import { choosePatternObjects } from '#main/brands/brand-classification.ts'
import { setBrandPatternSelection } from '#main/brands/brand-patterns.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBoardPlan } from '#main/brands/brand-writers.ts'
import { ensureBrandProductAnalyses, writeProductAnalysis } from '#main/brands/product-shots.ts'
import { listGenerationLog } from '#main/generation/generation-log.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { DecisionQuestions } from '#shared/account/decisions.ts'
import { CHAT_ROUTE, chatAnswer, decisionAnswer, DECISIONS_ROUTE } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { writeColumn } from '../../support/brands.ts'

const { openRouter, chats } = await openBrandStudio()

const photos = Array.from({ length: 10 }, (_, index) => `photo-${index + 1}.png`)
before(async () => {
  const image = sharp({ create: { width: 40, height: 30, channels: 3, background: '#808080' } })
  const bytes = await image.png().toBuffer()
  // The files must really exist, since planning passes over photos that are missing from the
  // library.
  for (const name of [...photos, ...'abcdefgh'.split('').map((letter) => `${letter}.png`)]) {
    await writeGeneratedMediaFile(name, bytes)
  }
  for (const name of photos) {
    writeProductAnalysis(name, { name, description: 'A jar', modelId: 'maker/model', version: 2 })
  }
})
beforeEach(() => {
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'packaged_product' } }))
})

const asked = () =>
  openRouter
    .requestsTo(DECISIONS_ROUTE)
    .map(({ json }) => json as { state: Record<string, unknown>; questions: DecisionQuestions })
const names = ({ shots }: { shots: { fileName: string }[] }) => shots.map(({ fileName }) => fileName)

test('boards planned one after the other show the photos in turn, a look at the plan moves nothing', async () => {
  const { id } = createBrand({ name: 'Salt', productFileNames: photos })
  // Two photos fit into this batch of four. From position 8 these are photo-9 and photo-10, and
  // the next batch wraps round to photo-1 and photo-2.
  writeColumn(id, 'product_cursor', 8)
  const peeked = await planBoard(id, 'more', 4, { peek: true })
  // Both calls start together, yet each must move the cursor before the other reads it, or both
  // would show the same pair.
  const [first, second] = await Promise.all([planBoard(id, 'more', 4), planBoard(id, 'more', 4)])
  assert.deepEqual(names(peeked), ['photo-9.png', 'photo-10.png'])
  // Which of the two goes first is open.
  const shown = new Set([names(first), names(second)])
  // One of the two pairs equals the peeked one, which proves that the peek left the cursor where
  // it was.
  assert.deepEqual(shown, new Set([['photo-1.png', 'photo-2.png'], names(peeked)]))
  assert.deepEqual(
    first.facts.products,
    first.shots.map(({ fileName }) => ({ fileName })),
  )
  // Planning a further batch does not store a plan for a brand that has none.
  assert.equal(getBrand(id)?.boardPlan, null)
})

test('photos that were deleted from the library are passed over, and no model is asked about them', async () => {
  const { id } = createBrand({
    name: 'Salt',
    productFileNames: ['gone.png', 'photo-1.png', 'lost.png', 'photo-2.png'],
  })
  assert.deepEqual(names(await planBoard(id, 'more', 4)), ['photo-1.png', 'photo-2.png'])
  // The turn goes round the two remaining photos, so the second batch shows the same pair again.
  assert.deepEqual(names(await planBoard(id, 'more', 4)), ['photo-1.png', 'photo-2.png'])
  assert.ok(listGenerationLog(1).entries.every(({ taskLabel }) => taskLabel !== 'Product shot analysis'))
})

test('a later batch reads the brand again only when its brief has changed', async () => {
  const { id } = createBrand({ name: 'Salt', targetAudience: 'Neighbours' })
  const { plan } = await planBoard(id, 'build', 12)
  setBrandBoardPlan(id, plan)
  assert.deepEqual(
    [plan.source, plan.slots.length, plan.classification?.world],
    ['tobrin', 12, 'packaged_product'],
  )
  // The brief is unchanged, so the classification of the stored plan is reused and the count of
  // decision requests stays at one.
  const again = await planBoard(id, 'more', 4)
  assert.equal(again.plan.decision, 'Classification reused from the last build plan.')
  assert.equal(asked().length, 1)

  updateBrand(id, { targetAudience: 'Everybody' })
  // A plan that is stored while the model is thinking must survive.
  openRouter.answerOnce(DECISIONS_ROUTE, () => {
    // The stored plan shrinks to three slots while the request is open. Afterwards it must still
    // have three slots and the purpose 'build', with only the new classification and brief key
    // written into it. Saving a copy read before the request would bring back all twelve.
    setBrandBoardPlan(id, { ...plan, slots: plan.slots.slice(0, 3) })
    return decisionAnswer({ world: { choice: 'place' } })
  })
  await planBoard(id, 'more', 4)
  const stored = getBrand(id)?.boardPlan
  assert.deepEqual(
    [stored?.slots.length, stored?.purpose, stored?.classification?.world],
    [3, 'build', 'place'],
  )
  assert.notEqual(stored?.briefKey, plan.briefKey)
})

test('without an answer the board is planned by the generic recipe, and the next plan goes on', async () => {
  const { id } = createBrand({ name: 'Salt' })
  // A failed decision request does not fail the plan: it still has twelve slots, but no
  // classification, and the error is kept in the decision text.
  openRouter.answerOnce(DECISIONS_ROUTE, { status: 500, body: {} })
  const { plan } = await planBoard(id, 'build', 12)
  assert.deepEqual([plan.source, plan.classification, plan.slots.length], ['fallback', null, 12])
  assert.match(plan.decision ?? '', /"error": /)
  await assert.rejects(planBoard('nobody', 'build', 12), /^Error: Brand not found\.$/)
  // The fallback is not held against the brand, as the next plan asks the model again.
  assert.equal((await planBoard(id, 'build', 12)).plan.source, 'tobrin')
})

test('a wish decides the number of pictures and who makes them', async () => {
  const { id } = createBrand({ name: 'Salt' })
  // The build plan is stored first so that the request can reuse its classification and asks only
  // about the wish.
  setBrandBoardPlan(id, (await planBoard(id, 'build', 12)).plan)
  // The count score of 0 yields a single slot although four were passed in, and the only
  // department with a score fills it.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ count: { score: 0 }, dept_O: { score: 3 } }))
  const { plan } = await planBoard(id, 'request', 4, { request: 'One texture' })
  assert.deepEqual(
    plan.slots.map(({ department }) => department),
    ['O'],
  )
  assert.match(plan.decision ?? '', /^Classification reused.*\n\nRequest:\n\{/)
  assert.equal(asked().at(-1)?.state['request'], 'One texture')

  openRouter.answerOnce(DECISIONS_ROUTE, { status: 500, body: {} })
  const lost = await planBoard(id, 'request', 4, { request: 'Something else' })
  // When the wish cannot be mapped, the number passed in holds again, so four slots come out, all
  // of department Q.
  assert.equal(lost.plan.slots.map(({ department }) => department).join(''), 'QQQQ')
  assert.match(lost.plan.decision ?? '', /\n\nRequest mapping failed\.$/)
})

test('pattern objects are chosen for brands that kept a pattern', async () => {
  const brand = createBrand({ name: 'Salt' })
  await planBoard(brand.id, 'build', 12)
  // Without a kept pattern the question is not even put to the model.
  assert.equal(asked()[0]?.questions['patternObject'], undefined)
  setBrandPatternSelection(brand.id, ['dots'])
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ patternObject: { choice: 'can' } }))
  assert.deepEqual((await planBoard(brand.id, 'build', 12)).plan.patternObjects, ['can'])
  // Called on its own, the function sends just this one question, without the rest of the
  // classification.
  assert.deepEqual(await choosePatternObjects(brand), ['can'])
  assert.deepEqual(Object.keys(asked().at(-1)?.questions ?? {}), ['patternObject'])
})

test('three photos at a time are described, each once for all brands that share it', async () => {
  const [salt, pepper] = [
    createBrand({ name: 'Salt', industry: 'Spices', productFileNames: ['a.png', 'b.png', 'c.png', 'd.png'] }),
    createBrand({ name: 'Pepper', productFileNames: ['a.png'] }),
  ]
  // The first number counts the requests open right now, the second keeps the highest count seen.
  let open = 0
  let most = 0
  const three = Promise.withResolvers<void>()
  // No answer leaves before three requests are open together, so a lower limit would leave this
  // test hanging. The extra 30 ms give a fourth request the chance to push the peak above three.
  // The fourth photo finds the promise already resolved and only waits the 30 ms.
  openRouter.answer(CHAT_ROUTE, async () => {
    most = Math.max(most, ++open)
    if (open === 3) three.resolve()
    // Then a little longer, for one too many.
    await three.promise
    await new Promise((resolve) => setTimeout(resolve, 30))
    open--
    return chatAnswer(JSON.stringify({ name: 'n'.repeat(100), description: ' A tall jar. ' }))
  })
  await Promise.all([ensureBrandProductAnalyses(salt.id), ensureBrandProductAnalyses(pepper.id)])
  // Everything is described by now, so this run adds no request. Five mentions of photos, with
  // a.png shared, come to four calls.
  await ensureBrandProductAnalyses(salt.id)
  const calls = chats()
  assert.deepEqual([calls.length, most], [4, 3])
  // Either brand may have asked about the shared photo, the others are Salt's alone.
  assert.match(calls.at(-1)?.user ?? '', /^Brand: Salt\nIndustry: Spices\nDescribe the product/)
  assert.equal(calls[0]?.images.length, 1)
  const { name, description } = getBrand(pepper.id)?.productShots[0] ?? {}
  // The name of 100 letters is cut to 80 and the description loses its outer spaces.
  assert.deepEqual([name, description], ['n'.repeat(80), 'A tall jar.'])
})

test('a photo that was described for another brand meanwhile is not paid for again', async () => {
  // Three photos are asked about at once and the fourth has to wait. By the time it has its turn,
  // the first answer has stored its description, so it must be looked up again right before
  // asking.
  const { id } = createBrand({ name: 'Salt', productFileNames: ['f.png', 'g.png', 'h.png', 'shared.png'] })
  openRouter.answer(CHAT_ROUTE, () => {
    writeProductAnalysis('shared.png', { name: '', description: 'A jar', modelId: 'maker/model', version: 2 })
    return chatAnswer('{"description":"A bowl."}')
  })
  await ensureBrandProductAnalyses(id)
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 3)
})

test('a photo that could not be described is left alone for half an hour', async (t) => {
  // Only the date is mocked. Real timers keep running, so the requests themselves are not frozen.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() })
  const { id } = createBrand({ name: 'Salt', productFileNames: ['e.png'] })
  mock.method(console, 'error', () => {})
  // An object without a description counts as a failure, and the second call falls into the
  // waiting time and sends nothing.
  openRouter.answer(CHAT_ROUTE, chatAnswer('{}'))
  await ensureBrandProductAnalyses(id)
  await ensureBrandProductAnalyses(id)
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 1)
  // The clock moves by exactly 30 minutes, so the wait must be over at the limit itself and not
  // just after it.
  t.mock.timers.tick(30 * 60_000)
  openRouter.answer(CHAT_ROUTE, chatAnswer('{"description":"A jar."}'))
  await ensureBrandProductAnalyses(id)
  assert.deepEqual(getBrand(id)?.productShots, [{ fileName: 'e.png', name: '', description: 'A jar.' }])
})
