import { once } from 'node:events'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { setOnlineCheck } from '#desktop/network.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { DRIVE_CHUNK_BYTES } from '#main/drive/drive-limits.ts'
import { rootFolderId } from '#main/drive/drive-folders.ts'
import { enqueueDriveUploadForGeneratedFile } from '#main/drive/queue-files.ts'
import { startSession } from '#main/drive/upload-file.ts'
import { countUploads } from '#main/drive/upload-queue.ts'
import { stopDriveWorker } from '#main/drive/upload-worker.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { answerConsent, MIRA } from '#stand-ins/google.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import type { StudioWindow } from '../end-to-end/support/studio-window.ts'
import { makePicture, signIn } from '../support/drive.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { openTestStudio } from '../support/studio.ts'
import { until } from '../support/until.ts'
import { median, ratioOfTimes, report } from './limits.ts'
import { screenMs } from './painted-pictures.ts'

const LARGE_FILE = 'gen-large.png'
const LARGE_BYTES = 100_000_000
const SMALL_FILES = 500
const SMALL_BYTES = 1_000_000
const ROUNDS = 15

report('100 MB through the queue against its pieces sent by bare `fetch`', await largeFileRatio(), 1.3)

const [plain, connected] = [await prepareStudio(), await prepareStudio()]
await fillSampleLibrary(200)
const [plainWindow, window] = [await plain.open(), await connected.open()]
report(
  "the library's first page with an account against one without",
  await libraryRatio(window, plainWindow),
  1.2,
)
await plain.close()
report(`a small request while ${SMALL_FILES} files go up against one at rest`, await requestRatio(window), 2)
await connected.close()

async function largeFileRatio(): Promise<number> {
  // In a thread of its own, so that Google's work doesn't count as the studio's.
  const google = new Worker(new URL('./google-thread.ts', import.meta.url))
  const [environment] = (await once(google, 'message')) as [Record<string, string>]
  Object.assign(process.env, environment)
  const studio = openTestStudio()
  runMigrations(migrateStores)
  setOnlineCheck(() => true)
  await signIn()
}
