import { customRecipesMembers } from '#bridge/custom-recipes.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import type { CustomRecipe } from '#shared/recipes/custom-recipes.ts'
import { isRecord } from '#shared/records.ts'
import {
  createCustomRecipe,
  deleteCustomRecipe,
  getCustomRecipe,
  listCustomRecipes,
  updateCustomRecipe,
} from './custom-recipes.ts'

const NOT_FOUND = 'Recipe not found.'

export function registerCustomRecipesIpc(handle: Handle): void {
  registerHandlers(handle, customRecipesMembers, {
    listCustomRecipes: () => tryAnswer('Failed to list recipes.', () => ({ recipes: listCustomRecipes() })),
    getCustomRecipe: (id) =>
      tryAnswer('Failed to load recipe.', () => ({ recipe: found(getCustomRecipe(readId(id))) })),
    createCustomRecipe: (payload) =>
      tryAnswer('Failed to create recipe.', () => ({ recipe: createCustomRecipe(payload) })),
    updateCustomRecipe: (sent) =>
      tryAnswer('Failed to update recipe.', () => {
        const { id, body } = isRecord(sent) ? sent : {}
        return { recipe: found(updateCustomRecipe(readId(id), body)) }
      }),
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
