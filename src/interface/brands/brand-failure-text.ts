import { keptFailureText } from '#interface/base/failure-text.ts'
import { translate } from '#interface/messages.ts'
import { ALL_BRAND_IMAGES_FAILED, type MoodImage } from '#shared/brands/brands.ts'

/**
 * What a brand's record says of its failed work, in words that help. `fallback` is for when it says nothing. Why a whole
 * board failed, only its pictures know.
 */
export function brandFailureText(
  error: string | null | undefined,
  fallback = translate('common.error'),
  board: readonly MoodImage[] | null = null,
): string {
  if (!error) return fallback
  const told = keptFailureText(error)
  if (error !== ALL_BRAND_IMAGES_FAILED) return told
  const reasons = new Set((board ?? []).flatMap((image) => image.error || []).map(keptFailureText))
  return [told, ...reasons].join(' ')
}
