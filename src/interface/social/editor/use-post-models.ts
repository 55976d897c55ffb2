/*
 * Fills three lists side by side for the post form: text models, picture models and picture
 * prices. Each belongs to one call of the composable and is fetched until it holds something;
 * after that, later loads leave it alone. The form awaits the load, then takes the first entries
 * as its defaults.
 */
import { ref, shallowRef } from 'vue'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'

/** The models that write posts and draw their pictures. What can't be had yet simply isn't offered. */
export function usePostModels() {
  const api = useBrandsApi()
  const { listModels } = useAdminModels()
  const textModels = ref<{ value: string; label: string }[]>([])
  const imageModels = ref<{ value: string; label: string }[]>([])
  const centsByModel = shallowRef<ReadonlyMap<string, number>>(new Map())

  async function load(brandId: string | null): Promise<void> {
    // A request that rejects neither stops the other two nor reaches the caller, whose defaults
    // are set after this.
    await Promise.allSettled([loadTextModels(), loadImageModels(brandId), loadPrices()])
  }

  async function loadTextModels(): Promise<void> {
    // A refused or empty answer leaves the list empty, so the next load asks again.
    if (textModels.value.length > 0) return
    const answer = await api.socialModels()
    if (answer.ok) textModels.value = answer.modelIds.map((id) => ({ value: id, label: textModelName(id) }))
  }

  async function loadImageModels(brandId: string | null): Promise<void> {
    if (imageModels.value.length > 0 || !brandId) return
    const answer = await api.imageModels(brandId)
    if (answer.ok) imageModels.value = answer.models.map(({ id, label }) => ({ value: id, label }))
  }

  async function loadPrices(): Promise<void> {
    if (centsByModel.value.size > 0) return
    const answer = await listModels()
    if (!answer.ok) return
    const prices = answer.models.map((model) => [model.id, picturePriceCents(model) ?? 0] as const)
    // Models without a positive price are left out; the sums that read this map count them as 0.
    centsByModel.value = new Map(prices.filter(([, cents]) => cents > 0))
  }

  return { textModels, imageModels, centsByModel, load }
}

/** "vendor/alpha-beta-2" is called "Alpha Beta 2", and short words are abbreviations. */
export function textModelName(id: string): string {
  const words = (id.split('/').at(-1) ?? id).split('-').filter(Boolean)
  // "vendor/abc-4x-small" becomes "ABC 4X Small". Empty words are gone by now, so each has a first
  // letter.
  return words
    .map((word) =>
      /\d/.test(word) || word.length <= 3 ? word.toUpperCase() : word[0]!.toUpperCase() + word.slice(1),
    )
    .join(' ')
}
