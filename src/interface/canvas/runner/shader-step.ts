import { shownFileNames } from '#shared/canvas/canvas-graph.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { sanitizeShaderParams, shaderEffectFor } from '#shared/photo-edit/shader-effects.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { mockupStateOf } from '../recipes/mockup-state.ts'
import { everyNode } from '../removals.ts'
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
  canvas.updateNodeData(node, { chainedRef: input, error: null })
  const effect = shaderEffectFor(node.data.recipeId ?? '')
  if (!effect || !input || chainTargets(canvas, node.id).length === 0) return []
  countRenders(canvas, node, 1)
  try {
    const params = sanitizeShaderParams(effect, node.data[effect.id])
    // The effects come with the first of them: a canvas opens quicker without.
    const { saveShaderResult } = await import('#interface/photo-edit/effects/shader-results.ts')
    const fileName = await saveShaderResult(input, effect, params, { isStep: true })
    return [{ outputNodeId: node.id, status: 'completed', fileName, error: null }]
  } catch (cause) {
    canvas.updateNodeData(node, { error: failureWords(cause) })
    return []
  } finally {
    countRenders(canvas, node, -1)
  }
}

/** Pictures between two steps whose way has ended. */
const endedFiles = new WeakMap<LivingCanvas, Set<string>>()

/**
 * Deletes pictures between two steps, except those that the node in which their way has ended still shows or uses. It may
 * be one that can come back.
 */
export async function dropStepFiles(canvas: LivingCanvas, fileNames: readonly string[]): Promise<void> {
  const ended = endedFiles.get(canvas) ?? new Set()
  endedFiles.set(canvas, ended)
  for (const name of fileNames) ended.add(name)
  for (const name of ended) {
    if (isInUse(canvas, name)) continue
    ended.delete(name)
    // A file that stays behind does no harm.
    await bridge.deleteMediaFile(name).catch(() => {})
  }
}

function isInUse(canvas: LivingCanvas, fileName: string): boolean {
  return everyNode(canvas).some((node) =>
    node.type === 'function'
      ? node.data.chainedRef === fileName || mockupStateOf(node)?.sourceFileName === fileName
      : shownFileNames(node).includes(fileName),
  )
}

/** What came along a chain may have been deleted since. */
export async function forgetLostArrivals(canvas: LivingCanvas): Promise<void> {
  for (const node of canvas.nodes) {
    const arrived = node.type === 'function' && node.data.chainedRef
    if (!arrived) continue
    const answer = await bridge.mediaFileExists(arrived).catch(() => null)
    if (answer?.exists !== false) continue
    canvas.restore(() => canvas.updateNodeData(node, { chainedRef: null }))
  }
}

function countRenders(canvas: LivingCanvas, node: NodeOf<'function'>, change: 1 | -1): void {
  canvas.updateNodeData(node, { rendering: Math.max(0, Number(node.data['rendering'] ?? 0) + change) })
}
