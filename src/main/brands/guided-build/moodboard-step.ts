import { inTransaction, patientTransaction } from '#main/core/database/database.ts'
import { BOARD_SLOT_COUNT } from '#shared/brands/brand-departments.ts'
import { giveBackBoard } from '../before-build.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { setBrandMoodboardResult } from '../build-results.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { writePlannedBatch } from '../generation/board-batch.ts'
import { requireApiKey } from '../generation/brand-balance.ts'
import { finalizeLaunchedBrandStatus } from '../generation/brand-tasks.ts'
import { runPanelJobs } from '../generation/image-panel.ts'
import { withBuildStage } from './build-state.ts'
import { guidedState, runBuildStep } from './build-step.ts'

/** Plans the board, writes its pictures and draws them: the last step. */
export function runGuidedMoodboard(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Could not generate the moodboard.',
    run: async ({ brand }) => {
      requireApiKey()
      const batch = await writePlannedBatch({
        brandId: id,
        purpose: 'build',
        slotCount: BOARD_SLOT_COUNT,
        request: null,
        styleLayer: await moodboardBrandStyleLayer(brand),
      })
      await patientTransaction(() =>
        setBrandMoodboardResult(id, {
          moodImages: batch.jobs,
          imagePrompts: batch.directions.map(({ title, prompt }) => ({ title, prompt })),
          creativePlatform: batch.creativePlatform,
          illustrationSystem: batch.illustrationSystem,
        }),
      )
      await runPanelJobs(brand, batch.jobs, batch.renderingStyleLayer)
      settleBuild(id)
    },
  })
}

/**
 * The build ends as its board did, together: no exit in between shall leave a finished brand with a build at work.
 * `error` says why nothing came of a retry.
 */
export function settleBuild(id: string, error: string | null = null): void {
  inTransaction(() => {
    finalizeLaunchedBrandStatus(id, error)
    const brand = getBrand(id)
    const state = guidedState(brand)
    if (!brand || !state) return
    if (brand.status !== 'error') return setBrandBuildState(id, withBuildStage(state, 'complete'))
    const failed = withBuildStage(state, 'error', brand.generationError)
    // A finished brand that was built anew keeps its old board, and a retry plans another one.
    setBrandBuildState(id, giveBackBoard(id) ? { ...failed, moodboardPlanned: false } : failed)
  })
}
