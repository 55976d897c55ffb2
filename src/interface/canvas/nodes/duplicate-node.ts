import {
  type CanvasNode,
  type CanvasNodeData,
  type CanvasNodeType,
  stripTransientNodeData,
} from '#shared/canvas/canvas-nodes.ts'
import { COPYING_SIZES, nodeSize } from '#shared/canvas/node-sizes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge, newNode } from '../new-elements.ts'

const GAP = 20

/** A copy below the node, in the same splitters. Other lines aren't copied. Gives its id. */
export function duplicateNode<Type extends CanvasNodeType>(
  canvas: LivingCanvas,
  id: string,
  type: Type,
  data: CanvasNodeData[Type],
): string | null {
  const node = canvas.node(id)
  if (!node) return null
  const { x, y } = node.position
  const place = { x, y: y + nodeSize(node, COPYING_SIZES).height + GAP }
  const copy = newNode(type, place, stripTransientNodeData(data) as CanvasNodeData[Type])
  const edges = canvas
    .edgesFrom(id)
    .filter(({ target }) => canvas.node(target)?.type === 'splitter')
    .map((edge) => newEdge(copy.id, edge.sourceHandle, edge.target, edge.targetHandle))
  canvas.add({ nodes: [copy as CanvasNode], edges })
  return copy.id
}
