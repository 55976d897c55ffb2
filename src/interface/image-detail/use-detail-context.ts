import { computed, shallowRef, watch, type Ref } from 'vue'
import type { Brand } from '#shared/brands/brands.ts'
import type { Style } from '#shared/styles/styles.ts'
import { bridge } from '../bridge.ts'
import type { FeedGeneration } from '#interface/generation/feed-blocks.ts'
import { type CreativeLists, styleOf } from '#interface/generation/similar-prompt.ts'

/** The brands and the style that the open image was made with, as far as they still exist. */
export function useDetailContext(
  isOpen: Ref<boolean>,
  generation: Ref<FeedGeneration | undefined>,
  brandIds: Ref<string[]>,
) {
  const allBrands = shallowRef<Brand[]>([])
  const allStyles = shallowRef<Style[]>([])
  const styleClue = computed(() => {
    const { promptBar, referenceFileNames } = generation.value ?? {}
    return (promptBar ? promptBar.styleId : referenceFileNames?.at(-1)) ?? ''
  })

  watch(
    () => isOpen.value && brandIds.value.join('/'),
    async (wanted) => {
      if (wanted) allBrands.value = await listBrands()
    },
  )
  watch(
    () => isOpen.value && styleClue.value,
    async (wanted) => {
      if (wanted) allStyles.value = await listStyles()
    },
  )

  return {
    brands: computed(() => allBrands.value.filter(({ id }) => brandIds.value.includes(id))),
    style: computed(() => generation.value && styleOf(generation.value, allStyles.value)),
  }
}

/** A list that can't be had counts as empty. */
export async function loadCreativeLists(): Promise<CreativeLists> {
  const [brands, styles, characters] = await Promise.all([
    listBrands(),
    listStyles(),
    bridge.listCharacters().then(
      (answer) => (answer.ok ? answer.characters : []),
      () => [],
    ),
  ])
  return { brands, styles, characters }
}

function listBrands(): Promise<Brand[]> {
  return bridge.listBrands().then(
    (answer) => (answer.ok ? answer.brands : []),
    () => [],
  )
}

function listStyles(): Promise<Style[]> {
  return bridge.listStyles().then(
    (answer) => (answer.ok ? answer.styles : []),
    () => [],
  )
}
