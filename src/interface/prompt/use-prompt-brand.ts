import { computed, ref, watch } from 'vue'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import { translate } from '../messages.ts'
import { brandName } from '#interface/brands/brand-name.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import type { PromptBarSettings } from './prompt-bar-settings.ts'
import { useBrands } from '#interface/brands/use-brands.ts'

/** The brand of a prompt box: the user's choice, or the one of the page that the box belongs to. */
export function usePromptBrand(remembered: PromptBarSettings, lockedBrand: () => Brand | null) {
  const { brands: known, loading, hasArrived, isAwaited } = useBrands(() => !lockedBrand())
  const brandId = ref(remembered.brandId ?? null)
  const attachLogo = ref(
    lockedBrand() ? Boolean(lockedBrand()?.logoFileName) : (remembered.attachBrandLogo ?? false),
  )

  /** The chosen one stays as long as it exists, also while it is built anew. */
  const brands = computed(() => {
    const locked = lockedBrand()
    return locked ? [locked] : known.value.filter((item) => isBrandReady(item) || item.id === brandId.value)
  })
  const brand = computed(() => lockedBrand() ?? brands.value.find(({ id }) => id === brandId.value) ?? null)
  /** While the list is awaited, the remembered brand stands. After that, images are made for the one that is seen. */
  const chosenBrandId = computed(() => brand.value?.id ?? (isAwaited.value ? brandId.value : null))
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

  // A list that can't be had says nothing about the choice.
  watch([loading, brand, brandId], () => {
    if (hasArrived.value && !loading.value && !brand.value) brandId.value = null
  })

  return {
    brands,
    loading: isAwaited,
    brand,
    brandId,
    chosenBrandId,
    attachLogo,
    logoAttached,
    brandMentionKind,
  }
}
