import { computed } from 'vue'
import type { BrandAnswer } from '#bridge/brands.ts'
import { livingList } from '#interface/base/living-list.ts'
import { isBrandReady } from '#shared/brands/brands.ts'
import { bridge, optionalBridge } from '../bridge.ts'

const list = livingList({
  ask: () => bridge.listBrands(),
  itemsIn: (answer) => answer.brands,
  order: (a, b) => b.updatedAt - a.updatedAt,
  listen: () => [
    optionalBridge.onBrandSettled?.(({ id }) => void readAgain(id)),
    optionalBridge.onOpenBrand?.((id) => void readAgain(id)),
    // The id is mostly that of a post. That of a brand may tell that it is gone.
    optionalBridge.onSocialChanged?.((id) => void (isListed(id) && readAgain(id))),
  ],
})
const { items: brands, loading, hasArrived, isAwaited, failure, refresh } = list
/** Those that images and posts can be made for. */
const readyBrands = computed(() => brands.value.filter(isBrandReady))

/**
 * The one list of brands, the most recently changed first. It is current as long as a component that uses it lives,
 * or as `isNeeded` holds there.
 */
export function useBrands(isNeeded?: () => boolean) {
  list.keepCurrent(isNeeded)
  return { brands, readyBrands, loading, hasArrived, isAwaited, failure, refresh }
}

/** For the window's own requests: the list learns of the brand that they answer with. */
export async function heard<Answer extends BrandAnswer>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request
  if (answer.ok) list.put(answer.brand)
  return answer
}

export const forgetBrand = list.drop

async function readAgain(id: string): Promise<void> {
  const answer = await heard(bridge.getBrand(id)).catch(() => null)
  if (!answer?.ok && isListed(id)) void refresh()
}

function isListed(id: string): boolean {
  return brands.value.some((brand) => brand.id === id)
}
