import { mediaUrl } from '#interface/media/media-urls.ts'

const STORED_ADDRESS = 'app-media://media/'

/** Where the window finds a picture of a page. */
export function brandbookMediaUrl(fileName: string): string {
  return mediaUrl('media', fileName)
}

/** As models and stored pages name their pictures. */
export function toStoredAddresses(html: string): string {
  return html.replaceAll(/\/app-media\/media\//g, STORED_ADDRESS)
}

/** Null for anything but the address of a media file. */
export function fileOfAddress(address: string): string | null {
  const name = [STORED_ADDRESS, mediaUrl('media', '')].find((start) => address.startsWith(start))
  if (!name) return null
  try {
    return decodeURIComponent(address.slice(name.length)) || null
  } catch {
    return null
  }
}
