import { failureText } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import { classifyOpenRouterError, isKeyLimitError } from '#shared/account/openrouter-errors.ts'
import { BRAND_MIN_BALANCE_CENTS } from '#shared/account/spend-limits.ts'
import { ALL_BRAND_IMAGES_FAILED, BRAND_WORK_LOST_ERROR } from '#shared/brands/brands.ts'

/** The model that couldn't draw it stands before the reason. */
const OF_ONE_PICTURE = /^[\w.-]+\/[\w.:-]+: /

/** What a brand's record says of its failed work, in words that help. `fallback` is for when it says nothing. */
export function brandFailureText(
  error: string | null | undefined,
  fallback = translate('common.error'),
): string {
  if (!error) return fallback
  if (error === BRAND_WORK_LOST_ERROR) return translate('brands.errors.interrupted')
  if (error === ALL_BRAND_IMAGES_FAILED) return translate('brands.errors.allImagesFailed')
  const errorCategory = classifyOpenRouterError({ message: error })
  if (errorCategory === 'no_credits' && !isKeyLimitError(error)) {
    if (OF_ONE_PICTURE.test(error)) return translate('brands.errors.lowBalanceImage')
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  return failureText({ error, errorCategory })
}
