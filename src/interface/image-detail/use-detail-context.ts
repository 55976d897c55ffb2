import { computed, type Ref } from 'vue'
import { useBrands } from '#interface/brands/use-brands.ts'
import { useCharacters } from '#interface/characters/use-characters.ts'
import type { FeedGeneration } from '#interface/generation/feed-blocks.ts'
import { type CreativeLists, styleOf } from '#interface/generation/similar-prompt.ts'
import { useStyles } from '#interface/styles/use-styles.ts'

/** The brands and the style that the open image was made with, as far as they still exist. */
export function useDetailContext(
  isOpen: Ref<boolean>,
  generation: Ref<FeedGeneration | undefined>,
  brandIds: Ref<string[]>,
) {
  const hasStyleClue = computed(() => {
    const { promptBar, referenceFileNames = [] } = generation.value ?? {}
    return promptBar ? Boolean(promptBar.styleId) : referenceFileNames.length > 0
  })
  const { brands, refresh: readBrands } = useBrands(() => isOpen.value && brandIds.value.length > 0)
  const { styles, refresh: readStyles } = useStyles(() => isOpen.value && hasStyleClue.value)
  const { characters, refresh: readCharacters } = useCharacters(
    () => isOpen.value && generation.value !== undefined,
  )

  return {
    brands: computed(() => brands.value.filter(({ id }) => brandIds.value.includes(id))),
    style: computed(() => generation.value && styleOf(generation.value, styles.value)),
    /** A list that can't be had counts as it was known before. */
    async readCreativeLists(): Promise<CreativeLists> {
      await Promise.all([readBrands(), readStyles(), readCharacters()])
      return { brands: brands.value, styles: styles.value, characters: characters.value }
    },
  }
}
