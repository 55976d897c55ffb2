/*
 * Makes three comparisons around the uploads to Drive: a large file through the queue against bare
 * requests, the library page with an account against one without, and small requests during
 * uploads against the same at rest. The first has a test studio in this process and a child
 * process that answers for Google, and ends both before the others begin. The other two share the
 * prepared studios. The request comparison comes last, because it fills the queue and changes how
 * Google's routes answer.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { setOnlineCheck } from '#desktop/network.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { closeDatabase, getDatabase } from '#main/core/database/database.ts'
import { getAccountSummary } from '#main/drive/drive-account.ts'
import { reserveFileId } from '#main/drive/drive-files.ts'
import { rootFolderId } from '#main/drive/known-folders.ts'
import { DRIVE_CHUNK_BYTES } from '#main/drive/drive-limits.ts'
import { enqueueDriveUploadForGeneratedFile } from '#main/drive/queue-files.ts'
import { startSession } from '#main/drive/upload-file.ts'
import { countUploads } from '#main/drive/upload-queue.ts'
import { stopDriveWorker } from '#main/drive/upload-worker.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { answerConsent } from '#stand-ins/google.ts'
import type { Answer, ReceivedRequest } from '#stand-ins/stand-in.ts'
import { prepareStudio, type PreparedStudio } from '../end-to-end/support/prepared-studio.ts'
import type { StudioWindow } from '../end-to-end/support/studio-window.ts'
import { makePicture, signIn } from '../support/drive.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { openTestStudio } from '../support/studio.ts'
import { until } from '../support/until.ts'
import { ratioOfTimes, report } from './limits.ts'
import { screenMs } from './painted-pictures.ts'

const LARGE_FILE = 'gen-large.png'
const LARGE_BYTES = 100_000_000
const SMALL_FILES = 500
const SMALL_BYTES = 1_000_000
/** Few lines to Google are this quick. Without any wait, sending alone would keep a processor busy. */
const QUICK_ANSWER_MS = 100

report('100 MB through the queue against its pieces sent by bare `fetch`', await largeFileRatio(), 1.5)

const without = await prepareLibrary()
const withAccount = await prepareLibrary()
await connect(withAccount.window)
report("the library's first page with an account against one without", await libraryRatio(), 1.3)
await without.studio.close()
report(`a small request while ${SMALL_FILES} files go up against one at rest`, await requestRatio(), 2)
await withAccount.studio.close()

async function largeFileRatio(): Promise<number> {
  // In a process of its own the server does not compete with the upload for this event loop. Its
  // first message carries the environment variables, which are set before the studio opens and
  // signs in.
  const google = fork(join(import.meta.dirname, 'google-process.ts'))
  const [environment] = (await once(google, 'message')) as [Record<string, string>]
  Object.assign(process.env, environment)
  const studio = openTestStudio()
  runMigrations(migrateStores)
  setOnlineCheck(() => true)
  await signIn()
  const recordId = makePicture(LARGE_FILE, Buffer.alloc(LARGE_BYTES, 7))
  const path = join(getMediaDirectory(), LARGE_FILE)

  // Filled anew by the preparation below. The bare side reads it inside an arrow function, so it
  // gets the current session and not the empty text from here.
  let session = ''
  const ratio = await ratioOfTimes(
    10,
    async () => {
      enqueueDriveUploadForGeneratedFile(recordId, LARGE_FILE)
      // Holds for one finished upload only, so it relies on the preparation having emptied the
      // table. With a row left from an earlier run the count would go from 1 to 2.
      await until(() => countUploads().done === 1)
    },
    () => sendBare(path, session),
    async () => {
      google.send('forget the files')
      // Waits for the server's reply, so that the new session is not opened while the old files
      // are still being forgotten.
      await once(google, 'message')
      getDatabase().exec('DELETE FROM drive_uploads')
      session = await openSession(path)
    },
  )
  // The worker stops first, while the server it talks to and the studio's database are still
  // there.
  stopDriveWorker()
  google.kill()
  studio.close()
  return ratio
}

async function openSession(path: string): Promise<string> {
  // Nothing aborts this signal; the calls below merely take one.
  const { signal } = new AbortController()
  const fileId = await reserveFileId(signal)
  const folderId = rootFolderId(getAccountSummary()?.accountSub ?? '') ?? ''
  const file = { path, name: 'bare.png', mimeType: 'image/png', folderId, fileId, uploadId: '', signal }
  return startSession(file, LARGE_BYTES)
}

async function sendBare(path: string, session: string): Promise<void> {
  const file = await open(path)
  // Pieces go one after the other, as a resumable session takes them in order. The last one may be
  // shorter, and because the end of a range is inclusive, it closes with `99999999/100000000`.
  for (let start = 0; start < LARGE_BYTES; start += DRIVE_CHUNK_BYTES) {
    const piece = Buffer.allocUnsafeSlow(Math.min(DRIVE_CHUNK_BYTES, LARGE_BYTES - start))
    await file.read(piece, 0, piece.length, start)
    const range = `bytes ${start}-${start + piece.length - 1}/${LARGE_BYTES}`
    const response = await fetch(session, { method: 'PUT', headers: { 'content-range': range }, body: piece })
    // Reading the answer to its end frees the connection for the next piece.
    await response.text()
  }
  await file.close()
}

async function prepareLibrary(): Promise<{ studio: PreparedStudio; window: StudioWindow }> {
  const studio = await prepareStudio()
  await fillSampleLibrary(200)
  return { studio, window: await studio.open() }
}

async function connect({ page, openings }: StudioWindow): Promise<void> {
  // Not awaited yet: the promise settles after the consent, which is given two lines further down.
  // Awaiting it here would wait for an answer that nobody gives.
  const connected = page.evaluate(() => window.appBridge.connectDrive({}))
  await until(() => openings().length > 0)
  await answerConsent(String(openings()[0]?.['open']))
  await connected
}

async function libraryRatio(): Promise<number> {
  const library = { route: '#/library', pictures: 'td img', count: 10 }
  const times: [withAccount: number[], without: number[]] = [[], []]
  for (let round = 0; round < 24; round += 1) {
    times[0].push(await screenMs(withAccount.window.page, library))
    times[1].push(await screenMs(without.window.page, library))
  }
  return usual(times[0]) / usual(times[1])
}

/** The quieter runs: the others tell more about what else the computer was doing. */
function usual(times: number[]): number {
  // Takes the value a quarter of the way up: index 6 of 24 rounds, index 50 of 200 series. An
  // empty list gives `NaN`.
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 4)] ?? NaN
}

async function requestRatio(): Promise<number> {
  const { google } = withAccount.studio.services
  for (const route of [
    'GET /drive/v3/files/*',
    'GET /drive/v3/files/generateIds',
    'POST /upload/drive/v3/files',
  ]) {
    google.answer(route, async (request) => {
      await wait(QUICK_ANSWER_MS)
      // `serve` runs first, as an argument, and still sees the full body. Only then is the content
      // dropped.
      return forgetContent(request, google.serve(request))
    })
  }
  const content = Buffer.alloc(SMALL_BYTES, 7)
  const names = Array.from({ length: SMALL_FILES }, (_, index) => `gen-small-${index}.png`)
  for (const name of names) makePicture(name, content)
  closeDatabase()
  // The function is sent to the page as source, so it can use its argument and the page's globals
  // but none of the constants up here.
  const { rest, busy } = await withAccount.window.page.evaluate(timeRequests, names)
  return usual(busy) / usual(rest)
}

/** Half a gigabyte at which nobody looks again. */
function forgetContent(request: ReceivedRequest, answer: Answer): Answer {
  request.body = new Uint8Array()
  for (const file of withAccount.studio.services.google.drive.files.values()) file.content = request.body
  return answer
}

/** Runs in the page: how long fifty small requests take, at rest and while the files go up. */
async function timeRequests(fileNames: string[]): Promise<{ rest: number[]; busy: number[] }> {
  const { appBridge } = window
  const fifty = async () => {
    const startedAt = performance.now()
    // One request waits for the one before, so a series is the sum of fifty round trips, which
    // evens out the coarse steps of a single short time.
    for (let count = 0; count < 50; count += 1) await appBridge.mediaFileExists('a.png')
    return performance.now() - startedAt
  }
  const rest: number[] = []
  for (let series = 0; series < 200; series += 1) rest.push(await fifty())
  await Promise.all(fileNames.map((name) => appBridge.syncDriveFile(name)))
  const busy: number[] = []
  for (let series = 0; series < 200; series += 1) busy.push(await fifty())
  const answer = await appBridge.getDriveStatus()
  // Had the queue run empty, the last series would have been measured at rest and the ratio would
  // look too good. The run fails instead of reporting it.
  if (!answer.ok || answer.status.counts.pending === 0) throw new Error('The files were through too early.')
  return { rest, busy }
}
