/*
 * Moves the social posts that a brand row holds as a JSON list into rows of
 * brand_social_templates. The tables have to exist before the move, and starter layouts have to be
 * dropped before it, since the move empties the column that both steps read. An emptied column is
 * NULL and is no longer read, so a repeated run finds nothing to do.
 */
import { addMissingColumns, getDatabase, inTransaction } from '#main/core/database/database.ts'
import { isRecord, parseListOrNull, textOrEmpty } from '#shared/records.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

/** The tables of an earlier design of social posts. The social store copies their posts into its own once. */
export function createLegacySocialTables(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS brand_social_templates (
       id TEXT PRIMARY KEY NOT NULL,
       brand_id TEXT NOT NULL,
       template TEXT NOT NULL,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_brand_social_brand ON brand_social_templates (brand_id, created_at DESC);
     CREATE TABLE IF NOT EXISTS brand_social_template_versions (
       id INTEGER PRIMARY KEY AUTOINCREMENT,
       template_id TEXT NOT NULL,
       brand_id TEXT NOT NULL,
       kind TEXT NOT NULL,
       instruction TEXT,
       template TEXT NOT NULL,
       created_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_brand_social_versions
       ON brand_social_template_versions (template_id, created_at DESC);
     CREATE TABLE IF NOT EXISTS brand_social_runs (
       brand_id TEXT PRIMARY KEY NOT NULL,
       status TEXT NOT NULL,
       template_id TEXT,
       error TEXT,
       started_at INTEGER,
       finished_at INTEGER
     );
     CREATE TABLE IF NOT EXISTS brand_social_refine_runs (
       brand_id TEXT NOT NULL,
       template_id TEXT NOT NULL,
       status TEXT NOT NULL,
       instruction TEXT NOT NULL,
       error TEXT,
       started_at INTEGER NOT NULL,
       finished_at INTEGER,
       PRIMARY KEY (brand_id, template_id)
     )`,
  )
  // CREATE TABLE IF NOT EXISTS leaves an existing table as it is, so columns that such a table may
  // lack are added separately. A NOT NULL column needs its default for the rows already there.
  addMissingColumns('brand_social_runs', { origin: "TEXT NOT NULL DEFAULT 'manual'" })
  addMissingColumns('brand_social_refine_runs', { file_names: 'TEXT' })
}

/** Earlier versions gave every brand a few starter layouts that nobody asked for. */
export function dropStarterLayouts(): void {
  const write = getDatabase().prepare('UPDATE brands SET social_templates = ? WHERE id = ?')
  for (const { id, layouts } of readLegacyLayouts()) {
    // A layout without a readable id yields an empty text here and is kept.
    const kept = layouts.filter((layout) => !layoutId(layout).startsWith('starter-'))
    const dropped = layouts.length - kept.length
    if (dropped === 0) continue
    // NULL and not an empty list, so that readLegacyLayouts passes over the brand from then on.
    write.run(kept.length > 0 ? JSON.stringify(kept) : null, id)
    console.info(`[brands] dropped ${dropped} starter social layout(s) from ${id}`)
  }
}

/** Posts used to be a column of their brand. */
export function moveLegacyLayouts(): void {
  const brands = readLegacyLayouts()
  if (brands.length === 0) return
  // Inserting and emptying the column belong together: after a failure the column is still filled,
  // and the next run can start from it.
  const moved = inTransaction(() => {
    // A post whose id is already in the table keeps its stored row, and of two layouts with the
    // same id the first one wins.
    const insert = getDatabase().prepare(
      `INSERT OR IGNORE INTO brand_social_templates (id, brand_id, template, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?)`,
    )
    for (const { id, name, updatedAt, layouts } of brands) {
      for (const [position, layout] of layouts.entries()) {
        const template = sanitizeSocialTemplate(layout, name, false)
        // A step back for each, so that the list keeps its order.
        const time = updatedAt - position
        // With updatedAt 1000 the first three posts get 1000, 999 and 998, so newest first gives
        // the order of the column.
        insert.run(template.id, id, JSON.stringify(template), time, time)
      }
    }
    getDatabase().exec('UPDATE brands SET social_templates = NULL WHERE social_templates IS NOT NULL')
    return brands.flatMap(({ layouts }) => layouts).length
  })
  if (moved > 0) console.info(`[brands] moved ${moved} social post(s) into brand_social_templates`)
}

interface LegacyLayouts {
  id: string
  name: string
  updatedAt: number
  layouts: unknown[]
}

/**
 * A column that holds no readable list counts as a brand without layouts.
 */
function readLegacyLayouts(): LegacyLayouts[] {
  return getDatabase()
    .prepare('SELECT id, name, updated_at, social_templates FROM brands WHERE social_templates IS NOT NULL')
    .all()
    .map((row) => ({
      id: String(row['id']),
      name: String(row['name']),
      updatedAt: Number(row['updated_at']),
      layouts: parseListOrNull(row['social_templates']) ?? [],
    }))
}

function layoutId(layout: unknown): string {
  return isRecord(layout) ? textOrEmpty(layout['id']) : ''
}
