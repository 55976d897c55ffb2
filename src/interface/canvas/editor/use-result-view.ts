import { useVueFlow } from '@vue-flow/core'
import { useEventListener, usePreferredReducedMotion, useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { drawnSize } from '#shared/canvas/function-nodes.ts'
import { useCanvas } from '../use-canvas.ts'

/** Less of a result than this isn't noticed. */
const SEEN_PX = 48
const MARGIN = 24
/** The second click of a double click must not hit what has come under the pointer. */
const DELAY_MS = 500
const DURATION_MS = 300

/** Whoever starts a run sees a picture come: when all of them lie out of view, the sheet moves to the first. */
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
      const results = nodes.filter(
        (node) => node.type === 'output' && node.data.promptNodeId === touchedId && !known.has(node),
      )
      if (results.length > 0) show(results)
    },
  )
  const { start: show } = useTimeoutFn(
    (results: readonly CanvasNode[]) => {
      const { x, y, zoom } = graph.viewport.value
      const { width, height } = graph.dimensions.value
      const moves = results.map((node) => {
        const size = drawnSize(node)
        return {
          right: moveIntoView(node.position.x * zoom + x, size.width * zoom, width),
          down: moveIntoView(node.position.y * zoom + y, size.height * zoom, height),
        }
      })
      const [first] = moves
      if (!first || moves.some(({ right, down }) => right === 0 && down === 0)) return
      const duration = motion.value === 'reduce' ? 0 : DURATION_MS
      void graph.setViewport({ x: x + first.right, y: y + first.down, zoom }, { duration })
    },
    DELAY_MS,
    { immediate: false },
  )
}

/** Nothing for what can be seen there. Of what is too long for the room, the beginning is shown. */
function moveIntoView(start: number, length: number, room: number): number {
  if (start + length < SEEN_PX) return MARGIN - start
  return start > room - SEEN_PX ? -Math.min(start + length + MARGIN - room, start - MARGIN) : 0
}
