import { useVueFlow } from '@vue-flow/core'
import { usePreferredReducedMotion } from '@vueuse/core'
import type { Position, Size } from '#shared/canvas/canvas-nodes.ts'

const MARGIN = 24
const DURATION_MS = 300

/** Moves the sheet to what would come out of sight. Call it inside the editor. */
export function useSheetMoves() {
  const graph = useVueFlow()
  const motion = usePreferredReducedMotion()

  /** Moves to the first box, as little as it takes, unless one of them is seen: whole, or `enoughPx` of it. */
  function showFirst(boxes: readonly (Position & Size)[], enoughPx = Infinity): void {
    const { x, y, zoom } = graph.viewport.value
    const { width, height } = graph.dimensions.value
    const moves = boxes.map((box) => ({
      right: moveIntoView(box.x * zoom + x, box.width * zoom, width, enoughPx),
      down: moveIntoView(box.y * zoom + y, box.height * zoom, height, enoughPx),
    }))
    const [first] = moves
    if (!first || moves.some(({ right, down }) => right === 0 && down === 0)) return
    const duration = motion.value === 'reduce' ? 0 : DURATION_MS
    void graph.setViewport({ x: x + first.right, y: y + first.down, zoom }, { duration })
  }

  return { showFirst }
}

/** Nothing for what can be seen there. Of what is too long for the room, the beginning is shown. */
function moveIntoView(start: number, length: number, room: number, enough: number): number {
  const wanted = Math.min(enough, length)
  if (start < wanted - length) return MARGIN - start
  return start > room - wanted ? -Math.min(start + length + MARGIN - room, start - MARGIN) : 0
}
