import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { isShaderRecipeNode, recipeInputFiles } from '#shared/canvas/function-nodes.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { CanvasRecipe } from '../recipes/canvas-recipes.ts'
import { findRecipe } from '../recipes/recipe-lists.ts'
import { runModelFor, usableModel } from '../recipes/run-model.ts'
import type { PlannedCanvas } from './run-plan.ts'

/** One image that a recipe makes. */
export interface RecipeImage {
  /** What it is made of. */
  pictures: readonly string[]
  /** The one that it is for, where each gets its own. */
  picture: string | null
  /** None for what this computer makes. */
  model: AdminModel | null
  /** Without one, it takes that of its first picture. */
  aspectRatio?: string
  /** All that its model is told, where that isn't the same for each image. */
  prompt?: string
}

/** A picture of its own among several that are made of one. */
export type RecipeScene = Partial<Pick<RecipeImage, 'model' | 'aspectRatio' | 'prompt'>>

/** Holds the place of a picture or a text that is still to come. No file is called so. */
export const COMING = 'coming'

/** How a recipe takes its pictures. Buttons, questions and runs go by the images that this gives. */
export function recipeImages(
  { inputMode }: CanvasRecipe,
  pictures: readonly string[],
  model: AdminModel | null,
  scenes: readonly RecipeScene[] = [],
): RecipeImage[] {
  const forEach = pictures.map((picture) => ({ pictures: [picture], picture, model }))
  switch (inputMode) {
    case 'per-image':
      return forEach
    case 'one-to-many':
      return forEach.flatMap((image) => scenes.map((scene) => ({ ...image, ...scene })))
    case 'combined':
      return pictures.length > 0 ? [{ pictures, picture: null, model }] : []
    case 'no-input':
      return [{ pictures, picture: null, model, aspectRatio: '1:1' }]
  }
}

interface RecipeInput {
  /** What has come along the chain, or `COMING`. */
  chained: string | null
  /** What the user has written. */
  text?: string | undefined
  /** The failed result that alone is made again. */
  again?: NodeOf<'output'> | undefined
}

/**
 * What a node makes each time it runs. Nothing while it lacks something, which its card says, nor again once the picture
 * was taken away.
 */
export function planRecipe(
  canvas: PlannedCanvas,
  node: NodeOf<'function'>,
  { chained, text = node.data.userPrompt, again }: RecipeInput,
): RecipeImage[] {
  const recipe = findRecipe(node.data.recipeId)
  const { model, issue } = runModelFor(recipe, node, canvas.models)
  // A logo is drawn from words alone.
  if (!recipe || issue !== null || (recipe.inputMode === 'no-input' && !text?.trim())) return []
  const pictures = recipePictures(canvas, node, chained)
  if (!again) return recipeImages(recipe, pictures, model)
  const wanted = again.data.origin?.picture ?? chained
  return recipeImages(recipe, pictures, model, [sceneOf(canvas, again)]).filter(
    ({ picture }) => picture === null || picture === wanted,
  )
}

/** As it was. Where its model can't run any more, it gets that of the recipe. */
function sceneOf({ models }: PlannedCanvas, { data }: NodeOf<'output'>): RecipeScene {
  const model = usableModel(data.model, models)
  return { aspectRatio: data.aspectRatio, prompt: data.prompt, ...(model && { model }) }
}

/** What is wired in, then what comes along the chain. An effect takes a single picture. */
export function recipePictures(
  canvas: PlannedCanvas,
  node: NodeOf<'function'>,
  chained: string | null,
): string[] {
  const pictures = [...new Set([...recipeInputFiles(canvas, node.id), ...(chained ? [chained] : [])])]
  return isShaderRecipeNode(node) ? pictures.slice(-1) : pictures
}

/** Each recipe's own prompt comes first. */
export function recipePrompt({ prompt }: CanvasRecipe, ...more: readonly string[]): string {
  return [prompt, ...more]
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n\n')
}
