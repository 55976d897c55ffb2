import { watch, watchEffect } from 'vue'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { endCutShortAnalysis, followMockupPicture } from './mockup-state.ts'
import { findRecipe, recipesAtHand } from './recipe-lists.ts'
import { gatherRunModels, runModelFor } from './run-model.ts'

/**
 * Function nodes remember what their recipe says and which model it would run with: prices, lines and chains go by
 * that. It belongs to the document, because nodes out of view have no card. For the scope of an open document.
 */
export function keepRecipesInStep(canvas: LivingCanvas): void {
  const functions = () => canvas.nodes.filter((node) => node.type === 'function')
  watch(
    () => functions().length > 0,
    (areThere) => areThere && void recipesAtHand(),
    { immediate: true },
  )
  for (const node of functions()) endCutShortAnalysis(canvas, node)
  watchEffect(() => {
    for (const node of functions()) followRecipe(canvas, node)
  })
  watchEffect(() => {
    for (const node of functions()) followMockupPicture(canvas, node)
  })

  const chainSources = new Map<string, string | null>()
  watchEffect(() => {
    for (const node of functions()) {
      const source = chainSource(canvas, node)
      const before = chainSources.get(node.id)
      chainSources.set(node.id, source)
      // What came along another line is no input any more.
      if (before !== undefined && before !== source) canvas.updateNodeData(node, { chainedRef: null })
    }
  })
}

function followRecipe(canvas: LivingCanvas, node: NodeOf<'function'>): void {
  const recipe = findRecipe(node.data.recipeId)
  // A recipe that was withdrawn leaves its node as it is, and may come back.
  if (!recipe) return
  void gatherRunModels(recipe, canvas.models)
  const { id } = runModelFor(recipe, node, canvas.models)
  const { inputMode, chainable } = recipe
  canvas.updateNodeData(node, { inputMode, chainable, ...(id && { modelId: id }) })
}

function chainSource(canvas: LivingCanvas, { id }: NodeOf<'function'>): string | null {
  return canvas.edgesInto(id, 'image-in').find((edge) => edge.sourceHandle === 'chain-out')?.source ?? null
}
