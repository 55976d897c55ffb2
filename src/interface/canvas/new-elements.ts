/*
 * Builds nodes and lines as plain objects, and from them the pair that an empty canvas opens with.
 * Nothing here touches a canvas: what is made takes effect once it is handed to `add` or, as with
 * `firstElements`, becomes the opening state.
 */
import type { CanvasEdge, OrchestrationGlobals } from '#shared/canvas/canvas-document.ts'
import {
  type CanvasNode,
  type CanvasNodeData,
  type CanvasNodeType,
  newNodeData,
  type NodeOf,
  type Position,
} from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'

const FIRST_PLACE: Position = { x: 80, y: 100 }
const FIRST_PROMPT_PLACE: Position = { x: FIRST_PLACE.x + 320, y: FIRST_PLACE.y }

export function newNode<Type extends CanvasNodeType>(
  type: Type,
  position: Position,
  data: CanvasNodeData[Type],
): NodeOf<Type> {
  // The data is passed on as it is, not copied. The canvas makes its own frozen copy when it takes
  // the node in.
  return { id: `node-${crypto.randomUUID()}`, type, position, data }
}

export function newEdge(
  source: string,
  sourceHandle: PortId,
  target: string,
  targetHandle: PortId,
): CanvasEdge {
  // The id names the two nodes but not their ports, so a second line between the same pair gets
  // the same id, and the canvas's `add` leaves it out.
  return { id: `edge-${source}-${target}`, source, sourceHandle, target, targetHandle }
}

/** What a new canvas begins with: a prompt with its settings. */
export function firstElements(
  globals: OrchestrationGlobals,
  models: readonly AdminModel[],
): { nodes: CanvasNode[]; edges: CanvasEdge[] } {
  const settings = newNode('promptSettings', FIRST_PLACE, newNodeData.promptSettings(globals, models))
  const prompt = newNode('prompt', FIRST_PROMPT_PLACE, newNodeData.prompt())
  return {
    nodes: [settings, prompt],
    edges: [newEdge(settings.id, 'settings-out', prompt.id, 'settings-in')],
  }
}
