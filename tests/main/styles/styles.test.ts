import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import {
  createStyle,
  dropStyleAttempt,
  regenerateStyle,
  retryStyle,
  styleCostCents,
} from '#main/styles/style-builds.ts'
import { readStyleAnalysis } from '#main/styles/style-analysis.ts'
import {
  deleteStyle,
  getStyle,
  getStyleSnapshot,
  insertStyle,
  migrateStyles,
  normalizeSourceNames,
  patchStyleWork,
} from '#main/styles/style-store.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { deleteMediaFile } from '#main/media/media-files.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { parseDna } from '#shared/styles/style-dna.ts'
import { type Style, styleWork } from '#shared/styles/styles.ts'
import { replyAsStyleAnalyst } from '#stand-ins/creator-models.ts'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { until } from '../../support/until.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter, chats, events } = await openBrandStudio()
const SOURCES = ['one.png', 'two.png', 'three.png', 'four.png']
migrateStyles()

before(async () => {
  for (const [index, name] of SOURCES.entries()) await addSource(name, 50 * index)
})
beforeEach(() => {
  mock.method(console, 'error', () => {})
})

async function addSource(name: string, red: number): Promise<void> {
  const background = { r: red, g: 90, b: 120 }
  const image = sharp({ create: { width: 40, height: 30, channels: 3, background } })
  await writeGeneratedMediaFile(name, await image.png().toBuffer())
}

/**
 * The cast hides that getStyle gives null for an unknown id, so this is only for styles that
 * exist.
 */
const find = (id: string) => getStyle(id) as Style
/**
 * Asks styleWork and not the style's own status, because a finished style stays 'done' while a new
 * attempt is running. The extra turn of the event loop lets work that follows the last status
 * change run before the test goes on.
 */
const settled = (id: string) =>
  until(() => ['done', 'error'].includes(styleWork(find(id)).status)).then(() => new Promise(setImmediate))
const analysis = () => JSON.parse(replyAsStyleAnalyst('', '', ['x']))

test('a style is read from its images and drawn as a sheet, without those that do not fit', async () => {
  // Outliers count from 1 among the four images. 2.5 is not whole, 0 is too low and 7 too high,
  // which leaves [2, 2].
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...analysis(), outliers: [2, 2.5, 0, 7, 2] }))
  // ' one.png ' is trimmed and then equals the first of SOURCES, and the number, the empty name
  // and the path are dropped, so four images remain.
  const { id, status } = createStyle({
    sourceFileNames: [' one.png ', ...SOURCES, 7, '', '../up.png'],
    focus: 'the  light\nonly',
    locale: 'pl-PL',
  })
  assert.equal(status, 'analyzing')
  await settled(id)
  const style = find(id)
  assert.deepEqual([style.error, style.status, style.outliers], [null, 'done', [2, 2]])
  assert.match(String(style.sheetFileName), /^style-/)
  const [question] = chats()
  assert.match(question?.system ?? '', /"the light only"[\s\S]+one line in Polish/)
  assert.equal(question?.images.length, 4)
  const [request] = openRouter.requestsTo(IMAGES).map(({ json }) => json as { input_references: unknown[] })
  // Outlier 2 is named twice but removes one image, so three of the four are drawn from.
  assert.equal(request?.input_references.length, 3)
  assert.ok(events.some(({ channel }) => channel === 'style:updated'))

  openRouter.requests.length = 0
  // With asNew the result becomes a style of its own, and the one it came from keeps its sheet.
  const other = regenerateStyle({ id, sourceFileNames: SOURCES, focus: '', asNew: true })
  assert.notEqual(other.id, id)
  await settled(other.id)
  assert.equal(find(id).sheetFileName, style.sheetFileName)
})

test('a retry draws only the sheet when the images have been read, also from those that are left', async () => {
  await addSource('once.png', 200)
  // The reading succeeds and only the drawing fails, so the analysis is there for the retry.
  openRouter.answerOnce(IMAGES, { body: { data: [] } })
  const { id } = createStyle({ sourceFileNames: ['once.png', ...SOURCES] })
  await settled(id)
  assert.equal(find(id).error, 'No image returned.')
  // A whole build costs 17 + 8. Once the images have been read only the 17 for the sheet are left.
  assert.equal(styleCostCents(id), 17, 'and costs no more')
  await deleteMediaFile('once.png')
  // The retry starts at 'generating' and skips 'analyzing'. The check after it has to come before
  // the style settles, since only a running build refuses another one.
  assert.equal(retryStyle(id, 'en').status, 'generating')
  assert.throws(() => regenerateStyle({ id, sourceFileNames: SOURCES }), {
    message: 'This style is still being built.',
  })
  await settled(id)
  assert.deepEqual([find(id).status, chats().length], ['done', 1])
})

test('a finished style stays in use until the new one is drawn, and only what that lacks is bought again', async () => {
  const { id } = createStyle({ sourceFileNames: SOURCES, focus: 'the light' })
  await settled(id)
  const finished = find(id)
  const changed = { id, sourceFileNames: SOURCES.slice(1), focus: 'the grain' }
  // The style as it appears in use. The attempt and the time of change may differ while a new
  // version is built, so both are evened out and everything else must equal the finished style.
  const inUse = () => ({ ...find(id), attempt: null, updatedAt: finished.updatedAt })

  // Without credit, before anything was read.
  openRouter.answerOnce(CHAT_ROUTE, refusal(402, 'Insufficient credits'))
  regenerateStyle(changed)
  assert.deepEqual(inUse(), finished)
  await settled(id)
  // The failure belongs to the attempt; the style itself is still done, with its old sheet.
  assert.deepEqual([inUse(), find(id).attempt?.status], [finished, 'error'])
  assert.deepEqual(dropStyleAttempt(id).attempt, null)

  // Read, but not drawn; then the studio ends.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...analysis(), name: 'Later' }))
  openRouter.answerOnce(IMAGES, { body: { data: [] } })
  regenerateStyle(changed)
  await settled(id)
  // Puts the failed attempt back to 'generating', as if the studio had ended in the middle of
  // drawing. migrateStyles then marks it as interrupted and must not touch the finished style
  // around it.
  patchStyleWork(id, { status: 'generating' })
  migrateStyles()
  assert.deepEqual([inUse(), find(id).attempt?.error], [finished, 'interrupted'])
  // Checks that the key itself is absent, not merely null.
  assert.equal('attempt' in Object(getStyleSnapshot(id)), false)

  openRouter.requests.length = 0
  // The attempt had already been read, so the retry only draws. On success its name, focus and
  // sheet replace the old ones, the attempt is cleared, and the emptied log shows no further chat.
  retryStyle(id, 'en')
  assert.throws(() => dropStyleAttempt(id), { message: 'This style is still being built.' })
  await settled(id)
  const { status, attempt, name, focus, sheetFileName } = find(id)
  assert.deepEqual([status, attempt, name, focus, chats().length], ['done', null, 'Later', 'the grain', 0])
  assert.notEqual(sheetFileName, finished.sheetFileName)
})

test('what the model said stays when it cannot be used, and a deleted style stays gone', async () => {
  // Valid JSON without a palette: the build fails, but the raw text is kept beside the error.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('{"dna":{}}'))
  const { id } = createStyle({ sourceFileNames: SOURCES })
  await settled(id)
  assert.deepEqual(
    [find(id).error, find(id).analysisRaw],
    ['The analysis returned no palette.', '{"dna":{}}'],
  )

  // Holds back the answer, so that the style can be deleted while its reading is under way.
  // Waiting for the second chat, after the one of the failed style above, makes sure that the
  // request has gone out before the deletion.
  const release = openRouter.hold(CHAT_ROUTE)
  const { id: gone } = createStyle({ sourceFileNames: SOURCES })
  await until(() => chats().length === 2)
  assert.ok(deleteStyle(gone))
  events.length = 0
  release()
  // There is no state to wait for when nothing should happen, so a fixed pause gives a late write
  // or event time to show up.
  await new Promise((resolve) => setTimeout(resolve, 100))
  assert.deepEqual([getStyle(gone), events.filter(({ channel }) => channel === 'style:updated')], [null, []])
})

test('an image that was deleted after it was chosen is named, and no model is asked', async () => {
  // The missing name is accepted at creation and only found out when the build begins.
  const { id } = createStyle({ sourceFileNames: ['gone.png', ...SOURCES] })
  await settled(id)
  assert.deepEqual([find(id).error, chats().length], ['Reference file not found: gone.png', 0])
})

test('an analysis is cut to what a style holds', () => {
  const sentence = (length: number) => `${'a'.repeat(length - 1)}.`
  // The 4 is the number of images that the analysis is about.
  const read = (changes: object) => readStyleAnalysis({ ...analysis(), ...changes }, 4)
  // Two of the fifteen are blank, which leaves thirteen, one more than the twelve that are kept.
  const motifs = Array.from({ length: 15 }, (_, index) => (index < 2 ? '' : `motif ${index}`))
  const { name, directive, dna } = read({
    name: ' ',
    directive: `${sentence(500)}${sentence(400)}`,
    dna: { ...analysis().dna, recurringMotifs: motifs },
  })
  // The directive has 900 characters in two sentences and is cut to the first, which is exactly
  // 500 long. A blank name becomes 'Style'.
  assert.deepEqual([name, directive.length, dna.recurringMotifs.length], ['Style', 500, 12])
  const [last] = dna.palette.slice(-1)
  // A hex value without # is not accepted, and the last palette colour takes its place. A valid
  // one is kept in capitals and, lacking a name, is called neutral.
  const gutter = (hex: string) =>
    read({ sheet: { ...analysis().sheet, gutter: { name: '', hex } } }).sheetPrompt
  assert.ok(gutter('FFFFFF').includes(`gutter of ${last?.name} ${last?.hex}`))
  assert.ok(gutter('#ffffff').includes('gutter of neutral #FFFFFF'))
  assert.throws(() => read({ sheet: {} }), { message: 'The analysis returned an incomplete style sheet.' })
})

test('what an exit interrupts has failed at the next start, and damaged rows can be read', () => {
  // Three names, but only two different ones, and duplicates do not count towards the minimum.
  assert.throws(() => createStyle({ sourceFileNames: ['one.png', 'one.png', 'two.png'] }), {
    message: 'At least 3 images are required.',
  })
  assert.equal(normalizeSourceNames(Array.from({ length: 12 }, (_, index) => `gone-${index}.png`)).length, 9)
  // The colour that was the largest before others were merged stays the dominant one.
  const dna = parseDna({
    palette: [
      { name: 'Ink', hex: '#111111', share: 40 },
      { name: 'Cream', hex: '#F4EBDD', share: 35 },
      { name: 'Bone', hex: '#F6EEDF', share: 25 },
    ],
  })
  const { id } = insertStyle({ status: 'generating', name: 'Dusk', dna })
  migrateStyles()
  assert.deepEqual([find(id).status, find(id).error, find(id).dna], ['error', 'interrupted', dna])
  // Cream and Bone are nearly alike, and together their share of 60 would exceed Ink's 40. Ink has
  // to stay first all the same.
  assert.equal(dna?.palette[0]?.name, 'Ink')
})

test('a style costs what the model asks that draws its sheet, and not the first of the catalogue', () => {
  assert.equal(styleCostCents(), 17 + 8)
})

test('without a model that can draw the sheet, no images are read and no style loses its sheet', async () => {
  const { id } = createStyle({ sourceFileNames: SOURCES })
  await settled(id)
  const style = find(id)
  // Inserted directly as failed, so that there is something to retry without another build.
  const { id: failed } = insertStyle({ status: 'error', sourceFileNames: SOURCES })
  openRouter.requests.length = 0
  // Only now, because the style above needed a model to get its sheet.
  getDatabase().exec("UPDATE admin_models SET supported_parameters = '{}'")
  const attempts = [
    () => createStyle({ sourceFileNames: SOURCES }),
    () => regenerateStyle({ id, sourceFileNames: SOURCES }),
    () => retryStyle(failed, 'en'),
  ]
  for (const attempt of attempts) {
    assert.throws(attempt, { message: 'No image model that accepts reference images is enabled.' })
  }
  // The finished style is compared as a whole, so even a changed time or an attempt left behind
  // would be noticed.
  assert.deepEqual([find(id), find(failed).status, chats().length], [style, 'error', 0])
})
