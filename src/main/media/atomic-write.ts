import { randomBytes } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { failure } from '#shared/failures.ts'

const LONGEST_NAME_START_BYTES = 200

export interface AtomicWriteOptions {
  /** The unfinished file gets a leading dot, which keeps it out of every listing. */
  hidden?: boolean
  /** After a power cut a renamed file can be empty, and the earlier one gone, unless it was flushed first. */
  flush?: boolean
}

const running = new Set<Promise<unknown>>()

/** Lets the end of the application wait for a write. */
export function untilWritten<T>(write: Promise<T>): Promise<T> {
  const settled = write.finally(() => running.delete(settled))
  running.add(settled)
  return settled
}

/** Resolves when nothing is being written any more. */
export async function writesFinished(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running)
}

/** Whoever reads the path meets the earlier file or the complete new one. */
export function writeFileAtomic(
  path: string,
  bytes: Uint8Array | string,
  options: AtomicWriteOptions = {},
): Promise<void> {
  return untilWritten(writeThenRename(path, bytes, options))
}

async function writeThenRename(
  path: string,
  bytes: Uint8Array | string,
  { hidden = false, flush = true }: AtomicWriteOptions,
): Promise<void> {
  // A long name leaves no room for more.
  const start = Buffer.from(basename(path)).subarray(0, LONGEST_NAME_START_BYTES).toString()
  const name = `${hidden ? '.' : ''}${start}.${randomBytes(4).toString('hex')}.part`
  const temporary = join(dirname(path), name)
  try {
    await writeFile(temporary, bytes, { flag: 'wx', flush })
    await rename(temporary, path)
  } catch (error) {
    // The first failure is the one to report.
    await rm(temporary, { force: true }).catch(() => {})
    // Only the folder can be missing.
    const isFolderGone = (error as NodeJS.ErrnoException).code === 'ENOENT'
    throw isFolderGone ? failure('errors.folderUnreachable', { folder: dirname(path) }) : error
  }
}
