import { inTransaction } from '#main/core/database/database.ts'
import type { Brand, BrandBuildState, BuildStep } from '#shared/brands/brands.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { launchBrandGeneration } from '../generation/brand-tasks.ts'
import { withBuildStage } from './build-state.ts'
import { runGuidedIdentity } from './identity-step.ts'
import { runGuidedLogos } from './logo-step.ts'
import { runGuidedMoodboard } from './moodboard-step.ts'
import { runPatternStep } from './pattern-step.ts'

type StepWork = (id: string) => Promise<void>

export const BUILD_STEP_WORK: Readonly<Record<BuildStep, StepWork>> = {
  identity_generating: runGuidedIdentity,
  logos_generating: runGuidedLogos,
  patterns_generating: runPatternStep,
  moodboard_generating: runGuidedMoodboard,
}

/** Moves the build on and starts what is to be made there. Changes nothing while other work runs on the brand. */
export function launchBuildStep(
  id: string,
  state: BrandBuildState,
  step: BuildStep,
  {
    run = BUILD_STEP_WORK[step],
    before = () => {},
    order = null,
  }: { run?: StepWork; before?: () => void; order?: FailedOrder | null } = {},
): Brand | null {
  return launchBrandGeneration(id, {
    // Only a brand that is marked as busy is looked after at the next start.
    run: () => {
      inTransaction(() => {
        before()
        setBrandBuildState(id, withBuildStage(state, step))
      })
      return run(id)
    },
    logScope: `[brand-build:${step}]`,
    fallbackError: 'Brand generation failed.',
    endsWithBuild: true,
    order,
  })
}
