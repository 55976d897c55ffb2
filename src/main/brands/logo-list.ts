import { hasLogoPicture } from '#main/media/brand-logos.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { readLogoColumns } from './brand-columns.ts'
import { requireBrand } from './brand-store.ts'
import { currentLogo, readPastLogos } from './logo-history.ts'

/** The brand's own logo by its file: it may never have been one to choose from. */
const CURRENT_LOGO_PREFIX = 'current:'

/** Every logo that the brand has had and that still exists, with those that are being drawn or have failed. */
export async function listBrandLogos(id: string): Promise<LogoCandidate[]> {
  const brand = requireBrand(id)
  await hasLogoPicture(brand)
  const logos = knownLogos(brand)
  const present = await Promise.all(
    logos.map(async ({ fileName, svgFileName }) => {
      if (!fileName) return true
      return (await mediaFileExists(fileName)) || mediaFileExists(svgFileName)
    }),
  )
  return logos.filter((_logo, index) => present[index])
}

/** A finished logo, by its id or as `current:` with its file. */
export function findFinishedLogo(brand: Brand, wanted: string): LogoCandidate | undefined {
  return knownLogos(brand).find(
    ({ id, status, fileName }) =>
      status === 'completed' && fileName && (id === wanted || CURRENT_LOGO_PREFIX + fileName === wanted),
  )
}

/** The oldest first, but for a logo in use that was never one to choose from. */
function knownLogos(brand: Brand): LogoCandidate[] {
  const drawn = brand.buildState?.logoCandidates ?? []
  const past = pastLogos(brand.id).filter(({ fileName }) => !drawn.some((logo) => logo.fileName === fileName))
  const logos = [...past, ...drawn]
  const { logoFileName } = brand
  if (!logoFileName || logos.some(({ fileName }) => fileName === logoFileName)) return logos
  return [{ ...currentLogo(brand), id: CURRENT_LOGO_PREFIX + logoFileName }, ...logos]
}

/** The logo that the brand has, under the id by which it may have been listed already. */
export function logoInUse(brand: Brand): LogoCandidate {
  const listed = pastLogos(brand.id).find(({ fileName }) => fileName === brand.logoFileName)
  return listed ?? currentLogo(brand)
}

function pastLogos(brandId: string): LogoCandidate[] {
  const past = readPastLogos(readLogoColumns(brandId)?.['past_logos'])
  return past.map(({ variants: _variants, ...logo }) => logo)
}
