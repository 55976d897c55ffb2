import { type Brand, type BuildStep, isBrandBusy, type MoodImage, stageAfterLogo } from './brands.ts'
import type { FailedOrder } from './failed-order.ts'

/** What "Try again" makes for a brand. */
export type Retry =
  /** The last order once more. */
  | FailedOrder
  /** The pictures that its board still lacks. */
  | { kind: 'missing'; images: readonly MoodImage[] }
  /** A step of its build. */
  | { kind: 'step'; step: BuildStep }

/** Null where nothing can be tried again, or not now. */
export function retryOf(brand: Brand): Retry | null {
  const isDrawing = brand.moodImages?.some(({ status }) => status === 'processing') ?? false
  return isBrandBusy(brand) || isDrawing ? null : failedWork(brand)
}

/** What a retry would make once nothing else is being made for the brand. */
export function failedWork(brand: Brand): Retry | null {
  const { failedOrder, buildState, moodImages, status } = brand
  if (failedOrder) return failedOrder
  const lastStep = buildState?.retryStage ?? firstMissingStep(brand)
  if (moodImages?.length && isBoardPlanned(buildState, lastStep)) {
    const images = moodImages.filter((image) => image.status === 'failed')
    return images.length > 0 ? { kind: 'missing', images } : null
  }
  if (status !== 'error' && buildState?.stage !== 'error') return null
  // The user may have kept patterns since.
  return { kind: 'step', step: lastStep === 'patterns_generating' ? stageAfterLogo(brand) : lastStep }
}

/** Until then, the pictures that a brand has are those from before its build. */
function isBoardPlanned(build: Brand['buildState'], lastStep: BuildStep): boolean {
  if (!build) return true
  return (
    build.moodboardPlanned !== false && (lastStep === 'moodboard_generating' || build.stage === 'complete')
  )
}

/** For builds that don't say where they stopped. */
function firstMissingStep({ buildState, colors, description, fonts, logoFileName }: Brand): BuildStep {
  const hasIdentity =
    buildState?.mode === 'guided'
      ? buildState.selectedPaletteId !== null
      : Boolean(description && colors?.length && fonts?.length)
  if (!hasIdentity) return 'identity_generating'
  return logoFileName ? 'moodboard_generating' : 'logos_generating'
}

/** An answer for each kind of retry. */
export type RetryTable<Answer> = {
  [Kind in Retry['kind']]: (retry: Extract<Retry, { kind: Kind }>) => Answer
}

export function lookUpRetry<Answer>(retry: Retry, table: RetryTable<Answer>): Answer {
  // The table's type has matched each entry with its kind.
  const answer = table[retry.kind] as (given: Retry) => Answer
  return answer(retry)
}
