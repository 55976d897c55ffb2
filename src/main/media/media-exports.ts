/*
 * Converts images and writes them to a path of the caller's choice, singly or packed into one ZIP,
 * with each conversion and write running inside orFailure so that callers get a result to check.
 */
import { mkdir } from 'node:fs/promises'
import { dirname, parse, resolve } from 'node:path'
import { zipSync } from 'fflate'
import { writeFileAtomic } from './atomic-write.ts'
import { orFailure, type Failure } from './failure.ts'
import {
  stripBuffer,
  transformImageOrThrow,
  type ImageRecord,
  type ImageTransformInput,
  type ImageTransformOptions,
} from './image-transforms.ts'

/**
 * Thumbnail options are left out, so exports keep their full size.
 */
export type ExportOptions = Pick<ImageTransformOptions, 'format' | 'quality' | 'background'>
type ExportResult<T> = ({ ok: true; exportedPath: string } & T) | Failure

export function exportConvertedImage(
  input: ImageTransformInput,
  { format, quality, background }: ExportOptions,
  exportPath: string,
): Promise<ExportResult<{ image: ImageRecord }>> {
  return orFailure(async () => {
    const image = await transformImageOrThrow(input, { format, quality, background })
    return { ok: true, exportedPath: await writeExport(exportPath, image.buffer), image: stripBuffer(image) }
  })
}

/** One image that can't be converted fails the whole archive. Of two images of one name the later one counts. */
export function exportConvertedImagesZip(
  images: { buffer: Buffer; name: string }[],
  { format, quality, background }: ExportOptions,
  exportPath: string,
): Promise<ExportResult<unknown>> {
  return orFailure(async () => {
    const entries: Record<string, Uint8Array> = {}
    // One after the other, and nothing is written until all have succeeded.
    for (const { buffer, name } of images) {
      const image = await transformImageOrThrow({ kind: 'buffer', buffer }, { format, quality, background })
      // Folders and the old extension are dropped: with webp, "a/logo.png" and "logo.jpg" both end
      // up as "logo.webp".
      entries[`${parse(name).name}.${format}`] = image.buffer
    }
    // The images are compressed already.
    return { ok: true, exportedPath: await writeExport(exportPath, zipSync(entries, { level: 0 })) }
  })
}

/**
 * A relative path counts from the working directory of the process. The parent folders must exist
 * before the write, and the absolute path goes back to the caller.
 */
async function writeExport(exportPath: string, bytes: Uint8Array): Promise<string> {
  const path = resolve(exportPath)
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, bytes)
  return path
}
