import { readFile } from 'node:fs/promises'
import { statement } from '#main/core/database/database.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import {
  type LogoPairResult,
  prepareBrandLogoSvgBody,
  saveBrandLogoUpload,
  savePreparedBrandLogoSvg,
} from '#main/media/brand-logos.ts'
import { failureOf } from '#main/media/failure.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory, resolveMediaFilePath, resolveSvgMasterPath } from '#main/media/media-folder.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { readLogoColors } from '#shared/media/logo-svg.ts'
import { trimmedText } from '#shared/records.ts'
import { svgHasRasterImage } from '#shared/svg-text.ts'

/** Brings the logos of earlier versions up to what the studio makes today. Once done, a repair never runs again. */
export async function repairBrandLogos(): Promise<void> {
  await backfillBrandLogoPairs()
  await upgradeRasterBrandLogoPairs()
  await tightenBrandLogoViewBoxes()
}

interface StoredLogo {
  brandId: string
  picture: string | null
  drawing: string | null
}

/** Logos that were only pictures get a drawing beside them. */
export function backfillBrandLogoPairs(): Promise<void> {
  return repairOnce('brand_logo_pairs_v1', '[brand-logo:backfill]', async (logo) => {
    const path = logo.drawing ? null : await resolveMediaFilePath(logo.picture)
    if (logo.picture && path?.ok) {
      replaceLogo(logo, await saveBrandLogoUpload(logo.picture, await readFile(path.fullPath)))
    }
  })
}

/** A picture inside a drawing can't be recoloured: it becomes a shape. */
export function upgradeRasterBrandLogoPairs(): Promise<void> {
  return repairOnce('brand_logo_raster_pairs_v2', '[brand-logo:raster-upgrade]', async (logo) => {
    const path = await resolveOwnDrawing(logo)
    const svg = path && (await readFile(path, 'utf8'))
    if (svg && svgHasRasterImage(svg)) replaceLogo(logo, await savePreparedBrandLogoSvg(svg))
  })
}

/** Drawings lose their white ground and their margins. A logo that can't be tidied stays as it is. */
export function tightenBrandLogoViewBoxes(): Promise<void> {
  return repairOnce('brand_logo_normalized_v3', '[brand-logo:tighten]', async (logo) => {
    const path = await resolveOwnDrawing(logo)
    if (!path) return
    const master = await resolveSvgMasterPath(logo.drawing)
    await tidyDrawing(path, isRecoloured).catch(() => {})
    if (master.ok) await tidyDrawing(master.fullPath).catch(() => {})
  })
}

async function repairOnce(
  key: string,
  scope: string,
  repair: (logo: StoredLogo) => Promise<void>,
): Promise<void> {
  if (getSetting(key)) return
  await requireMediaDrive(getMediaDirectory())
  let failed = false
  for (const logo of storedLogos()) {
    try {
      await repair(logo)
    } catch (error) {
      failed = true
      console.error(scope, logo.brandId, failureOf(error).error)
    }
  }
  if (!failed) setSetting(key, String(Date.now()))
}

function storedLogos(): StoredLogo[] {
  return statement('SELECT id, logo_file_name, logo_svg_file_name FROM brands')
    .all()
    .map((row) => ({
      brandId: String(row['id']),
      picture: trimmedText(row['logo_file_name']),
      drawing: trimmedText(row['logo_svg_file_name']),
    }))
}

/** The user's own logo is never rewritten. */
async function resolveOwnDrawing({ drawing }: StoredLogo): Promise<string | null> {
  const path = isUploadedLogoFile(drawing) ? null : await resolveMediaFilePath(drawing)
  return path?.ok ? path.fullPath : null
}

/** The same logo in new files: the brand keeps what it knows about it. Meanwhile it may have got another one. */
function replaceLogo({ brandId, picture, drawing }: StoredLogo, saved: LogoPairResult): void {
  if (!saved.ok) throw new Error(saved.error)
  statement(
    `UPDATE brands SET logo_file_name = ?, logo_svg_file_name = ?
     WHERE id = ? AND logo_file_name IS ? AND logo_svg_file_name IS ?`,
  ).run(saved.fileName, saved.logoSvgFileName, brandId, picture, drawing)
}

async function tidyDrawing(path: string, isToStay: (svg: string) => boolean = () => false): Promise<void> {
  const svg = await readFile(path, 'utf8')
  if (isToStay(svg)) return
  const tidy = await prepareBrandLogoSvgBody(svg)
  if (tidy !== svg) await writeFileAtomic(path, tidy)
}

function isRecoloured(svg: string): boolean {
  const { foreground, background } = readLogoColors(svg)
  return foreground !== null || background !== null
}
