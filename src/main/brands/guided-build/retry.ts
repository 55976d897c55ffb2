import { refreshAfterError } from '#main/core/error-recovery.ts'
import { planRetry } from '#shared/brands/brand-retry.ts'
import { type Brand, canRetryBrandGeneration } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { failure } from '#shared/failures.ts'
import { getBrand } from '../brand-store.ts'
import { redoBoardImages } from '../generation/board-redo.ts'
import { assertNoBrandGeneration } from '../generation/brand-tasks.ts'
import { requireAcceptedInspiration } from '../inspiration/inspiration-record.ts'
import { freshGuidedState } from './build-state.ts'
import { guidedState } from './build-step.ts'
import { BUILD_STEP_WORK, launchBuildStep } from './launch-step.ts'
import { launchLogoRound } from './logo-review.ts'
import { redrawFailedImages } from './moodboard-step.ts'
import { generateBrandPatternShots } from './pattern-packshots.ts'

/** Makes again what failed: the last order, a step of the build, or only the pictures of the board that are missing. */
export function retryBrandGeneration(id: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  assertNoBrandGeneration(id)
  if (brand.moodImages?.some((image) => image.status === 'processing')) {
    throw failure('errors.board.waitForImages')
  }
  if (!canRetryBrandGeneration(brand)) throw failure('errors.brand.nothingToRetry')

  if (brand.failedOrder) return orderAgain(brand, brand.failedOrder)
  const { step, onlyFailedImages } = planRetry(brand)
  if (!onlyFailedImages) requireAcceptedInspiration(brand)
  const state = { ...(brand.buildState ?? freshGuidedState(brand.socialFreeUsed)), mode: 'guided' as const }
  // A board with failed pictures is a planned one: another failure shall not have all of it drawn anew.
  if (onlyFailedImages) state.moodboardPlanned = true
  const work = onlyFailedImages ? redrawFailedImages : BUILD_STEP_WORK[step]
  return launchBuildStep(id, state, step, { run: () => withFreshModels(() => work(id)) })
}

function orderAgain(brand: Brand, order: FailedOrder): Brand | null {
  if (order.kind === 'redo') return redoBoardImages(brand, order.images)
  if (order.kind === 'packshots') return generateBrandPatternShots(brand.id, order.patternIds)
  const state = guidedState(brand)
  if (!state) throw failure('errors.brand.notGuided')
  return launchLogoRound(brand.id, state, order.request)
}

/** What failed may have been due to prices, models or an account that have changed meanwhile. */
async function withFreshModels(work: () => Promise<void>): Promise<void> {
  // The known ones will do. A refresh that failed a moment ago, without network, isn't even tried again yet.
  await refreshAfterError().catch(() => {})
  await work()
}
