import { shallowReactive } from 'vue'
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import type { LivingCanvas } from './living-canvas.ts'
import { freeLines } from './rules/connections.ts'
import { coversOthers, findFreeSpot } from './rules/free-spot.ts'

/** What one press of a key or a dustbin has taken off a canvas. */
export interface Removal {
  nodes: readonly CanvasNode[]
  edges: readonly CanvasEdge[]
  before: Pick<LivingCanvas, 'nodes' | 'edges'>
  /** Somebody had laid them there. */
  coveredOthers: boolean
}

/** By document, the newest last. Whoever comes back to its page can still undo them. */
const removals = shallowReactive(new Map<number, readonly Removal[]>())
const NONE: readonly Removal[] = []
const returned = new WeakSet<CanvasNode>()

export function removalsFrom({ id }: LivingCanvas): readonly Removal[] {
  return removals.get(id) ?? NONE
}

/** Also those that can come back. */
export function everyNode(canvas: LivingCanvas): CanvasNode[] {
  return [...canvas.nodes, ...removalsFrom(canvas).flatMap(({ nodes }) => nodes)]
}

/** It was brought back to its place, and is no news. */
export function hasReturned(node: CanvasNode): boolean {
  return returned.has(node)
}

/** For what a hand removes: nodes with their lines, or lines alone. `bringBack` undoes it. */
export function takeAway(
  canvas: LivingCanvas,
  nodeIds: readonly string[],
  lineIds: readonly string[] = [],
): void {
  const [goneNodes, goneLines] = [new Set(nodeIds), new Set(lineIds)]
  const nodes = canvas.nodes.filter(({ id }) => goneNodes.has(id))
  const edges = canvas.edges.filter(
    ({ id, source, target }) => goneLines.has(id) || goneNodes.has(source) || goneNodes.has(target),
  )
  if (nodes.length + edges.length === 0) return
  const before = { nodes: canvas.nodes, edges: canvas.edges }
  const removal = { nodes, edges, before, coveredOthers: coversOthers(canvas, nodes) }
  removals.set(canvas.id, [...removalsFrom(canvas), removal])
  if (nodes.length > 0) canvas.removeNodes(nodeIds)
  if (lineIds.length > 0) canvas.removeEdges(lineIds)
}

/**
 * Undoes the last removal: the nodes themselves come back, with what their work has brought meanwhile, and the lines
 * whose places are still free. It orders nothing.
 */
export function bringBack(canvas: LivingCanvas): readonly CanvasNode[] {
  const removal = removalsFrom(canvas).at(-1)
  if (!removal) return []
  removals.set(canvas.id, removalsFrom(canvas).slice(0, -1))
  const { nodes, edges, before, coveredOthers } = removal
  for (const node of nodes) returned.add(node)
  const move = coveredOthers ? { x: 0, y: 0 } : findFreeSpot(canvas, nodes)
  canvas.putBack({ nodes, edges: freeLines(canvas, nodes, edges) }, before, move)
  return nodes
}

/** For a document that was deleted. */
export function forgetRemovals(documentId: number): void {
  removals.delete(documentId)
}
