import { isLightColor } from '#shared/colors.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import type { BrandLogoVariants } from './brand-fields.ts'

/** `alpha` and `luminance` draw one colour: where the logo is opaque, or where it is dark. */
export type LogoPaint = 'as-is' | 'alpha' | 'luminance'

export interface LogoChoice {
  file: string
  paint: LogoPaint
}

/**
 * The file to draw a logo from. `requested` is `original`, `negative`, `mono` or a coloured file; without it a
 * light paint colour takes the version for dark grounds.
 */
export function chooseLogoFile(
  logoFile: string | null | undefined,
  variants: BrandLogoVariants | null | undefined,
  requested: string | null | undefined,
  paintColor: string,
): LogoChoice | null {
  if (!logoFile) return null
  if (requested && variants?.colored?.includes(requested)) return { file: requested, paint: 'as-is' }
  // Generated logos are kept black on white and take any colour.
  if (!isUploadedLogoFile(logoFile)) return { file: logoFile, paint: 'luminance' }
  const fitting = variants?.negative && isLightColor(paintColor) ? 'negative' : 'original'
  const version = requested || fitting
  if (version === 'negative') return { file: variants?.negative || logoFile, paint: 'as-is' }
  if (version === 'mono') return { file: variants?.mono || logoFile, paint: 'alpha' }
  return { file: logoFile, paint: 'as-is' }
}
