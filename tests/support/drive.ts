import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setOnlineCheck } from '#desktop/network.ts'
import { setOpener } from '#desktop/shell.ts'
import type { DriveStatusEvent } from '#bridge/drive-status.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { connectDrive } from '#main/drive/drive-connection.ts'
import { stopDriveWorker } from '#main/drive/upload-worker.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { answerConsent, startGoogle, type Consent, type GoogleService } from '#stand-ins/google.ts'
import { insertRow } from './generated-images.ts'
import { openTestStudio } from './studio.ts'

export interface DriveStudio {
  google: GoogleService
  /** What the windows were told, one after the other. */
  events: DriveStatusEvent[]
  close: () => Promise<void>
}

/** A studio's drive inside this process, with a Google that keeps what it gets. */
export async function openDriveStudio(): Promise<DriveStudio> {
  const studio = openTestStudio()
  runMigrations(migrateStores)
  const google = await startGoogle()
  Object.assign(process.env, google.environment)
  setOnlineCheck(() => true)
  const events: DriveStatusEvent[] = []
  setBroadcastTarget((_channel, status) => {
    const { event } = status as { event?: DriveStatusEvent }
    if (event) events.push(event)
    return []
  })
  return {
    google,
    events,
    close: async () => {
      stopDriveWorker()
      await google.close()
      studio.close()
    },
  }
}

/** The whole way of a sign-in, with what people choose in their browser. `page` is what its tab shows in the end. */
export async function signIn(consent?: Consent) {
  let tab: Promise<Response> | undefined
  setOpener({
    open: async (address) => {
      tab = answerConsent(address, consent)
    },
    reveal: async () => {},
  })
  const answer = await connectDrive({ successTitle: 'All done', scopeMissingTitle: 'Tick the box' })
  return { answer, page: tab ? await (await tab).text() : '' }
}

/** A picture as if it had just been made. Answers the id of its record. */
export function makePicture(fileName: string, content: Uint8Array | string, brandIds: string[] = []): string {
  mkdirSync(getMediaDirectory(), { recursive: true })
  writeFileSync(join(getMediaDirectory(), fileName), content)
  const id = randomUUID()
  insertRow(id, { status: 'completed', file_name: fileName, brand_ids: JSON.stringify(brandIds) })
  return id
}
