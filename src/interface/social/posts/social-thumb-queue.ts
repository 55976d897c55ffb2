import { bridge } from '#interface/bridge.ts'
import { mediaUrl } from '#interface/media/media-urls.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { missingPostFiles } from '../required-files.ts'
import type { SocialPostLook } from '../social-post-look.ts'
import { SOCIAL_THUMB_WIDTH } from './social-thumb-key.ts'

const AT_A_TIME = 2
const JPEG_QUALITY = 86

const waiting: (() => Promise<void>)[] = []
let running = 0
const underway = new Map<string, Promise<string | null>>()
/** Pictures that the main process doesn't keep, by what they show. */
const unkept = new Map<string, string>()

/** Where the main process keeps the picture, if it has been drawn before. */
export function socialThumbUrl(key: string): string {
  return mediaUrl('social-thumb', `${key}.jpg`)
}

/** Has a missing picture drawn, once for everybody who asks. Null when that failed. */
export function requestSocialThumb(
  key: string,
  template: SocialTemplate,
  look: SocialPostLook,
): Promise<string | null> {
  const known = underway.get(key)
  if (known) return known
  // As it is now: the post may change before its turn comes.
  const wanted = JSON.parse(JSON.stringify({ template, look }))
  const address = new Promise<string | null>((resolve) => {
    waiting.push(async () => {
      const drawn = await renderSocialThumb(wanted.template, wanted.look, key).catch((error: unknown) => {
        console.warn('[social-thumb]', error)
        return null
      })
      underway.delete(key)
      resolve(drawn)
    })
  })
  underway.set(key, address)
  void drawWaiting()
  return address
}

async function drawWaiting(): Promise<void> {
  if (running === AT_A_TIME) return
  running += 1
  for (let next = waiting.shift(); next; next = waiting.shift()) await next()
  running -= 1
}

async function renderSocialThumb(
  template: SocialTemplate,
  shown: SocialPostLook,
  key: string,
): Promise<string | null> {
  const version = await versionNow(template, shown, key)
  const known = unkept.get(version)
  if (known) return known
  const { pool, ...look } = shown
  const answer = await bridge.socialRender({
    template,
    pool,
    look,
    width: SOCIAL_THUMB_WIDTH,
    format: 'jpeg',
    quality: JPEG_QUALITY,
  })
  if (!answer.ok) return null
  const data = new Uint8Array(answer.data)
  // One with a gap is not kept: the files may be back tomorrow, such as with their disk.
  const isWhole = version === key
  const isSteady = (await versionNow(template, shown, key)) === version
  // The page remembers that there was nothing under the plain address.
  if (isWhole && isSteady && (await bridge.socialSaveThumb(key, data)).ok)
    return `${socialThumbUrl(key)}?drawn=${Date.now()}`
  const address = URL.createObjectURL(new Blob([data], { type: 'image/jpeg' }))
  if (isSteady) unkept.set(version, address)
  return address
}

/** The key alone for a post that has all its files. */
async function versionNow(template: SocialTemplate, look: SocialPostLook, key: string): Promise<string> {
  const missing = await missingPostFiles(template, look)
  return [key, ...missing.map(({ name }) => name)].join()
}
