/** A file of the media library. */
export function mediaPreviewUrl(fileName: string): string {
  return mediaUrl('media', fileName)
}

/** The same picture, small. */
export function mediaThumbUrl(fileName: string): string {
  return mediaUrl('thumb', fileName)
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
