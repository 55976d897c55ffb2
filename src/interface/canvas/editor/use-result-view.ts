import { useVueFlow } from '@vue-flow/core'
import { useEventListener, usePreferredReducedMotion } from '@vueuse/core'
import { watch } from 'vue'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { DRAWN_SIZES, nodeSize } from '#shared/canvas/node-sizes.ts'
import { useCanvas } from '../use-canvas.ts'

const MARGIN = 24
const DURATION_MS = 300

/** Whoever starts a run sees its first picture come: the sheet moves as little as that takes. */
export function useResultView(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const motion = usePreferredReducedMotion()
  /** Runs that go on by themselves, as the later steps of a chain do, don't move the sheet. */
  let touchedId: string | null = null

  useEventListener(
    graph.vueFlowRef,
    ['pointerdown', 'keydown'],
    ({ target }) => {
      const node = target instanceof Element ? target.closest('.vue-flow__node') : null
      touchedId = node?.getAttribute('data-id') ?? null
    },
    { capture: true, passive: true },
  )
  watch(
    () => canvas.nodes,
    (nodes, before) => {
      if (nodes.length <= before.length) return
      const known = new Set(before)
      const first = nodes.find(
        (node) => node.type === 'output' && node.data.promptNodeId === touchedId && !known.has(node),
      )
      if (first) show(first)
    },
  )

  function show(node: CanvasNode): void {
    const { x, y, zoom } = graph.viewport.value
    const size = nodeSize(node, DRAWN_SIZES)
    const room = graph.dimensions.value
    const right = shiftIntoView(node.position.x * zoom + x, size.width * zoom, room.width)
    const down = shiftIntoView(node.position.y * zoom + y, size.height * zoom, room.height)
    if (right === 0 && down === 0) return
    const duration = motion.value === 'reduce' ? 0 : DURATION_MS
    void graph.setViewport({ x: x + right, y: y + down, zoom }, { duration })
  }
}

/** Of what is too large for the room, the beginning is seen. */
function shiftIntoView(start: number, length: number, room: number): number {
  const over = start + length + MARGIN - room
  return start < MARGIN ? MARGIN - start : -Math.max(0, Math.min(over, start - MARGIN))
}
