import { nextTick, onScopeDispose, watch } from 'vue'
import { isInSight } from '#interface/base/in-sight.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { brandFailureText } from '#interface/brands/brand-failure-text.ts'
import { retryOf } from '#shared/brands/brand-retry.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { BrandPrices } from '../use-brand-prices.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'
import type { BrandBuild } from './use-brand-build.ts'

/** Tells of a failed order where the page's own words about it (`data-brand-failure`) are out of sight. */
export function useFailureNotice(
  { brandId, brand, runningOp }: BrandWorkspace,
  { retry }: BrandBuild,
  { retryCents }: BrandPrices,
) {
  const { notifyError, notifyRetry, dismiss } = useNotify()
  const id = `brand-failure:${brandId}`

  watch(
    brand,
    (record, held) => {
      if (!record || !held) return
      if (!record.generationError) return dismiss(id)
      // What else was being drawn held up another try until now.
      const canTryNow = retryOf(record) && !retryOf(held)
      if ((!held.generationError || canTryNow) && !hasDrawer(record)) void tell(record)
    },
    // By the next tick, the page has forgotten what it had started.
    { flush: 'sync' },
  )
  // The page tells of it when it is opened again.
  onScopeDispose(() => dismiss(id))

  const hasDrawer = ({ buildState }: Brand) => runningOp.value === 'generate' || buildState?.stage === 'error'

  async function tell(record: Brand): Promise<void> {
    await nextTick()
    if (isInSight('[data-brand-failure]')) return
    const { generationError, moodImages } = record
    const description = brandFailureText(generationError, undefined, moodImages)
    if (!retryOf(record)) return notifyError(generationError, undefined, { id, description })
    notifyRetry(generationError, { cents: retryCents.value, retry }, { id, description })
  }
}
