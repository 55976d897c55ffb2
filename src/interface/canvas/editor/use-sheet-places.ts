import { useVueFlow } from '@vue-flow/core'
import type { CanvasNodeType, Position } from '#shared/canvas/canvas-nodes.ts'
import { DRAWN_SIZES, PLACING_SIZES } from '#shared/canvas/node-sizes.ts'
import type { DragPoint } from '#interface/base/use-drag.ts'
import { findFreeSpot } from '../rules/result-places.ts'
import { useCanvas } from '../use-canvas.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

const WITHOUT_SHEET: Position = { x: 80, y: 100 }
const CENTRE_RISE = 80
const POINTER_RISE = 40
/** Around a new node. */
const GAP = 20
/** So that nobody takes two nodes for one, where there is no room left. */
const STEP_ASIDE = 30

/** Where new nodes go. Call it inside the editor. */
export function useSheetPlaces() {
  const canvas = useCanvas()
  const { vueFlowRef, screenToFlowCoordinate } = useVueFlow()
  const { showFirst } = useSheetMoves()

  /** In the middle of what is seen, or beside what lies there: the sheet then moves as far as it takes to see it. */
  function centreFor(type: CanvasNodeType): Position {
    const box = vueFlowRef.value?.getBoundingClientRect()
    if (!box) return WITHOUT_SHEET
    const centre = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    const place = besideTaken(clearOfNodes(type, hung(type, centre, CENTRE_RISE)))
    showFirst([{ ...place, ...DRAWN_SIZES[type] }])
    return place
  }

  /** Below the pointer; null when that isn't over the sheet. */
  function placeAt(type: CanvasNodeType, point: DragPoint): Position | null {
    return isOverSheet(point) ? hung(type, point, POINTER_RISE) : null
  }

  function isOverSheet({ x, y }: DragPoint): boolean {
    const box = vueFlowRef.value?.getBoundingClientRect()
    return box !== undefined && x >= box.left && x <= box.right && y >= box.top && y <= box.bottom
  }

  function hung(type: CanvasNodeType, point: DragPoint, rise: number): Position {
    const { x, y } = screenToFlowCoordinate(point)
    return { x: x - PLACING_SIZES[type].width / 2, y: y - rise }
  }

  function clearOfNodes(type: CanvasNodeType, { x, y }: Position): Position {
    const { width, height } = DRAWN_SIZES[type]
    const room = { x: x - GAP, y: y - GAP, width: width + 2 * GAP, height: height + 2 * GAP }
    const spot = findFreeSpot(canvas, room)
    return { x: spot.x + GAP, y: spot.y + GAP }
  }

  function besideTaken({ x, y }: Position): Position {
    const isTaken = canvas.nodes.some(({ position }) => Math.hypot(position.x - x, position.y - y) < 10)
    return isTaken ? besideTaken({ x: x + STEP_ASIDE, y: y + STEP_ASIDE }) : { x, y }
  }

  return { centreFor, placeAt, isOverSheet }
}
