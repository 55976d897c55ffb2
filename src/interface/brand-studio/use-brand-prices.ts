import { computed, onMounted, ref, shallowRef } from 'vue'
import type { BrandImageModelsAnswer } from '#bridge/brand-board.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { bridge } from '../bridge.ts'
import type { BrandWorkspace } from './use-brand-workspace.ts'

/** A build draws its board in as many batches. */
const BOARD_BATCHES = 3
const LOGOS_PER_ROUND = 3
/** A wish for the picker is drawn twice. */
const LOGOS_PER_WISH = 2
const PATTERN_SHOTS = 2
export const REFINE_COST_CENTS = 10

type BrandModels = Extract<BrandImageModelsAnswer, { ok: true }>

/** About what each action on a brand costs, in cents; null while that isn't known. */
export function useBrandPrices({ brandId, isNew, brand }: BrandWorkspace) {
  const { listModels } = useAdminModels(() => void readPrices())
  const api = useBrandsApi()
  const centsByModel = ref<Record<string, number>>({})
  const logoCents = ref<number | null>(null)
  const brandModels = shallowRef<BrandModels | null>(null)

  onMounted(readPrices)

  /** Prices only inform: without them everything else works. */
  async function readPrices(): Promise<void> {
    await Promise.allSettled([readCatalogue(), readLogoPrice(), readBrandModels()])
  }

  async function readCatalogue(): Promise<void> {
    const answer = await listModels()
    if (!answer.ok) return
    centsByModel.value = Object.fromEntries(
      answer.models.map(({ id, estimatedPriceCents }) => [id, estimatedPriceCents ?? 0]),
    )
  }

  async function readLogoPrice(): Promise<void> {
    const answer = await bridge.getBrandLogoModel()
    if (answer.ok) logoCents.value = answer.model.estimatedPriceCents ?? null
  }

  async function readBrandModels(): Promise<void> {
    if (isNew) return
    const answer = await api.imageModels(brandId)
    if (answer.ok) brandModels.value = answer
  }

  function sumOf(modelIds: string[]): number {
    return modelIds.reduce((sum, id) => sum + (centsByModel.value[id] ?? 0), 0)
  }

  const batchCents = computed(() => sumOf(brandModels.value?.batchModelIds ?? []))
  const redoCents = computed(() => sumOf((brand.value?.moodImages ?? []).map(({ model }) => model)))
  const timesLogo = (count: number) => (logoCents.value === null ? null : logoCents.value * count)

  return {
    imageModels: computed(() => brandModels.value?.models ?? []),
    batchCents,
    boardCents: computed(() => (batchCents.value === 0 ? null : batchCents.value * BOARD_BATCHES)),
    moreLogosCents: computed(() => timesLogo(LOGOS_PER_ROUND)),
    logoWishCents: computed(() => timesLogo(LOGOS_PER_WISH)),
    patternShotsCents: computed(() => {
      const cents = centsByModel.value[brandModels.value?.patternShotModelId ?? '']
      return cents === undefined ? null : cents * PATTERN_SHOTS
    }),
    redoCents,
    regenerateCents: computed(() => redoCents.value + (logoCents.value ?? 0)),
  }
}
