import { readFile } from 'node:fs/promises'
import { extname, parse, win32 } from 'node:path'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import type { ExportedImage } from '#bridge/media.ts'
import { passAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { trackGeneratedImageUse } from '#main/generation/image-use.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import {
  IMAGE_OUTPUT_FORMATS,
  isImageOutputFormat,
  isImageOutputQuality,
  type ImageOutputFormat,
  type ImageOutputQuality,
} from '#main/media/image-transforms.ts'
import { exportConvertedImage, exportConvertedImagesZip } from '#main/media/media-exports.ts'
import { requireMediaFile } from '#main/media/media-files.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, trimmedText } from '#shared/records.ts'

interface ExportedFile {
  exportedPath: string
  /** Absent where the file was copied as it is. */
  image?: ExportedImage
}

const DEFAULT_FORMAT = 'webp'
/** A large post full of grain is a large PNG on its way here, and often a small file afterwards. */
const MAX_DRAWN_BYTES = 200_000_000
const DEFAULT_QUALITY = 100

/** Saves a library file where the user wants it, as it is or in another format. */
export function exportMediaFile(payload: unknown): Promise<IpcResult<ExportedFile>> {
  return exporting<ExportedFile>(payload, async (request) => {
    const { fileName, suggestedName } = request
    if (typeof fileName !== 'string') throw new Error('Invalid payload.')
    const source = await requireMediaFile(fileName)
    const { format, quality = DEFAULT_QUALITY } = wantedEncoding(request)
    const name = trimmedText(suggestedName) ?? fileName
    const path = format
      ? await askForPicturePath(withExtension(name, format), format)
      : await askForPicturePath(name, endingOf(source))
    if (!path) return CANCELED
    const typed = endingOf(path)
    if (isImageOutputFormat(typed) && (format || typed !== endingOf(source))) {
      return exportConvertedImage({ kind: 'path', path: source }, { format: typed, quality }, path)
    }
    await writeFileAtomic(path, await readFile(source))
    return { ok: true, exportedPath: path }
  })
}

/** Saves a picture that the interface has drawn. */
export function exportImageBuffer(
  payload: unknown,
): Promise<IpcResult<{ exportedPath: string; image: ExportedImage }>> {
  return exporting<{ exportedPath: string; image: ExportedImage }>(payload, async (request) => {
    const { suggestedName, data } = request
    if (typeof suggestedName !== 'string') throw new Error('Invalid payload.')
    const buffer = toBuffer(data, MAX_DRAWN_BYTES)
    if (buffer.length === 0) throw failure('errors.file.nothingToExport')
    const { format = DEFAULT_FORMAT, quality = DEFAULT_QUALITY } = wantedEncoding(request)
    const name = withExtension(trimmedText(suggestedName) ?? 'export', format)
    const path = await askForPicturePath(name, format)
    if (!path) return CANCELED
    const typed = endingOf(path)
    const encoding = { format: isImageOutputFormat(typed) ? typed : format, quality }
    return exportConvertedImage({ kind: 'buffer', buffer }, encoding, path)
  })
}

/** Saves several drawn pictures as one archive. */
export function exportImagesZip(payload: unknown): Promise<IpcResult<{ exportedPath: string }>> {
  return exporting(payload, async (request) => {
    const { suggestedName, files } = request
    if (typeof suggestedName !== 'string' || !Array.isArray(files)) throw new Error('Invalid payload.')
    const images = files.filter(isRecord).flatMap(({ name, data }) => {
      if (typeof name !== 'string') return []
      const buffer = toBuffer(data, MAX_DRAWN_BYTES)
      return buffer.length > 0 ? { name: win32.basename(name), buffer } : []
    })
    if (images.length === 0) throw failure('errors.file.nothingToExport')
    const { format = DEFAULT_FORMAT, quality = DEFAULT_QUALITY } = wantedEncoding(request)
    const filters = [{ name: 'ZIP', extensions: ['zip'] }]
    const path = await askForExportPath(withExtension(trimmedText(suggestedName) ?? 'export', 'zip'), filters)
    return path ? exportConvertedImagesZip(images, { format, quality }, path) : CANCELED
  })
}

/** Closing the dialog is no error, but nothing was exported either. Pages know it by this text alone. */
const CANCELED: IpcFailure = { ok: false, error: 'Canceled.' }

function exporting<Payload extends object>(
  payload: unknown,
  work: (request: Record<string, unknown>) => Promise<IpcResult<Payload>>,
): Promise<IpcResult<Payload>> {
  return passAnswer('Export failed.', async () => {
    if (!isRecord(payload)) throw new Error('Invalid payload.')
    const answer = await work(payload)
    if (answer.ok) countExport(payload)
    return answer
  })
}

/** The pictures that a page has drawn name the library file that they came from, if any. */
function countExport({ files, fileName, telemetryKind }: Record<string, unknown>): void {
  const sources = Array.isArray(files) ? files.filter(isRecord).map((file) => file['fileName']) : [fileName]
  for (const source of sources) trackGeneratedImageUse(typeof source === 'string' ? source : null, 'export')
  if (telemetryKind === 'social') trackTelemetry('export', { kind: 'social' })
}

function wantedEncoding({ format, quality }: Record<string, unknown>): {
  format?: ImageOutputFormat
  quality?: ImageOutputQuality
} {
  return {
    ...(isImageOutputFormat(format) && { format }),
    ...(isImageOutputQuality(quality) && { quality }),
  }
}

/**
 * Whoever types another ending wants that kind of file. What no picture can be made into gets the `usual` ending behind
 * it: the file is what its name says.
 */
function askForPicturePath(name: string, usual: string): Promise<string | null> {
  const extensions = [...new Set([usual, ...IMAGE_OUTPUT_FORMATS, 'jpeg'])]
  return askForExportPath(name, [{ name: extensions.join(', '), extensions }])
}

function endingOf(path: string): string {
  return extname(path).slice(1).toLowerCase().replace('jpeg', 'jpg')
}

function withExtension(name: string, extension: string): string {
  return `${parse(name).name}.${extension}`
}
