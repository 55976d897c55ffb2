import type { CustomRecipe, CustomRecipePayload } from '#shared/recipes/custom-recipes.ts'
import { bridge } from '../../../bridge.ts'
import { forgetRecipe, heardRecipe, useRecipes } from '../recipe-lists.ts'

/** The recipes that the user has written, and what can be done with them. The canvases hear of each change. */
export function useCustomRecipes() {
  const { customRecipes, loading, failure } = useRecipes()

  async function heard(request: ReturnType<typeof bridge.createCustomRecipe>) {
    const answer = await request
    if (answer.ok) heardRecipe(answer.recipe)
    return answer
  }

  return {
    recipes: customRecipes,
    loading,
    failure,
    create: (payload: CustomRecipePayload) => heard(bridge.createCustomRecipe(payload)),
    update: (id: string, payload: CustomRecipePayload) => heard(bridge.updateCustomRecipe(id, payload)),
    async remove({ id }: CustomRecipe) {
      const answer = await bridge.deleteCustomRecipe(id)
      if (answer.ok) forgetRecipe(id)
      return answer
    },
    exportFile: ({ id }: CustomRecipe) => bridge.exportCustomRecipe(id),
  }
}
