import { computed } from 'vue'
import { logoSvgDataUrl, paintedLogoDataUrl } from '#interface/brands/brand-logo-display.ts'
import { logoGroundFor } from '#interface/brands/brand-logo-ground.ts'
import { useRecoloredLogos } from '#interface/brands/use-recolored-logos.ts'
import { logoVariantFiles, type BrandLogoVariants } from '#shared/brands/brand-fields.ts'
import { chooseLogoFile, type LogoChoice } from '#shared/brands/logo-choice.ts'
import {
  resolveOpaqueSocialColor,
  splitSocialColor,
  type SocialPalette,
} from '#shared/social/social-colors.ts'
import type { SocialLogoLayer, SocialTemplate } from '#shared/social/social-template.ts'

export interface PostLogoSource {
  template: SocialTemplate
  colors: SocialPalette
  logoSvgFileName: string | null
  logoVariants: BrandLogoVariants | null
}

export interface PostLogo {
  /** Null while it is being fetched and painted, and for a brand without a logo. */
  address: string | null
  opacity: number
  /** There is no more to come. */
  settled: boolean
}

const NO_LOGO: PostLogo = { address: null, opacity: 1, settled: true }

/** The brand's marks as the logo layers of a post show them, by layer. */
export function usePostLogos(post: () => PostLogoSource) {
  const { pristineFor, isMissing } = useRecoloredLogos({
    fileNames: () => [post().logoSvgFileName, ...logoVariantFiles(post().logoVariants)],
  })
  /** Painting a detailed mark takes a while: it happens once for each version and colour, not with every edit. */
  let painted = new Map<string, string>()

  const logos = computed(() => {
    const earlier = painted
    painted = new Map()
    const layers = post().template.layers.filter((layer) => layer.type === 'logo' && !layer.hidden)
    return new Map(layers.map((layer) => [layer.id, findLogo(layer as SocialLogoLayer, earlier)]))
  })

  function findLogo(layer: SocialLogoLayer, earlier: ReadonlyMap<string, string>): PostLogo {
    const { colors, logoSvgFileName, logoVariants } = post()
    const color = resolveOpaqueSocialColor(layer.color, colors)
    const choice = chooseLogoFile(logoSvgFileName, logoVariants, layer.variant, color)
    if (!choice || isMissing(choice.file)) return NO_LOGO
    const key = `${choice.file}|${choice.paint}${choice.paint === 'as-is' ? '' : `|${color}`}`
    const address = painted.get(key) ?? earlier.get(key) ?? paintLogo(choice, color)
    if (address) painted.set(key, address)
    // A mark in its own colours only sits on the layer's colour.
    const opacity = choice.paint === 'as-is' ? 1 : splitSocialColor(layer.color).alpha
    return { address, opacity, settled: address !== null }
  }

  function paintLogo(choice: LogoChoice, color: string): string | null {
    const pristine = pristineFor(choice.file)
    if (pristine === null) return null
    // Until it is known whether the mark fills its frame, it would be painted as a solid block.
    if (choice.paint === 'alpha' && !logoGroundFor(logoSvgDataUrl(pristine))) return null
    return paintedLogoDataUrl(pristine, choice, color)
  }

  return { logos, logosSettled: computed(() => [...logos.value.values()].every(({ settled }) => settled)) }
}
