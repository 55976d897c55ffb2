import { nothing, request } from './members.ts'

export const adminRecipesMembers = {
  listAdminRecipes: request<[], unknown>('admin-recipes:list', nothing),
  refreshAdminRecipes: request<[], unknown>('admin-recipes:refresh', nothing),
}
