import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import type { BrandCustomImagesRequest } from '#bridge/brand-board.ts'
import { failBrandMoodImage, takeMarks } from '#main/brands/brand-board.ts'
import { getBrandSnapshot } from '#main/brands/brand-snapshots.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import {
  brandMoodImageRedoPriceCents,
  regenerateBrandImages,
  regenerateBrandMoodImage,
} from '#main/brands/generation/board-redo.ts'
import { generateBrandCustomImages } from '#main/brands/generation/custom-images.ts'
import { generateMoreBrandImages } from '#main/brands/generation/more-images.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { type Brand, BRAND_WORK_LOST_ERROR, type MoodImage } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, decisionAnswer, DECISIONS_ROUTE } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { whileDiskRefuses } from '../../../support/refusing-disk.ts'
import { until } from '../../../support/until.ts'

/**
 * The top-level await completes before any hook or test below is registered, so they all find the
 * studio open.
 */
const { openRouter } = await openBrandStudio()

const [GEMINI, GPT, SEEDREAM] = [
  'google/gemini-3.1-flash-image',
  'openai/gpt-image-2',
  'bytedance/seedream-5',
]
const IMAGES_ROUTE = 'POST /api/v1/images'

// One grey picture is stored under four names, because the tests tell references apart by name
// alone. The name deleted-logo.png is left out on purpose of the list: a later test needs a logo
// without a file.
before(async () => {
  const image = sharp({ create: { width: 40, height: 30, channels: 3, background: '#808080' } })
  const bytes = await image.png().toBuffer()
  for (const name of ['logo', 'new-logo', 'chair', 'lamp'])
    await writeGeneratedMediaFile(`${name}.png`, bytes)
})
// Emptying the log in place makes request counts cover the running test only. The replaced
// console.error keeps provoked failures out of the output.
beforeEach(() => {
  openRouter.requests.length = 0
  mock.method(console, 'error', () => {})
})

/** A brand whose board is finished. */
function brandWithBoard(images: readonly MoodImage[]): Brand {
  // The status must be 'done' before a redo or an order, since a brand that is still generating
  // refuses both.
  const { id } = createBrand({ name: 'Salt', logoFileName: 'logo.png' })
  setBrandStatus(id, 'done')
  const brand = updateBrand(id, { moodImages: [...images] })
  assert.ok(brand)
  return brand
}

/**
 * Reads the store again at each call, so a value taken before some work does not show its result.
 */
const board = (id: string) => getBrand(id)?.moodImages ?? []
const isSettled = ({ status }: MoodImage) => status !== 'processing'
/**
 * Waits for the brand, not for its pictures. It is only useful once work has started: on a brand
 * that is still 'done' it ends at once. That holds after an order, because the order sets the
 * status before it returns.
 */
const settled = (id: string) =>
  until(() => getBrand(id)?.status === 'done' || getBrand(id)?.status === 'error')

/**
 * The stray spaces and line break in the prompt are deliberate: the titles expected below have
 * them collapsed to single spaces.
 */
const order = (changes: Partial<BrandCustomImagesRequest> = {}): BrandCustomImagesRequest => ({
  prompt: ' A salt cellar\n on   a windowsill ',
  modelId: GEMINI,
  aspectRatio: '1:1',
  generations: 2,
  referenceFileNames: [],
  ...changes,
})

test('pictures from a prompt of the user go to the head of the board, with the logo as first reference', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  // The list has a blank name, a duplicate and the logo in the wrong place. It must come out as
  // logo.png, chair.png.
  const request = order({ referenceFileNames: ['chair.png', ' ', 'logo.png', 'chair.png'], enriched: true })
  const answered = generateBrandCustomImages(id, request)
  assert.equal(answered?.status, 'images_pending')
  // One old picture and two ordered ones make 3. If the repeated call counted as a new order,
  // there would be 5.
  assert.equal(generateBrandCustomImages(id, request)?.moodImages?.length, 3, 'a double click orders once')
  await settled(id)
  // New pictures stand before the old one, numbered from 1, and only the first of them is the
  // hero.
  assert.deepEqual(
    board(id).map(({ title, status, slot, hero }) => [title, status, slot, hero]),
    [
      ['A salt cellar on a windowsill · 1', 'completed', 1, true],
      ['A salt cellar on a windowsill · 2', 'completed', 2, false],
      ['Picture old', 'completed', undefined, undefined],
    ],
  )
  const [first] = board(id)
  assert.deepEqual(first?.referenceFileNames, ['logo.png', 'chair.png'])
  assert.deepEqual([first.useLogo, first.telemetryFeatures], [true, 'brand,enrich,refs'])
  // One request for each of the two generations, and none for the double click.
  assert.equal(openRouter.requestsTo(IMAGES_ROUTE).length, 2)
  // The same request with another repetition number is a new order: 3 pictures and 2 more make 5.
  const again = generateBrandCustomImages(id, { ...request, repetition: 1 })
  assert.equal(again?.moodImages?.length, 5, 'the page sends a number with each order of its own')
  await settled(id)
})

test('an order that cannot be carried out says why and changes nothing', () => {
  const { id } = brandWithBoard([moodImage('old')])
  // A refusal is thrown by the call itself, before anything is put on the board, so no failed
  // picture has to be cleared away.
  const refused = (changes: Partial<BrandCustomImagesRequest>, message: string) =>
    assert.throws(() => generateBrandCustomImages(id, order(changes)), { message })
  refused({ prompt: ' \n' }, 'Write what you want to generate.')
  refused({ generations: 0.5 }, 'Choose between 1 and 8 images.')
  refused({ generations: 9 }, 'Choose between 1 and 8 images.')
  // NaN is neither below 1 nor above 8, so a check made of those two comparisons alone would let
  // it through.
  refused({ generations: Number.NaN }, 'Choose between 1 and 8 images.')
  refused({ modelId: 'no/model' }, 'That image model is not available.')
  assert.equal(board(id).length, 1)
  // An unknown brand gives null and does not throw, even though the order itself is valid.
  assert.equal(generateBrandCustomImages('nobody', order()), null)
})

test('without the brand style the ordered pictures fail, and the board stays', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  // Only one refusal is queued. If each order asked for a brand style of its own, the second would
  // get an ordinary answer and its picture would not fail.
  openRouter.answerOnce(CHAT_ROUTE, { status: 400, body: { error: { message: 'No.' } } })
  // Both wait for the same answer, and so end at the same moment.
  generateBrandCustomImages(id, order({ generations: 1 }))
  generateBrandCustomImages(id, order({ generations: 1, prompt: 'A pepper mill' }))
  await settled(id)
  const [first, second, old] = board(id)
  assert.deepEqual([first?.status, second?.status, old?.status], ['failed', 'failed', 'completed'])
  assert.ok(first?.error)
  // The failure is kept on the two pictures. The brand goes back to 'done' because its board is
  // still usable.
  assert.equal(getBrand(id)?.status, 'done')
})

test('a picture is drawn again with the logo and the model that it should have now', async () => {
  const references = ['logo.png', 'chair.png']
  const { id } = brandWithBoard([
    moodImage('one', {
      model: GPT,
      useLogo: true,
      referenceFileNames: references,
      productFileName: 'lamp.png',
    }),
  ])
  // The logo changes after the picture was stored, so the picture still lists logo.png. The redo
  // has to swap that entry, keep chair.png and add the product file at the end.
  updateBrand(id, { logoFileName: 'new-logo.png' })
  const answered = regenerateBrandMoodImage(id, 'one', GEMINI)?.moodImages?.[0]
  assert.deepEqual([answered?.status, answered?.fileName, answered?.model], ['processing', null, GEMINI])
  // A second redo of a busy picture is an error, unlike a repeated order, which is quietly taken
  // as the same one.
  assert.throws(() => regenerateBrandMoodImage(id, 'one'), {
    message: 'That image is already being generated.',
  })
  await until(() => board(id)[0]?.status === 'completed')
  assert.deepEqual(board(id)[0]?.referenceFileNames, ['new-logo.png', 'chair.png', 'lamp.png'])
  assert.equal(board(id)[0]?.prompt, 'A quiet table')
})

test('a picture that was drawn without its logo, whose file was gone, keeps the references of the user', async () => {
  const { id } = brandWithBoard([])
  // No file of this name exists, so the logo is dropped from the references while the picture is
  // still drawn.
  updateBrand(id, { logoFileName: 'deleted-logo.png' })
  generateBrandCustomImages(
    id,
    order({ generations: 1, referenceFileNames: ['deleted-logo.png', 'chair.png'] }),
  )
  await settled(id)
  const [drawn] = board(id)
  assert.deepEqual([drawn?.status, drawn?.referenceFileNames], ['completed', ['chair.png']])
  updateBrand(id, { logoFileName: 'new-logo.png' })
  // The stored list now starts with chair.png. A redo that took the first entry for the old logo
  // would overwrite the user's reference; the new logo has to be put in front instead.
  regenerateBrandMoodImage(id, drawn?.id ?? '')
  await until(() => board(id)[0]?.status === 'completed')
  assert.deepEqual(board(id)[0]?.referenceFileNames, ['new-logo.png', 'chair.png'])
})

test('a picture moves to another model only while that is offered', async () => {
  const { id } = brandWithBoard([
    moodImage('own', { model: SEEDREAM }),
    moodImage('other', { model: GEMINI }),
  ])
  // Switching the model off closes it to pictures of other models: the move throws and its price
  // is null. A picture that already has this model still gets a price.
  setAdminModelEnabled(SEEDREAM, false)
  assert.throws(() => regenerateBrandMoodImage(id, 'other', SEEDREAM), {
    message: 'That model is no longer available.',
  })
  assert.equal(brandMoodImageRedoPriceCents(id, 'other', SEEDREAM), null)
  assert.ok(brandMoodImageRedoPriceCents(id, 'own', SEEDREAM))
  // Nobody chose the model that was switched off: the picture gets another one instead of failing.
  regenerateBrandImages(id)
  await settled(id)
  // The first picture moved from the disabled model to GPT, and the second kept its own.
  assert.deepEqual(
    board(id).map(({ status, model }) => [status, model]),
    [
      ['completed', GPT],
      ['completed', GEMINI],
    ],
  )
  // The switch is stored in the studio that all tests share, so it is set back for those that
  // follow.
  setAdminModelEnabled(SEEDREAM, true)
})

test('the whole board is drawn again, without what the user took off it meanwhile', async () => {
  const { id } = brandWithBoard([moodImage('a', { model: GPT }), moodImage('b', { model: GEMINI })])
  // Holding the chat route stops the redo before any picture is drawn, which leaves time to try
  // the refused calls and to edit the board.
  const finish = openRouter.hold(CHAT_ROUTE)
  assert.equal(regenerateBrandImages(id)?.status, 'generating')
  assert.throws(() => generateBrandCustomImages(id, order()), {
    message: 'Wait for the new board to appear.',
  })
  assert.throws(() => regenerateBrandMoodImage(id, 'a'), { message: 'Wait for the new board to appear.' })
  assert.throws(() => regenerateBrandImages(id), { message: 'Brand generation is already in progress.' })
  // Takes 'a' off the board while the redo is under way. Its result must not bring the picture
  // back.
  updateBrand(id, { moodImages: board(id).slice(1) })
  finish()
  await settled(id)
  // The last value is false because 'b' has a new file; true would mean that it was never redrawn.
  assert.deepEqual(
    board(id).map((image) => [image.id, image.status, image.fileName === 'b.png']),
    [['b', 'completed', false]],
  )
})

test('a redo that a full disk takes only in part leaves no picture busy for ever', async () => {
  const { id } = brandWithBoard([moodImage('a', { model: GPT }), moodImage('b', { model: GEMINI })])
  // The trigger aborts only updates that set the status to 'images_pending'; other writes succeed,
  // so the redo is stored in part. A temporary trigger exists only on the connection that created
  // it, so this relies on the program writing through the same one.
  getDatabase().exec(
    `CREATE TEMP TRIGGER full BEFORE UPDATE ON brands WHEN NEW.status = 'images_pending'
     BEGIN SELECT RAISE(ABORT, 'full'); END`,
  )
  regenerateBrandImages(id)
  await settled(id)
  // Later tests use this connection too and could not start drawing with the trigger in place.
  getDatabase().exec('DROP TRIGGER full')
  assert.deepEqual(
    board(id).map(({ status }) => status),
    ['completed', 'completed'],
  )
})

test('what a failed redo should have replaced stays on the board, and the brand says why', async () => {
  const pictures = [moodImage('a', { model: GPT }), moodImage('b', { model: GEMINI })]
  const { id } = brandWithBoard(pictures)
  const shown = () => board(id).map(({ status, fileName, model }) => [status, fileName, model])
  const content = shown()
  // Wrapped in functions so that each redo starts inside the loop, after the credits are gone:
  // first a single picture, then the whole board.
  const redos = [() => regenerateBrandMoodImage(id, 'a', GEMINI), () => regenerateBrandImages(id)]
  for (const [time, redo] of redos.entries()) {
    // The first round sets the mark on 'a' and the second takes it off, so both changes have to
    // survive a failed redo.
    const disliked = time === 0
    openRouter.setCredits(0)
    redo()
    // Starting a redo clears the reason left by the one before. This matters in the second round,
    // when the first has just left one.
    assert.equal(getBrand(id)?.generationError, null)
    // The mark is made while the picture is busy. Restoring the earlier picture as it was before
    // the redo would lose it.
    updateBrand(id, { moodImages: takeMarks(board(id), [{ id: 'a', disliked }]) })
    await until(() => getBrand(id)?.status === 'done' && board(id).every(isSettled))
    assert.equal(board(id)[0]?.disliked ?? false, disliked, 'marked while it was being redone')
    assert.deepEqual(shown(), content)
    assert.ok(getBrand(id)?.generationError)
  }
  openRouter.setCredits(50)
  regenerateBrandImages(id)
  await settled(id)
  assert.equal(getBrand(id)?.generationError, null)
  // After a successful redo the files are new, and nothing kept for restoring the earlier picture
  // remains.
  for (const { fileName, error, earlier, failedRedo } of board(id)) {
    assert.match(fileName ?? '', /^brand-/)
    assert.deepEqual([error, earlier, failedRedo], [null, undefined, undefined])
  }
})

test('a redo that fails after its board has been replaced adds nothing to the new one', () => {
  const { id } = brandWithBoard([moodImage('new')])
  // The failed picture's id is not on the board, so there is nothing to restore and it must not be
  // inserted.
  failBrandMoodImage(id, moodImage('old', { status: 'processing', fileName: null }), 'Too late.')
  assert.deepEqual(
    board(id).map((image) => image.id),
    ['new'],
  )
})

test('a redo that the last exit cut short leaves the earlier picture, until its own turns up after all', async () => {
  const { id } = brandWithBoard([moodImage('a', { model: GPT })])
  const finish = openRouter.hold(IMAGES_ROUTE)
  regenerateBrandMoodImage(id, 'a', GEMINI)
  // Waits until the image request is really out, so that its answer can still arrive after the
  // work has been given up.
  await until(() => openRouter.requestsTo(IMAGES_ROUTE).length > 0)
  // The redo has already emptied the file name on the board, so the snapshot has to fall back on
  // the earlier picture.
  assert.equal(getBrandSnapshot(id)?.moodImages?.[0]?.fileName, 'a.png', 'a pack takes what is there')

  // Plays the clean-up for work cut short by an exit, while the held request is still open.
  failOrphanedBrandWork()
  const [kept] = board(id)
  assert.deepEqual([kept?.status, kept?.fileName, kept?.model], ['completed', 'a.png', GPT])
  assert.deepEqual([getBrand(id)?.status, getBrand(id)?.generationError], ['done', BRAND_WORK_LOST_ERROR])
  // The failed order keeps the picture and the model asked for, not GPT, which the restored
  // picture has again.
  assert.deepEqual(getBrand(id)?.failedOrder, { kind: 'redo', images: [{ id: 'a', modelId: GEMINI }] })
  // The late answer now arrives. It replaces the restored picture and clears the error.
  finish()
  await until(() => board(id)[0]?.model === GEMINI)
  assert.match(board(id)[0]?.fileName ?? '', /^brand-/)
  assert.equal(getBrand(id)?.generationError, null)
})

test('pictures can be added while others are drawn, and the last one settles the brand', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  const finish = openRouter.hold(IMAGES_ROUTE)
  generateBrandCustomImages(id, order({ generations: 1 }))
  const second = generateBrandCustomImages(id, order({ generations: 1, prompt: 'A boat' }))
  assert.equal(second?.moodImages?.length, 3)
  // Adding pictures is allowed while others are drawn, but redrawing the whole board is not.
  assert.throws(() => regenerateBrandImages(id), { message: 'Wait for the current images to finish.' })
  finish()
  // If the first finished picture settled the brand, the other could still be processing here.
  await settled(id)
  assert.ok(board(id).every(({ status }) => status === 'completed'))
})

test('four planned pictures are added for one order, and four more once it is no double click', async (t) => {
  // Only Date is mocked. Real timers keep running, so the polling in settled still works.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() })
  const { id } = brandWithBoard([moodImage('old')])
  assert.equal(generateMoreBrandImages(id)?.status, 'generating')
  // A blank request counts as none, so this repeats the order above: 1 and 4 pictures make 5, not
  // 9.
  generateMoreBrandImages(id, '  ')
  await settled(id)
  assert.deepEqual(
    board(id).map(({ status }) => status),
    Array.from({ length: 5 }, () => 'completed'),
  )
  assert.ok(getBrand(id)?.creativePlatform)
  // The page sends a number with each order of its own.
  generateMoreBrandImages(id, null, 1)
  await settled(id)
  assert.equal(board(id).length, 9)
  // Moves the clock past the time in which an equal order is taken for a double click. The call
  // below has no number, like the first, and still adds four.
  t.mock.timers.tick(8_001)
  generateMoreBrandImages(id)
  await settled(id)
  assert.equal(board(id).length, 13)
})

test('pictures that were thought up reach the board also when the disk takes nothing for a while', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'place' } }))
  // The last look at the prompts.
  openRouter.answerOnce(DECISIONS_ROUTE, () => {
    // Not awaited, so the disk starts refusing just as this answer goes out, and the new pictures
    // have to be stored while it does.
    void whileDiskRefuses()
    return decisionAnswer({})
  })
  generateMoreBrandImages(id)
  await settled(id)
  assert.equal(board(id).length, 5)
})

test('a written request decides what is added, and whether it shows the logo', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  const answer = decisionAnswer({ count: { score: 1 }, wantsLogo: { noul: 0.9 }, dept_G: { score: 3 } })
  // First the model reads the brand, then the request.
  openRouter.answerOnce(DECISIONS_ROUTE, answer)
  openRouter.answerOnce(DECISIONS_ROUTE, answer)
  generateMoreBrandImages(id, 'Two shirts with our logo')
  await settled(id)
  // Both new pictures take their department and the logo from the answer. The old one has none of
  // these fields.
  assert.deepEqual(
    board(id).map(({ department, useLogo, referenceFileNames }) => [department, useLogo, referenceFileNames]),
    [
      ['G', true, ['logo.png']],
      ['G', true, ['logo.png']],
      [undefined, undefined, undefined],
    ],
  )
})

test('a batch that cannot be written leaves its reason on the brand', async () => {
  const { id } = brandWithBoard([moodImage('old')])
  openRouter.answerOnce(CHAT_ROUTE, { status: 400, body: { error: { message: 'No.' } } })
  generateMoreBrandImages(id)
  await settled(id)
  // The dot after the colon demands at least one character, so a message without a reason would
  // not match.
  assert.match(getBrand(id)?.generationError ?? '', /^Could not apply the brand style: ./)
  assert.equal(board(id).length, 1)
})
