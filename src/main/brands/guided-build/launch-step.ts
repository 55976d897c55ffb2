import type { Brand, BrandBuildState, BuildStep } from '#shared/brands.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { assertNoBrandGeneration, launchBrandGeneration } from '../generation/brand-tasks.ts'
import { withBuildStage } from './build-state.ts'
import { runIdentityStep } from './identity-step.ts'
import { runLogoStep } from './logo-step.ts'
import { runMoodboardStep } from './moodboard-step.ts'
import { runPatternStep } from './pattern-step.ts'

export const BUILD_STEP_WORK: Readonly<Record<BuildStep, (id: string) => Promise<void>>> = {
  identity_generating: runIdentityStep,
  logos_generating: runLogoStep,
  patterns_generating: runPatternStep,
  moodboard_generating: runMoodboardStep,
}

/** Moves the build on and starts what is to be made there. Changes nothing while other work runs on the brand. */
export function launchBuildStep(
  id: string,
  state: BrandBuildState,
  step: BuildStep,
  run: () => Promise<void> = () => BUILD_STEP_WORK[step](id),
): Brand | null {
  assertNoBrandGeneration(id)
  setBrandBuildState(id, withBuildStage(state, step))
  return launchBrandGeneration(id, {
    run,
    logScope: `[brand-build:${step}]`,
    fallbackError: 'Brand generation failed.',
  })
}
