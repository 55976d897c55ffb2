/** The kinds of pictures that the main process serves to the pages. */
export type MediaHost = 'media' | 'thumb' | 'svg-master' | 'social-thumb'

/**
 * Where a page finds the picture that the main process knows as `app-media://HOST/NAME`. It lies under the page's own
 * origin, so that canvas and WebGL may read its pixels.
 */
export function mediaAddress(host: MediaHost, name: string): string {
  return `/app-media/${host}/${encodeURIComponent(name)}`
}
