import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { userDataPath } from '#desktop/app.ts'
import { ownTurn } from '#main/core/openrouter/own-turn.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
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
  usage: OpenRouterUsage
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

const writing = new Set<Promise<unknown>>()

/** Resolves once the picture would outlive a power cut, with null when no disk takes it. */
export function writeFirstCopy(
  recordId: string,
  image: Buffer,
  note: PictureNote,
): Promise<FirstCopy | null> {
  const written = writeWherePossible(recordId, image, note).finally(() => writing.delete(written))
  writing.add(written)
  return written
}

/** For the end of the application: what has arrived by now is written down. */
export async function firstCopiesWritten(): Promise<void> {
  // Large answers wait for each other before they get here.
  await ownTurn()
  await Promise.all(writing)
}

async function writeWherePossible(
  recordId: string,
  image: Buffer,
  note: PictureNote,
): Promise<FirstCopy | null> {
  for (const folder of [firstCopyFolder(), spareCopyFolder()]) {
    const copy = { recordId, path: join(folder, recordId), note }
    try {
      await mkdir(folder, { recursive: true })
      await writeBoth(copy, image)
      return copy
    } catch (error) {
      console.error('[paid-images]', recordId, error)
      // A torn piece must not take the last room.
      await removeFirstCopy(copy)
    }
  }
  return null
}

async function writeBoth({ path, note }: FirstCopy, image: Buffer): Promise<void> {
  const writes = await Promise.allSettled([
    writeFile(notePath(path), JSON.stringify(note), { flush: true }),
    writeFile(path, image, { flush: true }),
  ])
  for (const write of writes) if (write.status === 'rejected') throw write.reason
}

export async function removeFirstCopy({ path }: Pick<FirstCopy, 'path'>): Promise<void> {
  // The note goes last: a picture without one could only be guessed at.
  for (const file of [path, notePath(path)]) await rm(file, { force: true }).catch(() => {})
}

function notePath(path: string): string {
  return `${path}.json`
}

/** What earlier runs have left in a folder. */
export async function listFirstCopies(folder: string): Promise<FirstCopy[]> {
  const names = await readdir(folder).catch(() => [])
  const copies = names
    .filter((name) => !name.endsWith('.json'))
    .map(async (recordId) => {
      const path = join(folder, recordId)
      const text = await readFile(notePath(path), 'utf8').catch(() => null)
      const note = parseRecordOrNull(text)
      return note && { recordId, path, note: note as unknown as PictureNote }
    })
  return (await Promise.all(copies)).filter((copy) => copy !== null)
}
