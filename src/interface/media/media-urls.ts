import { shallowReactive } from 'vue'

/**
 * How often a file was written anew under its name. With the same address, a window would go on showing what it
 * remembers.
 */
const rewritten = shallowReactive(new Map<string, number>())

/** Whatever shows the file loads it again. */
export function noteRewrittenFile(fileName: string): void {
  rewritten.set(fileName, (rewritten.get(fileName) ?? 0) + 1)
}

/** A file of the media library. */
export function mediaPreviewUrl(fileName: string): string {
  return versionedUrl('media', fileName)
}

/** The same picture, small. */
export function mediaThumbUrl(fileName: string): string {
  return versionedUrl('thumb', fileName)
}

function versionedUrl(host: 'media' | 'thumb', fileName: string): string {
  const version = rewritten.get(fileName)
  return mediaUrl(host, fileName) + (version ? `?v=${version}` : '')
}

/** The file that an image on the page shows, by its address with the page's origin before it; null for other pictures. */
export function mediaFileOf(address: string): string | null {
  const { origin, pathname } = new URL(address, location.href)
  const [, name] = /^\/app-media\/(?:media|thumb)\/([^/]+)$/.exec(pathname) ?? []
  return name && origin === location.origin ? decodeURIComponent(name) : null
}

/**
 * What the main process knows as `app-media://HOST/NAME`. The page finds it under a path of its own origin, so
 * that a canvas may read the pixels.
 */
export function mediaUrl(host: 'media' | 'thumb' | 'svg-master' | 'social-thumb', name: string): string {
  return `/app-media/${host}/${encodeURIComponent(name)}`
}
