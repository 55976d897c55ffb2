import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import { prependBrandMoodImages } from '#main/brands/brand-board.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState, setBrandInspiration } from '#main/brands/brand-writers.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { freshGuidedState, withBuildStage } from '#main/brands/guided-build/build-state.ts'
import { retryBrandGeneration } from '#main/brands/guided-build/retry.ts'
import { startBrandGeneration } from '#main/brands/guided-build/start-and-stop.ts'
import { acceptInspiration, settleInspirationMashup } from '#main/brands/inspiration/inspiration-mashup.ts'
import {
  readInspirationAnswer,
  startInspirationAnalysis,
} from '#main/brands/inspiration/inspiration-reading.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { listGenerationLog } from '#main/generation/generation-log.ts'
import { writeFirstCopy } from '#main/generation/paid-pictures/first-copies.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { acceptedInspiration, type BrandInspiration, inspirationMashup } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { until } from '../../../support/until.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter, chats } = await openBrandStudio()
const LIKED = ['wall.png', 'stool.png', 'linen.png']

// The red channel is 60 times the index, so the files get red 0, 60 and 120 and differ in content
// as well as in name.
before(async () => {
  for (const [index, name] of LIKED.entries()) {
    const background = { r: 60 * index, g: 120, b: 90 }
    const image = sharp({ create: { width: 60, height: 40, channels: 3, background } })
    await writeGeneratedMediaFile(name, await image.png().toBuffer())
  }
})
beforeEach(() => {
  mock.method(console, 'error', () => {})
})

/**
 * Reads the store afresh on each call, so a poll sees what background work has written. The cast
 * hides a missing brand or inspiration; reading a field of it then throws.
 */
const inspirationOf = (id: string) => getBrand(id)?.inspiration as BrandInspiration
const drawn = () => openRouter.requestsTo(IMAGES).length

/**
 * Spends one chat request and hands back a brand in `review`: nothing is accepted yet and no sheet
 * has been ordered.
 */
async function readBrand(): Promise<string> {
  const { id } = createBrand({ name: 'Salt', referenceFileNames: LIKED })
  startInspirationAnalysis(id, 'en')
  await until(() => inspirationOf(id).status === 'review')
  return id
}

test('the images are read together, once, in the order and the language of the user', async () => {
  // `gone.png` is never written to the media folder, so four names must come down to three
  // attached images and a prompt that says "Images 1-3".
  const { id } = createBrand({ name: 'Salt', referenceFileNames: ['gone.png', ...LIKED] })
  // Holding the answer keeps the first reading open, so the second start meets `analysing` and the
  // third, after the release, meets `review`. Neither may send another request.
  const release = openRouter.hold(CHAT_ROUTE)
  assert.equal(startInspirationAnalysis(id, 'pl-PL')?.inspiration?.status, 'analysing')
  startInspirationAnalysis(id, 'pl-PL')
  release()
  await until(() => inspirationOf(id).status === 'review')
  assert.equal(startInspirationAnalysis(id, 'pl-PL')?.inspiration?.status, 'review')
  const [request, ...others] = chats()
  assert.deepEqual([request?.images.length, others], [3, []])
  assert.match(request?.user ?? '', /^Read these 3 images as one style\. Images 1-3 are attached in order\.$/)
  assert.match(request?.system ?? '', /in Polish/)
})

test('a reading of images that the user has changed meanwhile waits until they come back', async () => {
  const { id } = createBrand({ name: 'Salt', referenceFileNames: LIKED })
  const release = openRouter.hold(CHAT_ROUTE)
  startInspirationAnalysis(id, 'en')
  const others = LIKED.slice(1)
  // The reading of three images is still waiting for its answer here, so the next start has to
  // open a second one for the two that remain. Both requests must have arrived before the release,
  // or the two readings would not overlap.
  updateBrand(id, { referenceFileNames: others })
  startInspirationAnalysis(id, 'en')
  const [first, second] = ['The first style.', 'The second style.'].map((vibe) => ({ vibe, sheet: SHEET }))
  for (const answer of [first, second]) openRouter.answerOnce(CHAT_ROUTE, chatAnswer(answer))
  await until(() => openRouter.requestsTo(CHAT_ROUTE).length === 2)
  release()
  await until(() => inspirationOf(id).status !== 'analysing')
  // Whichever answer lands first, the reading on show must be the one made from the images that
  // the brand has now.
  assert.deepEqual([inspirationOf(id).status, inspirationOf(id).sourceFileNames], ['review', others])
  updateBrand(id, { referenceFileNames: LIKED })
  // The poll itself calls the start function, possibly several times. The count of two below shows
  // that it finds the kept reading of all three images instead of ordering a third.
  await until(() => startInspirationAnalysis(id, 'en')?.inspiration?.status !== 'analysing')
  assert.equal(chats().length, 2)
})

test('the words and the sheet of images come back with them', async () => {
  const id = await readBrand()
  acceptInspiration(id, 'Calm')
  // 'Calm' was accepted without waiting for its sheet, which may still be in the drawing when the
  // images change. It then has to land on the reading that moved to `earlier`, and the wait below
  // checks that it does.
  updateBrand(id, { referenceFileNames: LIKED.slice(1) })
  startInspirationAnalysis(id, 'en')
  await until(() => inspirationOf(id).status === 'review')
  acceptInspiration(id, 'Loud')
  await until(() => drawn() === 2 && inspirationOf(id).earlier?.mashupStatus === 'done')
  updateBrand(id, { referenceFileNames: LIKED })
  const brand = getBrand(id) ?? assert.fail('no brand')
  // No reading is started after the three names are restored: `updateBrand` alone must bring back
  // 'Calm' and its sheet in place of 'Loud'.
  assert.equal(acceptedInspiration(brand)?.text, 'Calm')
  assert.ok(inspirationMashup(brand))
})

test('a picture that was taken out and put in again costs neither the accepted words nor another reading', async () => {
  const { id } = createBrand({ name: 'Salt', referenceFileNames: LIKED })
  const release = openRouter.hold(CHAT_ROUTE)
  startInspirationAnalysis(id, 'en')
  // The same three names in reverse are still the same images, so the second start must not send a
  // request of its own.
  updateBrand(id, { referenceFileNames: LIKED.toReversed() })
  startInspirationAnalysis(id, 'en')
  release()
  await until(() => inspirationOf(id).status === 'review')
  acceptInspiration(id, 'Soft film grain')
  const [first = '', ...others] = LIKED
  // Sets stool and linen first, then stool, linen and wall: the brand ends with the files that
  // were read, in another order.
  for (const referenceFileNames of [others, [...others, first]]) updateBrand(id, { referenceFileNames })
  const { text, status } = startInspirationAnalysis(id, 'en')?.inspiration ?? {}
  assert.deepEqual([text, status, chats().length], ['Soft film grain', 'accepted', 1])
  // Accepting started a sheet in the background. Waiting for it keeps its request from running on
  // into the next test.
  await settleInspirationMashup(id)
})

test('a failed reading says why, and can be started again', async () => {
  // A blank `framing` counts as missing, although all four keys are present. This answer serves a
  // single request, so the second start gets a usable one.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ vibe: 'Calm.', sheet: { ...SHEET, framing: ' ' } }))
  const { id } = createBrand({ name: 'Salt', referenceFileNames: LIKED })
  startInspirationAnalysis(id, 'en')
  await until(() => inspirationOf(id).status === 'error')
  assert.equal(inspirationOf(id).error, 'The analysis returned an incomplete style sheet.')
  startInspirationAnalysis(id, 'en')
  await until(() => inspirationOf(id).status === 'review')
  assert.equal(inspirationOf(id).error, null)
})

test('only the sheet of the text that the user accepted last is kept, and no text is paid for twice', async () => {
  const id = await readBrand()
  // The NUL, the line break and the outer spaces must go before the text is stored. Accepting the
  // plain 'Soft film grain' later then matches it and costs nothing.
  acceptInspiration(id, ' Soft\u0000 film\n grain ')
  await settleInspirationMashup(id)
  const { text, mashupStatus, mashupFileName } = inspirationOf(id)
  assert.deepEqual([text, mashupStatus], ['Soft film grain', 'done'])
  assert.ok(await mediaFileExists(mashupFileName))

  const release = openRouter.hold(IMAGES)
  // With image answers held, a change to 'Rough paper' and straight back must fall on the finished
  // sheet: the status is `done` at once and the count is still one.
  acceptInspiration(id, 'Rough paper')
  acceptInspiration(id, 'Soft film grain')
  assert.deepEqual([inspirationOf(id).mashupStatus, drawn()], ['done', 1])
  // Going to 'Rough paper' a second time may lead to one drawing of it in all, so the total ends
  // at two, not three.
  acceptInspiration(id, 'Rough paper')
  await until(() => drawn() === 2)
  release()
  await settleInspirationMashup(id)
  const brand = getBrand(id)
  assert.ok(brand)
  // The fallback turns a missing sheet into the old name, so this fails both when there is no
  // sheet and when the earlier one is still shown.
  assert.notEqual(inspirationMashup(brand) ?? mashupFileName, mashupFileName)
  assert.equal(drawn(), 2)
})

test('the sheet is working material: in the cost log, but not among the pictures', async () => {
  const id = await readBrand()
  acceptInspiration(id, 'Soft film grain')
  await settleInspirationMashup(id)
  const { mashupFileName: fileName } = inspirationOf(id)
  const names = (list: { fileName: string | null }[]) => list.map((entry) => entry.fileName)
  assert.ok(names(listGenerationLog(1).entries).includes(fileName))
  assert.ok(!names(listGeneratedImages().images).includes(fileName))
})

test('a build draws the sheet that the last exit cut short, and goes on when that fails', async () => {
  const id = await readBrand()
  // Stores the state of a drawing in progress without starting one, which is what an exit halfway
  // leaves behind.
  const accepted = { ...inspirationOf(id), status: 'accepted', mashupStatus: 'generating' } as const
  setBrandInspiration(id, accepted)
  failOrphanedBrandWork()
  // The cut-off drawing becomes an error while the acceptance stays, so the next settling can draw
  // the sheet without asking the user again. A cut-off reading, further down, fails as a whole.
  assert.deepEqual([inspirationOf(id).status, inspirationOf(id).mashupStatus], ['accepted', 'error'])
  await settleInspirationMashup(id)
  assert.deepEqual([inspirationOf(id).mashupStatus, inspirationOf(id).error], ['done', null])
  setBrandInspiration(id, { ...accepted, status: 'analysing' })
  failOrphanedBrandWork()
  assert.equal(inspirationOf(id).status, 'error')

  setBrandInspiration(id, accepted)
  // The refusal must not make `settleInspirationMashup` reject: it resolves and leaves the message
  // on the brand, so a build that waits for it can go on without a sheet.
  openRouter.answerOnce(IMAGES, { status: 400, body: { error: { code: 400, message: 'Not this one' } } })
  await settleInspirationMashup(id)
  const { status, mashupStatus, error } = inspirationOf(id)
  assert.deepEqual([status, mashupStatus], ['accepted', 'error'])
  assert.match(error ?? '', /Not this one/)
})

test('a sheet that had arrived before a crash is brought back instead of bought again', async () => {
  const id = await readBrand()
  const accepted = { ...inspirationOf(id), status: 'accepted', mashupStatus: 'generating' } as const
  setBrandInspiration(id, accepted)
  const { sourceFileNames, text } = accepted
  // Brand, images and text are copied from the accepted inspiration, so the picture found can be
  // matched to the sheet still wanted.
  const owner = { brandId: id, sourceFileNames, text }
  const image = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
    .jpeg()
    .toBuffer()
  await writeFirstCopy(randomUUID(), image, {
    use: 'brand-inspiration',
    details: { modelId: 'maker/model', completion: { internal: true }, owner },
    stem: 'brand-inspiration-found',
    ext: 'jpg',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: true,
    aspectRatio: '1:1',
    usage: null,
    bytes: image.length,
    record: null,
  })
  // Not awaited, so the settling below may begin while the picture is still being taken up. It
  // must wait for that instead of ordering a drawing, hence the count of zero.
  void takeUpPaidPictures()
  await settleInspirationMashup(id)
  assert.deepEqual([inspirationOf(id).mashupFileName, drawn()], ['brand-inspiration-found.jpg', 0])
})

test('nothing is built before the user has accepted the style, but a board is completed', async () => {
  const { id } = createBrand({
    name: 'Salt',
    companyDescription: 'A bakery by the sea. '.repeat(30),
    referenceFileNames: LIKED,
  })
  const refusal = {
    message: 'Accept the style of the inspiration images first: the app shows it on the Brief step.',
  }
  assert.throws(() => startBrandGeneration(id), refusal)
  // A build that stopped with an error may not serve as a way round the acceptance: the retry
  // gives the same refusal as the first start.
  setBrandBuildState(id, withBuildStage(freshGuidedState(false), 'error', 'No credit.'))
  assert.throws(() => retryBrandGeneration(id), refusal)

  const built = withBuildStage(freshGuidedState(false), 'complete')
  // This brand's style is still not accepted, but its build is complete and only a mood image
  // failed. The retry must therefore run and finish that image.
  setBrandBuildState(id, { ...built, moodboardPlanned: true })
  prependBrandMoodImages(id, [moodImage('one', { status: 'failed', model: 'openai/gpt-image-2' })])
  setBrandStatus(id, 'done')
  retryBrandGeneration(id)
  await until(() => !isBrandGenerationActive(id))
  assert.equal(getBrand(id)?.moodImages?.[0]?.status, 'completed')
})

/**
 * Tests further up use this constant inside callbacks that run only after this line has been
 * reached.
 */
const SHEET = { surface: 'Grain.', lightForm: 'A sphere.', specimen: 'A stool.', framing: 'Blocks.' }

test("a model's texts are cut to what the studio shows", () => {
  // The sentence is 300 characters long and followed by 300 more, and the text is cut back to its
  // end. In the next case the full stop comes at 200, too early to cut there, so the text runs on
  // to 400: 200, a space and 199.
  const sentence = `${'a'.repeat(299)}.`
  const cases: [string, string][] = [
    [`${sentence} ${'b'.repeat(300)}`, sentence],
    [`${'a'.repeat(199)}. ${'b'.repeat(400)}`, `${'a'.repeat(199)}. ${'b'.repeat(199)}`],
    ['Soft\n  light', 'Soft light'],
  ]
  for (const [vibe, text] of cases) assert.equal(readInspirationAnswer({ vibe, sheet: SHEET }).text, text)
  // Eleven entries, among them a blank and a number, must yield eight motifs without an error.
  const motifs = [' ', 7, ...Array.from({ length: 9 }, (_, index) => `bird ${index}`)]
  assert.equal(readInspirationAnswer({ vibe: 'Calm', sheet: SHEET, motifs }).motifs.length, 8)
  assert.throws(() => readInspirationAnswer({ vibe: ' ', sheet: SHEET }), /returned no style description/)
})
