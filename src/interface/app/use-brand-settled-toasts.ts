/*
 * Turns two kinds of bridge events into notices: brands that have settled and brandbooks that were
 * boosted. Brand events pass a memory of recent keys and then a check of the current page;
 * brandbook events skip that memory and are compared with the brandbook that is open. A
 * module-wide flag allows one set of listeners at a time, until the function returned to the first
 * caller ends it.
 */
import { useRouter } from 'vue-router'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { type NoticeOptions, useNotify } from '#interface/base/use-notify.ts'
import { brandFailureText } from '#interface/brands/brand-failure-text.ts'
import { brandName } from '#interface/brands/brand-name.ts'
import { brandbookOpenFor } from '#interface/brands/brandbook-open-for.ts'

const SETTLED_TOAST_MEMORY = 50

const settledBefore = new Set<string>()
let installed = false

/** Tells that a brand or its brandbook is finished, unless the user is looking at it. */
export function useBrandSettledToasts(): () => void {
  const { notifyError, notifySuccess } = useNotify()
  const router = useRouter()
  if (installed) return () => {}
  installed = true

  const stopBrands = optionalBridge.onBrandSettled?.((event) => {
    const key = `settled:${event.id}:${event.at}`
    // Remembered before the page check, so an event that came while the user was watching stays
    // silent when it is repeated.
    if (!rememberSettledToast(key)) return
    const watched = router.currentRoute.value.path === `/brands/${event.id}` && !document.hidden
    if (watched) return
    const options = { id: `brand-${key}` }
    if (event.status === 'done') notifySuccess(translate('brands.toast.done'), event.name, options)
    else void tellFailure(event, options)
  })

  async function tellFailure(
    { id, name, error }: { id: string; name: string; error: string | null },
    options: NoticeOptions,
  ): Promise<void> {
    // The title depends on the brand's stored status. If that can't be read, brand is null and the
    // plain failure title is used.
    const answer = await optionalBridge.getBrand?.(id).catch(() => null)
    const brand = answer?.ok ? answer.brand : null
    // A finished brand stays one when an order for it fails.
    const title = brand?.status === 'done' ? 'brands.toast.orderFailed' : 'brands.toast.failed'
    const description = brandFailureText(error, undefined, brand?.moodImages)
    notifyError(error, translate(title, { name: brandName({ name }) }), { ...options, description })
  }

  const stopBrandbooks = optionalBridge.onBrandbookBoosted?.((event) => {
    const options = { id: `brandbook-boosted:${event.brandId}` }
    // Stands before the check for an open brandbook, so this warning reaches even those who have
    // it open.
    if (event.isOutdated) {
      const text = translate('brands.toast.brandbookOutdatedText', { name: event.name })
      return notifyError(text, translate('brands.toast.brandbookOutdated'), { ...options, color: 'warning' })
    }
    if (brandbookOpenFor.value === event.brandId) return
    if (event.ok) notifySuccess(translate('brands.toast.brandbookDone'), event.name, options)
    else {
      const reason = event.error ?? translate('common.error')
      notifyError(reason, translate('brands.toast.brandbookFailed'), options)
    }
  })

  return () => {
    stopBrands?.()
    stopBrandbooks?.()
    installed = false
  }
}

/** False when the same event came before. */
function rememberSettledToast(key: string): boolean {
  if (settledBefore.has(key)) return false
  settledBefore.add(key)
  // A Set keeps the order of insertion, so its first entry is the oldest: the 51st key pushes out
  // the 1st, which would then count as new.
  const [oldest] = settledBefore
  if (settledBefore.size > SETTLED_TOAST_MEMORY && oldest) settledBefore.delete(oldest)
  return true
}
