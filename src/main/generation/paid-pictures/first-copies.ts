import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { userDataPath } from '#desktop/app.ts'
import { flushFile } from '#main/core/flush-file.ts'
import { untilWritten } from '#main/media/atomic-write.ts'
import { releaseReserve } from '#main/media/disk-room.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { shortMediaId } from '#main/media/media-names.ts'
import { isWholeImage } from '#main/media/whole-image.ts'
import type { KeyColorName } from '#shared/generation/key-colors.ts'
import type { OpenRouterUsage } from '#shared/account/openrouter-errors.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import type { GeneratedImageRow } from '../generation-records.ts'

/** All that it takes to finish a paid picture, for this run or the next. */
export interface PictureNote {
  /** The name of its `PictureUse`. */
  use: string
  details: unknown
  /** The finished file's name without its ending. */
  stem: string
  /** What the service says that the picture is. */
  ext: string
  transparentBgColor: KeyColorName | null
  transparentNative: boolean
  transparentAutoCrop: boolean
  aspectRatio: string
  /** What the answer says of its cost. */
  usage: OpenRouterUsage | null
  /** The size of the whole picture. */
  bytes: number
  /** The record as it was: a power cut can take the database some seconds back. */
  record: GeneratedImageRow | null
}

/** A paid picture as it came, with its note beside it. */
export interface FirstCopy {
  recordId: string
  path: string
  note: PictureNote
}

export function firstCopyFolder(): string {
  return join(userDataPath(), 'paid-images')
}

/** Takes the pictures that the disk of the data folder has no room for. */
export function spareCopyFolder(): string {
  return join(getMediaDirectory(), '.paid-images')
}

const LONGEST_PAUSE_MS = 10_000

/** Resolves once the picture would outlive a power cut. While no disk takes it, it is tried again and again. */
export function writeFirstCopy(recordId: string, image: Buffer, note: PictureNote): Promise<FirstCopy> {
  return untilWritten(writeWhenPossible(recordId, image, note))
}

async function writeWhenPossible(recordId: string, image: Buffer, note: PictureNote): Promise<FirstCopy> {
  for (let pause = 100; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    const copy = writeNow(recordId, image, note) ?? (releaseReserve(), writeNow(recordId, image, note))
    if (copy && (await isFlushed(copy))) return copy
    await wait(pause)
  }
}

/** At once, not in turn with the files and pictures that other work is busy with: a crash could come first. */
function writeNow(recordId: string, image: Buffer, note: PictureNote): FirstCopy | null {
  for (const folder of [firstCopyFolder(), spareCopyFolder()]) {
    const copy = { recordId, path: join(folder, recordId), note }
    try {
      if (!existsSync(folder)) mkdirSync(folder)
      writeFileSync(notePath(copy.path), JSON.stringify(note))
      writeFileSync(copy.path, image)
      return copy
    } catch (error) {
      console.error('[paid-images]', recordId, error)
      removePieces(copy)
    }
  }
  return null
}

async function isFlushed(copy: FirstCopy): Promise<boolean> {
  try {
    await Promise.all([flushFile(notePath(copy.path)), flushFile(copy.path)])
    return true
  } catch (error) {
    console.error('[paid-images]', copy.recordId, error)
    removePieces(copy)
    return false
  }
}

/** A torn piece must not take the last room, which the next try may need. */
function removePieces({ path }: FirstCopy): void {
  for (const file of [path, notePath(path)]) {
    try {
      rmSync(file, { force: true })
    } catch {
      // The next start looks at it again.
    }
  }
}

export async function removeFirstCopy({ path }: Pick<FirstCopy, 'path'>): Promise<void> {
  // The note goes last: nobody would know what to do with a picture without one.
  for (const file of [path, notePath(path)]) await rm(file, { force: true }).catch(() => {})
}

function notePath(path: string): string {
  return `${path}.json`
}

/** The whole pictures that earlier runs have left in a folder. What was torn while it was written goes. */
export async function listFirstCopies(folder: string): Promise<FirstCopy[]> {
  const names = await readdir(folder).catch(() => [])
  const recordIds = new Set(names.map((name) => name.replace(/\.json$/, '')))
  const copies = await Promise.all([...recordIds].map((recordId) => readFirstCopy(folder, recordId)))
  return copies.filter((copy) => copy !== null)
}

async function readFirstCopy(folder: string, recordId: string): Promise<FirstCopy | null> {
  const path = join(folder, recordId)
  const note = parseRecordOrNull(await readFile(notePath(path), 'utf8').catch(() => null))
  const size = await stat(path).then(
    (file) => file.size,
    () => 0,
  )
  if (note && note['bytes'] === size) return { recordId, path, note: note as unknown as PictureNote }
  // A power cut can take the note alone.
  if (!note && size > 0 && (await isWholeImage(await readFile(path)))) {
    return { recordId, path, note: bareNote(size) }
  }
  await removeFirstCopy({ path })
  return null
}

/** Enough to bring a picture into the library. */
function bareNote(bytes: number): PictureNote {
  return {
    use: '',
    details: null,
    stem: `gen-${shortMediaId()}`,
    ext: 'png',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: false,
    aspectRatio: 'auto',
    usage: null,
    bytes,
    record: null,
  }
}
