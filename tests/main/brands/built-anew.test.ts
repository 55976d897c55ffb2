/*
 * Checks what becomes of a finished brand that is built anew: it has to come back when the new
 * build fails, is stopped or is cut off by an exit. Orders go through the bridge to a simulated
 * OpenRouter, whose answers can be replaced, held back or refused for lack of credit. Holding an
 * answer opens the gap in which a stop, an exit or a second order is played. finishedBrand makes
 * the starting point, and assertIsBack compares the brand with it at the end.
 */
import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { giveBackBoard } from '#main/brands/before-build.ts'
import { writeBrandEssenceCache } from '#main/brands/brand-caches.ts'
import { brandEssenceProseHash, currentBrandEssence } from '#main/brands/brand-essence.ts'
import { setBrandMoodboardResult } from '#main/brands/build-results.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { retryCents } from '#main/brands/guided-build/step-prices.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { failOrphanedBrandWork, giveBackLostBoards } from '#main/brands/interrupted-work.ts'
import { listBrandLogos } from '#main/brands/logo-list.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import type { Brand, BrandBuildStage, LogoCandidate } from '#shared/brands/brands.ts'
import { starterPatternRecipe } from '#shared/brands/patterns/pattern-proposals.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage, writeColumn } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { until } from '../../support/until.ts'

const { openRouter } = await openBrandStudio()
const { bridge } = openBridge()
// Some tests use up the credit, so each starts with a full account. Errors on the console are
// expected here and silenced.
beforeEach(() => {
  openRouter.setCredits(50)
  mock.method(console, 'error', () => {})
})

const IMAGES = 'POST /api/v1/images'
const PALETTE = [{ hex: '#14532d', name: 'Fern', role: 'dominant' as const }]
const ESSENCE = 'Warm light on rough crust.'
/**
 * It differs from PALETTE, so that a wish of the user can be told from a colour of a build.
 */
const OWN_RED = { hex: '#c01020', role: 'primary' as const }

/**
 * The logo goes through the real upload, so that its files exist and it can be listed like any
 * other.
 */
async function drawnLogo(id: string): Promise<LogoCandidate> {
  const square = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 1h7v7H1z"/></svg>'
  const saved = await saveBrandLogoUpload('logo.svg', Buffer.from(square))
  if (!saved.ok) assert.fail(saved.error)
  const { fileName, logoSvgFileName: svgFileName } = saved
  const [source, status] = ['generated', 'completed'] as const
  return {
    id,
    source,
    status,
    fileName,
    svgFileName,
    logoIdea: id,
    logoSummary: id,
    error: null,
    createdAt: 1,
  }
}

/** With two logos of its build, versions of the one in use, and a pattern that the user has kept. */
async function finishedBrand(): Promise<Brand> {
  const { id } = createBrand({
    name: 'Salt',
    companyDescription: 'A bakery by the sea. '.repeat(25),
    preferredColors: [OWN_RED],
  })
  const [inUse, other] = [await drawnLogo('in use'), await drawnLogo('other')]
  updateBrand(id, {
    colors: PALETTE,
    patternMode: 'suggest',
    moodImages: [moodImage('old')],
    brandSummary: 'Bread and salt.',
    logoFileName: inUse.fileName,
    logoSvgFileName: inUse.svgFileName,
    logoIdea: 'in use',
    logoSummary: 'in use',
  })
  // Done after the logo is in place, because a change of the logo file empties the variants of the
  // one before.
  updateBrand(id, { logoVariants: { negative: 'white.svg' } })
  const recipe = starterPatternRecipe(PALETTE, 1) ?? assert.fail('no recipe')
  selectBrandPatterns(id, [createBrandPattern(id, recipe, 'Rows').id])
  setBrandBuildState(id, { ...emptyBuild('guided', 'complete'), logoCandidates: [inUse, other] })
  setBrandStatus(id, 'done')
  // Comes last, since the hash is taken from the brand as it now stands. A later change to its
  // texts could make the essence count as outdated.
  writeBrandEssenceCache(id, ESSENCE, brandEssenceProseHash(current(id)))
  return current(id)
}

const current = (id: string): Brand => getBrand(id) ?? assert.fail('no brand')
/**
 * The answer to an order says only that work has begun, so tests wait here for its end.
 */
const ended = (id: string) => until(() => !isBrandGenerationActive(id))
const logoFiles = async (id: string) => (await listBrandLogos(id)).map(({ fileName }) => fileName)

/**
 * The time of change is left out, and patterns need only still be there, as the new build may have
 * added some. Differences that a test expects are passed as changes.
 */
function assertIsBack(before: Brand, changes: Partial<Brand> = {}): void {
  const { updatedAt: _at, patterns, ...rest } = current(before.id)
  const { updatedAt: _before, patterns: earlier, ...expected } = { ...before, ...changes }
  assert.deepEqual(rest, expected)
  for (const pattern of earlier) assert.ok(patterns.some(({ id }) => id === pattern.id))
  assert.equal(currentBrandEssence(before.id), ESSENCE, 'nothing has to be paid for again')
}

async function actAndWait(answer: Promise<{ ok: boolean; error?: string }>, id: string): Promise<void> {
  const { ok, error } = await answer
  assert.ok(ok, error)
  await ended(id)
}

test('a finished brand whose new build finds no palette is the brand that it was, and only an order builds it anew', async () => {
  const before = await finishedBrand()
  const { id } = before
  // An answer without colours ends the build before it has anything to put in place of the old
  // brand.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ colors: [] }))
  await actAndWait(bridge.generateBrand(id), id)
  const { generationError } = current(id)
  assert.match(generationError ?? '', /brand summary and visual direction/)
  assertIsBack(before, { generationError })

  // A failed picture is made again, and nothing else.
  updateBrand(id, { moodImages: [moodImage('old'), moodImage('lost', { status: 'failed', fileName: null })] })
  await actAndWait(bridge.retryBrandGeneration(id), id)
  // A retry that built the brand anew would have replaced both of these with new answers.
  assert.deepEqual([current(id).colors, current(id).brandSummary], [PALETTE, 'Bread and salt.'])
  assert.ok(current(id).moodImages?.every(({ status }) => status === 'completed'))
})

test('a finished brand is back after an exit that came before the first palette', async () => {
  const before = await finishedBrand()
  const { id } = before
  // With the answer held, the build stays at work without a palette for as long as the test needs.
  const answer = openRouter.hold(CHAT_ROUTE)
  assert.ok((await bridge.generateBrand(id)).ok)
  // Until a palette arrives the brand still shows as done, with its old colours and patterns.
  const { status, patternSelection, colors } = current(id)
  assert.deepEqual([status, patternSelection, colors], ['done', before.patternSelection, PALETTE])
  assert.equal((await bridge.generateBrand(id)).ok, false, 'a second build at once')
  // The sweep of the next start runs while the request is still open, which plays the exit.
  failOrphanedBrandWork()
  assertIsBack(before, { generationError: 'Generation was interrupted when the app closed.' })
  // The answer now arrives for a build that has been given up, and it must change nothing.
  answer()
  await ended(id)
  assertIsBack(before, { generationError: 'Generation was interrupted when the app closed.' })
})

/**
 * Each entry pairs a stage with the steps that lead there from the first palette. The stage
 * reached is checked before the stop, so a step that goes elsewhere fails the test.
 */
const ways: [BrandBuildStage, (id: string) => Promise<void>][] = [
  ['palette_review', async () => {}],
  [
    'patterns_review',
    async (id) => {
      await actAndWait(bridge.acceptBrandPalette(id), id)
    },
  ],
  [
    'error',
    async (id) => {
      // Status 402 stands for missing credit, so the work that follows the accepted palette fails.
      openRouter.answerOnce(CHAT_ROUTE, { status: 402 })
      await actAndWait(bridge.acceptBrandPalette(id), id)
    },
  ],
]
for (const [stage, goOn] of ways) {
  test(`a new build that is stopped gives the finished brand back: ${stage}`, async () => {
    const before = await finishedBrand()
    const { id } = before
    await actAndWait(bridge.generateBrand(id), id)
    await goOn(id)
    // Read before the stop, because afterwards the brand has its old colours again.
    const { buildState, colors } = current(id)
    assert.equal(buildState?.stage, stage)
    assert.ok((await bridge.stopBrandBuild(id)).ok)
    // The preferred colours may change through a stop, so they are excused here and compared on
    // their own below.
    const { preferredColors } = current(id)
    assertIsBack(before, { preferredColors })
    // Only a palette that the user has accepted is one that they wish for.
    const wished = stage === 'palette_review' ? [OWN_RED.hex] : colors?.map(({ hex }) => hex)
    assert.deepEqual(
      preferredColors.map(({ hex }) => hex),
      wished,
    )
  })
}

test('a finished brand comes back without the context that its changed brief makes untrue', async () => {
  const { id, companyDescription } = await finishedBrand()
  writeColumn(id, 'brand_context', 'A bakery by the sea.')
  await actAndWait(bridge.generateBrand(id), id)
  // The brief changes while the build waits for the user. It is not undone by the stop, so the old
  // context no longer fits.
  updateBrand(id, { companyDescription: 'Wooden boats from Oslo. '.repeat(25) })
  assert.ok((await bridge.stopBrandBuild(id)).ok)
  assert.equal(current(id).brandContext, null)
  // With the first description back the context is valid again, which shows that it was hidden and
  // not deleted.
  updateBrand(id, { companyDescription })
  assert.equal(current(id).brandContext, 'A bakery by the sea.')
})

test('a finished brand comes back with the language that was set while its new build waited', async () => {
  const before = await finishedBrand()
  const { id } = before
  updateBrand(id, { language: 'English' })
  await actAndWait(bridge.generateBrand(id), id)
  // English was set when the build began and could return with the old brand, but the later choice
  // has to win.
  updateBrand(id, { language: 'Polish' })
  await actAndWait(bridge.rerollBrandPalette(id), id)
  assert.ok((await bridge.stopBrandBuild(id)).ok)
  assertIsBack(before, { language: 'Polish' })
})

/**
 * Takes a build as far as its pictures and lets them all fail. Credit is removed only once a
 * picture is processing, so the texts before it are made and paid for. It is restored at the end
 * for the next order.
 */
async function buildWithoutPictures(id: string): Promise<void> {
  await actAndWait(bridge.generateBrand(id), id)
  await actAndWait(bridge.acceptBrandPalette(id), id)
  const draw = openRouter.hold(IMAGES)
  assert.ok((await bridge.acceptBrandPatterns(id, [])).ok)
  await until(() => current(id).moodImages?.some(({ status }) => status === 'processing') ?? false)
  openRouter.setCredits(0)
  draw()
  await ended(id)
  openRouter.setCredits(50)
}

test('a finished brand keeps its board until the new one has a picture, and is back when the build is stopped', async () => {
  const before = await finishedBrand()
  const { id } = before
  await buildWithoutPictures(id)
  const { status, buildState, moodImages, generationError } = current(id)
  // The build has failed, but the board shown is still the old one.
  assert.deepEqual([status, buildState?.stage, moodImages], ['error', 'error', before.moodImages])
  assert.match(generationError ?? '', /credit/i, 'no picture on the board tells why')
  assert.equal(buildState?.error, generationError)
  assert.ok((await bridge.stopBrandBuild(id)).ok)
  assertIsBack(before, { preferredColors: current(id).preferredColors })

  await buildWithoutPictures(id)
  // The counts are taken before the retry, so that its requests and bills can be told from earlier
  // ones.
  const asked = openRouter.requestsTo(CHAT_ROUTE).length
  const paid = openRouter.billed.size
  const price = retryCents(current(id))
  await actAndWait(bridge.retryBrandGeneration(id), id)
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, asked, 'its texts are paid for')
  const bills = [...openRouter.billed.values()].slice(paid)
  const cents = 100 * bills.reduce((sum, { costUsd }) => sum + costUsd, 0)
  // The announced price must cover the cost, rounded to a cent, and stay less than a tenth above
  // it: for 25 cents, 25 to 27 would pass.
  assert.ok(Math.round(cents) <= price && price < 1.1 * cents, `${price} for ${cents}`)
  const built = current(id)
  assert.deepEqual([built.status, built.buildState?.stage], ['done', 'complete'])
  // The new board has pictures now, so the old one is gone for good.
  assert.ok(!built.moodImages?.some((image) => image.id === 'old'))
})

test('a finished brand has its old board again when an exit came before the first picture of the new one', async () => {
  const before = await finishedBrand()
  const { id } = before
  await actAndWait(bridge.generateBrand(id), id)
  await actAndWait(bridge.acceptBrandPalette(id), id)
  const building = current(id).buildState ?? assert.fail('no build')
  // The stage and the board are written by hand, which puts the build exactly between planning its
  // pictures and having the first.
  setBrandBuildState(id, { ...building, stage: 'moodboard_generating' })
  const moodImages = [moodImage('new', { status: 'processing', fileName: null })]
  setBrandMoodboardResult(id, { moodImages, imagePrompts: [], creativePlatform: null })
  // The sweep marks the work as lost; giving the old board back is a separate step that has to be
  // awaited.
  failOrphanedBrandWork()
  await giveBackLostBoards()
  const { moodImages: board, status, buildState } = current(id)
  assert.deepEqual([board, status, buildState?.stage], [before.moodImages, 'error', 'error'])

  await actAndWait(bridge.retryBrandGeneration(id), id)
  const built = current(id)
  // The id 'new' shows that the retry drew the picture already planned and did not plan another
  // board.
  assert.deepEqual([built.status, built.moodImages?.map((image) => image.id)], ['done', ['new']])
})

test('a picture that was being redone when its board was replaced gets onto no new board, and stays on the old one', async () => {
  const before = await finishedBrand()
  const { id } = before
  await actAndWait(bridge.generateBrand(id), id)
  await actAndWait(bridge.acceptBrandPalette(id), id)
  const asked = openRouter.requestsTo(IMAGES).length
  // Held so that the board can be replaced while the picture is being redone; by the time it is
  // released there is no credit.
  const fail = openRouter.hold(IMAGES)
  assert.ok((await bridge.regenerateBrandImage(id, 'old', 'google/gemini-3.1-flash-image')).ok)
  // Waiting for the request itself makes sure that the work is really under way before the board
  // changes.
  await until(() => openRouter.requestsTo(IMAGES).length > asked)
  const moodImages = [moodImage('new', { status: 'failed', fileName: null })]
  setBrandMoodboardResult(id, { moodImages, imagePrompts: [], creativePlatform: null })
  openRouter.setCredits(0)
  fail()
  await until(() => current(id).status !== 'images_pending')
  // The failed redo wrote nothing to the new board, neither the old picture nor an error.
  assert.deepEqual(current(id).moodImages, moodImages)
  giveBackBoard(id)
  const [old] = current(id).moodImages ?? []
  // The old picture was processing when its board was put aside, yet it returns completed, with
  // the file from before.
  assert.deepEqual([old?.status, old?.fileName], ['completed', before.moodImages?.[0]?.fileName])
})

test('a build that is stopped leaves all other work on the brand alone', async () => {
  const before = await finishedBrand()
  const { id } = before
  await actAndWait(bridge.generateBrand(id), id)
  const finish = openRouter.hold(IMAGES)
  const prompt = 'A salt cellar'
  const modelId = 'google/gemini-3.1-flash-image'
  const order = { prompt, modelId, aspectRatio: '1:1', generations: 1, referenceFileNames: [] }
  assert.ok((await bridge.generateBrandCustomImages(id, order)).ok)
  // The old picture and the ordered one make two, so the order is on the board before the build is
  // stopped.
  await until(() => current(id).moodImages?.length === 2)
  const stopped = await bridge.stopBrandBuild(id)
  // The ordered picture is still being drawn, so the brand is pending and not yet done. The check
  // of ok also lets the compiler reach the brand.
  assert.equal(stopped.ok && stopped.brand.status, 'images_pending')
  // Work that outlives the stop still blocks a new build of this finished brand.
  const refused = await bridge.generateBrand(id)
  assert.equal(!refused.ok && refused.error, 'Brand generation is already in progress.')
  finish()
  await ended(id)
  const { moodImages } = current(id)
  // The board has gained the ordered picture, so it is excused; all else must be as before.
  assertIsBack(before, { moodImages })
  assert.ok(moodImages?.every(({ status }) => status === 'completed'))
})

test('logos that are still drawn for a stopped build hold nothing up, and can be chosen once they are there', async () => {
  const { id, preferredColors } = createBrand({
    name: 'Salt',
    companyDescription: 'A bakery by the sea. '.repeat(25),
    preferredColors: [OWN_RED],
  })
  await actAndWait(bridge.generateBrand(id), id)
  await actAndWait(bridge.acceptBrandPalette(id), id)
  const first = await logoFiles(id)
  const drawn = openRouter.requestsTo(IMAGES).length
  const finish = openRouter.hold(IMAGES)
  assert.ok((await bridge.moreBrandLogos(id, '')).ok)
  // One order asks for three more logos, and all three requests are open when the build is
  // stopped.
  await until(() => openRouter.requestsTo(IMAGES).length === drawn + 3)
  assert.ok((await bridge.stopBrandBuild(id)).ok)
  // Logos that are not drawn yet do not appear in the list.
  assert.deepEqual(await logoFiles(id), first)

  await actAndWait(bridge.generateBrand(id), id)
  const { status, buildState } = current(id)
  // The open logo requests do not block this second build. The brand was never finished, so it
  // stays a draft while its palette is reviewed.
  assert.deepEqual([status, buildState?.stage, preferredColors.length], ['draft', 'palette_review', 1])
  finish()
  await until(async () => (await logoFiles(id)).length === first.length + 3)
  // The late logos can be found in the brand's list, but they do not enter the new build, which
  // has no candidates of its own yet.
  assert.deepEqual([current(id).status, current(id).buildState?.logoCandidates], ['draft', []])
})
