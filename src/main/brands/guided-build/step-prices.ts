import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { planRetry } from '#shared/brands/brand-retry.ts'
import { BOARD_SLOT_COUNT } from '#shared/brands/brand-departments.ts'
import type { Brand, BuildStep } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import { brandMoodImageRedoPriceCents } from '../generation/board-redo.ts'
import { brandPatternShotModelId } from '../generation/brand-image-models.ts'
import { logoModelIds } from '../generation/logo-drawing.ts'
import { brandBatchModelIds } from '../generation/more-images.ts'
import { LOGOS_A_ROUND } from './logo-step.ts'

/** More than the texts of any step cost. */
export const TEXT_STEP_CENTS = 10
/** Patterns are shown on two objects. */
const PACKSHOTS = 2

const STEP_CENTS: Readonly<Record<BuildStep, (brand: Brand) => number>> = {
  identity_generating: () => TEXT_STEP_CENTS,
  logos_generating: () => TEXT_STEP_CENTS + LOGOS_A_ROUND * logoCents(),
  patterns_generating: () => TEXT_STEP_CENTS,
  moodboard_generating: (brand) => TEXT_STEP_CENTS + boardCents(brand),
}

/** What a step of the build costs, in cents. */
export function buildStepCents(brand: Brand, step: BuildStep): number {
  return STEP_CENTS[step](brand)
}

export function retryCents(brand: Brand): number {
  if (brand.failedOrder) return orderCents(brand, brand.failedOrder)
  const { step, onlyFailedImages } = planRetry(brand)
  if (!onlyFailedImages) return buildStepCents(brand, step)
  const failed = (brand.moodImages ?? []).filter(({ status }) => status === 'failed')
  return sum(failed.map(({ id }) => brandMoodImageRedoPriceCents(brand.id, id) ?? 0))
}

function orderCents(brand: Brand, order: FailedOrder): number {
  if (order.kind === 'packshots') return packshotCents()
  if (order.kind === 'logos') return buildStepCents(brand, 'logos_generating')
  return sum(order.images.map(({ id, modelId }) => brandMoodImageRedoPriceCents(brand.id, id, modelId) ?? 0))
}

export function logoCents(): number {
  return priceCents(logoModelIds()[0])
}

export function packshotCents(): number {
  return PACKSHOTS * priceCents(brandPatternShotModelId())
}

/** The board is drawn in equal batches. */
function boardCents({ illustrationLevel }: Brand): number {
  const batch = brandBatchModelIds(illustrationLevel)
  return (sum(batch.map(priceCents)) * BOARD_SLOT_COUNT) / batch.length
}

function priceCents(modelId: string | undefined): number {
  return picturePriceCents(getAdminModelById(modelId ?? '')) ?? 0
}

function sum(cents: number[]): number {
  return cents.reduce((total, each) => total + each, 0)
}
