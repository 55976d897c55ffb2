/*
 * Finds the vector file of the open image, which is the image itself if it is an SVG or else its
 * sibling, and shows it recoloured. The colours start from those stored in the file, or black on
 * white, until the user picks others; they are written to the file only by `storeColors`.
 */
import { computed, ref, watch, type Ref } from 'vue'
import { brandLogoSvgSibling, isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { BLACK, WHITE } from '#shared/media/logo-svg.ts'
import { recolorLogo, useRecoloredLogos } from '#interface/brands/use-recolored-logos.ts'

/** The open image as a logo in vector form, in colours that the user can change. */
export function useDetailLogo(fileName: Ref<string | null>) {
  const isSvg = computed(() => /\.svg$/i.test(fileName.value ?? ''))
  const vectorFile = computed(() => (isSvg.value ? fileName.value : brandLogoSvgSibling(fileName.value)))
  const fg = ref(BLACK)
  const bg = ref(WHITE)
  const logos = useRecoloredLogos({
    fileNames: () => [vectorFile.value],
    fg: () => fg.value,
    bg: () => bg.value,
  })
  const logoSource = computed(() => logos.srcFor(vectorFile.value))
  // An SVG qualifies at once, a sibling only when its source is there. Uploaded logos never do.
  const recolorable = computed(
    () =>
      vectorFile.value !== null &&
      !isUploadedLogoFile(vectorFile.value) &&
      (isSvg.value || logoSource.value !== null),
  )

  /** From the user's first change on, what was stored before must not come back. */
  let chosenFor: string | null = null
  watch(
    [vectorFile, () => logos.embeddedColorsFor(vectorFile.value)],
    ([file, stored]) => {
      // Stored colours may arrive after the user has picked one. Another file, or none, lifts this
      // hold, so coming back to the first file starts from its stored colours again.
      if (file !== null && chosenFor === file) return
      chosenFor = null
      fg.value = stored?.foreground ?? BLACK
      bg.value = stored?.background ?? WHITE
    },
    { immediate: true },
  )

  function choose(color: Ref<string>, value: string): void {
    chosenFor = vectorFile.value
    color.value = value
  }

  return {
    isSvg,
    logoSource,
    recolorable,
    foreground: computed({ get: () => fg.value, set: (color) => choose(fg, color) }),
    background: computed({ get: () => bg.value, set: (color) => choose(bg, color) }),
    async storeColors(): Promise<void> {
      if (!vectorFile.value) return
      await recolorLogo({ fileName: vectorFile.value, foreground: fg.value, background: bg.value })
    },
  }
}
