import { computed, ref, shallowRef, watch } from 'vue'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import { translate } from '../messages.ts'
import { brandName } from '#interface/brands/brand-name.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import type { PromptBarSettings } from './prompt-bar-settings.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'

/** As any box has seen them last, so that the next one opens with them. */
const list = shallowRef<Brand[]>([])

/** The brand of a prompt box: the user's choice, or the one of the page that the box belongs to. */
export function usePromptBrand(remembered: PromptBarSettings, lockedBrand: () => Brand | null) {
  const loading = ref(!lockedBrand())
  const brandId = ref(remembered.brandId ?? null)
  const attachLogo = ref(
    lockedBrand() ? Boolean(lockedBrand()?.logoFileName) : (remembered.attachBrandLogo ?? false),
  )

  const brands = computed(() => {
    const locked = lockedBrand()
    return locked ? [locked] : list.value
  })
  const brand = computed(() => lockedBrand() ?? list.value.find(({ id }) => id === brandId.value) ?? null)
  /** Until the list has arrived, the remembered brand stands. */
  const chosenBrandId = computed(() => lockedBrand()?.id ?? brandId.value)
  const logoAttached = computed(() => attachLogo.value && Boolean(brand.value?.logoFileName))
  const brandMentionKind = computed((): MentionKind => ({
    key: 'brand',
    trigger: translate('promptBox.mention.brandTrigger'),
    description: translate('promptBox.mention.brandDescription'),
    icon: 'i-ph-briefcase',
    searchPlaceholder: translate('promptBox.mention.searchBrands'),
    emptyText: translate('promptBox.mention.noBrands'),
    items: brands.value.map((item) => ({ id: item.id, label: brandName(item), brand: item })),
    selectedId: brandId.value,
    select: (id) => (brandId.value = id),
  }))

  watch([loading, brandId], () => {
    if (!loading.value && !brand.value) brandId.value = null
  })
  if (!lockedBrand()) void load()

  async function load(): Promise<void> {
    const answer = await useBrandsApi()
      .list()
      .catch(() => null)
    list.value = answer?.ok ? answer.brands.filter(isBrandReady) : []
    loading.value = false
  }

  return { brands, loading, brand, brandId, chosenBrandId, attachLogo, logoAttached, brandMentionKind }
}
