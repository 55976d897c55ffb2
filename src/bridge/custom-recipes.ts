/*
 * Declares the calls that list, read, write, export and delete the user's own recipes. Creating
 * and updating take the same payload type, so an update passes a complete payload and not just the
 * changed fields. Reading, creating and updating answer the recipe itself, while deleting answers
 * only whether it worked.
 */
import type { CustomRecipe, CustomRecipePayload } from '#shared/recipes/custom-recipes.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

type OneRecipe = IpcResult<{ recipe: CustomRecipe }>

/**
 * `updateCustomRecipe` sends its two arguments as one `{ id, body }` object, which its handler has
 * to unpack.
 */
export const customRecipesMembers = {
  /** The one that was changed last comes first. */
  listCustomRecipes: request<[], IpcResult<{ recipes: CustomRecipe[] }>>('custom-recipes:list', nothing),
  getCustomRecipe: request<[id: string], OneRecipe>('custom-recipes:get', asIs),
  createCustomRecipe: request<[payload: CustomRecipePayload], OneRecipe>('custom-recipes:create', asIs),
  updateCustomRecipe: request<[id: string, body: CustomRecipePayload], OneRecipe>(
    'custom-recipes:update',
    (id, body) => [{ id, body }],
  ),
  /** Saves it as a file where the user wants it. */
  exportCustomRecipe: request<[id: string], IpcResult<{ exportedPath: string }>>(
    'custom-recipes:export',
    asIs,
  ),
  deleteCustomRecipe: request<[id: string], IpcResult>('custom-recipes:delete', asIs),
}
