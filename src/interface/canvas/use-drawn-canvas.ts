import {
  type Edge,
  type GraphNode,
  type HandleElement,
  type Node,
  Position,
  type VueFlowStore,
} from '@vue-flow/core'
import { markRaw, watch } from 'vue'
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { drawnSize, portsOf } from '#shared/canvas/function-nodes.ts'
import { portKind } from '#shared/canvas/node-ports.ts'
import { translate } from '../messages.ts'
import type { LivingCanvas } from './living-canvas.ts'
import { NODE_KINDS } from './node-kinds.ts'
import { providePortGestures } from './nodes/port-gestures.ts'
import { provideResting } from './nodes/resting-sheet.ts'
import { findRecipe } from './recipes/recipe-lists.ts'

const HANDLE_SIZE = 14
/** What the graph tells screen readers is English. The hint stands in the sheet. */
export const KEYS_HINT_ID = 'canvas-keys'
const OWN_WORDS = markRaw({ 'aria-roledescription': undefined, 'aria-describedby': KEYS_HINT_ID })
/** The graph writes "tabIndex", which counts for nothing in a drawing. */
const LINE_WORDS = markRaw({ ...OWN_WORDS, tabindex: 0 })
const SIDES = {
  left: Position.Left,
  right: Position.Right,
  top: Position.Top,
  bottom: Position.Bottom,
}

/**
 * Draws a document: its nodes and lines go into the graph, and the graph tells what it measures and moves. The graph's
 * own way back (`v-model`) would do harm: it misses a node that is added while it draws, and then deletes it from the
 * document with its next answer. For the same reason nothing is removed through the graph.
 */
export function useDrawnCanvas(canvas: LivingCanvas, graph: VueFlowStore): void {
  providePortGestures(graph)
  provideResting(() => Object.values(graph.viewport.value), graph.onPaneReady)
  watch(
    () => canvas.nodes,
    (nodes) => graph.setNodes(nodes.map((node) => drawnNode(node, graph.findNode(node.id)))),
    { immediate: true },
  )
  // Which recipe a node has is chosen later, and recipes arrive later.
  watch(
    () => canvas.nodes.map((node) => (node.type === 'function' ? nameOf(node) : '')).join('\n'),
    () => {
      for (const drawn of graph.nodes.value) drawn.ariaLabel = nameOf(canvas.node(drawn.id))
      for (const drawn of graph.edges.value) drawn.ariaLabel = lineName(canvas, drawn)
    },
  )
  watch(
    () => canvas.edges,
    (edges) => graph.setEdges(edges.map((edge) => drawnEdge(canvas, edge))),
    { immediate: true },
  )
  graph.onNodesChange((changes) => {
    for (const change of changes) {
      if (change.type === 'dimensions' && change.dimensions) canvas.noteSize(change.id, change.dimensions)
      if (change.type === 'position' && change.position) {
        canvas.followDrag(new Map([[change.id, change.position]]))
      }
    }
  })
}

/** Its data stays in the document, where its component reads it. */
function drawnNode(node: CanvasNode, drawn: GraphNode | undefined): Node {
  const { id, type, position } = node
  const { x, y } = position
  if (!drawn) {
    const ariaLabel = nameOf(node)
    const measures = assumedMeasures(node)
    return { id, type, position: { x, y }, ariaLabel, domAttributes: OWN_WORDS, ...measures }
  }
  // Nodes out of view aren't mounted, and don't follow their position by themselves.
  if (drawn.position.x !== x || drawn.position.y !== y) {
    drawn.computedPosition = { x, y, z: drawn.computedPosition.z }
  }
  return { id, type, position: { x, y } }
}

function lineName(canvas: LivingCanvas, { source, target }: Pick<CanvasEdge, 'source' | 'target'>): string {
  const [from, to] = [nameOf(canvas.node(source)), nameOf(canvas.node(target))]
  return translate('orchestrate.editor.line', { from, to })
}

/** A recipe's node is called as its recipe: a brand, a character, a cut-out. */
function nameOf(node: CanvasNode | undefined): string {
  const recipe = node?.type === 'function' ? findRecipe(node.data.recipeId) : undefined
  return recipe?.title ?? translate(NODE_KINDS[node?.type ?? 'image'].label)
}

/** A click removes a line, so there is no use in selecting it. */
function drawnEdge(canvas: LivingCanvas, edge: CanvasEdge): Edge {
  return {
    ...edge,
    type: 'line',
    selectable: false,
    ariaLabel: lineName(canvas, edge),
    domAttributes: LINE_WORDS,
    ...(edge.sourceHandle === 'chain-out' && { class: 'chain-edge' }),
  }
}

/** Without them the graph mounts every node once to measure it, and lines to unseen nodes begin at the wrong place. */
function assumedMeasures(node: CanvasNode) {
  const size = drawnSize(node)
  const handles = portsOf(node).map((port): HandleElement => {
    const along = port.offset / 100
    const isBeside = port.side === 'left' || port.side === 'right'
    const x = isBeside ? (port.side === 'right' ? size.width : 0) : size.width * along
    const y = isBeside ? size.height * along : port.side === 'bottom' ? size.height : 0
    return {
      id: port.id,
      nodeId: node.id,
      type: portKind(port.id),
      position: SIDES[port.side],
      x: x - HANDLE_SIZE / 2,
      y: y - HANDLE_SIZE / 2,
      width: HANDLE_SIZE,
      height: HANDLE_SIZE,
    }
  })
  const { source = [], target = [] } = Object.groupBy(handles, (handle) => handle.type)
  // The graph replaces them as a whole, and reads those of all nodes at each step of a zoom.
  return {
    dimensions: markRaw({ ...size }),
    handleBounds: { source: markRaw(source), target: markRaw(target) },
  }
}
