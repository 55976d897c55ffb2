import { keptFailureText } from '#interface/base/failure-text.ts'
import { translate } from '#interface/messages.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { isFailure } from '#shared/failures.ts'

/** What a brand's record says of its failed work, in words that help. `fallback` is for when it says nothing. */
export function brandFailureText(
  error: string | null | undefined,
  fallback = translate('common.error'),
  board: readonly MoodImage[] | null = null,
): string {
  if (!error) return fallback
  const told = keptFailureText(error)
  return isFailure(error, 'brands.errors.allImagesFailed') ? withReasons(told, board) : told
}

/** Beside what there still is to choose from: the buttons for more of it order anew, and none goes on with what was lost. */
export function reviewFailureText(error: string): string {
  const isLost = isFailure(error, 'brands.errors.interrupted')
  return isLost ? translate('brands.build.closedMeanwhile') : brandFailureText(error)
}

/** Why pictures of a board failed, only they themselves know. */
export function withReasons(told: string, board: readonly MoodImage[] | null): string {
  const failed = (board ?? []).filter((image) => image.status === 'failed')
  const reasons = new Set(failed.flatMap((image) => image.error || []).map(keptFailureText))
  return [told, ...reasons].join(' ')
}
