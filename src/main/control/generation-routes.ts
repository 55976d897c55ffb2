/*
 * Serves what an assistant may look up around generation: models, ready styles, one image's
 * record, and library files in full or as previews. The lookups return plain objects for the
 * answer wrapper, while the two file routes write their bytes to the response themselves and
 * return nothing.
 */
import { readFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { listAdminModels } from '#main/core/maker/admin-models.ts'
import { getGeneratedImage } from '#main/generation/generation-records.ts'
import { readMediaFileBytes } from '#main/media/media-files.ts'
import { mediaFileExists, resolveMediaFilePath } from '#main/media/media-folder.ts'
import { mimeTypeForExtension } from '#main/media/media-names.ts'
import { getOrCreateImageThumbnail, type ThumbnailOptions } from '#main/media/thumbnail-cache.ts'
import { listStyles } from '#main/styles/style-store.ts'
import { isReadyStyle } from '#shared/styles/styles.ts'
import { modelAspectRatios } from '#shared/generation/aspect-ratios.ts'
import { modelImageQualities, modelImageResolutions } from '#shared/generation/generation-rules.ts'
import { answering, orRefuse, Refusal } from './answers.ts'

/**
 * Bounds in pixels for a preview size that the caller asks for; without a usable size the
 * thumbnail cache uses its own default.
 */
const PREVIEW_SIDES = { min: 64, max: 2048 }

export const routeModels = answering(() => ({
  models: listAdminModels().map((model) => ({
    id: model.id,
    name: model.name,
    isEnabled: model.isEnabled,
    aspectRatios: modelAspectRatios(model),
    resolutions: modelImageResolutions(model.supportedParameters),
    qualities: modelImageQualities(model.supportedParameters),
  })),
}))

/**
 * Styles that are not ready are left out, in line with generation, which refuses them.
 */
export const routeStyleList = answering(() => ({
  styles: listStyles()
    .filter(isReadyStyle)
    .map(({ id, name, summary, dna, updatedAt }) => ({
      id,
      name,
      summary,
      type: dna?.type ?? null,
      updatedAt,
    })),
}))

export const routeGeneration = answering(async ({ param }) => {
  if (!param) throw new Refusal(400, 'Missing generation id.')
  const image = getGeneratedImage(param)
  if (!image) throw new Refusal(404, 'Not found.')
  // An image without a file name, or with one that doesn't resolve, is still answered, with a null
  // path.
  const path = image.fileName ? await resolveMediaFilePath(image.fileName) : null
  return { image, fullPath: path?.ok ? path.fullPath : null }
})

/** A library file as it is. */
export const routeMedia = answering(async ({ param, response }) => {
  const file = await readMediaFileBytes(param)
  if (!file.ok) throw new Refusal(404, file.error)
  sendBytes(response, file.data, file.mimeType)
})

/** A library file small enough to be looked at. */
export const routePreview = answering(async ({ param, url, response }) => {
  const path = await resolveMediaFilePath(param)
  if (!path.ok) throw new Refusal(400, 'Invalid file name.')
  // A name that resolves is only well formed, so existence is asked separately: a malformed name
  // gets 400, an absent file 404.
  if (!(await mediaFileExists(param))) throw new Refusal(404, `"${param}" is not in the app's media folder.`)
  const thumbnail = await getOrCreateImageThumbnail({ kind: 'path', path: path.fullPath }, previewSize(url))
  if (!thumbnail.ok) throw new Refusal(404, thumbnail.error)
  const { fullPath } = thumbnail.thumb
  // The thumbnail may vanish between being found and being read; that ends as a 404 too.
  const bytes = await orRefuse('Failed to read preview.', () => readFile(fullPath), 404)
  sendBytes(response, bytes, mimeTypeForExtension(extname(fullPath)))
})

function previewSize(url: URL): ThumbnailOptions {
  const side = Number(url.searchParams.get('max'))
  // Written as a negation so that NaN is caught as well: a missing max reads as 0 and "abc" as
  // NaN, and both leave the size open. Otherwise 10 becomes 64, 300.7 becomes 300 and 5000 becomes
  // 2048.
  if (!(side > 0)) return {}
  return { thumbMaxDimension: Math.min(PREVIEW_SIDES.max, Math.max(PREVIEW_SIDES.min, Math.floor(side))) }
}

function sendBytes(response: ServerResponse, bytes: Buffer, type: string): void {
  response.writeHead(200, { 'content-type': type, 'content-length': bytes.length }).end(bytes)
}
