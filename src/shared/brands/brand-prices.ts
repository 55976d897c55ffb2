import { picturePriceCents, type PricedModel, referencesCostCents } from '../generation/picture-price.ts'
import type { AdminModel } from '../maker/admin-models.ts'
import { redoReferences } from './board/redo-references.ts'
import { lookUpRetry, retryOf } from './brand-retry.ts'
import type { Brand, BuildStep } from './brands.ts'

/** A build draws its board in as many batches. */
const BOARD_BATCHES = 3
export const LOGOS_A_ROUND = 3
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

/** What draws for a brand. */
export interface BrandModels {
  catalogue: readonly (PricedModel & Pick<AdminModel, 'id' | 'isEnabled'>)[]
  logoModel: PricedModel | null
  /** What four more pictures of its board would be drawn with. */
  batchModelIds: readonly string[]
  /** The best for its board: it also takes over from a model that was switched off. */
  patternShotModelId: string
}

/** Of a picture that stands on the board. Without a model, the order chooses it. */
interface Redo {
  id: string
  modelId?: string
}

/**
 * About what each order on a brand costs, in cents; null while that isn't known. The buttons show it, and the balance
 * must cover it.
 */
export function brandPrices({ catalogue, logoModel, batchModelIds, patternShotModelId }: BrandModels) {
  const findModel = (id: string) => catalogue.find((model) => model.id === id) ?? null
  const priceOf = (modelId: string, resolution?: string) =>
    picturePriceCents(findModel(modelId), resolution) ?? 0

  const logo = picturePriceCents(logoModel)
  const batch = sum(batchModelIds.map((id) => priceOf(id)))
  const board = withTexts('board', batch * BOARD_BATCHES)
  const logos = withTexts('logos', (logo ?? 0) * LOGOS_A_ROUND)
  const patternShots = withTexts('style', PATTERN_SHOTS * priceOf(patternShotModelId), true)

  function redo(brand: Pick<Brand, 'logoFileName' | 'moodImages'>, wanted: readonly Redo[]): number | null {
    const redone = wanted.flatMap(({ id, modelId }) => {
      const image = brand.moodImages?.find((stored) => stored.id === id)
      return image ? [{ image, modelId: modelToRedo(modelId ?? image.model) }] : []
    })
    const pictures = sum(redone.map(({ image, modelId }) => priceOf(modelId, image.resolution)))
    const hasReferences = redone.some(({ image }) => redoReferences(brand, image).fileNames.length > 0)
    return withTexts('style', pictures, hasReferences)
  }

  function modelToRedo(wantedId: string): string {
    return findModel(wantedId)?.isEnabled ? wantedId : patternShotModelId
  }

  function step(
    brand: Pick<Brand, 'logoFileName' | 'patternSelection' | 'plannedBoard'>,
    wanted: BuildStep,
  ): number | null {
    if (wanted === 'logos_generating') return logos
    if (wanted !== 'moodboard_generating') return ROUND_COST_CENTS
    const { plannedBoard } = brand
    if (plannedBoard) return redo({ ...brand, moodImages: plannedBoard }, plannedBoard)
    return board === null ? null : board + (brand.patternSelection?.length ? (patternShots ?? 0) : 0)
  }

  return {
    /** One more, or one once more. */
    logo,
    logos,
    logoWish: logo === null ? null : logo * LOGOS_PER_WISH,
    batch: withTexts('batch', batch),
    board,
    patternShots,
    /** It may draw a new logo as well. */
    refinement: TEXT_CENTS.refinement + (logo ?? 0),
    redo,
    step,

    retry(brand: Brand): number | null {
      const retry = retryOf(brand)
      if (!retry) return null
      return lookUpRetry<number | null>(retry, {
        redo: ({ images }) => redo(brand, images),
        packshots: () => patternShots,
        logos: () => logos,
        missing: ({ images }) => redo(brand, images),
        step: ({ step: failed }) => step(brand, failed),
      })
    },

    /** What the steps of a new build come to, however many pictures the old board has. A logo that is there stays. */
    newBuild({
      logoFileName,
      patternMode,
      patternSelection,
    }: Pick<Brand, 'logoFileName' | 'patternMode' | 'patternSelection'>): number | null {
      if (board === null) return null
      const asksForPatterns = patternMode === 'suggest'
      const showsPatterns = asksForPatterns || Boolean(patternSelection?.length)
      return (
        ROUND_COST_CENTS +
        (logoFileName ? 0 : (logos ?? 0)) +
        (asksForPatterns ? ROUND_COST_CENTS : 0) +
        board +
        (showsPatterns ? (patternShots ?? 0) : 0)
      )
    },
  }
}

export type BrandPrices = ReturnType<typeof brandPrices>

/**
 * About what a first build costs, in tens of cents: from photographs around a logo that is there to drawings with a new
 * logo and patterns. Null while that isn't known.
 */
export function firstBuildRange(models: BrandModels): { min: number; max: number } | null {
  // Only photographs come from several models.
  const drawn = { ...models, batchModelIds: models.batchModelIds.map(() => models.patternShotModelId) }
  const costs = [models, drawn].flatMap((used) => {
    const prices = brandPrices(used)
    return [
      prices.newBuild({ logoFileName: 'own', patternMode: null, patternSelection: null }),
      prices.newBuild({ logoFileName: null, patternMode: 'suggest', patternSelection: null }),
    ]
  })
  const known = costs.filter((cents) => cents !== null)
  if (known.length === 0) return null
  return { min: Math.floor(Math.min(...known) / 10) * 10, max: Math.ceil(Math.max(...known) / 10) * 10 }
}

/** Null where the pictures have no price. */
function withTexts(
  order: keyof typeof TEXT_CENTS,
  picturesCents: number,
  hasReferences = false,
): number | null {
  if (picturesCents === 0) return null
  return picturesCents + TEXT_CENTS[order] + referencesCostCents({ hasReferences, checkedPrompts: 0 })
}

function sum(cents: readonly number[]): number {
  return cents.reduce((total, each) => total + each, 0)
}
