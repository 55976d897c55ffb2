import { failureText, OF_ONE_MODEL } from '#interface/base/failure-text.ts'
import { translate } from '#interface/messages.ts'
import { classifyOpenRouterError, isKeyLimitError } from '#shared/account/openrouter-errors.ts'
import { BRAND_MIN_BALANCE_CENTS } from '#shared/account/spend-limits.ts'

/** What a brand's record says of its failed work, in words that help. `fallback` is for when it says nothing. */
export function brandFailureText(
  error: string | null | undefined,
  fallback = translate('common.error'),
): string {
  if (!error) return fallback
  const errorCategory = classifyOpenRouterError({ message: error })
  if (errorCategory === 'no_credits' && !isKeyLimitError(error)) {
    if (OF_ONE_MODEL.test(error)) return translate('brands.errors.lowBalanceImage')
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  return failureText({ error, errorCategory })
}
