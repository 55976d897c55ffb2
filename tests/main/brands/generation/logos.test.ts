import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { craftLogoConcepts } from '#main/brands/generation/logo-concepts.ts'
import { buildLogoImagePrompt, generateBrandLogo } from '#main/brands/generation/logo-drawing.ts'
import { generateBrandLogoCandidate } from '#main/brands/guided-build/extra-logo.ts'
import { listBrandLogos } from '#main/brands/logo-list.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { MARKS } from '#stand-ins/marks.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { writeColumn } from '../../../support/brands.ts'
import { whileDiskRefuses } from '../../../support/refusing-disk.ts'
import { until } from '../../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, userData, events, chats } = await openBrandStudio()

/**
 * Two marks with different outcomes: the first ends as a single path, the fifth needs a mask.
 */
const [sun, , , , bird] = MARKS
/**
 * Without a candidateId the drawn logo becomes the brand's own; a test that wants only a candidate
 * adds one.
 */
const order = (brand: Brand, logoIdea = sun!.idea) => ({
  brandId: brand.id,
  brand,
  logoIdea,
  logoSummary: 'Calm.',
})
/**
 * Rows come in the order of insertion, so slice and at(-1) pick out the latest calls.
 */
const paidCalls = () =>
  getDatabase().prepare('SELECT model_id, attempt, status, error FROM generated_images ORDER BY rowid').all()
const promptOf = (index: number) =>
  (openRouter.requestsTo(IMAGES_ROUTE)[index]!.json as { prompt: string }).prompt

async function drawnCandidate(id: string): Promise<LogoCandidate> {
  // Read any earlier, the last candidate could still be processing.
  await until(() => !isBrandGenerationActive(id))
  const candidate = getBrand(id)?.buildState?.logoCandidates.at(-1)
  assert.ok(candidate)
  return candidate
}

test('a drawn logo becomes the brand’s own, as one shape, and stays off the board', async () => {
  const brand = createBrand({ name: 'Salt', industry: 'Bakery' })
  // Holding the answer keeps the drawing under way, so that the board can be checked in the middle
  // of it.
  const answer = openRouter.hold(IMAGES_ROUTE)
  const drawing = generateBrandLogo(order(brand))
  await until(() => openRouter.requestsTo(IMAGES_ROUTE).length > 0)
  // A function, because the same two lists are read again once the logo is finished.
  const onBoard = () => [
    listGeneratedImages().images,
    events.filter(({ channel }) => /external/.test(channel)),
  ]
  assert.deepEqual(onBoard(), [[], []])
  answer()
  const logo = await drawing
  assert.ok(logo)
  assert.deepEqual(onBoard(), [[], []])
  assert.match(
    promptOf(0),
    /^Draw the final logo artwork for "Salt"[^]*Logo concept: Calm\.[^]*A solid disc stands/,
  )
  const { logoFileName, logoSvgFileName, logoIdea, logoSummary } = getBrand(brand.id)!
  assert.deepEqual(
    [logoFileName, logoSvgFileName, logoIdea, logoSummary],
    [logo.fileName, logo.svgFileName, sun!.idea, 'Calm.'],
  )
  const svg = readFileSync(join(getMediaDirectory(), logo.svgFileName), 'utf8')
  assert.match(svg, /^<svg[^>]*><path fill="#000000"[^>]*\/><\/svg>$/)

  // With a candidateId the files are written but the brand keeps its logo, as the last assertion
  // shows.
  const picture = await generateBrandLogo({ ...order(brand, bird!.idea), candidateId: 'another' })
  assert.match(readFileSync(join(getMediaDirectory(), picture.svgFileName), 'utf8'), /<mask/)
  assert.equal(getBrand(brand.id)?.logoFileName, logo.fileName)
})

test('the next vector model draws when one fails, unless the money may be spent', async () => {
  const tier = getDatabase().prepare("UPDATE model_tiers SET model_ids = ? WHERE key = 'tier_vectors'")
  const [first, second] = ['recraft/recraft-v4.1-vector', 'bytedance/seedream-5']
  // The unknown model in the middle is passed over without a row in the log: the second model is
  // attempt 2, not 3.
  tier.run(JSON.stringify([first, 'unknown/model', second]))
  const brand = createBrand({ name: 'Salt' })
  const refused = (status: number, message: string) => ({ status, body: { error: { message } } })
  // The last value tells whether the next model gets its turn. The first case is a successful
  // response that holds an error text and no picture, and it counts as a failure like the 500.
  // Missing credits end the order at once.
  const cases = [
    [{ body: { data: [], error: 'Too plain.' } }, `${first}: Too plain.`, true],
    [refused(500, 'Busy'), `${first}: Busy`, true],
    [refused(402, 'Insufficient credits'), `${first}: Insufficient credits`, false],
  ] as const
  for (const [answer, error, isDrawn] of cases) {
    // Rows pile up over the cases, so only those after this count belong to the current one.
    const earlier = paidCalls().length
    openRouter.answerOnce(IMAGES_ROUTE, answer)
    const drawing = generateBrandLogo(order(brand))
    // Whoever ordered it learns why nothing came of it.
    await (isDrawn ? drawing : assert.rejects(drawing, { message: error }))
    // The values follow the columns of the query: model, attempt, status and error.
    const calls = paidCalls()
      .slice(earlier)
      .map((call) => Object.values(call))
    const failure = [first, 1, 'failed', error]
    assert.deepEqual(calls, isDrawn ? [failure, [second, 2, 'completed', null]] : [failure])
  }
  // With an empty list there is still a model to draw with, and it is the same as the first one
  // above.
  tier.run('[]')
  assert.ok(await generateBrandLogo(order(brand)))
  assert.equal(paidCalls().at(-1)?.['model_id'], first)
})

test('a paid drawing that is no logo is kept for the user', async () => {
  // The provider calls this an SVG, but the markup is never closed and cannot become a logo.
  const drawing = Buffer.from('<svg>broken').toString('base64')
  openRouter.answerOnce(IMAGES_ROUTE, {
    body: { data: [{ b64_json: drawing, media_type: 'image/svg+xml' }] },
  })
  await assert.rejects(generateBrandLogo(order(createBrand({ name: 'Salt' }))), /The image was paid for/)
  // The rescued file and the log belong together: the error stored for the call must contain the
  // name of the file.
  const [kept = ''] = readdirSync(join(userData, 'unsaved-images'))
  const { status, error } = paidCalls().at(-1)!
  assert.equal(status, 'failed')
  assert.ok(kept.endsWith('.svg') && String(error).includes(kept), String(error))
})

test('a finished brand gets one more logo to choose from, new or made from another', async () => {
  const { id } = createBrand({ name: 'Salt' })
  await generateBrandLogo(order(getBrand(id)!))
  const own = getBrand(id)!.logoFileName!

  // The prefix "current:" with a file name points to the brand's own logo, which is not among the
  // candidates yet. It is added as the first one, already completed, and the new one follows it.
  // The request is stored without the spaces around it.
  const started = generateBrandLogoCandidate(id, ' Rounder, please ', `current:${own}`)
  assert.deepEqual(
    started?.buildState?.logoCandidates.map(({ source, status }) => [source, status]),
    [
      ['uploaded', 'completed'],
      ['generated', 'processing'],
    ],
  )
  // Nothing is awaited since the first order, so that one is still processing and the second is
  // refused at once.
  assert.throws(
    () => generateBrandLogoCandidate(id, ''),
    /^Error: Brand generation is already in progress\.$/,
  )
  const refined = await drawnCandidate(id)
  assert.deepEqual(
    [refined.status, refined.intent, refined.request],
    ['completed', 'refine', 'Rounder, please'],
  )
  assert.equal(refined.baseCandidateId, started?.buildState?.logoCandidates[0]?.id)
  const asked = chats()[0]!
  // To refine a logo, the concept model gets its picture, its idea and the prompt it was drawn
  // from. The user's request comes last.
  assert.match(
    asked.user,
    /CURRENT LOGO: the last attached image, drawn from: A solid disc[^]*\n\nEXISTING RECRAFT PROMPT:\nDraw the final[^]*\n\nUSER REQUEST FOR THE LOGO: .*: "Rounder, please"$/,
  )
  assert.equal(asked.images.length, 1)
  assert.equal(getBrand(id)?.logoFileName, own, 'the brand keeps its logo')

  // No request and no base asks for a different logo, so the intent is replace. The prompt then
  // lists both earlier logos as not chosen.
  generateBrandLogoCandidate(id, '')
  const another = await drawnCandidate(id)
  assert.deepEqual([another.status, another.intent], ['completed', 'replace'])
  assert.match(
    chats()[1]!.user,
    /\n\nALREADY SHOWN AND NOT CHOSEN: [^\n]*\n1\. A solid disc[^\n]*\n2\. A solid disc[^\n]*$/,
  )

  // The answer has an idea but no intent, which makes it unusable and the candidate a failed one.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ logoIdea: 'A dot' }))
  generateBrandLogoCandidate(id, 'Bolder', another.id)
  const { status, error } = await drawnCandidate(id)
  assert.deepEqual([status, error], ['failed', 'The logo model did not return a usable concept and intent.'])

  const statuses = () => getBrand(id)?.buildState?.logoCandidates.map((candidate) => candidate.status)
  // In order: the brand's own logo, the refined one, the replacement and the failed one.
  assert.deepEqual(statuses(), ['completed', 'completed', 'completed', 'failed'])
  // The same request on the same base as the failed order, so the list stays at four.
  generateBrandLogoCandidate(id, 'Bolder', another.id)
  await drawnCandidate(id)
  assert.deepEqual(
    statuses(),
    Array(4).fill('completed'),
    'ordered again, it takes the place of the failed one',
  )
})

test('a logo that the brand has gone back to can be refined, as the list names it', async () => {
  const { id } = createBrand({ name: 'Salt' })
  // The second drawing takes over as the brand's logo, which leaves the first as an earlier one at
  // the end of the list.
  for (let logos = 0; logos < 2; logos += 1) await generateBrandLogo(order(getBrand(id)!))
  const earlier = (await listBrandLogos(id)).at(-1)
  assert.ok(earlier)
  updateBrand(id, { logoFileName: earlier.fileName, logoSvgFileName: earlier.svgFileName })
  // The list is read again after the switch, so the id is the one it gives the logo now that it is
  // current.
  const chosen = (await listBrandLogos(id)).find(({ fileName }) => fileName === earlier.fileName)
  generateBrandLogoCandidate(id, 'Bolder', chosen?.id)
  assert.equal((await drawnCandidate(id)).baseCandidateId, chosen?.id)
})

test('a logo is drawn from its concept also when the disk takes nothing for a while', async (t) => {
  t.mock.method(console, 'error', () => {})
  const { id } = createBrand({ name: 'Salt' })
  // The concept is held back until the disk refuses to write.
  const release = openRouter.hold(CHAT_ROUTE)
  generateBrandLogoCandidate(id, '')
  await until(() => chats().length === 1)
  // Releasing the answer in here makes the concept arrive while nothing can be stored. The
  // candidate must complete all the same.
  await whileDiskRefuses(release)
  assert.equal((await drawnCandidate(id)).status, 'completed')
})

test('a logo is only asked for where it can be made', () => {
  const { id } = createBrand({ name: 'Salt' })
  // A blank request is refused here because a base is named and nothing is said about how to
  // change it; without a base it is valid. The second case is too long at 6001 characters, and the
  // third names a logo that does not exist.
  const refusals: [request: string, base: string | null, refusal: string][] = [
    [' ', 'x', 'Invalid logo request.'],
    ['x'.repeat(6001), null, 'Invalid logo request.'],
    ['Bolder', 'x', 'That logo is no longer available.'],
  ]
  for (const [request, base, message] of refusals) {
    assert.throws(() => generateBrandLogoCandidate(id, request, base), { message })
  }
  // Written straight into the column to put the brand in the middle of a build without running
  // one.
  writeColumn(id, 'build_state', JSON.stringify({ stage: 'palette_review', logoCandidates: [] }))
  assert.throws(() => generateBrandLogoCandidate(id, ''), {
    message: 'Finish the brand build before generating another logo.',
  })
  // An unknown brand gives null, unlike the refusals above, which throw.
  assert.equal(generateBrandLogoCandidate('nobody', ''), null)
})

test('a mark whose file is gone is described by its idea alone', async () => {
  const brand = updateBrand(createBrand({ name: 'Salt' }).id, { colors: [{ hex: '#112233', name: 'Ink' }] })!
  const current = { idea: 'A ring', fileName: 'brand-logo-gone.jpg' }
  // The blank summary is filled with the idea, and the idea loses its outer spaces.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ logoIdea: ' A wider ring ', logoSummary: ' ' }))
  assert.deepEqual(await craftLogoConcepts(brand, 1, { current }), [
    { logoIdea: 'A wider ring', logoSummary: 'A wider ring' },
  ])
  const { user, images } = chats()[0]!
  assert.match(user, /CURRENT LOGO: not attached, drawn from: A ring\./)
  assert.deepEqual(images, [])
  // An unreadable answer gives an empty list and not an error, so callers have to check for a
  // missing concept.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('no JSON'))
  assert.deepEqual(await craftLogoConcepts(brand, 3), [])
})

test('only a tool or a hand in the concept makes a mark look drawn', () => {
  const brand = createBrand({ name: 'Salt' })
  // Case does not matter, but whole words do: "BRUSH" counts and "brushed-steel" does not,
  // although it contains the same letters.
  for (const [idea, isDrawn] of [
    ['Wobbly hand-lettered name', true],
    ['A BRUSH stroke', true],
    ['A hand drawn leaf', true],
    ['A brushed-steel monogram', false],
  ] as const) {
    assert.equal(buildLogoImagePrompt(brand, idea).includes('HAND-DRAWN look'), isDrawn, idea)
  }
})
