/** A file of the media library. */
export function mediaPreviewUrl(fileName: string): string {
  return mediaUrl('media', fileName)
}

/** The same picture, small. */
export function mediaThumbUrl(fileName: string): string {
  return mediaUrl('thumb', fileName)
}

/**
 * Media share the page's own origin, so that a canvas may read their pixels. `host` is the one of the
 * `app-media` scheme, by which the main process knows them.
 */
export function mediaUrl(host: 'media' | 'thumb' | 'svg-master' | 'social-thumb', name: string): string {
  return `/${host}/${encodeURIComponent(name)}`
}
