import { randomBytes } from 'node:crypto'
import { basename, extname } from 'node:path'

export const FORMAT_BY_EXTENSION: Record<string, string> = {
  '.jpg': 'jpeg',
  '.jpeg': 'jpeg',
  '.png': 'png',
  '.webp': 'webp',
  '.gif': 'gif',
  '.svg': 'svg',
}

export const LONGEST_FILE_NAME = 255

/** With or without its dot. */
export function mimeTypeForExtension(extension: string): string {
  const format = FORMAT_BY_EXTENSION[`.${extension.replace('.', '').toLowerCase()}`]
  if (!format) return 'application/octet-stream'
  return format === 'svg' ? 'image/svg+xml' : `image/${format}`
}

/** Names that begin with a dot (temporary files, probes, the folder of SVG masters) are never media files. */
export function isMediaFileName(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name.length >= 1 &&
    name.length <= LONGEST_FILE_NAME &&
    // eslint-disable-next-line no-control-regex
    !/^\.|[/\\:\u0000-\u001f]/.test(name) &&
    Object.hasOwn(FORMAT_BY_EXTENSION, extname(name).toLowerCase())
  )
}

export function sanitizeFileName(name: string): string {
  return (
    basename(name)
      .replace(/^\.+/, '')
      .replaceAll(/[^A-Za-z0-9._-]/g, '_') || 'file'
  )
}

/** The unique part of a new file's name: the time, then two random bytes. */
export function shortMediaId(): string {
  return Date.now().toString(36) + randomBytes(2).toString('hex')
}
