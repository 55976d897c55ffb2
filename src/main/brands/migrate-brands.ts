/*
 * Brings the brand tables to their current shape and then repairs rows that older data left
 * incomplete. The tables and columns come first, because the repairs read columns such as
 * build_state, before_build and social_templates that an old database may lack. The repairs work
 * directly on the stored rows: texts are filled in from the chosen palette proposal, builds that
 * failed without a palette are removed, and social posts move to their own table. Each step has to
 * bear being repeated, as it meets its own results at the next start.
 */
import { addMissingColumns, getDatabase } from '#main/core/database/database.ts'
import { BRAND_TEXT_MAX_CHARS, compactBrandText, legacyBrandSummary } from '#shared/brands/brand-text.ts'
import { isRecord, parseRecordOrNull, trimmedText } from '#shared/records.ts'
import { readBuildState } from './brand-columns.ts'
import { setBrandBuildState } from './brand-writers.ts'
import { createLegacySocialTables, dropStarterLayouts, moveLegacyLayouts } from './legacy-layouts.ts'

/** Creates the brands' tables and carries older data forward. It runs at every start and then changes nothing. */
export function migrateBrands(): void {
  const database = getDatabase()
  createBrandTable()
  // The replacement is also the default of the column in createBrandTable.
  database.exec("UPDATE brands SET typography_style = 'modern' WHERE typography_style = 'minimal'")
  createPatternTable()
  // Left behind by development versions.
  database.exec('DROP TABLE IF EXISTS dev_brand_surface')
  createAnalysisAndPageTables()
  fillInDirectionsAndSummaries()
  dropBuildsWithoutPalette()
  createLegacySocialTables()
  dropStarterLayouts()
  moveLegacyLayouts()
}

/**
 * A new database goes through both steps as well: first the base table, then the later columns. A
 * column that is added only to the CREATE statement never reaches a database that already has the
 * table.
 */
function createBrandTable(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS brands (
       id TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL DEFAULT '',
       company_description TEXT NOT NULL DEFAULT '',
       preferred_colors TEXT,
       reference_file_names TEXT,
       logo_file_name TEXT,
       sliders TEXT,
       typography_style TEXT NOT NULL DEFAULT 'modern',
       imagery_style TEXT,
       illustration_level INTEGER,
       imagery_note TEXT,
       illustration_system TEXT,
       archetype TEXT NOT NULL DEFAULT '',
       archetype_scores TEXT,
       target_audience TEXT NOT NULL DEFAULT '',
       age_range TEXT,
       industry TEXT NOT NULL DEFAULT '',
       avoid_list TEXT NOT NULL DEFAULT '',
       language TEXT,
       status TEXT NOT NULL DEFAULT 'draft',
       colors TEXT,
       description TEXT,
       fonts TEXT,
       mood_images TEXT,
       image_prompts TEXT,
       generation_error TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_brands_updated ON brands (updated_at DESC)`,
  )
  // Some names stand in both lists, such as age_range and logo_file_name. They matter here only
  // for tables that were created without them.
  addMissingColumns('brands', LATER_COLUMNS)
}

/** In the order in which they were added, so that old databases and new ones end up alike. */
const LATER_COLUMNS = {
  age_range: 'TEXT',
  image_prompts: 'TEXT',
  logo_file_name: 'TEXT',
  logo_svg_file_name: 'TEXT',
  logo_idea: 'TEXT',
  logo_summary: 'TEXT',
  imagery_style: 'TEXT',
  illustration_level: 'INTEGER',
  imagery_note: 'TEXT',
  illustration_system: 'TEXT',
  discovery_state: 'TEXT',
  social_templates: 'TEXT',
  style_essence: 'TEXT',
  style_essence_hash: 'TEXT',
  brandbook_copy: 'TEXT',
  brandbook_copy_hash: 'TEXT',
  brandbook_state: 'TEXT',
  brand_summary: 'TEXT',
  brand_context: 'TEXT',
  creative_platform: 'TEXT',
  build_state: 'TEXT',
  product_file_names: 'TEXT',
  product_cursor: 'INTEGER',
  board_plan: 'TEXT',
  social_free_used: 'INTEGER NOT NULL DEFAULT 0',
  pattern_mode: 'TEXT',
  pattern_selection: 'TEXT',
  logo_variants: 'TEXT',
  pattern_assessment: 'TEXT',
  pattern_mark: 'TEXT',
  preferred_fonts: 'TEXT',
  inspiration: 'TEXT',
  past_logos: 'TEXT',
  before_build: 'TEXT',
  past_context: 'TEXT',
  failed_order: 'TEXT',
}

/**
 * No foreign key ties a pattern to its brand or its parent, so this schema doesn't remove patterns
 * along with either.
 */
function createPatternTable(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS brand_patterns (
       id TEXT PRIMARY KEY NOT NULL,
       brand_id TEXT NOT NULL,
       parent_id TEXT,
       source TEXT NOT NULL,
       name TEXT NOT NULL,
       why TEXT NOT NULL DEFAULT '',
       use TEXT NOT NULL DEFAULT 'print',
       recipe TEXT NOT NULL,
       generator_version INTEGER NOT NULL,
       created_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_brand_patterns_brand ON brand_patterns (brand_id, created_at)`,
  )
}

/**
 * An analysis is keyed by its file alone, so brands that share a photo share its description.
 * Pages are keyed by brand and page, which allows one stored HTML for each page of a brand.
 */
function createAnalysisAndPageTables(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS brand_product_analyses (
       file_name TEXT PRIMARY KEY NOT NULL,
       name TEXT,
       description TEXT,
       model_id TEXT,
       created_at INTEGER NOT NULL
     )`,
  )
  // Rows from before this column have NULL here. The check for a current version in
  // product-shots.ts doesn't match NULL, so those photos are described again.
  addMissingColumns('brand_product_analyses', { prompt_version: 'INTEGER' })
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS brand_brandbook_pages (
       brand_id TEXT NOT NULL,
       page_id TEXT NOT NULL,
       html TEXT NOT NULL,
       updated_at INTEGER NOT NULL,
       PRIMARY KEY (brand_id, page_id)
     )`,
  )
}

/** Older brands keep both texts in the palette proposal that they were built from, or have no summary at all. */
function fillInDirectionsAndSummaries(): void {
  const database = getDatabase()
  // Both columns are written each time, so a row that lacks only one of the texts has to carry the
  // other one along.
  const write = database.prepare('UPDATE brands SET description = ?, brand_summary = ? WHERE id = ?')
  const rows = database
    .prepare(
      `SELECT id, company_description, description, brand_summary, build_state FROM brands
       WHERE TRIM(COALESCE(description, '')) = '' OR brand_summary IS NULL`,
    )
    .all()
  for (const row of rows) {
    const proposal = selectedProposal(row['build_state'])
    // The brand's own description wins unless it is blank; only then does the proposal's count.
    const direction = trimmedText(row['description']) ?? trimmedText(proposal?.['description'])
    // Only a missing summary is replaced: an empty text that is stored stays. The summary made
    // from the company description is the last resort, and it takes in the direction found just
    // above.
    const summary =
      row['brand_summary'] ??
      proposal?.['brandSummary'] ??
      legacyBrandSummary(String(row['company_description']), direction ?? '')
    // The direction is compacted even where it was already stored and only the summary was
    // missing. A summary that isn't text is written as NULL, so the row is picked up again at the
    // next start.
    write.run(
      direction && compactBrandText(direction, BRAND_TEXT_MAX_CHARS),
      typeof summary === 'string' ? summary : null,
      row['id'] ?? null,
    )
  }
}

/**
 * Null when the build state has no list of proposals or the selected one isn't among them; the
 * caller then goes on with the brand's own columns.
 */
function selectedProposal(buildState: unknown): Record<string, unknown> | null {
  const { paletteProposals, selectedPaletteId } = parseRecordOrNull(buildState) ?? {}
  const proposals = Array.isArray(paletteProposals) ? paletteProposals.filter(isRecord) : []
  return proposals.find((proposal) => proposal['id'] === selectedPaletteId) ?? null
}

/** Finished brands kept a new build that had found no palette: a retry of their pictures would have gone on with it. */
function dropBuildsWithoutPalette(): void {
  // Brands with a before_build are left out: giveBackBrands in interrupted-work.ts deals with
  // those whose build has no palette.
  const rows = getDatabase()
    .prepare("SELECT id, build_state FROM brands WHERE status = 'done' AND before_build IS NULL")
    .all()
  for (const row of rows) {
    const { stage, retryStage, paletteProposals } = readBuildState(row['build_state']) ?? {}
    // An unreadable build state leaves the proposals undefined, which isn't 0, so such a row is
    // left alone.
    const hasFoundNone = retryStage === 'identity_generating' && paletteProposals?.length === 0
    // All three have to hold: the build has failed, a retry would start at the identity step, and
    // there is no proposal. A failed build with even one palette is kept.
    if (stage === 'error' && hasFoundNone) setBrandBuildState(String(row['id']), null)
  }
}
