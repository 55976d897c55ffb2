import { computed, onMounted, ref, shallowRef } from 'vue'
import type { BrandImageModelsAnswer } from '#bridge/brand-board.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { planRetry } from '#shared/brands/brand-retry.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { bridge } from '../bridge.ts'
import type { BrandWorkspace } from './use-brand-workspace.ts'

/** A build draws its board in as many batches. */
const BOARD_BATCHES = 3
const LOGOS_PER_ROUND = 3
/** The picker draws one logo for each wish. Thinking it up costs at most as much again. */
const LOGOS_PER_WISH = 2
const PATTERN_SHOTS = 2
/**
 * What models write for an order of pictures, in cents, as far as anybody has seen: a new board also gets its first post,
 * and each order needs the brand's style in words.
 */
const TEXT_CENTS = { logos: 3, batch: 10, board: 20, refinement: 8, style: 2 }
/** A palette, or three patterns, as far as anybody has seen. */
export const ROUND_COST_CENTS = 6

type BrandModels = Extract<BrandImageModelsAnswer, { ok: true }>

/** About what each action on a brand costs, in cents; null while that isn't known. */
export function useBrandPrices({ brandId, isNew, brand }: BrandWorkspace) {
  const { listModels } = useAdminModels(() => void readPrices())
  const api = useBrandsApi()
  const models = shallowRef<readonly AdminModel[]>([])
  const logoCents = ref<number | null>(null)
  const brandModels = shallowRef<BrandModels | null>(null)

  onMounted(readPrices)

  /** Prices only inform: without them everything else works. */
  async function readPrices(): Promise<void> {
    await Promise.allSettled([readCatalogue(), readLogoPrice(), readBrandModels()])
  }

  async function readCatalogue(): Promise<void> {
    const answer = await listModels()
    if (answer.ok) models.value = answer.models
  }

  async function readLogoPrice(): Promise<void> {
    const answer = await bridge.getBrandLogoModel()
    if (answer.ok) logoCents.value = picturePriceCents(answer.model)
  }

  async function readBrandModels(): Promise<void> {
    if (isNew) return
    const answer = await api.imageModels(brandId)
    if (answer.ok) brandModels.value = answer
  }

  function priceOf(modelId: string, resolution?: string): number | null {
    return picturePriceCents(models.value.find(({ id }) => id === modelId) ?? null, resolution)
  }

  const sumOf = (prices: (number | null)[]) => prices.reduce<number>((sum, cents) => sum + (cents ?? 0), 0)
  const timesLogo = (count: number) => (logoCents.value === null ? null : logoCents.value * count)

  const batch = computed(() => sumOf((brandModels.value?.batchModelIds ?? []).map((id) => priceOf(id))))
  const boardCents = computed(() => withTexts('board', batch.value * BOARD_BATCHES))
  const moreLogosCents = computed(() => withTexts('logos', timesLogo(LOGOS_PER_ROUND)))
  const patternShotsCents = computed(() =>
    withTexts('style', (priceOf(brandModels.value?.patternShotModelId ?? '') ?? 0) * PATTERN_SHOTS),
  )

  /** A retry of what failed; see `planRetry`. */
  const retryCents = computed(() => {
    if (!brand.value) return null
    const { failedOrder, moodImages, patternSelection } = brand.value
    const { step, onlyFailedImages } = planRetry(brand.value)
    if (failedOrder?.kind === 'packshots') return patternShotsCents.value
    if (failedOrder?.kind === 'logos') return moreLogosCents.value
    if (failedOrder) return redoCentsOf(failedOrder.images)
    if (onlyFailedImages) {
      const failed = (moodImages ?? []).filter(({ status }) => status === 'failed')
      return redoCentsOf(failed.map(({ id, model }) => ({ id, modelId: model })))
    }
    if (step === 'logos_generating') return moreLogosCents.value
    if (step !== 'moodboard_generating') return ROUND_COST_CENTS
    const packshots = patternSelection?.length ? (patternShotsCents.value ?? 0) : 0
    return boardCents.value === null ? null : boardCents.value + packshots
  })

  function redoCentsOf(images: readonly { id: string; modelId: string }[]): number | null {
    const stored = new Map(brand.value?.moodImages?.map((image) => [image.id, image]))
    const prices = images.map(({ id, modelId }) => priceOf(modelId, stored.get(id)?.resolution))
    return withTexts('style', sumOf(prices))
  }

  return {
    imageModels: computed(() => brandModels.value?.models ?? []),
    batchCents: computed(() => withTexts('batch', batch.value)),
    boardCents,
    moreLogosCents,
    /** It may draw a new logo as well. */
    refinementCents: computed(() => TEXT_CENTS.refinement + (logoCents.value ?? 0)),
    logoWishCents: computed(() => timesLogo(LOGOS_PER_WISH)),
    patternShotsCents,
    redoCents: computed(() =>
      redoCentsOf((brand.value?.moodImages ?? []).map(({ id, model }) => ({ id, modelId: model }))),
    ),
    retryCents,
    pictureCents: (modelId: string, resolution?: string) => withTexts('style', priceOf(modelId, resolution)),
    regenerateCents: computed(() =>
      brand.value && boardCents.value !== null
        ? newBuildCents(brand.value, {
            board: boardCents.value,
            logos: moreLogosCents.value ?? 0,
            patternShots: patternShotsCents.value ?? 0,
          })
        : null,
    ),
  }
}

export type BrandPrices = ReturnType<typeof useBrandPrices>

/** Null where the pictures have no price. */
function withTexts(order: keyof typeof TEXT_CENTS, picturesCents: number | null): number | null {
  return picturesCents ? picturesCents + TEXT_CENTS[order] : null
}

/** What the steps of a build come to, however many pictures the old board has. A logo that is there stays. */
export function newBuildCents(
  {
    logoFileName,
    patternMode,
    patternSelection,
  }: Pick<Brand, 'logoFileName' | 'patternMode' | 'patternSelection'>,
  prices: { board: number; logos: number; patternShots: number },
): number {
  const asksForPatterns = patternMode === 'suggest'
  const showsPatterns = asksForPatterns || Boolean(patternSelection?.length)
  return (
    ROUND_COST_CENTS +
    (logoFileName ? 0 : prices.logos) +
    (asksForPatterns ? ROUND_COST_CENTS : 0) +
    prices.board +
    (showsPatterns ? prices.patternShots : 0)
  )
}
