/*
 * Gives a recipe its translated title and description and its thumbnail for display on a card.
 */
import { recipeThumbSrc } from '#interface/recipes/recipe-thumbs.ts'
import { translate } from '../messages.ts'
import type { PhotoEditRecipe } from './photo-edit-recipes.ts'

export interface RecipeCard {
  title: string
  description: string
  thumbSrc: string | null
}

export function photoEditRecipeCard(recipe: PhotoEditRecipe): RecipeCard {
  const thumbSrc = recipeThumbSrc(`bundled-${recipe}`)
  // These two have message groups of their own; the shader effects share `shaderNode`, with the
  // recipe's id below it.
  if (recipe === 'cutout' || recipe === 'upscale') {
    return {
      title: translate(`${recipe}Node.title`),
      description: translate(`${recipe}Node.description`),
      thumbSrc,
    }
  }
  return {
    title: translate(`shaderNode.${recipe}.title`),
    description: translate(`shaderNode.${recipe}.description`),
    thumbSrc,
  }
}
