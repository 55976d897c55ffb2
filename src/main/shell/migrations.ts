import { migrateAppSettings } from '#main/core/settings.ts'

/** Every store's tables, in this fixed order and in one transaction. */
export function migrateStores(): void {
  migrateAppSettings()
}
