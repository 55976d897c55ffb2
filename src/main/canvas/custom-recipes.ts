/*
 * Stores the user's own recipes in the custom_recipes table and checks what is written to it.
 * Reads share one SELECT and readRow, which turn columns into a CustomRecipe and work out
 * modelMissing each time. Create and update check the payload, write, and then read the row back,
 * so they return what the database holds. migrateCustomRecipes has to run before the others, as it
 * makes the table and its added columns.
 */
import { addMissingColumns, getDatabase, statement } from '#main/core/database/database.ts'
import { failureSentence } from '#shared/failures.ts'
import { type CustomRecipe, normalizeCustomInputMode } from '#shared/recipes/custom-recipes.ts'
import { isRecord, trimmedText } from '#shared/records.ts'

/** The recipe with whether the catalogue still knows its model. */
const SELECT = `SELECT *, NOT EXISTS (SELECT 1 FROM admin_models WHERE admin_models.id = custom_recipes.model_id)
  AS model_missing FROM custom_recipes`

export function migrateCustomRecipes(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS custom_recipes (
       id TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL DEFAULT '',
       description TEXT NOT NULL DEFAULT '',
       prompt TEXT NOT NULL DEFAULT '',
       model_id TEXT NOT NULL,
       is_enabled INTEGER NOT NULL DEFAULT 1,
       preview_file_name TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_custom_recipes_updated ON custom_recipes (updated_at DESC)`,
  )
  // These three aren't in the CREATE TABLE above, so a new table gets them here as well. Being NOT
  // NULL, they need their defaults for rows that already exist.
  addMissingColumns('custom_recipes', {
    input_mode: "TEXT NOT NULL DEFAULT 'per-image'",
    allow_user_prompt: 'INTEGER NOT NULL DEFAULT 0',
    user_prompt_placeholder: "TEXT NOT NULL DEFAULT ''",
  })
}

/** The one that was changed last comes first. */
export function listCustomRecipes(): CustomRecipe[] {
  // rowid settles ties between recipes changed in the same millisecond: the one inserted later
  // comes first.
  return statement(`${SELECT} ORDER BY updated_at DESC, rowid DESC`).all().map(readRow)
}

export function getCustomRecipe(id: string): CustomRecipe | null {
  const row = statement(`${SELECT} WHERE id = ?`).get(id)
  return row ? readRow(row) : null
}

export function createCustomRecipe(payload: unknown): CustomRecipe {
  const given = isRecord(payload) ? payload : {}
  // refuse returns never, so after each of these lines the value is a non-empty string. The first
  // missing one decides the message.
  const name = textOf(given['name']) || refuse(failureSentence('errors.recipeName'))
  const modelId = textOf(given['modelId']) || refuse(failureSentence('errors.model.required'))
  const prompt = textOf(given['prompt']) || refuse(failureSentence('errors.promptRequired'))
  const [id, now] = [makeCustomRecipeId(), Date.now()]
  statement(
    `INSERT INTO custom_recipes (id, name, description, prompt, model_id, is_enabled, input_mode,
       allow_user_prompt, user_prompt_placeholder, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    name,
    textOf(given['description']),
    prompt,
    modelId,
    given['isEnabled'] === false ? 0 : 1,
    normalizeCustomInputMode(given['inputMode']),
    given['allowUserPrompt'] === true ? 1 : 0,
    textOf(given['userPromptPlaceholder']),
    now,
    now,
  )
  // Read back because model_missing is computed by the query: a recipe may name a model that
  // admin_models doesn't hold.
  return getCustomRecipe(id) ?? refuse('Failed to create recipe.')
}

/** What the request leaves out stays as it is, and so does a text that it sends as something else. */
export function updateCustomRecipe(id: string, payload: unknown): CustomRecipe | null {
  const stored = getCustomRecipe(id)
  if (!stored) return null
  const given = isRecord(payload) ? payload : {}
  // A sent string counts even when it is blank: it clears the description, but for name, prompt
  // and model id it ends in a refusal below. A number or null keeps the stored text.
  const text = (key: 'name' | 'description' | 'prompt' | 'modelId') =>
    typeof given[key] === 'string' ? given[key].trim() : stored[key]
  // Presence decides first, then truthiness: a sent null or 0 switches the flag off, while a
  // missing key keeps it.
  const flag = (key: 'isEnabled' | 'allowUserPrompt') => ((key in given ? given[key] : stored[key]) ? 1 : 0)
  const name = text('name') || refuse(failureSentence('errors.recipeName'))
  const prompt = text('prompt') || refuse(failureSentence('errors.promptRequired'))
  const modelId = text('modelId') || refuse(failureSentence('errors.model.required'))
  // The preview and the placeholder go by presence too, so sending null clears them, the first to
  // NULL and the second to ''.
  statement(
    `UPDATE custom_recipes SET name = ?, description = ?, prompt = ?, model_id = ?, is_enabled = ?,
       allow_user_prompt = ?, preview_file_name = ?, input_mode = ?, user_prompt_placeholder = ?, updated_at = ?
     WHERE id = ?`,
  ).run(
    name,
    text('description'),
    prompt,
    modelId,
    flag('isEnabled'),
    flag('allowUserPrompt'),
    'previewFileName' in given ? trimmedText(given['previewFileName']) : stored.previewFileName,
    normalizeCustomInputMode('inputMode' in given ? given['inputMode'] : stored.inputMode),
    'userPromptPlaceholder' in given ? textOf(given['userPromptPlaceholder']) : stored.userPromptPlaceholder,
    Date.now(),
    id,
  )
  return getCustomRecipe(id)
}

export function deleteCustomRecipe(id: string): boolean {
  return statement('DELETE FROM custom_recipes WHERE id = ?').run(id).changes > 0
}

function makeCustomRecipeId(): string {
  // The time in base 36, then up to eight random characters; slice(2, 10) skips the leading '0.'.
  // The random part is there to tell apart two recipes made in the same millisecond.
  return `custom-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`
}

function textOf(value: unknown): string {
  return trimmedText(value) ?? ''
}

function refuse(reason: string): never {
  throw new Error(reason)
}

function readRow(row: Record<string, unknown>): CustomRecipe {
  return {
    id: String(row['id']),
    name: String(row['name']),
    description: String(row['description']),
    prompt: String(row['prompt']),
    modelId: String(row['model_id']),
    isEnabled: row['is_enabled'] === 1,
    previewFileName: trimmedText(row['preview_file_name']),
    modelMissing: row['model_missing'] === 1,
    inputMode: normalizeCustomInputMode(row['input_mode']),
    allowUserPrompt: row['allow_user_prompt'] === 1,
    userPromptPlaceholder: textOf(row['user_prompt_placeholder']),
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}
