/*
 * Runs the app's own start-up steps against a given folder, without its windows. The environment
 * and the app's paths are set first, then the tables are migrated, and only then are models, key
 * and settings stored. Closing the database comes last, after the final write.
 */
import { setAppEnvironment } from '#desktop/app.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { closeDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { refreshAdminModelsFromRemote } from '#main/core/maker/admin-models.ts'
import { setTelemetryConsent } from '#main/core/telemetry/telemetry.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import manifest from '../package.json' with { type: 'json' }
import { STAND_IN_KEY } from './openrouter.ts'
import type { OutsideServices } from './services.ts'

/** Fills a new data folder as it would be after the first run: models are there, and a key that works. */
export async function prepareData(userData: string, services: OutsideServices): Promise<void> {
  // This changes the environment of the whole process, and it stays changed after the function
  // returns.
  Object.assign(process.env, services.environment)
  setAppEnvironment({ userData, version: manifest.version, packaged: true })
  runMigrations(migrateStores)
  await refreshAdminModelsFromRemote()
  await addOpenRouterKey(STAND_IN_KEY)
  setSetting('onboarding.complete', '1')
  setSetting('terms.acceptedVersion', '1.1')
  setSetting('tutorial.generating.complete', '1')
  setSetting('tutorial.orchestration.complete', '1')
  setTelemetryConsent('denied')
  closeDatabase()
}
