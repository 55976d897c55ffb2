import type { LogoLockups, LogoSilhouette } from '#interface/brands/logo-mark/logo-mark.ts'
import { logoOriginalUrl, tintLogoMark } from '#interface/brands/logo-mark/paint-logo-mark.ts'
import { isLightColor } from '#shared/colors.ts'
import type { BrandbookTheme } from './brandbook-theme.ts'

const LOCKUPS: readonly (keyof LogoLockups)[] = ['horizontal', 'stacked', 'symbol', 'wordmark']

type LogoTheme = Pick<BrandbookTheme, 'logo' | 'logoVersions'>

/**
 * The address of a logo by the name that a page keeps in `data-bb-logo`: `logo` (in its own colours where it has any),
 * `shape` (always painted), a lockup, `original`, `negative`, `mono` or `colored-N`.
 */
export function logoAddress(
  theme: LogoTheme,
  { version, fg }: { version: string; fg: string },
): string | null {
  const { logo, logoVersions } = theme
  const { negative, mono, colored } = logoVersions
  if (version === 'mono') return mono
  if (version === 'negative') return negative && logoOriginalUrl(negative)
  if (version.startsWith('colored-')) return colored[Number(version.slice('colored-'.length))]?.src ?? null
  if (!logo) return null
  if (version === 'original') return logoOriginalUrl(logo)
  const lockup = LOCKUPS.find((name) => name === version)
  if (lockup) return logo.lockups ? tintLogoMark(logo.lockups[lockup], fg) : null
  const fitting = version === 'logo' ? ownColors(theme, logo, fg) : null
  return fitting ?? tintLogoMark(logo, fg)
}

/** What the brand has supplied for such a ground; null when it has to be painted. */
function ownColors({ logoVersions }: LogoTheme, logo: LogoSilhouette, fg: string): string | null {
  const original = logo.kind === 'raster' ? logo.original : undefined
  if (!original) return null
  const needsLight = isLightColor(fg)
  if (needsLight && logoVersions.negative) return logoOriginalUrl(logoVersions.negative)
  const fits = original.opaque || (original.ground === 'dark') === needsLight
  return fits ? logoOriginalUrl(logo) : null
}

export function lockupName({ logo }: LogoTheme, master: LogoSilhouette): string {
  return LOCKUPS.find((name) => logo?.lockups?.[name] === master) ?? 'shape'
}
