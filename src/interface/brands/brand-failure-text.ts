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

/** Why pictures of a board failed, only they themselves know. */
export function withReasons(told: string, board: readonly MoodImage[] | null): string {
  const failed = (board ?? []).filter((image) => image.status === 'failed')
  const reasons = new Set(failed.flatMap((image) => image.error || []).map(keptFailureText))
  return [told, ...reasons].join(' ')
}
