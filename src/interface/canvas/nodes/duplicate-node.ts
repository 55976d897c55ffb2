/*
 * Copies a node by building a new one with its own id, then adding it together with its lines into
 * splitters.
 */
import {
  type CanvasNode,
  type CanvasNodeData,
  type CanvasNodeType,
  stripTransientNodeData,
} from '#shared/canvas/canvas-nodes.ts'
import { drawnSize } from '#shared/canvas/function-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge, newNode } from '../new-elements.ts'

const GAP = 20

/** A copy is wanted below the node, in the same splitters. Other lines aren't copied. Gives its id. */
export function duplicateNode<Type extends CanvasNodeType>(
  canvas: LivingCanvas,
  id: string,
  type: Type,
  data: CanvasNodeData[Type],
): string | null {
  const node = canvas.node(id)
  if (!node) return null
  const size = drawnSize(node)
  // A node at y 100 that is 200 high puts its copy at y 320. `add` may still move it to a free
  // spot.
  const place = { x: node.position.x, y: node.position.y + size.height + GAP }
  // The size comes along because the graph hasn't measured the copy yet.
  const copy = { ...newNode(type, place, stripTransientNodeData(data) as CanvasNodeData[Type]), size }
  const edges = canvas
    .edgesFrom(id)
    .filter(({ target }) => canvas.node(target)?.type === 'splitter')
    .map((edge) => newEdge(copy.id, edge.sourceHandle, edge.target, edge.targetHandle))
  canvas.add({ nodes: [copy as CanvasNode], edges })
  return copy.id
}
