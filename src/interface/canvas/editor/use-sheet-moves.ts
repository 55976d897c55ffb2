import { useVueFlow } from '@vue-flow/core'
import { usePreferredReducedMotion } from '@vueuse/core'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { type Box, boxOf } from '../rules/free-spot.ts'

const MARGIN = 24
const DURATION_MS = 300

/** Moves the sheet to what would come out of sight. Call it inside the editor. */
export function useSheetMoves() {
  const graph = useVueFlow()
  const motion = usePreferredReducedMotion()

  /** Moves as little as it takes to see them whole. Where there isn't room for all of them, the first one counts. */
  function show(nodes: readonly CanvasNode[]): void {
    const [first, ...others] = nodes.map(boxOf)
    if (!first) return
    const { zoom } = graph.viewport.value
    const { width, height } = graph.dimensions.value
    const all = others.reduce(around, first)
    const fits = all.width * zoom + 2 * MARGIN <= width && all.height * zoom + 2 * MARGIN <= height
    const { right, down } = moveTo(fits ? all : first)
    if (right === 0 && down === 0) return
    const { x, y } = graph.viewport.value
    const duration = motion.value === 'reduce' ? 0 : DURATION_MS
    void graph.setViewport({ x: x + right, y: y + down, zoom }, { duration })
  }

  function isSeen(node: CanvasNode): boolean {
    const { right, down } = moveTo(boxOf(node))
    return right === 0 && down === 0
  }

  function moveTo(box: Box): { right: number; down: number } {
    const { x, y, zoom } = graph.viewport.value
    const { width, height } = graph.dimensions.value
    return {
      right: moveIntoView(box.x * zoom + x, box.width * zoom, width),
      down: moveIntoView(box.y * zoom + y, box.height * zoom, height),
    }
  }

  return { show, isSeen }
}

function around(one: Box, other: Box): Box {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)]
  const right = Math.max(one.x + one.width, other.x + other.width)
  const bottom = Math.max(one.y + one.height, other.y + other.height)
  return { x, y, width: right - x, height: bottom - y }
}

/** Nothing for what can be seen there. Of what is too long for the room, the beginning is shown. */
function moveIntoView(start: number, length: number, room: number): number {
  if (start < 0) return MARGIN - start
  return start + length > room ? -Math.min(start + length + MARGIN - room, start - MARGIN) : 0
}
