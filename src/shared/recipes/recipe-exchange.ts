/*
 * Writes a recipe out as indented JSON, with a name for that file, and reads such JSON back into a
 * payload for a new recipe. Reading replaces fields that are absent or of the wrong type with
 * defaults, so a payload can come back with an empty name or model id.
 */
import { isRecord } from '../records.ts'
import { type CustomRecipe, type CustomRecipePayload, normalizeCustomInputMode } from './custom-recipes.ts'

/** A recipe as a small file, so that it can travel to another installation. */
export function recipeExchangeText(recipe: CustomRecipe, exportedAt: Date): string {
  // The id and the times stay behind, and so does the preview: it is only a name in the media
  // folder, and its picture doesn't travel along.
  const { name, description, prompt, modelId, isEnabled, inputMode, allowUserPrompt, userPromptPlaceholder } =
    recipe
  const file = {
    formatVersion: 1,
    kind: 'ostrivel-custom-recipe',
    exportedAt: exportedAt.toISOString(),
    recipe: {
      name,
      description,
      prompt,
      modelId,
      isEnabled,
      inputMode,
      allowUserPrompt,
      userPromptPlaceholder,
    },
  }
  return JSON.stringify(file, null, 2)
}

export function recipeExchangeName(recipeName: string): string {
  // Each run of other characters becomes one underscore: "Mój plakat!" gives
  // "recipe-m_j_plakat_.json".
  const slug = (recipeName || 'recipe').replaceAll(/[^A-Za-z0-9_-]+/g, '_').toLowerCase()
  return `recipe-${slug}.json`
}

/** What such a file asks to create; null when it is none. */
export function readRecipeExchange(file: unknown): CustomRecipePayload | null {
  if (!isRecord(file) || !isRecord(file['recipe'])) return null
  const { recipe } = file
  const text = (key: string) => (typeof recipe[key] === 'string' ? recipe[key] : '')
  return {
    name: text('name'),
    description: text('description'),
    prompt: text('prompt'),
    modelId: text('modelId'),
    userPromptPlaceholder: text('userPromptPlaceholder'),
    isEnabled: typeof recipe['isEnabled'] === 'boolean' ? recipe['isEnabled'] : true,
    inputMode: normalizeCustomInputMode(recipe['inputMode']),
    allowUserPrompt: recipe['allowUserPrompt'] === true,
  }
}
