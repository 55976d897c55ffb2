import { mediaThumbUrl } from '#interface/media/media-urls.ts'
import { recipeThumbSrc } from '#interface/recipes/recipe-thumbs.ts'
import type { CanvasRecipe } from './canvas-recipes.ts'

/** On the recipe's card and in the list of recipes. */
export function recipePicture({ id, imageUrl, previewFileName }: CanvasRecipe): string | null {
  return recipeThumbSrc(id, imageUrl) || (previewFileName && mediaThumbUrl(previewFileName)) || null
}
