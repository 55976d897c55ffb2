import { recipeThumbSrc } from '#interface/recipes/recipe-thumbs.ts'
import {
  SHADER_EFFECTS,
  type ShaderEffect,
  type ShaderEffectId,
  type ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'
import { translate } from '../messages.ts'

export type PhotoEditTool = 'box' | 'lasso' | 'crop'

/** An effect while it is tried. */
export interface ShaderPreview {
  fileName: string
  effect: ShaderEffect
  params: ShaderParams
}

export type PhotoEditRecipe = 'cutout' | 'upscale' | ShaderEffectId
/** What makes a version without an image model. */
export const PHOTO_EDIT_RECIPES: readonly PhotoEditRecipe[] = [
  'cutout',
  'upscale',
  ...SHADER_EFFECTS.map(({ id }) => id),
]

export interface RecipeCard {
  title: string
  description: string
  thumbSrc: string | null
}

export function photoEditRecipeCard(recipe: PhotoEditRecipe): RecipeCard {
  const thumbSrc = recipeThumbSrc(`bundled-${recipe}`)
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
