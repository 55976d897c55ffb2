/*
 * Turns finished layouts of a post into images: a small JPEG in memory for an assistant, and PNG
 * files in the media folder. Both ways settle the layout with its brand, build a render request
 * from it and hand that to the rasteriser. A format that still waits for pictures gives null in
 * the preview but an error in the export. The export also checks the media drive and the layout's
 * files before it draws.
 */
import { randomUUID } from 'node:crypto'
import { getBrand } from '#main/brands/brand-store.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import {
  getMediaDirectory,
  logoFileExists,
  mediaFileExists,
  resolveMediaFilePath,
  writeGeneratedMediaFile,
} from '#main/media/media-folder.ts'
import { renderSocialPng, socialRenderSize, tryRenderSocialJpeg } from '#main/media/social-raster.ts'
import { failure } from '#shared/failures.ts'
import { slugify } from '#shared/slugify.ts'
import { socialCanvasOf, socialExportWidth } from '#shared/social/social-canvas.ts'
import { requireSocialFiles, type SocialFile } from '#shared/social/social-files.ts'
import { socialFormat } from '#shared/social/social-formats.ts'
import {
  isWaitingForPictures,
  type SocialCreation,
  socialCreationFormats,
} from '#shared/social/social-posts.ts'
import { requirePost } from '../social-requests.ts'
import { renderRequest } from './post-render.ts'
import { settledLayout } from './settled-layout.ts'

const AGENT_PREVIEW_LONG_EDGE = 1024

/** A small picture of one format for an assistant. Null as long as there is nothing to see. */
export async function previewSocialCreationFormat(
  post: SocialCreation,
  format: string,
): Promise<{ mimeType: 'image/jpeg'; data: Buffer } | null> {
  const layout = post.layouts[format]
  if (!layout || isWaitingForPictures(layout)) return null
  const brand = post.brandId ? getBrand(post.brandId) : null
  // The ratio is height by width, so this holds the longer side at 1024. A ratio of 1.25 gives a
  // width of 819; a wide canvas of 0.5 is raised to 1 and gives 1024.
  const width = Math.round(AGENT_PREVIEW_LONG_EDGE / Math.max(1, socialCanvasOf(layout).ratio))
  const request = renderRequest(settledLayout(layout, brand), post, brand, width)
  const data = await tryRenderSocialJpeg(request, 'agent preview')
  return data && { mimeType: 'image/jpeg', data }
}

export interface SocialExportFile {
  format: string
  /** In the media folder. */
  fileName: string
  /** Empty when the file can't be found any more. */
  path: string
  width: number
  height: number
}

/** Writes the post's formats into the media folder, or only the wanted ones. What was written before a failure stays. */
export async function exportSocialCreation(
  id: string,
  wanted: readonly string[] = [],
): Promise<SocialExportFile[]> {
  const post = requirePost(id)
  // Wanted names that the post doesn't have are passed over; the error below comes only when no
  // format is left.
  const formats = socialCreationFormats(post).filter(
    (format) => wanted.length === 0 || wanted.includes(format),
  )
  if (formats.length === 0) throw failure('errors.post.nothingLaidOut')
  // Without it, every picture would seem to have been deleted.
  await requireMediaDrive(getMediaDirectory())
  const files: SocialExportFile[] = []
  // One format is written before the next begins, so a failure leaves the later ones untouched.
  for (const format of formats) files.push(await exportFormat(post, format))
  return files
}

async function exportFormat(post: SocialCreation, format: string): Promise<SocialExportFile> {
  const layout = post.layouts[format]
  if (!layout || isWaitingForPictures(layout)) {
    throw failure('errors.post.formatWaits', { format: socialFormat(format).ratioLabel })
  }
  const brand = post.brandId ? getBrand(post.brandId) : null
  const settled = settledLayout(layout, brand)
  const width = socialExportWidth(settled)
  const request = renderRequest(settled, post, brand, width)
  // Checks the same layout, look and pool that the renderer gets, and has to come first: a refusal
  // here ends the format before anything is drawn or written.
  await requireSocialFiles(settled, { ...request.look, pool: request.pool }, isStored)
  const png = await renderSocialPng(request)
  // The random part gives a second export of the same post and format a name of its own.
  const name = `social-${slugify(post.name, 'post')}-${format}-${randomUUID().slice(0, 8)}.png`
  const written = await writeGeneratedMediaFile(name, png)
  if (!written.ok) throw new Error(written.error)
  const path = await resolveMediaFilePath(written.fileName)
  return {
    format,
    fileName: written.fileName,
    path: path.ok ? path.fullPath : '',
    ...socialRenderSize(settled, width),
  }
}

/**
 * Logos are looked up separately; every other kind counts as a media file.
 */
function isStored({ kind, name }: SocialFile): Promise<boolean> {
  return kind === 'logo' ? logoFileExists(name) : mediaFileExists(name)
}
