/** A file of the media library. */
export function mediaPreviewUrl(fileName: string): string {
  return mediaUrl('media', fileName)
}

/** The same picture, small. */
export function mediaThumbUrl(fileName: string): string {
  return mediaUrl('thumb', fileName)
}

/**
 * What the main process knows as `app-media://HOST/NAME`. The page finds it under a path of its own origin, so
 * that a canvas may read the pixels.
 */
export function mediaUrl(host: 'media' | 'thumb' | 'svg-master' | 'social-thumb', name: string): string {
  return `/app-media/${host}/${encodeURIComponent(name)}`
}
