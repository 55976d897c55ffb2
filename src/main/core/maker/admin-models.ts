/*
 * Keeps a local copy of the published model catalogue in the database and answers all reads from
 * it. A refresh takes the catalogue from the admin service, or the bundled one where no origin is
 * set, checks its outer shape, reduces the entries to known fields and writes models and tiers in
 * one transaction. Rows become models again in toAdminModel. The column is_enabled belongs to the
 * user, so the refresh never names it in its statements. The migration has to run before anything
 * else here uses the tables.
 */
import { isPackaged } from '#desktop/app.ts'
import type { AdminModel, SupportedParameters } from '#shared/maker/admin-models.ts'
import starterCatalogue from '#shared/maker/starter-catalogue.json' with { type: 'json' }
import { isRecord, numberOrNull, parseJsonOrNull, roundedOrNull } from '#shared/records.ts'
import { addMissingColumns, getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { failure } from '#shared/failures.ts'
import { fetchWithTimeout, parseJsonResponseBody } from '../fetch-with-timeout.ts'
import { adminApiOrigin } from '../origins.ts'

/**
 * Shorter than the 30 seconds that fetchWithTimeout grants by default, and it includes reading the
 * body.
 */
const SYNC_TIMEOUT_MS = 20_000

export function migrateAdminModels(): void {
  const database = getDatabase()
  database.exec(
    `CREATE TABLE IF NOT EXISTS admin_models (
       id TEXT PRIMARY KEY NOT NULL,
       remote_db_id INTEGER,
       name TEXT NOT NULL,
       resolution TEXT,
       sort_order INTEGER NOT NULL DEFAULT 0,
       is_enabled INTEGER NOT NULL DEFAULT 1,
       fetched_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_admin_models_sort ON admin_models (sort_order);
     CREATE TABLE IF NOT EXISTS model_tiers (
       key TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL,
       model_ids TEXT NOT NULL,
       fetched_at INTEGER NOT NULL
     )`,
  )
  // CREATE TABLE IF NOT EXISTS leaves an existing table as it is, so a table without these columns
  // gets them only here. SQLite adds a NOT NULL column only with a default, which the rows already
  // there then take.
  addMissingColumns('admin_models', {
    estimated_price_cents: 'INTEGER',
    is_internal: 'INTEGER NOT NULL DEFAULT 0',
    intelligence: 'INTEGER',
    supported_parameters: 'TEXT',
    supports_transparency: 'INTEGER NOT NULL DEFAULT 0',
  })
}

/** Replaces the local catalogue by the published one. Which models the user switched off stays as it was. */
export async function refreshAdminModelsFromRemote(): Promise<AdminModel[]> {
  const origin = adminApiOrigin()
  const catalogue = origin ? await fetchCatalogue(origin) : starterCatalogue
  // Checked before the transaction opens, so an unexpected answer leaves the stored catalogue as
  // it was. The bundled catalogue has to pass the same check.
  if (!isRecord(catalogue) || catalogue['success'] !== true || !Array.isArray(catalogue['models'])) {
    throw failure('errors.maker.modelsUnexpected')
  }
  const { models, tiers } = catalogue
  const syncedAt = Date.now()
  inTransaction(() => {
    replaceModels(models.flatMap(sanitizeCatalogueModel), syncedAt)
    // Tiers are optional: an answer without a list keeps the stored ones, while an empty list
    // clears them.
    if (Array.isArray(tiers)) replaceTiers(tiers.flatMap(sanitizeTier), syncedAt)
  })
  return listAdminModels()
}

async function fetchCatalogue(origin: string): Promise<unknown> {
  const query = isPackaged() ? '' : '?includeExperimental=true'
  const response = await fetchWithTimeout(`${origin}/api/models${query}`, {
    headers: { accept: 'application/json' },
    timeoutMs: SYNC_TIMEOUT_MS,
  })
  // The body is parsed before the status is looked at. A 502 with an HTML page therefore fails as
  // an unreadable answer, and a 502 with JSON fails below; both failures carry the status.
  const answer = await parseJsonResponseBody(response, 'admin models')
  if (!response.ok) throw failure('errors.maker.models', { status: response.status })
  return answer
}

/** The models that the user picks from, switched on or not. */
export function listAdminModels(): AdminModel[] {
  // Entries without a sort order are stored with 0, so the name settles the order among them.
  return statement('SELECT * FROM admin_models WHERE is_internal = 0 ORDER BY sort_order, name')
    .all()
    .map(toAdminModel)
}

/**
 * Finds internal models too, which listAdminModels leaves out. The id is trimmed because ids are
 * stored trimmed.
 */
export function getAdminModelById(id: unknown): AdminModel | null {
  if (typeof id !== 'string' || id.trim() === '') return null
  const row = statement('SELECT * FROM admin_models WHERE id = ?').get(id.trim())
  return row ? toAdminModel(row) : null
}

/**
 * Internal models count as well, so this can be false while listAdminModels returns nothing.
 */
export function isModelCatalogueEmpty(): boolean {
  return statement('SELECT 1 FROM admin_models LIMIT 1').get() === undefined
}

/**
 * An unknown id counts as a model without support.
 */
export function modelSupportsNativeTransparency(id: string): boolean {
  return getAdminModelById(id)?.supportsTransparency ?? false
}

export function setAdminModelEnabled(id: string, enabled: boolean): void {
  const database = getDatabase()
  if (!enabled) {
    const models = listAdminModels()
    const model = models.find((candidate) => candidate.id === id)
    if (!model) throw failure('errors.missing.model')
    // At least one listed model stays on. With two switched on, the first may go, since 2 is more
    // than 1; the second then meets 1 <= 1 and is refused. Switching off a model that is already
    // off passes and changes nothing.
    if (model.isEnabled && models.filter((candidate) => candidate.isEnabled).length <= 1) {
      throw failure('errors.model.lastOne')
    }
  }
  const { changes } = database
    .prepare('UPDATE admin_models SET is_enabled = ? WHERE id = ? AND is_internal = 0')
    .run(enabled ? 1 : 0, id)
  // SQLite counts matched rows even when the value stays the same, so 0 means that no listed model
  // has this id. When switching on, this is the only check for that.
  if (changes === 0) throw failure('errors.missing.model')
}

/**
 * A checked entry, ready to be bound to the columns. It has no field for the user's switch, so the
 * catalogue can't set it.
 */
interface CatalogueModel {
  id: string
  remoteDbId: number | null
  name: string
  resolution: string | null
  sortOrder: number
  estimatedPriceCents: number | null
  isInternal: boolean
  intelligence: number | null
  supportedParameters: SupportedParameters | null
  supportsTransparency: boolean
}

/** Nothing for an entry that can't be used. */
function sanitizeCatalogueModel(entry: unknown): CatalogueModel[] {
  if (!isRecord(entry)) return []
  const { id, name, resolution, supportedParameters } = entry
  // Only the id and the name are indispensable. An empty name still passes, a blank id doesn't.
  if (typeof id !== 'string' || id.trim() === '' || typeof name !== 'string') return []
  const price = entry['estimatedPriceCents']
  const isInternal = entry['internalUse'] === true
  // A bad optional field falls back alone instead of costing the whole entry: a price of -5 or
  // '12' becomes null, a missing sort order 0. Intelligence is kept for internal models only.
  return [
    {
      id: id.trim(),
      remoteDbId: roundedOrNull(entry['dbId']),
      name,
      resolution: typeof resolution === 'string' ? resolution : null,
      sortOrder: numberOrNull(entry['sortOrder']) ?? 0,
      estimatedPriceCents: typeof price === 'number' && price >= 0 ? roundedOrNull(price) : null,
      isInternal,
      intelligence: isInternal ? roundedOrNull(entry['intelligence']) : null,
      supportedParameters: isRecord(supportedParameters) ? supportedParameters : null,
      supportsTransparency: entry['supportsTransparency'] === true,
    },
  ]
}

/**
 * Updates rows in place, because deleting and inserting them again would put is_enabled back to
 * its default of 1. A new model starts switched on by that default. If an id occurs twice, the
 * later entry wins.
 */
function replaceModels(models: CatalogueModel[], syncedAt: number): void {
  const database = getDatabase()
  const upsert = database.prepare(
    `INSERT INTO admin_models (id, remote_db_id, name, resolution, sort_order, fetched_at,
       estimated_price_cents, is_internal, intelligence, supported_parameters, supports_transparency)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET remote_db_id = excluded.remote_db_id, name = excluded.name,
       resolution = excluded.resolution, sort_order = excluded.sort_order, fetched_at = excluded.fetched_at,
       estimated_price_cents = excluded.estimated_price_cents, is_internal = excluded.is_internal,
       intelligence = excluded.intelligence, supported_parameters = excluded.supported_parameters,
       supports_transparency = excluded.supports_transparency`,
  )
  for (const model of models) {
    upsert.run(
      model.id,
      model.remoteDbId,
      model.name,
      model.resolution,
      model.sortOrder,
      syncedAt,
      model.estimatedPriceCents,
      model.isInternal ? 1 : 0,
      model.intelligence,
      model.supportedParameters && JSON.stringify(model.supportedParameters),
      model.supportsTransparency ? 1 : 0,
    )
  }
  // Removes what the catalogue no longer names; an empty list removes every model. The ids travel
  // as one JSON text, so their number doesn't change the statement. A model that disappears and
  // later returns is a new row and starts switched on again.
  database
    .prepare('DELETE FROM admin_models WHERE id NOT IN (SELECT value FROM json_each(?))')
    .run(JSON.stringify(models.map((model) => model.id)))
}

interface CatalogueTier {
  key: string
  name: string
  modelIds: string[]
}

/**
 * A tier without a name in text goes by its key. One whose ids all drop out is still kept, with an
 * empty list.
 */
function sanitizeTier(entry: unknown): CatalogueTier[] {
  if (!isRecord(entry)) return []
  const { key, name, modelIds } = entry
  if (typeof key !== 'string' || key.trim() === '' || !Array.isArray(modelIds)) return []
  return [
    {
      key: key.trim(),
      name: typeof name === 'string' ? name : key.trim(),
      modelIds: modelIds.filter((id) => typeof id === 'string' && id.trim() !== ''),
    },
  ]
}

/**
 * Tiers hold no choice of the user, so they can be deleted and written anew. This belongs inside
 * the caller's transaction, or a failure halfway would leave the table partly filled.
 */
function replaceTiers(tiers: CatalogueTier[], syncedAt: number): void {
  const database = getDatabase()
  database.exec('DELETE FROM model_tiers')
  const insert = database.prepare(
    'INSERT INTO model_tiers (key, name, model_ids, fetched_at) VALUES (?, ?, ?, ?)',
  )
  for (const tier of tiers) insert.run(tier.key, tier.name, JSON.stringify(tier.modelIds), syncedAt)
}

/**
 * SQLite stores the flags as integers, hence the comparisons with 1. The internal flag and the
 * intelligence aren't passed on to callers.
 */
function toAdminModel(row: Record<string, unknown>): AdminModel {
  const supported = parseJsonOrNull(row['supported_parameters'])
  return {
    id: String(row['id']),
    remoteDbId: numberOrNull(row['remote_db_id']),
    name: String(row['name']),
    resolution: typeof row['resolution'] === 'string' ? row['resolution'] : null,
    sortOrder: Number(row['sort_order']),
    isEnabled: row['is_enabled'] === 1,
    estimatedPriceCents: numberOrNull(row['estimated_price_cents']),
    supportedParameters: isRecord(supported) ? supported : null,
    supportsTransparency: row['supports_transparency'] === 1,
  }
}
