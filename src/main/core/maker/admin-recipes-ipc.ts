/*
 * Connects the two recipe channels to the local copy: listing only reads the table, while
 * refreshing first replaces it and then answers with the new list, so the caller needn't ask
 * again.
 */
import { adminRecipesMembers } from '#bridge/admin-recipes.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { listAdminRecipes, refreshAdminRecipesFromRemote } from './admin-recipes.ts'

export function registerAdminRecipesIpc(handle: Handle): void {
  registerHandlers(handle, adminRecipesMembers, {
    listAdminRecipes: () => tryAnswer('Failed to list recipes.', () => ({ recipes: listAdminRecipes() })),
    refreshAdminRecipes: () =>
      tryAnswer('Failed to refresh recipes.', async () => ({
        recipes: await refreshAdminRecipesFromRemote(),
      })),
  })
}
