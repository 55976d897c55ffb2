import { randomBytes } from 'node:crypto'
import { rmSync, statfsSync } from 'node:fs'
import { open, rm, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { userDataPath } from '#desktop/app.ts'
import { MAX_MEDIA_FILE_BYTES } from './encode-for-library.ts'

/** Whether a folder's disk has room for that many pictures of the largest size. */
export async function hasRoomFor(pictures: number, folder: string): Promise<boolean> {
  const { blocks, bavail, bsize } = await statfs(folder)
  // Some network drives don't tell.
  return blocks === 0 || bavail * bsize >= pictures * MAX_MEDIA_FILE_BYTES
}

/** Enough for the usual pictures of all calls that can be under way at once. */
const RESERVE_MB = 40

let reserve: Promise<void> | null = null

function reservePath(): string {
  return join(userDataPath(), 'reserved-room')
}

/**
 * Holds some room in the data folder: another program may fill the disk while a picture that was paid for is on its
 * way. Nobody has to wait for it.
 */
export function holdReserve(): Promise<void> {
  reserve ??= writeReserve().catch(async () => {
    // A torn piece must not take the last room.
    await rm(reservePath(), { force: true })
    reserve = null
  })
  return reserve
}

async function writeReserve(): Promise<void> {
  const file = await open(reservePath(), 'a')
  try {
    let { size } = await file.stat()
    // Some disks store nothing for zeros.
    const piece = randomBytes(1_000_000)
    for (; size < RESERVE_MB * piece.length; size += piece.length) await file.writeFile(piece)
  } finally {
    await file.close()
  }
}

/** For the database to be opened, and copied before the first start of a new version. */
const LEAST_ROOM_BYTES = RESERVE_MB * 1_000_000

/** Others may have filled the disk since the last exit: without some room not even the database opens. */
export function makeRoomToStart(): void {
  const { blocks, bavail, bsize } = statfsSync(userDataPath())
  if (blocks > 0 && bavail * bsize < LEAST_ROOM_BYTES) releaseReserve()
}

/** Makes room for what has arrived. */
export function releaseReserve(): void {
  reserve = null
  rmSync(reservePath(), { force: true })
}
