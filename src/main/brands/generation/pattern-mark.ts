import { createHash } from 'node:crypto'
import { readLogoSvg } from '#main/media/logo-files.ts'
import { tryExtractLogoMark } from '#main/media/social-raster.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { type PatternLogo, sanitizePatternLogo } from '#shared/brands/patterns/pattern-recipes.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { readBrandPatternMark, writeBrandPatternMark } from '../brand-patterns.ts'
import { getBrand } from '../brand-store.ts'

/** Raise it when symbols are taken out of logos in another way. */
const MARK_VERSION = 1

/** The symbol that patterns may repeat, taken out of the logo that the brand has now. Null when it can't be found. */
export async function brandPatternMark(brandId: string): Promise<PatternLogo | null> {
  const brand = getBrand(brandId)
  const svg = brand && (await readPristineLogoSvg(brand))
  if (!svg) return null
  const key = markKey(svg)
  const stored = readBrandPatternMark(brandId)
  if (stored?.key === key) return sanitizePatternLogo(stored.mark)
  const mark = await tryExtractLogoMark(svg)
  // A failure isn't kept: the next round tries again.
  if (mark) writeBrandPatternMark(brandId, { key, mark })
  return mark
}

export function markKey(svg: string): string {
  return `${MARK_VERSION}:${createHash('sha256').update(svg).digest('hex')}`
}

/** The generated logo as it was drawn, before anybody gave it other colours. A logo of the user's own is left alone. */
export async function readPristineLogoSvg({
  logoSvgFileName,
}: Pick<Brand, 'logoSvgFileName'>): Promise<string | null> {
  if (!logoSvgFileName || isUploadedLogoFile(logoSvgFileName)) return null
  return readLogoSvg(logoSvgFileName)
}
