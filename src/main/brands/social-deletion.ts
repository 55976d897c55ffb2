import { statement } from '#main/core/database/database.ts'

/** Part of the brand's deletion, inside its transaction. */
export function deleteSocialForBrand(brandId: string): void {
  statement('DELETE FROM social_creations WHERE brand_id = ?').run(brandId)
  statement('DELETE FROM social_folders WHERE brand_id = ?').run(brandId)
}
