import { asIs, nothing, request } from './members.ts'

export const customRecipesMembers = {
  listCustomRecipes: request<[], unknown>('custom-recipes:list', nothing),
  getCustomRecipe: request<[id: string], unknown>('custom-recipes:get', asIs),
  createCustomRecipe: request<[request: unknown], unknown>('custom-recipes:create', asIs),
  updateCustomRecipe: request<[id: string, body: unknown], unknown>('custom-recipes:update', (id, body) => [
    { id, body },
  ]),
  deleteCustomRecipe: request<[id: string], unknown>('custom-recipes:delete', asIs),
}
