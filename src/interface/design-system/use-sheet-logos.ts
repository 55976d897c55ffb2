/*
 * Decides which drawings of a brand's logo the design sheet shows and which ground colour goes
 * behind each. File names go into `useRecoloredLogos`, the drawings that come back become data
 * URLs, and `place` pairs each URL with a ground from an ordered list. The results are computed
 * from the getters passed in, so they follow changes of brand, shades and labels, and they fill in
 * as the drawings arrive.
 */
import { computed } from 'vue'
import { logoSvgDataUrl, paintedLogoDataUrl } from '#interface/brands/brand-logo-display.ts'
import {
  bestGroundColor,
  isDarkColor,
  logoGroundFor,
  NEUTRAL_GROUND,
} from '#interface/brands/brand-logo-ground.ts'
import { useRecoloredLogos } from '#interface/brands/use-recolored-logos.ts'
import { mediaPreviewUrl } from '#interface/media/media-urls.ts'
import { logoVariantFiles } from '#shared/brands/brand-fields.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { chooseLogoFile } from '#shared/brands/logo-choice.ts'
import type { DesignSystemLabels } from './design-labels.ts'
import { PAPER, type SheetShades } from './design-tokens.ts'

/** The logo on a ground on which it can be seen. */
export interface LogoOnGround {
  key: string
  /** Null for a brand without one, and until it is there. */
  src: string | null
  ground: string
}

export interface NamedLogo extends LogoOnGround {
  name: string
}

/** The brand's mark as the sheet shows it: for light and dark surfaces, and in its other versions. */
export function useSheetLogos(
  brand: () => Brand,
  { shades, labels }: { shades: () => SheetShades; labels: () => DesignSystemLabels },
) {
  // The main SVG may be null here, which is why the settled check below skips empty names.
  const files = computed(() => [brand().logoSvgFileName, ...logoVariantFiles(brand().logoVariants)])
  const { pristineFor, isMissing } = useRecoloredLogos({ fileNames: () => files.value })

  function logoIn(color: string): string | null {
    const { logoSvgFileName, logoVariants, logoFileName } = brand()
    const choice = chooseLogoFile(logoSvgFileName, logoVariants, null, color)
    // With no fitting SVG, or one that won't come, the ordinary logo file is used as it is.
    // Without that file either, the result is empty.
    if (!choice || isMissing(choice.file)) return logoFileName && mediaPreviewUrl(logoFileName)
    // While the drawing is still on its way this is null, and so is the result: the ordinary logo
    // file does not step in for the time being.
    const pristine = pristineFor(choice.file)
    return pristine && paintedLogoDataUrl(pristine, choice, color)
  }

  function place(key: string, src: string | null, grounds: readonly string[]): LogoOnGround {
    // Without a picture, or before its brightness is known, `bestGroundColor` gets null and has
    // just the list to go by.
    return { key, src, ground: bestGroundColor((src && logoGroundFor(src)?.luma) || null, grounds) }
  }

  const lightGrounds = computed(() => [PAPER, shades().soft, shades().ink, NEUTRAL_GROUND])
  const darkGrounds = computed(() => [shades().ink, '#111111', PAPER, NEUTRAL_GROUND])
  const lightLogo = computed(() => logoIn(shades().ink))

  const tiles = computed(() => {
    const light = place('light', lightLogo.value, lightGrounds.value)
    const dark = place('dark', logoIn(PAPER), darkGrounds.value)
    // If both tiles would show the same drawing and the light one already stands on a dark ground,
    // the second would only repeat it. The dark tile is also dropped when its own ground turned
    // out light.
    const isTwin = dark.src === light.src && isDarkColor(light.ground)
    return isDarkColor(dark.ground) && !isTwin ? [light, dark] : [light]
  })

  const variants = computed((): NamedLogo[] => {
    const { negative, mono, colored = [], names } = brand().logoVariants
    const { negative: negativeName, mono: monoName, variant } = labels()
    // Unlike the tiles, versions keep the colours of their file: nothing is painted over.
    const draw = (key: string, file: string, name: string, grounds: readonly string[]) => {
      const pristine = pristineFor(file)
      return { ...place(key, pristine && logoSvgDataUrl(pristine), grounds), name }
    }
    return [
      ...(negative ? [draw('negative', negative, negativeName, darkGrounds.value)] : []),
      ...(mono ? [draw('mono', mono, monoName, lightGrounds.value)] : []),
      ...colored.map((file, index) =>
        draw(`colored-${index + 1}`, file, names?.[file] || `${variant} ${index + 1}`, lightGrounds.value),
      ),
    ]
  })

  return {
    cover: computed(() =>
      place('cover', lightLogo.value, [shades().soft, PAPER, shades().ink, NEUTRAL_GROUND]),
    ),
    tiles,
    variants,
    /** Every file has been drawn or won't come, and each drawing stands on its own ground. */
    isSettled: computed(
      () =>
        files.value.every((file) => !file || isMissing(file) || pristineFor(file) !== null) &&
        [...tiles.value, ...variants.value].every(({ src }) => !src || logoGroundFor(src) !== null),
    ),
  }
}
