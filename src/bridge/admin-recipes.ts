/*
 * Declares two calls without arguments that answer with the same list of recipes: one reads it,
 * the other syncs first.
 */
import type { AdminRecipe } from '#shared/maker/admin-recipes.ts'
import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

type RecipeList = IpcResult<{ recipes: AdminRecipe[] }>

export const adminRecipesMembers = {
  listAdminRecipes: request<[], RecipeList>('admin-recipes:list', nothing),
  /** Waits for the sync with the maker's service. */
  refreshAdminRecipes: request<[], RecipeList>('admin-recipes:refresh', nothing),
}
