import { useVueFlow } from '@vue-flow/core'
import type { CanvasNodeType, Position } from '#shared/canvas/canvas-nodes.ts'
import type { DragPoint } from '#interface/base/use-drag.ts'

const WITHOUT_SHEET: Position = { x: 80, y: 100 }
const CENTRE_RISE = 80
const POINTER_RISE = 40
/** For whoever drops a node, its middle lies under the pointer. */
const ASSUMED_WIDTHS: Record<CanvasNodeType, number> = {
  image: 288,
  output: 288,
  prompt: 340,
  promptSettings: 280,
  splitter: 288,
  function: 340,
}

/** Where new nodes are wanted. The document finds the nearest free place. Call it inside the editor. */
export function useSheetPlaces() {
  const { vueFlowRef, screenToFlowCoordinate } = useVueFlow()

  /** In the middle of what is seen. */
  function centreFor(type: CanvasNodeType): Position {
    const box = vueFlowRef.value?.getBoundingClientRect()
    if (!box) return WITHOUT_SHEET
    return hung(type, { x: box.x + box.width / 2, y: box.y + box.height / 2 }, CENTRE_RISE)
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
    return { x: x - ASSUMED_WIDTHS[type] / 2, y: y - rise }
  }

  return { centreFor, placeAt, isOverSheet }
}
