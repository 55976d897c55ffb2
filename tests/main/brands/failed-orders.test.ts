/*
 * Gives picture orders to finished brands, makes them fail by taking the credits away or by
 * scripting an answer, and checks what the brand keeps and what a retry would order. An order runs
 * on after its call returns, so the tests wait with until and then read the brand from the store
 * again. The studio and the list of settled events are shared by the tests. Credits and events are
 * reset before each one, but the recorded requests are not, so a test that counts them empties
 * that list itself.
 */
import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { deliverBoardPicture } from '#main/brands/awaited-pictures.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { regenerateBrandImages, regenerateBrandMoodImage } from '#main/brands/generation/board-redo.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { generateBrandCustomImages } from '#main/brands/generation/custom-images.ts'
import { generateMoreBrandImages } from '#main/brands/generation/more-images.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { generateBrandPatternShots } from '#main/brands/guided-build/pattern-packshots.ts'
import { retryBrandGeneration } from '#main/brands/guided-build/retry.ts'
import { startBrandGeneration } from '#main/brands/guided-build/start-and-stop.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { retryOf } from '#shared/brands/brand-retry.ts'
import { type Brand, isBrandBusy } from '#shared/brands/brands.ts'
import { starterPatternRecipe } from '#shared/brands/patterns/pattern-proposals.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { until } from '../../support/until.ts'

const { openRouter } = await openBrandStudio()

/**
 * Emptied by setting its length, because the broadcast target below keeps pushing into this same
 * array.
 */
const told: unknown[] = []
setBroadcastTarget((channel, event) => {
  if (channel === 'brand:settled') told.push(event)
  return []
})
beforeEach(() => {
  openRouter.setCredits(50)
  told.length = 0
  mock.method(console, 'error', () => {})
})

const IMAGES_ROUTE = 'POST /api/v1/images'
const PALETTE = [{ hex: '#14532d', name: 'Fern', role: 'dominant' as const }]

/** Its board is drawn, and the user has kept one of its patterns. */
function finishedBrand(): Brand {
  const { id } = createBrand({ name: 'Salt', companyDescription: 'A bakery by the sea. '.repeat(25) })
  updateBrand(id, { colors: PALETTE, patternMode: 'suggest', moodImages: [moodImage('old')] })
  // No recipe would mean no pattern, and the tests on kept patterns would then compare nothing, so
  // this fails at once.
  const recipe = starterPatternRecipe(PALETTE, 1) ?? assert.fail('no recipe')
  selectBrandPatterns(id, [createBrandPattern(id, recipe, 'Rows').id])
  setBrandBuildState(id, emptyBuild('guided', 'complete'))
  setBrandStatus(id, 'done')
  // Read again at the end, because the calls above write to the store and take only the id.
  return current(id)
}

/**
 * Reads the store on every call, so a result is a snapshot that later work does not change.
 */
const current = (id: string): Brand => getBrand(id) ?? assert.fail('no brand')
const ended = (id: string) => until(() => !isBrandGenerationActive(id))

const customOrder = {
  prompt: 'A salt cellar',
  modelId: 'google/gemini-3.1-flash-image',
  aspectRatio: '1:1',
  generations: 2,
  referenceFileNames: [],
}
/**
 * Each entry takes nothing but the brand's id, so one loop can give them all. Their results are
 * ignored, since success and failure are read from the brand.
 */
const orders: Record<string, (id: string) => unknown> = {
  'more pictures': (id) => generateMoreBrandImages(id),
  'own words': (id) => generateBrandCustomImages(id, customOrder),
  packshots: generateBrandPatternShots,
  'the board anew': regenerateBrandImages,
  'a new build': startBrandGeneration,
}

for (const [name, order] of Object.entries(orders)) {
  test(`a finished brand stays one when an order fails, and the same order can be given again: ${name}`, async () => {
    // The selection is noted before the order, to show afterwards that the failure left it alone.
    const { id, patternSelection } = finishedBrand()
    openRouter.setCredits(0)
    order(id)
    await ended(id)
    const { status, generationError, ...brand } = current(id)
    assert.equal(status, 'done')
    assert.ok(generationError)
    assert.deepEqual(brand.patternSelection, patternSelection)
    const { updatedAt: at } = brand
    // Exactly one event is expected. It says "error" although the brand's own status is "done",
    // and its time is that of the brand's last update.
    assert.deepEqual(told, [{ id, name: 'Salt', status: 'error', error: generationError, at }])

    openRouter.setCredits(50)
    // Without this the requests of the failed attempt could satisfy the count below.
    openRouter.requests.length = 0
    order(id)
    await ended(id)
    assert.ok(openRouter.requests.length > 0)
    assert.equal(current(id).generationError, null)
  })
}

/** What the user does since goes another way; the retry doesn't care. */
const retried: Record<string, { order: (id: string) => unknown; since?: (id: string) => unknown }> = {
  'pictures of the patterns that were kept then': {
    order: generateBrandPatternShots,
    // Another pattern is selected between the failure and the retry. A retry that went by the
    // present selection would draw "Waves" and show a different pattern id.
    since: (id) => {
      const recipe = starterPatternRecipe(PALETTE, 2) ?? assert.fail('no recipe')
      selectBrandPatterns(id, [createBrandPattern(id, recipe, 'Waves').id])
    },
  },
  'one picture on the model that was chosen': {
    order: (id) => regenerateBrandMoodImage(id, 'old', 'bytedance/seedream-5'),
  },
  'the whole board': { order: regenerateBrandImages },
}

for (const [name, { order, since }] of Object.entries(retried)) {
  test(`a retry gives the order that failed once more, and only as long as nothing else was ordered: ${name}`, async () => {
    // Only what two separate brands can have in common is compared; the ids and file names of
    // their pictures are their own.
    const pictures = (id: string) =>
      current(id).moodImages?.map(({ status, model, patternId }) => ({ status, model, patternId }))
    const settled = (id: string) =>
      until(() => {
        // The pictures are taken out before the brand is asked whether it is busy, and their own
        // status is checked beside it.
        const { moodImages, ...brand } = current(id)
        return !isBrandBusy(brand) && !moodImages?.some(({ status }) => status === 'processing')
      })
    const failed = async (id: string) => {
      openRouter.setCredits(0)
      order(id)
      // The error is awaited before the rest, and credits return only when nothing is being drawn
      // any more. Otherwise a part of the order could still be paid and succeed.
      await until(() => current(id).generationError !== null)
      await settled(id)
      openRouter.setCredits(50)
    }
    // Two like brands: the first gets the order while there is credit and so shows the wanted
    // result, the second has to reach the same through a failure and a retry.
    const [wanted, { id }] = [finishedBrand(), finishedBrand()]
    order(wanted.id)
    await settled(wanted.id)

    await failed(id)
    since?.(id)
    const [before] = current(id).patterns
    assert.ok(retryOf(current(id)))
    retryBrandGeneration(id)
    // Nothing is awaited between the two calls, so the first must have marked the brand as busy
    // before it returned.
    assert.throws(() => retryBrandGeneration(id), /already in progress/)
    await settled(id)
    // Pattern ids differ between the two brands, so that of the wanted brand is swapped for the
    // first pattern of the retried one, which has to be "Rows" and not the later "Waves". A
    // picture without a pattern keeps its empty value through the &&.
    const expected = pictures(wanted.id)?.map((picture) => ({
      ...picture,
      patternId: picture.patternId && before?.id,
    }))
    assert.deepEqual(pictures(id), expected)
    assert.equal(retryOf(current(id)), null)

    await failed(id)
    // This time the order is given by hand instead of retried. Once it has worked, nothing is left
    // to retry and the call must throw.
    order(id)
    await settled(id)
    assert.throws(() => retryBrandGeneration(id), /no failed/)
  })
}

test('a retry takes another model when the chosen one was switched off since', async () => {
  const { id } = finishedBrand()
  openRouter.setCredits(0)
  regenerateBrandMoodImage(id, 'old', 'bytedance/seedream-5')
  await until(() => current(id).generationError !== null)
  openRouter.setCredits(50)
  setAdminModelEnabled('bytedance/seedream-5', false)
  retryBrandGeneration(id)
  await ended(id)
  // Switched on again before the assertions, so that a failing one does not leave the model off
  // for the tests that follow.
  setAdminModelEnabled('bytedance/seedream-5', true)
  const [drawn] = current(id).moodImages ?? []
  assert.deepEqual([current(id).generationError, drawn?.error], [null, null])
  // No error would also be the outcome if nothing had been drawn, so the file must have changed
  // too.
  assert.notEqual(drawn?.fileName, 'old.png')
})

test('a picture that failed can be redone by one click although other work beside it ends later', async () => {
  const redoOther = (id: string) => regenerateBrandMoodImage(id, 'two')
  const addPicture = (id: string) => generateBrandCustomImages(id, { ...customOrder, generations: 1 })
  // The order of each case starts first and ends last, around the failing redo of "one". The ids
  // in again are what one click must then offer: with both redos failed, the two are joined in one
  // order, and work that ends well must not wipe out "one".
  const cases = [
    { order: redoOther, endsWell: true, again: ['one'] },
    { order: redoOther, endsWell: false, again: ['one', 'two'] },
    { order: addPicture, endsWell: true, again: ['one'] },
  ]
  const busy = { status: 502, body: { error: { message: 'Busy' } } }
  for (const { order, endsWell, again } of cases) {
    const { id } = finishedBrand()
    updateBrand(id, { moodImages: [moodImage('one'), moodImage('two')] })
    // Holds back the answer to the first request until the test has seen the other one fail.
    const finish = Promise.withResolvers<void>()
    openRouter.requests.length = 0
    openRouter.answerOnce(IMAGES_ROUTE, async ({ json }) => {
      await finish.promise
      return endsWell
        ? { body: { data: [await drawAnswer(json as Parameters<typeof drawAnswer>[0])] } }
        : busy
    })
    order(id)
    // Scripted answers belong to the route and not to a picture. The next one may be set only when
    // the first request has taken its own, or the two could be swapped.
    await until(() => openRouter.requestsTo(IMAGES_ROUTE).length === 1)
    openRouter.answerOnce(IMAGES_ROUTE, busy)
    regenerateBrandMoodImage(id, 'one')
    // The failure must be stored before the other work is let go, since that sequence is what is
    // tested.
    await until(() => current(id).generationError !== null)
    finish.resolve()
    const isDrawing = () => current(id).moodImages?.some(({ status }) => status === 'processing')
    await until(() => !isBrandGenerationActive(id) && !isDrawing())
    // The last picture is on the board a moment before its order has ended.
    await new Promise(setImmediate)

    const { status, generationError, failedOrder } = current(id)
    assert.equal(status, 'done')
    assert.ok(generationError)
    // An order of another kind turns the left side into false, which fails the comparison as well.
    assert.deepEqual(failedOrder?.kind === 'redo' && failedOrder.images.map((image) => image.id), again)
  }
})

test('a redone picture that comes late after all is not offered for sale again', async () => {
  const { id } = finishedBrand()
  updateBrand(id, { moodImages: [moodImage('one'), moodImage('two')] })
  openRouter.setBadDay('down', IMAGES_ROUTE)
  regenerateBrandImages(id)
  // The failed order has to be on the brand before the pictures arrive, because it is what their
  // delivery must shorten.
  await until(() => current(id).failedOrder !== null)
  await ended(id)
  openRouter.setBadDay(null, IMAGES_ROUTE)
  // The disk was full, and the next start finds them.
  deliverBoardPicture(id, 'one', 'late-1.jpg')
  // One of the two pictures has come, so the order shrinks to "two" and the error stays. Only the
  // second delivery clears both.
  const { generationError, failedOrder } = current(id)
  assert.ok(generationError)
  assert.deepEqual(failedOrder?.kind === 'redo' && failedOrder.images.map((image) => image.id), ['two'])
  deliverBoardPicture(id, 'two', 'late-2.jpg')
  assert.equal(current(id).generationError, null)
  assert.equal(retryOf(current(id)), null)
})

test('orders that fail at the same moment still leave their reason', async () => {
  const { id } = finishedBrand()
  // A single refusal is enough for both orders, and neither may clear the reason that the other
  // has left.
  openRouter.answerOnce(CHAT_ROUTE, { status: 402 })
  // Both wait for the same description of the brand's style.
  generateBrandCustomImages(id, customOrder)
  generateBrandCustomImages(id, { ...customOrder, prompt: 'A pepper mill' })
  await ended(id)
  assert.equal(current(id).status, 'done')
  assert.ok(current(id).generationError)
})
