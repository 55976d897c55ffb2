import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateAdminModels, refreshAdminModelsFromRemote } from '#main/core/maker/admin-models.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { migrateOpenRouterKeys } from '#main/spending/account/openrouter-keys.ts'
import { startAdminService } from '#stand-ins/admin.ts'
import { startOpenRouter, type OpenRouterService } from '#stand-ins/openrouter.ts'
import { openTestStudio } from './studio.ts'

export interface SpendingStudio {
  userData: string
  openRouter: OpenRouterService
  /** Every event that the windows would have received. */
  events: { channel: string; payload: unknown }[]
  close: () => Promise<void>
}

/** A studio with a synced catalogue that can spend money at a stand-in. It has no key yet. */
export async function openSpendingStudio(): Promise<SpendingStudio> {
  const studio = openTestStudio()
  const [admin, openRouter] = await Promise.all([startAdminService(), startOpenRouter()])
  Object.assign(process.env, admin.environment, openRouter.environment)
  for (const migrate of [migrateAppSettings, migrateOpenRouterKeys, migrateAdminModels]) migrate()
  migrateGeneratedImages()
  await refreshAdminModelsFromRemote()
  const events: SpendingStudio['events'] = []
  // Set after the catalogue was fetched, so `events` begins empty and holds what is broadcast from
  // here on.
  setBroadcastTarget((channel, payload) => {
    events.push({ channel, payload })
    return []
  })
  return {
    userData: studio.userData,
    openRouter,
    events,
    // The studio closes its database and removes its folder before the two servers are stopped
    // together.
    close: async () => {
      studio.close()
      await Promise.all([admin.close(), openRouter.close()])
    },
  }
}
