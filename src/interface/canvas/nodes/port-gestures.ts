import { useHandle, type VueFlowStore } from '@vue-flow/core'
import { inject, type InjectionKey, provide } from 'vue'
import { type PortId, portKind } from '#shared/canvas/node-ports.ts'

/** A port of one node. */
interface PortPlace {
  nodeId: string
  portId: PortId
}

interface PortGestures {
  /** How the graph finds the port on the page. */
  address: (place: PortPlace) => string
  /** The user has pressed it. */
  startLine: (event: MouseEvent, place: PortPlace) => void
  /** It is drawn now: the graph looks where lines to it end, unless it knows. */
  noteDrawn: (place: PortPlace) => void
}

const PORT_GESTURES_KEY: InjectionKey<PortGestures> = Symbol('port gestures')

/** One for all ports of a graph: its own handles would be half of what a node costs. */
export function providePortGestures(graph: VueFlowStore): void {
  let pressed: PortPlace = { nodeId: '', portId: 'image-out' }
  const { handlePointerDown } = useHandle({
    nodeId: () => pressed.nodeId,
    handleId: () => pressed.portId,
    type: () => portKind(pressed.portId),
  })
  provide(PORT_GESTURES_KEY, {
    address: ({ nodeId, portId }) => `${graph.id}-${nodeId}-${portId}-${portKind(portId)}`,
    startLine(event, place) {
      pressed = place
      handlePointerDown(event)
    },
    noteDrawn({ nodeId, portId }) {
      const known = graph.findNode(nodeId)?.handleBounds[portKind(portId)]
      if (!known?.some(({ id }) => id === portId)) graph.updateNodeInternals([nodeId])
    },
  })
}

export function usePortGestures(): PortGestures {
  const gestures = inject(PORT_GESTURES_KEY, null)
  if (!gestures) throw new Error('A port needs a graph around it.')
  return gestures
}
