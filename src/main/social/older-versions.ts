/*
 * Holds the one-time conversions of data from earlier versions: the unit of corner radii, the
 * folders of brands, and posts that were kept with their brand. `migrateSocial` runs them in that
 * order, each under a marker of its own. Radii are converted in the old tables too, so the posts
 * that `copyLegacyPosts` takes from there later already have the new unit.
 */
import { getDatabase, statement } from '#main/core/database/database.ts'
import { isRecord, parseJsonOrNull, parseRecordOrNull } from '#shared/records.ts'
import { socialRadiusToShorterSide } from '#shared/social/social-radius.ts'
import { insertLegacyPostCreation } from './legacy-posts.ts'
import { NO_FOLDER } from './social-folders.ts'

/** Layouts of earlier versions measure their corner radii in another unit. */
export function convertRadiusUnit(): void {
  const converted = convertPosts() + LEGACY_TABLES.map(convertTemplates).reduce((sum, count) => sum + count)
  if (converted > 0) console.info(`[social] converted the corner radii of ${converted} layout(s)`)
}

const LEGACY_TABLES = ['brand_social_templates', 'brand_social_template_versions']

function convertPosts(): number {
  const write = getDatabase().prepare('UPDATE social_creations SET layouts = ? WHERE id = ?')
  let converted = 0
  for (const { id = null, layouts } of statement('SELECT id, layouts FROM social_creations').all()) {
    const stored = parseRecordOrNull(layouts) ?? {}
    // Collects only the layouts that change. If one of three does, the spread below writes all
    // three back with that one replaced, and the count rises by 1.
    const changed = Object.entries(stored).flatMap(([format, layout]) => {
      const next = isRecord(layout) && socialRadiusToShorterSide(layout, format)
      return next ? [[format, next] as const] : []
    })
    if (changed.length === 0) continue
    write.run(JSON.stringify({ ...stored, ...Object.fromEntries(changed) }), id)
    converted += changed.length
  }
  return converted
}

/**
 * The table's name becomes part of the SQL text, since a placeholder can't stand for a name. It
 * comes from the fixed list above.
 */
function convertTemplates(table: string): number {
  const write = getDatabase().prepare(`UPDATE ${table} SET template = ? WHERE id = ?`)
  let converted = 0
  for (const { id = null, template } of getDatabase().prepare(`SELECT id, template FROM ${table}`).all()) {
    // An unreadable template is treated as an empty one. These layouts are passed without a
    // format, unlike those of `convertPosts`.
    const next = socialRadiusToShorterSide(parseRecordOrNull(template) ?? {})
    if (!next) continue
    write.run(JSON.stringify(next), id)
    converted += 1
  }
  return converted
}

/** Each brand used to have a folder for all its posts. Now they lie directly under the brand. */
export function nestFoldersInBrands(): void {
  // Removes each brand's earliest folder: of two created at 100 and 200, the first goes. Folders
  // without a brand stay, because `=` doesn't match NULL. Then posts whose folder is gone, or
  // belongs to another brand, move to `NO_FOLDER`; `IS` lets a post without a brand keep a folder
  // without one. The order matters, as the update looks for the folders that are left. A second
  // run would remove the next folder, so this depends on its marker.
  getDatabase().exec(
    `DELETE FROM social_folders WHERE id IN
       (SELECT id FROM social_folders JOIN
          (SELECT brand_id AS brand, min(created_at) AS first FROM social_folders GROUP BY brand_id)
          ON brand = brand_id AND first = created_at);
     UPDATE social_creations SET folder_id = '${NO_FOLDER}'
      WHERE folder_id <> '${NO_FOLDER}' AND NOT EXISTS
        (SELECT 1 FROM social_folders
          WHERE id = social_creations.folder_id AND brand_id IS social_creations.brand_id)`,
  )
}

/** Posts used to be kept with their brand, in one format. The old ones stay where they are. */
export function copyLegacyPosts(): void {
  // The join leaves out posts whose brand no longer exists, and `source_post_id` those that
  // already have a copy.
  const posts = getDatabase()
    .prepare(
      `SELECT post.id, post.template, post.created_at, brand_id, brands.name
         FROM brand_social_templates AS post JOIN brands ON brands.id = brand_id
        WHERE NOT EXISTS (SELECT 1 FROM social_creations WHERE source_post_id = post.id)
        ORDER BY post.created_at`,
    )
    .all()
  // The filter does the copying itself and keeps the posts that were taken in. A template that is
  // no record gives false, so it is skipped and not counted.
  const copied = posts.filter(({ id, template, created_at: time, brand_id: brandId, name }) =>
    insertLegacyPostCreation({ id: String(brandId), name: String(name) }, parseJsonOrNull(template), {
      sourcePostId: String(id),
      time: Number(time),
    }),
  )
  if (copied.length > 0) console.info(`[social] copied ${copied.length} post(s) of an earlier version`)
}
