/*
 * Turns the addresses that pages use into answers for the page server: a file to send, a text with
 * a status, or a redirect. `serveInterface` stays within the folder of the interface, while
 * `serveMedia` chooses by host and leaves it to the media and social modules to turn a name into a
 * path. `serveFile` makes a 404 of a path without a file. `resolveAppMediaFilePath` follows the
 * same addresses for code that needs the path itself.
 */
import { readFile, stat } from 'node:fs/promises'
import { extname, isAbsolute, join, relative, sep } from 'node:path'
import type { SchemeAnswer } from '#desktop/page-server.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import { resolveMediaFilePath, resolveSvgMasterPath } from '#main/media/media-folder.ts'
import { canCreateImageThumbnail, getOrCreateImageThumbnail } from '#main/media/thumbnail-cache.ts'
import { socialThumbPath } from '#main/social/social-thumbs.ts'
import { contentSecurityPolicy } from './content-security-policy.ts'

const NOT_FOUND: SchemeAnswer = { status: 404, text: 'Not found' }
const FORBIDDEN: SchemeAnswer = { status: 403, text: 'Forbidden' }

/** Answers `app://./…` with the files of the built interface. */
export async function serveInterface(url: URL, folder: string): Promise<SchemeAnswer> {
  if (url.host !== '.' || url.username !== '' || url.password !== '') return FORBIDDEN
  const path = decodeURIComponent(url.pathname.replace(/^\/+/, '')) || 'index.html'
  const file = join(folder, path)
  const inside = relative(folder, file)
  // Checked after decoding, because `..%2Fx` becomes `../x` only then. The separator lets a file
  // named `..x` inside the folder pass, and `isAbsolute` catches a path on another Windows drive,
  // for which `relative` gives an absolute one.
  if (inside === '..' || inside.startsWith(`..${sep}`) || isAbsolute(inside)) return FORBIDDEN
  // Other files go out as they are. A page is read first, because its policy is worked out from
  // its own text.
  if (extname(file).toLowerCase() !== '.html') return { file }
  const html = await readFile(file, 'utf8')
  return {
    status: 200,
    text: html,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': contentSecurityPolicy(html),
    },
  }
}

/** Answers `app-media://HOST/NAME` with files of the media library. The folder may change at any time. */
export async function serveMedia(url: URL): Promise<SchemeAnswer> {
  // These two hosts have their own rules for the path, so they branch off before it is decoded as
  // a media name.
  if (url.host === 'social-thumb') return serveSocialThumb(url)
  if (url.host === 'font-styles') return leadToFontStyles(url)
  if (!['media', 'thumb', 'svg-master'].includes(url.host)) return NOT_FOUND
  const name = decodeName(url)
  if (name === null) return { status: 400, text: 'Invalid path' }
  const media = await resolveMediaFilePath(name)
  if (!media.ok) return FORBIDDEN
  // Without a master the request falls through to the media file of the same name.
  if (url.host === 'svg-master') {
    const master = await resolveSvgMasterPath(name)
    if (master.ok && (await isFile(master.fullPath))) return { file: master.fullPath }
  }
  // A thumbnail is a saving, not a condition: when none can be made, the full image is served
  // instead.
  if (url.host === 'thumb' && canCreateImageThumbnail(name)) {
    const made = await getOrCreateImageThumbnail({ kind: 'path', path: media.fullPath })
    if (made.ok) return serveFile(made.thumb.fullPath)
  }
  return serveFile(media.fullPath)
}

export async function serveFile(path: string): Promise<SchemeAnswer> {
  return (await isFile(path)) ? { file: path } : NOT_FOUND
}

async function serveSocialThumb({ pathname }: URL): Promise<SchemeAnswer> {
  const file = socialThumbPath(pathname.replace(/^\/+/, ''))
  return file ? serveFile(file) : FORBIDDEN
}

/** Pages know no outside addresses: a stand-in can take the service's place. */
function leadToFontStyles({ pathname, search }: URL): SchemeAnswer {
  // Only these two paths are led on, with the query unchanged: `/css2?family=Inter` goes to the
  // same path and query at the service's origin.
  if (!['/css2', '/css'].includes(pathname)) return NOT_FOUND
  return { status: 302, text: '', headers: { location: `${serviceOrigin('fontFiles')}${pathname}${search}` } }
}

/** The file behind an image of a page; a thumbnail's is the image in full size. */
export async function resolveAppMediaFilePath(address: string): Promise<string | null> {
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  // Other hosts, such as `svg-master` or `social-thumb`, give null here although `serveMedia`
  // answers them.
  if (url.protocol !== 'app-media:' || !['media', 'thumb'].includes(url.host)) return null
  const media = await resolveMediaFilePath(decodeName(url))
  return media.ok ? media.fullPath : null
}

/** Null when the address is broken off inside an escaped letter. */
function decodeName({ pathname }: URL): string | null {
  try {
    return decodeURIComponent(pathname.replace(/^\/+/, ''))
  } catch {
    return null
  }
}

async function isFile(path: string): Promise<boolean> {
  // A missing path and a folder both count as no file, so callers needn't catch anything.
  const status = await stat(path).catch(() => null)
  return status?.isFile() ?? false
}
