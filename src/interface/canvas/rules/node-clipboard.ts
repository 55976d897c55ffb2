import { type CanvasEdge, sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import type { CanvasGraph } from '#shared/canvas/canvas-graph.ts'
import {
  type CanvasNode,
  isNodeType,
  type Position,
  stripTransientNodeData,
} from '#shared/canvas/canvas-nodes.ts'
import { isPortId } from '#shared/canvas/node-ports.ts'
import { isFiniteNumber, isRecord, parseRecordOrNull } from '#shared/records.ts'
import { type Connection, drawnEdge } from './connections.ts'

/** Copied nodes in the system's clipboard, for any canvas in any window. */
export const NODE_CLIPBOARD_TYPE = 'application/x-lunet-nodes'
const NODE_CLIPBOARD_MAX = 200

export interface NodeClipboard {
  v: 1
  nodes: CopiedNode[]
  edges: Connection[]
}

interface CopiedNode extends Position {
  id: string
  type: string
  data: object
}

/** What ties a result to the run that made it. */
const RUN_KEYS = new Set(['imageId', 'status', 'error', 'promptNodeId', 'role', 'origin', 'awaitsChain'])

/**
 * The nodes and the lines between them. A result becomes an ordinary picture; of one that is on its way or has failed
 * there is nothing to copy.
 */
export function copyNodes(graph: CanvasGraph, ids: readonly string[]): NodeClipboard | null {
  const chosen = new Set(ids)
  const nodes = graph.nodes.filter(
    (node) => chosen.has(node.id) && !(node.type === 'output' && !node.data.fileName),
  )
  if (nodes.length === 0) return null
  const copied = new Set(nodes.map(({ id }) => id))
  return {
    v: 1,
    nodes: nodes.map(({ id, type, position: { x, y }, data }) => {
      return { id, type: type === 'output' ? 'image' : type, x, y, data: copiedData(data) }
    }),
    edges: graph.edges
      .filter(({ source, target }) => copied.has(source) && copied.has(target))
      .filter(({ targetHandle }) => targetHandle !== 'output-in')
      .map(({ source, sourceHandle, target, targetHandle }) => {
        return { source, sourceHandle, target, targetHandle }
      }),
  }
}

/** Null for anything but nodes that this canvas can show. */
export function parseNodeClipboard(text: string): NodeClipboard | null {
  const copied = parseRecordOrNull(text)
  if (copied?.['v'] !== 1 || !Array.isArray(copied['nodes']) || !Array.isArray(copied['edges'])) return null
  if (copied['nodes'].length > NODE_CLIPBOARD_MAX) return null
  const nodes = copied['nodes'].filter(isCopiedNode)
  const ids = new Set(nodes.map(({ id }) => id))
  const edges = copied['edges'].filter(isCopiedEdge)
  return nodes.length > 0
    ? { v: 1, nodes, edges: edges.filter(({ source, target }) => ids.has(source) && ids.has(target)) }
    : null
}

/** New nodes whose upper left corner lies at the anchor; without one, a little beside the copied ones. */
export function placeCopied(
  graph: CanvasGraph,
  { nodes, edges }: NodeClipboard,
  anchor: Position | null,
): { nodes: CanvasNode[]; edges: CanvasEdge[] } {
  const left = Math.min(...nodes.map(({ x }) => x))
  const top = Math.min(...nodes.map(({ y }) => y))
  const { x, y } = anchor ?? { x: left + 40, y: top + 40 }
  const ids = new Map(nodes.map(({ id }) => [id, `node-${crypto.randomUUID()}`]))
  const copies = sanitizeCanvas({
    nodes: nodes.map((node) => {
      const position = { x: x + node.x - left, y: y + node.y - top }
      return { ...node, id: ids.get(node.id), position }
    }),
    edges: edges.map((edge) =>
      drawnEdge({ ...edge, source: ids.get(edge.source)!, target: ids.get(edge.target)! }),
    ),
  })
  // They need as much room as those that they were copied from, where these are still there.
  const sizes = new Map(nodes.map(({ id }) => [ids.get(id), graph.node(id)?.size]))
  return { ...copies, nodes: copies.nodes.map((node) => ({ ...node, size: sizes.get(node.id) })) }
}

function copiedData(data: object): object {
  return Object.fromEntries(
    Object.entries(stripTransientNodeData(data)).filter(([key]) => !RUN_KEYS.has(key)),
  )
}

function isCopiedNode(raw: unknown): raw is CopiedNode {
  if (!isRecord(raw)) return false
  const { id, type, x, y, data } = raw
  return (
    typeof id === 'string' && isNodeType(type) && isFiniteNumber(x) && isFiniteNumber(y) && isRecord(data)
  )
}

function isCopiedEdge(raw: unknown): raw is Connection {
  if (!isRecord(raw)) return false
  const { source, sourceHandle, target, targetHandle } = raw
  return (
    typeof source === 'string' &&
    typeof target === 'string' &&
    isPortId(sourceHandle) &&
    isPortId(targetHandle)
  )
}
