import { randomUUID } from 'node:crypto'
import { type BrandLogoVariants, sanitizeBrandLogoVariants } from '#shared/brands/brand-fields.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { isRecord, parseListOrNull, parseRecordOrNull } from '#shared/records.ts'

/** A finished logo that the brand has had. Its versions wait with it until it is chosen again. */
export interface PastLogo extends LogoCandidate {
  variants: BrandLogoVariants
}

/** The columns of a brand that hold its logos. */
type LogoRow = Record<string, unknown>

const LOGO_SOURCES = ['logo_file_name', 'logo_svg_file_name', 'build_state']

export function changesLogos(written: LogoRow): boolean {
  return LOGO_SOURCES.some((column) => column in written)
}

/**
 * What has to be written along, so that no logo is lost: neither the one in use nor those that a build has drawn. One
 * that comes back brings along its versions and what is known of it.
 */
export function keptLogoColumns(row: LogoRow, written: LogoRow): Record<string, string | null> {
  const next = { ...row, ...written }
  const [drawn, listed] = [
    logosOfBuild(row['build_state']).filter(isFinished),
    logosOfBuild(next['build_state']),
  ]
  const dropped = drawn
    .filter((logo) => !listed.some((other) => isSameLogo(other, logo)))
    // Another one has taken its place, such as when it is drawn again.
    .map((logo) => (listed.some(({ id }) => id === logo.id) ? { ...logo, id: randomUUID() } : logo))
  let past = readPastLogos(row['past_logos'])
  for (const logo of dropped) past = withPastLogo(past, logo)

  const [own, chosen] = [ownLogo(row), ownLogo(next)]
  const isChanged = own?.fileName !== chosen?.fileName || own?.svgFileName !== chosen?.svgFileName
  if (own && isChanged) {
    const known = [...drawn, ...past].find((logo) => isSameLogo(logo, own))
    const { logoIdea, logoSummary } = own
    past = withPastLogo(
      past,
      { ...(known ?? own), logoIdea, logoSummary },
      sanitizeBrandLogoVariants(parseRecordOrNull(row['logo_variants'])),
    )
  }
  return {
    ...((dropped.length > 0 || (own && isChanged)) && { past_logos: JSON.stringify(past) }),
    ...(isChanged && returningColumns(chosen && past.find((logo) => isSameLogo(logo, chosen)), written)),
  }
}

function returningColumns(
  logo: PastLogo | null | undefined,
  written: LogoRow,
): Record<string, string | null> {
  const { variants = {}, logoIdea = null, logoSummary = null } = logo ?? {}
  const hasVariants = Object.keys(variants).length > 0
  return {
    ...(!('logo_variants' in written) && { logo_variants: hasVariants ? JSON.stringify(variants) : null }),
    ...(written['logo_idea'] == null && { logo_idea: logoIdea }),
    ...(written['logo_summary'] == null && { logo_summary: logoSummary }),
  }
}

/** Without versions at hand the logo keeps those that it has. */
export function withPastLogo(
  past: readonly PastLogo[],
  logo: LogoCandidate,
  variants?: BrandLogoVariants,
): PastLogo[] {
  const known = past.find((other) => isSameLogo(other, logo))
  const kept = { ...logo, variants: variants ?? known?.variants ?? {} }
  return known ? past.map((other) => (other === known ? kept : other)) : [...past, kept]
}

export function readPastLogos(column: unknown): PastLogo[] {
  return (parseListOrNull(column) ?? []).filter(isRecord) as unknown as PastLogo[]
}

function isSameLogo(one: LogoCandidate, other: LogoCandidate): boolean {
  return one.fileName === other.fileName && one.svgFileName === other.svgFileName
}

function isFinished({ status, fileName }: LogoCandidate): boolean {
  return status === 'completed' && Boolean(fileName)
}

function logosOfBuild(buildState: unknown): LogoCandidate[] {
  const { logoCandidates } = parseRecordOrNull(buildState) ?? {}
  const logos: unknown[] = Array.isArray(logoCandidates) ? logoCandidates.filter(isRecord) : []
  return logos as LogoCandidate[]
}

function ownLogo(row: LogoRow): LogoCandidate | null {
  const text = (column: string) => (typeof row[column] === 'string' ? row[column] : null)
  const logoFileName = text('logo_file_name')
  if (!logoFileName) return null
  return currentLogo({
    logoFileName,
    logoSvgFileName: text('logo_svg_file_name'),
    logoIdea: text('logo_idea'),
    logoSummary: text('logo_summary'),
  })
}

/** Still to be drawn, unless the details say otherwise. */
export function newLogo(details: Partial<LogoCandidate> & Pick<LogoCandidate, 'source'>): LogoCandidate {
  return {
    id: randomUUID(),
    logoIdea: null,
    logoSummary: null,
    status: 'processing',
    fileName: null,
    svgFileName: null,
    error: null,
    createdAt: Date.now(),
    ...details,
  }
}

/** The logo that the brand has, to choose from beside new ones. */
export function currentLogo({
  logoFileName,
  logoSvgFileName,
  logoIdea,
  logoSummary,
}: Pick<Brand, 'logoFileName' | 'logoSvgFileName' | 'logoIdea' | 'logoSummary'>): LogoCandidate {
  return newLogo({
    source: 'uploaded',
    status: 'completed',
    fileName: logoFileName,
    svgFileName: logoSvgFileName,
    logoIdea,
    logoSummary,
  })
}
