import { failureText, keptFailureText, OF_ONE_MODEL } from '#interface/base/failure-text.ts'
import { translate } from '#interface/messages.ts'
import { classifyOpenRouterError, isKeyLimitError } from '#shared/account/openrouter-errors.ts'
import { BRAND_MIN_BALANCE_CENTS } from '#shared/account/spend-limits.ts'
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
  if (error === ALL_BRAND_IMAGES_FAILED) {
    const reasons = (board ?? []).flatMap((image) => image.error?.replace(OF_ONE_MODEL, '') || [])
    return [failureText(error), keptFailureText([...new Set(reasons)].join('; '))].join(' ').trim()
  }
  const errorCategory = classifyOpenRouterError({ message: error })
  if (errorCategory === 'no_credits' && !isKeyLimitError(error)) {
    if (OF_ONE_MODEL.test(error)) return translate('brands.errors.lowBalanceImage')
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  return failureText({ error, errorCategory })
}
