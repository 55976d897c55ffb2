import type { RuntimeRefreshEvent } from '#bridge/events.ts'
import {
  isModelCatalogueEmpty,
  listAdminModels,
  refreshAdminModelsFromRemote,
} from '#main/core/maker/admin-models.ts'
import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'

type Publish = (event: RuntimeRefreshEvent) => void

const FIRST_MODELS_RETRY_MS = 60_000

/**
 * The catalogue may arrive when the windows have long listed it. While there is none at all, nothing can be
 * generated, so a first start without network keeps asking.
 */
export async function refreshModelsAtLaunch(
  publish: Publish,
  retryMs = FIRST_MODELS_RETRY_MS,
): Promise<void> {
  try {
    publish({ models: await refreshAdminModelsFromRemote() })
  } catch (error) {
    if (isModelCatalogueEmpty()) {
      const retry = () => void refreshModelsAtLaunch(publish, retryMs).catch(() => {})
      setTimeout(retry, retryMs).unref()
    }
    throw error
  }
}

/** Many failures come from models and balances that have changed meanwhile: reads both and tells every window. */
export async function refreshRuntimeState(publish: Publish): Promise<void> {
  const key = getActiveOpenRouterKey()
  const balance = refreshAccountCredits()
  const [models, credits] = await Promise.allSettled([
    // Listed at the very end: the user may switch a model off while the balance is on its way.
    Promise.all([refreshAdminModelsFromRemote(), balance.catch(() => {})]).then(listAdminModels),
    balance,
  ])
  const event: RuntimeRefreshEvent = {}
  if (models.status === 'fulfilled') event.models = models.value
  // The user may have switched accounts while the balance was on its way.
  if (credits.status === 'fulfilled' && getActiveOpenRouterKey() === key) event.credits = credits.value
  publish(event)

  if (credits.status === 'rejected') console.warn('[error-recovery:credits]', credits.reason)
  if (models.status === 'rejected') {
    console.warn('[error-recovery:models]', models.reason)
    throw models.reason
  }
}
