import { readLogoSvg } from '#main/media/logo-files.ts'
import { measureLogoGround } from '#main/media/logo-measures.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { readSvgAspect, withSvgViewBox } from '#shared/svg-text.ts'

const uploadedGrounds = new Map<string, 'light' | 'dark'>()

/** The width of the brand's mark by its height; null without one. Also finds out on what ground an uploaded one reads. */
export async function readBrandLogoAspect(
  brand: Pick<Brand, 'logoSvgFileName'> | null,
): Promise<number | null> {
  const fileName = brand?.logoSvgFileName
  const svg = fileName ? await readLogoSvg(fileName) : null
  if (!fileName || !svg) return null
  if (isUploadedLogoFile(fileName) && !uploadedGrounds.has(fileName)) {
    uploadedGrounds.set(fileName, await measureLogoGround(svg).catch(() => 'light' as const))
  }
  return readSvgAspect(withSvgViewBox(svg))
}

/** What the user's own logo, which keeps its colours, has to lie on. */
export function uploadedLogoGround(fileName: string): 'light' | 'dark' {
  return uploadedGrounds.get(fileName) ?? 'light'
}
