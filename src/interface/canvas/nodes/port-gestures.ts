import { useHandle, type VueFlowStore } from '@vue-flow/core'
import { inject, type InjectionKey, nextTick, provide } from 'vue'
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
  /** For those who work with the keyboard: the next thing they reach is the new node. */
  focusNode: (id: string) => Promise<void>
  /** It is drawn now: the graph looks where lines to it end, unless it knows. */
  noteDrawn: (place: PortPlace) => void
}

const PATIENCE_MS = 1000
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
    async focusNode(id) {
      await nextTick()
      const find = () =>
        graph.vueFlowRef.value?.querySelector<HTMLElement>(`.vue-flow__node[data-id="${id}"]`)
      // Only nodes in view are on the page, and the sheet is on its way to this one.
      const endsAt = performance.now() + PATIENCE_MS
      const isThere = () => find() || performance.now() > endsAt
      await new Promise<void>((resolve) => {
        const look = () => (isThere() ? resolve() : requestAnimationFrame(look))
        look()
      })
      find()?.focus({ preventScroll: true })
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
