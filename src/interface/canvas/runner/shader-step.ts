import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { sanitizeShaderParams, shaderEffectFor } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { saveShaderResult } from '#interface/photo-edit/effects/shader-results.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { mockupStateOf } from '../recipes/mockup-state.ts'
import { chainTargets } from './chain-plan.ts'
import type { RunResult } from './run-outputs.ts'

/**
 * An effect in a chain. It shows the picture that has reached it, and puts itself on it when another step follows. The
 * picture that comes of it has no node: the chain deletes it when its way has ended.
 */
export async function renderShaderStep(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  input: string | null,
): Promise<RunResult[]> {
  const { chainedRef: shownBefore } = node.data
  canvas.updateNodeData(node, { chainedRef: input, error: null })
  if (shownBefore && kept.has(shownBefore)) void dropStepFile(canvas, shownBefore)
  const effect = shaderEffectFor(node.data.recipeId ?? '')
  if (!effect || !input || chainTargets(canvas, node.id).length === 0) return []
  countRenders(canvas, node, 1)
  try {
    const params = sanitizeShaderParams(effect, node.data[effect.id])
    const fileName = await saveShaderResult(input, effect, params)
    return [{ outputNodeId: node.id, status: 'completed', fileName, error: null }]
  } catch (cause) {
    canvas.updateNodeData(node, { error: failureText(cause) })
    return []
  } finally {
    countRenders(canvas, node, -1)
  }
}

/** Pictures between two steps whose way has ended in a node that still shows or uses them. */
const kept = new Set<string>()

/** Deletes a picture between two steps, unless the node in which its way has ended still needs it. */
export async function dropStepFile(canvas: LivingCanvas, fileName: string): Promise<void> {
  const isInUse = canvas.nodes.some(
    (node) =>
      node.type === 'function' &&
      (node.data.chainedRef === fileName || mockupStateOf(node)?.sourceFileName === fileName),
  )
  if (isInUse) kept.add(fileName)
  else {
    kept.delete(fileName)
    // A file that stays behind does no harm.
    await bridge.deleteMediaFile(fileName).catch(() => {})
  }
}

function countRenders(canvas: LivingCanvas, node: NodeOf<'function'>, change: 1 | -1): void {
  canvas.updateNodeData(node, { rendering: Math.max(0, Number(node.data['rendering'] ?? 0) + change) })
}
