import { type EffectScope, effectScope, getCurrentScope, watch, watchEffect } from 'vue'
import type { CanvasNode, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { chainSource } from '../runner/chain-plan.ts'
import { endCutShortAnalysis, followMockupPicture } from './mockup-state.ts'
import { findRecipe, recipesAtHand } from './recipe-lists.ts'
import { gatherRunModels, isRunModelCertain, runModelFor } from './run-model.ts'

/**
 * Function nodes remember what their recipe says and which model it would run with: prices, lines and chains go by
 * that. It belongs to the document, because nodes out of view have no card. For the scope of an open document.
 */
export function keepRecipesInStep(canvas: LivingCanvas): void {
  const scope = getCurrentScope()
  /** Each node has its own: a letter typed into one concerns no other. */
  const followers = new Map<NodeOf<'function'>, EffectScope>()
  watch(
    () => canvas.nodes.filter((node) => node.type === 'function'),
    (nodes) => {
      if (nodes.length > 0) void recipesAtHand()
      const there = new Set(nodes)
      for (const [node, follower] of followers) {
        if (there.has(node)) continue
        follower.stop()
        followers.delete(node)
      }
      for (const node of nodes) {
        if (followers.has(node)) continue
        const follower = scope?.run(() => effectScope()) ?? effectScope()
        follower.run(() => followNode(canvas, node))
        followers.set(node, follower)
      }
    },
    { immediate: true },
  )
}

const followedBefore = new WeakSet<NodeOf<'function'>>()
const lastSources = new WeakMap<NodeOf<'function'>, CanvasNode>()

function followNode(canvas: LivingCanvas, node: NodeOf<'function'>): void {
  canvas.restore(() => {
    // That of a node which was removed and is back has gone on.
    if (!followedBefore.has(node)) endCutShortAnalysis(canvas, node)
    followedBefore.add(node)
    watchEffect(() => canvas.restore(() => followRecipe(canvas, node)))
    watchEffect(() => followMockupPicture(canvas, node))
  })
  // What came from another step is no input any more. That of a step which was only removed comes back with it.
  watch(
    () => chainSource(canvas, node.id),
    (source, before) => {
      if (before) lastSources.set(node, before)
      if (source && source !== lastSources.get(node)) canvas.updateNodeData(node, { chainedRef: null })
    },
  )
}

function followRecipe(canvas: LivingCanvas, node: NodeOf<'function'>): void {
  const recipe = findRecipe(node.data.recipeId)
  // A recipe that was withdrawn leaves its node as it is, and may come back.
  if (!recipe) return
  void gatherRunModels(recipe, canvas.models)
  const { id } = runModelFor(recipe, node, canvas.models)
  const { inputMode, chainable } = recipe
  // Until the list of models has come, a node keeps the one that it had.
  const isNews = id !== null && isRunModelCertain(recipe)
  canvas.updateNodeData(node, { inputMode, chainable, ...(isNews && { modelId: id }) })
}
