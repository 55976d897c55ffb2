import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { userDataPath } from '#desktop/app.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'

/** Posts in lists are shown from files: each named after what it was drawn from, so that none is ever out of date. */

const KEPT_THUMBS = 2000
const MAX_THUMB_BYTES = 2_000_000

/** Where a post's thumbnail lies. Null for a name of any other form, so that none leads out of the folder. */
export function socialThumbPath(name: string): string | null {
  return isThumbName(name) ? join(thumbFolder(), name) : null
}

/** False when it is none that this folder takes. */
export async function saveSocialThumb(hash: string, jpeg: Uint8Array): Promise<boolean> {
  const path = socialThumbPath(`${hash}.jpg`)
  if (!path || jpeg.byteLength > MAX_THUMB_BYTES) return false
  await mkdir(dirname(path), { recursive: true })
  // One that is lost is drawn again.
  await writeFileAtomic(path, jpeg, { flush: false })
  return true
}

/** Keeps the newest. Nobody asks any more for those of posts that have changed. */
export async function pruneSocialThumbs(): Promise<void> {
  const names = (await readdir(thumbFolder()).catch(() => [])).filter(isThumbName)
  if (names.length <= KEPT_THUMBS) return
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(thumbFolder(), name)
      const changedAt = await stat(path).then(
        ({ mtimeMs }) => mtimeMs,
        () => 0,
      )
      return { path, changedAt }
    }),
  )
  const old = files.toSorted((a, b) => b.changedAt - a.changedAt).slice(KEPT_THUMBS)
  await Promise.all(old.map(({ path }) => rm(path, { force: true })))
}

function thumbFolder(): string {
  return join(userDataPath(), 'social-thumbs')
}

function isThumbName(name: string): boolean {
  return /^[0-9a-f]{32,64}\.jpg$/.test(name)
}
