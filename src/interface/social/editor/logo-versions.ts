import { translate } from '#interface/messages.ts'
import type { BrandLogoVariants } from '#shared/brands/brand-fields.ts'
import { chooseLogoFile } from '#shared/brands/logo-choice.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'

export interface BrandLogoFiles {
  logoSvgFileName: string | null
  logoVariants: BrandLogoVariants | null
}

/** As a logo layer names the versions of the brand's mark. */
export function logoVersions(
  { logoSvgFileName, logoVariants }: BrandLogoFiles,
  /** The mark fills its frame: in one colour it would be a solid block. */
  isOpaque: boolean,
): { value: string; label: string }[] {
  if (!logoSvgFileName) return []
  const colored = (logoVariants?.colored ?? []).map((value, index) => ({
    value,
    label: logoVariants?.names?.[value] ?? translate('social.layers.logoVersion.variant', { n: index + 1 }),
  }))
  const version = (value: 'original' | 'negative' | 'mono') => ({
    value,
    label: translate(`social.layers.logoVersion.${value}`),
  })
  if (!isUploadedLogoFile(logoSvgFileName)) return colored.length > 0 ? [version('mono'), ...colored] : []
  return [
    version('original'),
    ...(logoVariants?.negative ? [version('negative')] : []),
    ...(isOpaque && !logoVariants?.mono ? [] : [version('mono')]),
    ...colored,
  ]
}

/** The version that is drawn, whether or not the layer names one. */
export function shownLogoVersion(
  { logoSvgFileName, logoVariants }: BrandLogoFiles,
  variant: string | undefined,
  color: string,
): string {
  const choice = chooseLogoFile(logoSvgFileName, logoVariants, variant, color)
  if (choice?.paint !== 'as-is') return 'mono'
  if (logoVariants?.colored?.includes(choice.file)) return choice.file
  return choice.file === logoVariants?.negative ? 'negative' : 'original'
}
