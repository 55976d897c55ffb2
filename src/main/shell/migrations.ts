/*
 * Brings the tables of the stores up to date by calling one migration per store, one after the
 * other. It holds no state and returns nothing, so a caller learns of trouble only through an
 * exception.
 */
import { migrateBrands } from '#main/brands/migrate-brands.ts'
import { migrateCustomRecipes } from '#main/canvas/custom-recipes.ts'
import { migrateOrchestrations } from '#main/canvas/orchestrations.ts'
import { migrateCharacters } from '#main/characters/character-store.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateUnsent } from '#main/core/database/unsent.ts'
import { migrateAdminModels } from '#main/core/maker/admin-models.ts'
import { migrateAdminRecipes } from '#main/core/maker/admin-recipes.ts'
import { migrateDriveSync } from '#main/drive/drive-tables.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { migrateFavorites } from '#main/media/favorites.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { migrateGradePresets } from '#main/photo-edit/grade/grade-presets.ts'
import { migratePhotoEdits } from '#main/photo-edit/photo-edit-store.ts'
import { migrateSocial } from '#main/social/migrate-social.ts'
import { migrateOpenRouterKeys } from '#main/spending/account/openrouter-keys.ts'
import { migrateStyles } from '#main/styles/style-store.ts'

/** Every store's tables, in this fixed order: some read what an earlier one has written. */
export function migrateStores(): void {
  // Nothing is caught between these calls: when one throws, those below it don't run and the error
  // goes to the caller.
  migrateAppSettings()
  migrateOpenRouterKeys()
  migrateAdminModels()
  migrateAdminRecipes()
  migrateGeneratedImages()
  migratePhotoEdits()
  migrateOrchestrations()
  migrateCustomRecipes()
  migrateStyles()
  migrateCharacters()
  migrateFavorites()
  migrateMediaTags()
  migrateGradePresets()
  migrateBrands()
  migrateSocial()
  migrateDriveSync()
  // A call for a new store belongs below the stores whose tables it reads, which need not be at
  // the end.
  migrateUnsent()
}
