import { readFile } from 'node:fs/promises'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { requireMediaFile } from '#main/media/media-files.ts'
import { isRecord, parseJsonOrNull, textOrEmpty } from '#shared/records.ts'
import { cleanupPackMedia, type PackMediaPlan, sha256 } from './pack-media.ts'

const KEY = 'pack_import_files'

interface ArrivingFile {
  name: string
  /** Of its bytes: another file may have got the name since. */
  sha256: string
}

/** Before the first byte, so that a crash leaves nothing that nobody knows of. */
export function noteArrivingFiles({ toWrite }: PackMediaPlan): void {
  const files = toWrite.map(({ name, bytes }) => ({ name, sha256: sha256(bytes) }))
  setSetting(KEY, JSON.stringify(files))
}

/** Part of the transaction that stores what the files belong to. */
export function forgetArrivingFiles(): void {
  setSetting(KEY, '')
}

export function readArrivingFiles(): ArrivingFile[] {
  const noted = parseJsonOrNull(getSetting(KEY))
  return (Array.isArray(noted) ? noted : [])
    .filter(isRecord)
    .map((file) => ({ name: textOrEmpty(file['name']), sha256: textOrEmpty(file['sha256']) }))
}

export async function removeNotedFiles(files: readonly ArrivingFile[]): Promise<void> {
  for (const file of files) {
    const digest = await requireMediaFile(file.name)
      .then((path) => readFile(path))
      .then(sha256, () => null)
    if (digest === file.sha256) await cleanupPackMedia([file.name])
  }
}
