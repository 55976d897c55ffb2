/*
 * Gathers what pricing needs from three sources: the model catalogue, the logo model and the
 * brand's own image models. Each answer lands in its own shallow ref, and the computed prices
 * follow as soon as one arrives. Prices that depend on the brand's content are worked out again
 * whenever `brand` is replaced, and are null until it is there.
 */
import { computed, onMounted, shallowRef } from 'vue'
import type { BrandImageModelsAnswer } from '#bridge/brand-board.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { promptCostCents } from '#interface/prompt/prompt-submission.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import { brandPrices, firstBuildRange } from '#shared/brands/brand-prices.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { bridge } from '../bridge.ts'
import type { BrandWorkspace } from './use-brand-workspace.ts'

/**
 * Only the successful answer, so its fields can be read without checking `ok` again.
 */
type BrandModels = Extract<BrandImageModelsAnswer, { ok: true }>

/** About what each action on a brand costs, in cents; null while that isn't known. */
export function useBrandPrices({ brandId, brand }: BrandWorkspace) {
  // The callback reads all three sources again, not just the catalogue.
  const { listModels } = useAdminModels(() => void readPrices())
  const api = useBrandsApi()
  const catalogue = shallowRef<readonly AdminModel[]>([])
  const logoModel = shallowRef<AdminModel | null>(null)
  const brandModels = shallowRef<BrandModels | null>(null)

  onMounted(readPrices)

  /** Prices only inform: without them everything else works. */
  async function readPrices(): Promise<void> {
    // `allSettled` lets one source fail without holding back the others, and nothing is reported.
    // A failed reading keeps the value from before.
    await Promise.allSettled([readCatalogue(), readLogoModel(), readBrandModels()])
  }

  async function readCatalogue(): Promise<void> {
    const answer = await listModels()
    // A refused answer leaves the earlier catalogue in place, so known prices don't vanish.
    if (answer.ok) catalogue.value = answer.models
  }

  async function readLogoModel(): Promise<void> {
    const answer = await bridge.getBrandLogoModel()
    if (answer.ok) logoModel.value = answer.model
  }

  async function readBrandModels(): Promise<void> {
    const answer = await api.imageModels(brandId)
    if (answer.ok) brandModels.value = answer
  }

  const models = computed(() => ({
    catalogue: catalogue.value,
    logoModel: logoModel.value,
    batchModelIds: brandModels.value?.batchModelIds ?? [],
    patternShotModelId: brandModels.value?.patternShotModelId ?? '',
  }))
  // One calculation shared by the prices below; `redo`, `retry` and `newBuild` in it are functions
  // that still need the brand.
  const prices = computed(() => brandPrices(models.value))
  /** Of what can be done to the brand once it is there. */
  const ofBrand = (price: (held: Brand) => number | null) => computed(() => brand.value && price(brand.value))

  // `redoCents` prices all pictures of the board, `redrawCents` a list with just the one.
  // `orderCents` prices a single run from the submitted prompt: with `think` on it counts 1
  // checked prompt, otherwise 0, and a model that isn't in the catalogue is passed on as null.
  return {
    imageModels: computed(() => brandModels.value?.models ?? []),
    firstBuildRange: computed(() => firstBuildRange(models.value)),
    batchCents: computed(() => prices.value.batch),
    boardCents: computed(() => prices.value.board),
    logoCents: computed(() => prices.value.logo),
    moreLogosCents: computed(() => prices.value.logos),
    refinementCents: computed(() => prices.value.refinement),
    logoWishCents: computed(() => prices.value.logoWish),
    patternShotsCents: computed(() => prices.value.patternShots),
    redoCents: ofBrand((held) => prices.value.redo(held, held.moodImages ?? [])),
    retryCents: ofBrand((held) => prices.value.retry(held)),
    regenerateCents: ofBrand((held) => prices.value.newBuild(held)),
    /** Of one picture of the board, once more. */
    redrawCents: ({ id }: MoodImage) => brand.value && prices.value.redo(brand.value, [{ id }]),
    /** Of one picture, as the prompt box has shown it. */
    orderCents: ({ modelId, resolution, referenceFileNames, think }: PromptSubmit) =>
      promptCostCents({
        priceCents: picturePriceCents(catalogue.value.find(({ id }) => id === modelId) ?? null, resolution),
        runs: 1,
        hasReferences: referenceFileNames.length > 0,
        checkedPrompts: think ? 1 : 0,
      }),
  }
}

export type BrandPrices = ReturnType<typeof useBrandPrices>
