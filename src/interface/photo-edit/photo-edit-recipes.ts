import {
  SHADER_EFFECTS,
  type ShaderEffect,
  type ShaderEffectId,
  type ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'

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
