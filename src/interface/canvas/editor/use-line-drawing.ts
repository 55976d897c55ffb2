import { useVueFlow } from '@vue-flow/core'
import { shallowRef } from 'vue'
import type { Position } from '#shared/canvas/canvas-nodes.ts'
import { isPortId } from '#shared/canvas/node-ports.ts'
import { type Connecting, provideConnecting } from '../nodes/canvas-connecting.ts'
import {
  connect,
  type Connection,
  isValidConnection,
  mergePictures,
  mergeTarget,
} from '../rules/connections.ts'
import { takeAway } from '../removals.ts'
import { useCanvas } from '../use-canvas.ts'

/** Lines that the user draws, and pictures dragged onto others. Call it around the graph. */
export function useLineDrawing() {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const held = shallowRef<Connecting | null>(null)
  provideConnecting({
    connecting: held,
    isValidConnection: (connection) => isValidConnection(canvas, connection),
  })

  graph.onConnectStart(({ nodeId, handleId }) => {
    if (!nodeId || !isPortId(handleId) || !canvas.node(nodeId)) return
    held.value = { mode: 'connection', sourceId: nodeId, sourceHandle: handleId }
  })
  graph.onConnectEnd(() => (held.value = null))
  graph.onConnect((connection) => connect(canvas, connection as Connection))
  graph.onEdgeClick(({ edge, event }) => {
    // The second press of a double click would hit the line that lay under the first.
    if (event.detail < 2) takeAway(canvas, [], [edge.id])
  })

  let draggedFrom: Position = { x: 0, y: 0 }
  graph.onNodeDragStart(({ node: { position } }) => (draggedFrom = { x: position.x, y: position.y }))
  graph.onNodeDrag(({ node, nodes }) => {
    // Of several nodes, nobody means to lose one.
    const targetId = nodes.length === 1 ? mergeTarget(canvas, node.id) : null
    const before = held.value?.mode === 'node-drag' ? held.value.targetId : null
    if (targetId !== before) held.value = targetId ? { mode: 'node-drag', sourceId: node.id, targetId } : null
  })
  graph.onNodeDragStop(() => {
    const merge = held.value?.mode === 'node-drag' ? held.value : null
    held.value = null
    if (!merge?.targetId) return canvas.scheduleSave()
    mergePictures(canvas, merge.sourceId, merge.targetId)
    // What others still need goes back to its place, or it would lie on the set.
    canvas.moveNodes(new Map([[merge.sourceId, draggedFrom]]))
  })

  /** The graph asks for each line that it draws, also for those that are there already. */
  function accepts(connection: object): boolean {
    return 'id' in connection || isValidConnection(canvas, connection as Connection)
  }

  return { accepts }
}
