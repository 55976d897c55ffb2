import { inTransaction, patientTransaction } from '#main/core/database/database.ts'
import { BOARD_SLOT_COUNT } from '#shared/brands/brand-departments.ts'
import { giveBackBoard, takeUpPlannedBoard } from '../before-build.ts'
import { orderFailure } from '../brand-board.ts'
import { keepEarlyEssence, moodboardBrandStyleLayer } from '../brand-essence.ts'
import { noteBrandError } from '../brand-status.ts'
import { setBrandMoodboardResult } from '../build-results.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { writePlannedBatch } from '../generation/board-batch.ts'
import { redoMoodImages } from '../generation/board-redo.ts'
import { requireBrandKey } from '../generation/brand-balance.ts'
import { finalizeLaunchedBrandStatus } from '../generation/brand-tasks.ts'
import { runPanelJobs } from '../generation/image-panel.ts'
import { withBuildStage } from './build-state.ts'
import { guidedState, runBuildStep } from './build-step.ts'

/** Plans the board, writes its pictures and draws them: the last step. What is planned already is only drawn. */
export function runGuidedMoodboard(id: string): Promise<void> {
  if (inTransaction(() => takeUpPlan(id))) return redrawFailedImages(id)
  return runBuildStep(id, {
    fallbackError: 'Could not generate the moodboard.',
    run: async ({ brand }) => {
      requireBrandKey()
      const batch = await writePlannedBatch({
        brandId: id,
        purpose: 'build',
        slotCount: BOARD_SLOT_COUNT,
        request: null,
        styleLayer: await moodboardBrandStyleLayer(brand),
      })
      await patientTransaction(() => {
        setBrandMoodboardResult(id, {
          moodImages: batch.jobs,
          imagePrompts: batch.directions.map(({ title, prompt }) => ({ title, prompt })),
          creativePlatform: batch.creativePlatform,
          illustrationSystem: batch.illustrationSystem,
        })
        keepEarlyEssence(id)
      })
      await runPanelJobs(brand, batch.jobs, batch.renderingStyleLayer)
      settleBuild(id)
    },
  })
}

function takeUpPlan(id: string): boolean {
  const state = guidedState(getBrand(id))
  if (!state || !takeUpPlannedBoard(id)) return false
  setBrandBuildState(id, { ...state, moodboardPlanned: true })
  return true
}

/** Of a board that is planned, only what is missing. */
export function redrawFailedImages(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Brand retry failed.',
    run: async ({ brand }) => {
      const failed = brand.moodImages?.filter((image) => image.status === 'failed') ?? []
      await redoMoodImages(brand, failed)
      settleBuild(id, orderFailure(id, failed))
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
    // A finished brand that was built anew keeps its old board until a retry has a picture for the new one.
    if (!giveBackBoard(id)) return setBrandBuildState(id, failed)
    // Only the pictures knew why, and they are out of sight now.
    const reason = brand.moodImages?.find((image) => image.error)?.error ?? brand.generationError
    setBrandBuildState(id, { ...failed, error: reason, moodboardPlanned: false })
    if (reason) noteBrandError(id, reason)
  })
}
