/*
 * Connects the bridge's custom recipe calls to the database functions, and writes a recipe to a
 * JSON file on export. Each handler does its work in a callback given to tryAnswer or passAnswer,
 * together with its own failure sentence. A recipe that doesn't exist comes back from the store as
 * null or false, and becomes a thrown not-found error here.
 */
import { customRecipesMembers } from '#bridge/custom-recipes.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { CANCELED, passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import { failureSentence } from '#shared/failures.ts'
import type { CustomRecipe } from '#shared/recipes/custom-recipes.ts'
import { recipeExchangeName, recipeExchangeText } from '#shared/recipes/recipe-exchange.ts'
import { isRecord } from '#shared/records.ts'
import {
  createCustomRecipe,
  deleteCustomRecipe,
  getCustomRecipe,
  listCustomRecipes,
  updateCustomRecipe,
} from './custom-recipes.ts'

const NOT_FOUND = failureSentence('errors.missing.recipe')

export function registerCustomRecipesIpc(handle: Handle): void {
  registerHandlers(handle, customRecipesMembers, {
    listCustomRecipes: () => tryAnswer('Failed to list recipes.', () => ({ recipes: listCustomRecipes() })),
    getCustomRecipe: (id) =>
      tryAnswer('Failed to load recipe.', () => ({ recipe: found(getCustomRecipe(readId(id))) })),
    createCustomRecipe: (payload) =>
      tryAnswer('Failed to create recipe.', () => ({ recipe: createCustomRecipe(payload) })),
    updateCustomRecipe: (sent) =>
      tryAnswer('Failed to update recipe.', () => {
        // Anything but a record leaves id undefined, so readId has to judge it before the update
        // runs.
        const { id, body } = isRecord(sent) ? sent : {}
        return { recipe: found(updateCustomRecipe(readId(id), body)) }
      }),
    // passAnswer rather than tryAnswer, because the export makes a whole IpcResult itself, which
    // may also be CANCELED.
    exportCustomRecipe: (id) =>
      passAnswer('Failed to export recipe.', () => exportCustomRecipe(found(getCustomRecipe(readId(id))))),
    deleteCustomRecipe: (id) =>
      tryAnswer('Failed to delete recipe.', () => {
        if (!deleteCustomRecipe(readId(id))) throw new Error(NOT_FOUND)
      }),
  })
}

function found(recipe: CustomRecipe | null): CustomRecipe {
  if (!recipe) throw new Error(NOT_FOUND)
  return recipe
}

async function exportCustomRecipe(recipe: CustomRecipe): Promise<IpcResult<{ exportedPath: string }>> {
  const exportedPath = await askForExportPath(recipeExchangeName(recipe.name), [
    { name: 'JSON', extensions: ['json'] },
  ])
  // The path is asked for before anything is written, so without one no file is touched.
  if (!exportedPath) return CANCELED
  await writeFileAtomic(exportedPath, recipeExchangeText(recipe, new Date()))
  return { ok: true, exportedPath }
}
