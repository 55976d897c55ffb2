import { type Brand, type BuildStep, stageAfterLogo } from './brands.ts'

/**
 * What a retry makes again: one step of the build, or only the pictures of the board that failed. Those may all have
 * been drawn one by one meanwhile: then nothing is left to pay for.
 */
export function planRetry(brand: Brand): { step: BuildStep; onlyFailedImages: boolean } {
  const { buildState, moodImages } = brand
  const interrupted = buildState?.retryStage ?? firstMissingStep(brand)
  const step = interrupted === 'patterns_generating' ? stageAfterLogo(brand) : interrupted
  const hasBoard = (moodImages?.length ?? 0) > 0
  const onlyFailedImages =
    hasBoard &&
    (!buildState ||
      (buildState.moodboardPlanned !== false &&
        (interrupted === 'moodboard_generating' || buildState.stage === 'complete')))
  return { step: onlyFailedImages ? 'moodboard_generating' : step, onlyFailedImages }
}

/** For builds that don't say where they stopped. */
function firstMissingStep(brand: Brand): BuildStep {
  const hasIdentity =
    brand.buildState?.mode === 'guided'
      ? brand.buildState.selectedPaletteId !== null
      : Boolean(brand.description && brand.colors?.length && brand.fonts?.length)
  if (!hasIdentity) return 'identity_generating'
  return brand.logoFileName ? 'moodboard_generating' : 'logos_generating'
}
