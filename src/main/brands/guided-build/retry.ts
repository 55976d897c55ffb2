import { refreshAfterError } from '#main/core/error-recovery.ts'
import { lookUpRetry, retryOf } from '#shared/brands/brand-retry.ts'
import type { Brand, BrandBuildState, BuildStep } from '#shared/brands/brands.ts'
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
  const retry = retryOf(brand)
  if (!retry) throw failure('errors.brand.nothingToRetry')
  return lookUpRetry(retry, {
    redo: ({ images }) => redoBoardImages(brand, images),
    packshots: ({ patternIds }) => generateBrandPatternShots(id, patternIds),
    logos: ({ request }) => drawLogosAgain(brand, request),
    missing: () => drawMissingImages(brand),
    step: ({ step }) => resumeBuild(brand, step),
  })
}

function drawLogosAgain(brand: Brand, request: string | null): Brand | null {
  const state = guidedState(brand)
  if (!state) throw failure('errors.brand.notGuided')
  return launchLogoRound(brand.id, state, request)
}

function drawMissingImages(brand: Brand): Brand | null {
  // Another failure shall not have all of the board drawn anew.
  const state = { ...resumedState(brand), moodboardPlanned: true }
  const run = (id: string) => withFreshModels(() => redrawFailedImages(id))
  return launchBuildStep(brand.id, state, 'moodboard_generating', { run })
}

function resumeBuild(brand: Brand, step: BuildStep): Brand | null {
  requireAcceptedInspiration(brand)
  const run = (id: string) => withFreshModels(() => BUILD_STEP_WORK[step](id))
  return launchBuildStep(brand.id, resumedState(brand), step, { run })
}

/** A brand that came from elsewhere has no build yet. */
function resumedState({ buildState, socialFreeUsed }: Brand): BrandBuildState {
  return { ...(buildState ?? freshGuidedState(socialFreeUsed)), mode: 'guided' }
}

/** What failed may have been due to prices, models or an account that have changed meanwhile. */
async function withFreshModels(work: () => Promise<void>): Promise<void> {
  // The known ones will do. A refresh that failed a moment ago, without network, isn't even tried again yet.
  await refreshAfterError().catch(() => {})
  await work()
}
