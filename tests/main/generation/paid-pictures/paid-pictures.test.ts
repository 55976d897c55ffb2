/*
 * Puts obstacles in the way of a paid picture, such as a locked database, blocked folders, too
 * little space or a drive that is gone, and checks that it is kept until it can be stored. The
 * tests order through one helper and then watch records, events, requests and folders. They share
 * one studio and its data folder, so what one test leaves is there for the next: some rely on it,
 * others leave it out of their comparison.
 */
import assert from 'node:assert/strict'
import { globSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { dirname, join } from 'node:path'
import { after, before, beforeEach, mock, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { getGeneratedImage } from '#main/generation/generation-records.ts'
import { clearLeftovers } from '#main/generation/paid-pictures/leftovers.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { finishedRecords } from '../../../support/generations.ts'
import { openSpendingStudio } from '../../../support/spending.ts'
import { until } from '../../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, events, userData, close } = await openSpendingStudio()
// A temporary folder of its own: other tests leave and remove files in the common one.
const temporary = join(userData, 'tmp')
process.env['TMPDIR'] = temporary
mkdirSync(temporary)
after(close)
migrateMediaTags()
before(() => addOpenRouterKey(STAND_IN_KEY))
beforeEach(() => {
  for (const list of [events, openRouter.requests]) list.length = 0
  // Keeps the errors provoked here out of the test output.
  mock.method(console, 'error', () => {})
})

const picture = await sharp({ create: { width: 90, height: 60, channels: 3, background: '#a02010' } })
  .png()
  .toBuffer()

let orders = 0

/**
 * Orders one picture under a new prompt and returns the id of its job, or fails the test if the
 * order is refused.
 */
function order(): string {
  orders += 1
  const modelId = 'google/gemini-3.1-flash-image'
  const answer = startGenerationBatch({ prompt: `Cat ${orders}`, modelId, aspectRatio: '3:2' })
  return answer.ok ? answer.jobIds[0]! : assert.fail(answer.error)
}

test('a picture for which the database has no room stands in the library, and its record follows', async () => {
  // The database stops taking writes only when the request comes in, so the record already exists
  // as processing and just its completion is blocked.
  openRouter.answerOnce(IMAGES_ROUTE, () => {
    getDatabase().exec('PRAGMA query_only = ON')
    return { body: { id: 'gen-1', data: [{ b64_json: picture.toString('base64') }], usage: { cost: 0.04 } } }
  })
  const id = order()
  const stored = () => globSync('gen-*', { cwd: getMediaDirectory() })
  await until(() => stored().length === 1)
  // Time for a wrong outcome to show: the file stands in the library, but the record may neither
  // fail nor be announced.
  await wait(150)
  assert.equal(getGeneratedImage(id)?.status, 'processing')
  assert.deepEqual(events, [])
  getDatabase().exec('PRAGMA query_only = OFF')
  const [record] = await finishedRecords([id])
  assert.deepEqual([record?.status, record?.costUsd, record?.error], ['completed', 0.04, null])
  assert.deepEqual(stored(), [record?.fileName])
  // The first copy may go only after the record is complete, so this folder empties last.
  await until(() => readdirSync(join(userData, 'paid-images')).length === 0)
})

test('a picture that no disk has room for waits for one, whichever it is', async () => {
  const usual = join(userData, 'paid-images')
  // Without force this needs the folder to exist; the test before has left it there, empty.
  rmSync(usual, { recursive: true })
  const spare = join(getMediaDirectory(), '.paid-images')
  for (const path of [usual, spare]) writeFileSync(path, 'No folder can be made where a file lies.')
  const id = order()
  await until(() => openRouter.requests.length > 0)
  await wait(150)
  assert.equal(getGeneratedImage(id)?.status, 'processing')
  // Only the spare place becomes free; the usual one stays blocked until the record is complete.
  // The picture must therefore have gone by way of the spare folder.
  rmSync(spare)
  const [record] = await finishedRecords([id])
  rmSync(usual)
  assert.equal(record?.status, 'completed')
  await until(() => readdirSync(spare).length === 0)
})

test('as many pictures are bought at once as the disk has room for', async () => {
  // Block size times free blocks makes 60,000,000 bytes. The figure stays the same throughout, so
  // the third order can be refused only if the two already running are counted against it.
  const room = { blocks: 1e6, bsize: 4096, bavail: 60_000_000 / 4096 }
  const statfs = mock.method(fsPromises, 'statfs', async () => room)
  // Carries the mock over to modules that import statfs by name; the second call takes it back in
  // the same way.
  syncBuiltinESMExports()
  const records = await finishedRecords([order(), order(), order()])
  statfs.mock.restore()
  syncBuiltinESMExports()
  assert.deepEqual(
    records.map(({ status }) => status),
    ['completed', 'completed', 'failed'],
  )
  assert.match(records[2]?.error ?? '', /cannot be written to \(not enough free space for another image\)/)
})

test('what crashes have left is cleared away, but no picture', async () => {
  const media = getMediaDirectory()
  const half = picture.subarray(0, picture.length / 2)
  const otherPicture = await sharp(picture).negate().png().toBuffer()
  const cutout = join(temporary, 'corvane-cutout-abc123')
  mkdirSync(cutout)
  // Empty files, a whole and a torn part file, two copies beside a finished picture, one different
  // and one the same, a torn file under its final name, and a working folder with a source.
  const left: [path: string, content: Buffer | string][] = [
    [join(media, '.ostrivel-write-test-1-ab'), ''],
    [join(media, 'gen-empty.png'), ''],
    [join(media, 'gen-unnamed.png'), ''],
    [join(media, '.gen-unnamed.png.0123abcd.part'), picture],
    [join(media, '.gen-torn.png.0123abcd.part'), half],
    [join(media, 'pose-1.png'), picture],
    [join(media, '.pose-1.png.0123abcd.part'), otherPicture],
    [join(media, '.pose-1.png.4567abcd.part'), picture],
    [join(media, 'half-but-named.png'), half],
    [join(cutout, 'source'), picture],
  ]
  // Everything in the list is made an hour old. The empty gen-being-written.png keeps its fresh
  // time and must survive, while the equally empty gen-empty.png goes.
  const earlier = new Date(Date.now() - 3_600_000)
  for (const [path, content] of left) {
    writeFileSync(path, content)
    utimesSync(path, earlier, earlier)
  }
  // Writing the source changed the time of the folder, so the folder is set back last.
  utimesSync(cutout, earlier, earlier)
  writeFileSync(join(media, 'gen-being-written.png'), '')
  // Pictures and the spare folder from earlier tests are left out of the comparison.
  const others = readdirSync(media).filter((name) => /^gen-m|^\.paid/.test(name))

  await clearLeftovers()
  assert.deepEqual(
    readdirSync(media).filter((name) => !others.includes(name)),
    ['gen-being-written.png', 'gen-unnamed.png', 'half-but-named.png', 'pose-1.png'],
  )
  // The whole part file has taken the place of the empty file whose name it carries.
  assert.deepEqual(readFileSync(join(media, 'gen-unnamed.png')), picture)
  assert.deepEqual(readdirSync(temporary), [])
  const found = readdirSync(join(userData, 'unsaved-images'))
  // Cuts the changing part out of the names, from the first hyphen to the last dot.
  assert.deepEqual(
    found.map((name) => name.replace(/-.+\./, '.')),
    ['found.png', 'found.png'],
  )
})

test('nothing is written to the empty mount point of a drive that is gone', async () => {
  const folder = join(userData, 'drive', 'pictures')
  mkdirSync(folder, { recursive: true })
  setSetting('media_directory', folder)
  // The parent is an ordinary folder with nothing mounted on it, which stands for a drive that is
  // not connected.
  setSetting('media_directory_mount', dirname(folder))
  const [refused] = await finishedRecords([order()])
  assert.match(
    refused?.error ?? '',
    /cannot be written to \(The drive with the media folder is not connected\.\)/,
  )
  // Refused before anything is bought, and nothing was written to the folder.
  assert.deepEqual([openRouter.requests.length, readdirSync(folder)], [0, []])
  // The user has copied the folder to this disk.
  writeFileSync(join(folder, 'gen-old.png'), picture)
  // The mount setting is unchanged; the picture now lying in the folder is enough for it to be
  // accepted.
  const [record] = await finishedRecords([order()])
  assert.equal(record?.status, 'completed')
})

test('a picture waits for a drive that is gone for a moment, instead of being bought again', async () => {
  const folder = join(userData, 'network drive', 'pictures')
  mkdirSync(folder, { recursive: true })
  setSetting('media_directory', folder)
  setSetting('media_directory_mount', '')
  // Holds the answer back, so that the drive can disappear between the order and the arrival of
  // the picture.
  const arrive = openRouter.hold(IMAGES_ROUTE)
  const id = order()
  await until(() => openRouter.requestsTo(IMAGES_ROUTE).length > 0)
  setSetting('media_directory_mount', dirname(folder))
  arrive()
  // The cost in the record shows that the answer has been read. The pause after it gives a wrong
  // failure time to appear before the drive returns.
  await until(() => getGeneratedImage(id)?.costUsd != null)
  await wait(300)
  setSetting('media_directory_mount', '')
  const [record] = await finishedRecords([id])
  assert.deepEqual([record?.status, record?.error], ['completed', null])
})
