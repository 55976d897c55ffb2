/*
 * Keeps a local copy of the published recipes and lists them from the database. A refresh takes
 * them from the admin service, or from the bundled catalogue where no origin is set, turns each
 * into a flat row with toRow, and then swaps the whole table in one transaction. Nothing in the
 * table is the user's own, so no row has to survive a refresh. Listing reverses the flattening and
 * normalizes the mode and the tasks once more. The migration has to run first.
 */
import {
  normalizeInputMode,
  normalizeTasks,
  type AdminRecipe,
  type LocalizedText,
} from '#shared/maker/admin-recipes.ts'
import starterCatalogue from '#shared/maker/starter-catalogue.json' with { type: 'json' }
import { isRecord, numberOrNull, parseJsonOrNull, textOrEmpty, trimmedText } from '#shared/records.ts'
import { addMissingColumns, getDatabase, inTransaction } from '#main/core/database/database.ts'
import { failure } from '#shared/failures.ts'
import { getDeviceId } from './device-identity.ts'
import { fetchWithTimeout, parseJsonResponseBody } from '../fetch-with-timeout.ts'
import { adminApiOrigin } from '../origins.ts'

const SYNC_TIMEOUT_MS = 20_000

export function migrateAdminRecipes(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS admin_recipes (
       id TEXT PRIMARY KEY NOT NULL,
       remote_db_id INTEGER,
       image_url TEXT,
       title_en TEXT NOT NULL DEFAULT '',
       title_pl TEXT NOT NULL DEFAULT '',
       description_en TEXT NOT NULL DEFAULT '',
       description_pl TEXT NOT NULL DEFAULT '',
       prompt TEXT NOT NULL DEFAULT '',
       input_mode TEXT NOT NULL DEFAULT 'per-image',
       allow_user_prompt INTEGER NOT NULL DEFAULT 0,
       user_prompt_placeholder TEXT,
       sort_order INTEGER NOT NULL DEFAULT 0,
       fetched_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_admin_recipes_sort ON admin_recipes (sort_order, id)`,
  )
  // Brings these columns to a table that exists without them, which the statement above would
  // leave unchanged. Rows already there become enabled and chainable by default.
  addMissingColumns('admin_recipes', {
    model_id: 'TEXT',
    analyzer: 'TEXT',
    client_recipe_id: 'TEXT',
    tasks_json: 'TEXT',
    enabled: 'INTEGER NOT NULL DEFAULT 1',
    chainable: 'INTEGER NOT NULL DEFAULT 1',
  })
}

/** Replaces the local copy by what the service publishes now. Where the maker has none, the studio brings a few. */
export async function refreshAdminRecipesFromRemote(): Promise<AdminRecipe[]> {
  const origin = adminApiOrigin()
  const recipes = origin ? await fetchRecipes(origin) : starterCatalogue.recipes
  // A null from toRow becomes an empty list, which flatMap drops. All rows are ready before the
  // transaction starts, so an entry that fails to convert can't leave the table emptied.
  const rows = recipes.flatMap((recipe) => toRow(recipe) ?? [])
  const syncedAt = Date.now()
  inTransaction(() => {
    const database = getDatabase()
    database.exec('DELETE FROM admin_recipes')
    // OR REPLACE lets the later of two recipes with the same id win, where a plain insert would
    // fail on the primary key.
    const insert = database.prepare(
      `INSERT OR REPLACE INTO admin_recipes (
         id, remote_db_id, image_url, title_en, title_pl, description_en, description_pl, prompt, input_mode,
         allow_user_prompt, user_prompt_placeholder, sort_order, enabled, chainable, model_id, analyzer,
         client_recipe_id, tasks_json, fetched_at
       ) VALUES (
         :id, :remoteDbId, :imageUrl, :titleEn, :titlePl, :descriptionEn, :descriptionPl, :prompt, :inputMode,
         :allowUserPrompt, :placeholder, :sortOrder, :enabled, :chainable, :modelId, :analyzer,
         :clientRecipeId, :tasks, :syncedAt
       )`,
    )
    // Values are bound by name, so the keys of toRow have to match the placeholders above. A new
    // field needs its column, its placeholder and its key together.
    for (const row of rows) insert.run({ ...row, syncedAt })
  })
  return listAdminRecipes()
}

async function fetchRecipes(origin: string): Promise<unknown[]> {
  const response = await fetchWithTimeout(`${origin}/api/function-recipes`, {
    headers: { accept: 'application/json', 'x-device-id': await getDeviceId() },
    timeoutMs: SYNC_TIMEOUT_MS,
  })
  const answer = await parseJsonResponseBody(response, 'admin recipes')
  // The status goes before the shape: an error answer in JSON would mostly fail the next check
  // too, but without naming its status.
  if (!response.ok) throw failure('errors.maker.recipes', { status: response.status })
  if (!isRecord(answer) || answer['success'] !== true || !Array.isArray(answer['recipes'])) {
    throw failure('errors.maker.recipesUnexpected')
  }
  return answer['recipes']
}

/**
 * Disabled recipes are included and carry their flag, so leaving them out is up to the caller. The
 * id settles the order where sort orders are equal.
 */
export function listAdminRecipes(): AdminRecipe[] {
  return getDatabase()
    .prepare('SELECT * FROM admin_recipes ORDER BY sort_order, id')
    .all()
    .map((row) => ({
      id: String(row['id']),
      remoteDbId: numberOrNull(row['remote_db_id']),
      imageUrl: trimmedText(row['image_url']),
      title: { en: String(row['title_en']), pl: String(row['title_pl']) },
      description: { en: String(row['description_en']), pl: String(row['description_pl']) },
      prompt: String(row['prompt']),
      inputMode: normalizeInputMode(row['input_mode']),
      allowUserPrompt: row['allow_user_prompt'] === 1,
      userPromptPlaceholder: textOrEmpty(row['user_prompt_placeholder']) || null,
      sortOrder: Number(row['sort_order']),
      enabled: row['enabled'] !== 0,
      chainable: row['chainable'] !== 0,
      modelId: trimmedText(row['model_id']),
      analyzer: trimmedText(row['analyzer']),
      clientRecipeId: trimmedText(row['client_recipe_id']),
      tasks: normalizeTasks(parseJsonOrNull(row['tasks_json'])),
    }))
}

/** A picture may be an address, a data URL or a path on the admin service. */
export function resolveImageUrl(raw: unknown): string | null {
  const text = trimmedText(raw)
  // Missing text comes back as it is. The scheme of a web address may be in capitals, while
  // 'data:' has to be in small letters.
  if (!text || /^https?:\/\//i.test(text) || text.startsWith('data:')) return text
  const origin = adminApiOrigin()
  // Both 'img/a.png' and '/img/a.png' end up as the origin followed by '/img/a.png'. Without an
  // origin a path can't be completed, so no address results.
  return origin && `${origin}${text.startsWith('/') ? '' : '/'}${text}`
}

/** Null for a recipe that could do nothing: without an id, or without a prompt where its mode needs one. */
function toRow(recipe: unknown) {
  // An entry that isn't a record is read as an empty one; it then has no id and is dropped below.
  const source = isRecord(recipe) ? recipe : {}
  const id = trimmedText(source['id'])
  const prompt = textOrEmpty(source['prompt'])
  const inputMode = normalizeInputMode(source['inputMode'])
  // The modes 'no-input' and 'one-to-many' may come without a prompt. A 'per-image' recipe with an
  // empty prompt is dropped.
  if (!id || (!prompt && inputMode !== 'no-input' && inputMode !== 'one-to-many')) return null
  const title = localizedText(source['title'])
  const description = localizedText(source['description'])
  const tasks = normalizeTasks(source['tasks'])
  // Flags become 0 or 1, because the database driver binds no booleans. Their defaults differ:
  // allowUserPrompt needs an explicit true, while enabled and chainable stay on unless the value
  // is exactly false. An empty task list is stored as NULL.
  return {
    id,
    remoteDbId: numberOrNull(source['dbId']),
    imageUrl: resolveImageUrl(source['imageUrl']),
    titleEn: title.en,
    titlePl: title.pl,
    descriptionEn: description.en,
    descriptionPl: description.pl,
    prompt,
    inputMode,
    allowUserPrompt: source['allowUserPrompt'] === true ? 1 : 0,
    placeholder: trimmedText(source['userPromptPlaceholder']) && textOrEmpty(source['userPromptPlaceholder']),
    sortOrder: numberOrNull(source['sortOrder']) ?? 0,
    // An older service doesn't send these two.
    enabled: source['enabled'] === false ? 0 : 1,
    chainable: source['chainable'] === false ? 0 : 1,
    modelId: trimmedText(source['modelId']),
    analyzer: trimmedText(source['analyzer']),
    clientRecipeId: trimmedText(source['clientRecipeId']),
    tasks: tasks.length > 0 ? JSON.stringify(tasks) : null,
  }
}

/** English stands in for a missing Polish text. */
function localizedText(value: unknown): LocalizedText {
  const texts = isRecord(value) ? value : {}
  const en = textOrEmpty(texts['en'])
  // Only a Polish value that isn't text is replaced: { en: 'Crop' } gives 'Crop' for both, but {
  // en: 'Crop', pl: '' } keeps the empty Polish text.
  return { en, pl: typeof texts['pl'] === 'string' ? texts['pl'] : en }
}
