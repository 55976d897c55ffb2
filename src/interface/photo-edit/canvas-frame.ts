import { PHOTO_EDIT_MIN_FRAME, type PhotoEditFrame } from '#shared/photo-edit/photo-edit.ts'
import { clamp, FULL_CANVAS, type Handle } from './region-geometry.ts'

/** In pixels of the area that shows the canvas. */
export interface ScreenRect {
  left: number
  top: number
  right: number
  bottom: number
}

/** Shapes that a canvas can be given; null is the photo's own. */
export const CANVAS_SHAPES = [
  { id: 'original', ratio: null },
  { id: '1:1', ratio: 1 },
  { id: '4:5', ratio: 4 / 5 },
  { id: '9:16', ratio: 9 / 16 },
  { id: '16:9', ratio: 16 / 9 },
  { id: '3:2', ratio: 3 / 2 },
  { id: '2:3', ratio: 2 / 3 },
] as const

const SAME_RATIO = 0.005
/** A canvas this close to the photo is the photo. */
const NO_ROOM = 0.995

/** Room on all sides: the canvas becomes so many times wider and taller. */
export function growFrame(frame: PhotoEditFrame | null, wider: number, taller: number): PhotoEditFrame {
  const { x, y, w, h } = frame ?? FULL_CANVAS
  return {
    fill: true,
    ...frame,
    x: (x + (wider - 1) / 2) / wider,
    y: (y + (taller - 1) / 2) / taller,
    w: w / wider,
    h: h / taller,
  }
}

export function canvasRatio(frame: PhotoEditFrame | null, photoRatio: number): number {
  return frame ? (photoRatio * frame.h) / frame.w : photoRatio
}

/** Only ever adds room: nothing of the photo is cut off. */
export function fitFrameToRatio(
  frame: PhotoEditFrame | null,
  photoRatio: number,
  wanted: number,
): PhotoEditFrame | null {
  const wider = wanted / canvasRatio(frame, photoRatio)
  if (Math.abs(wider - 1) < SAME_RATIO) return frame
  return wider > 1 ? growFrame(frame, wider, 1) : growFrame(frame, 1, 1 / wider)
}

export interface EdgeDrag {
  /** As it was when its handle was grasped. */
  canvas: ScreenRect
  photo: ScreenRect
  /** How far the edges may go. */
  bounds: ScreenRect
  handle: Handle
  dx: number
  dy: number
  /** Keeps its shape. */
  proportional: boolean
}

/** The canvas while one of its handles is dragged: never smaller than the photo. */
export function dragCanvasEdges(drag: EdgeDrag): ScreenRect {
  if (drag.proportional) return scaleCanvas(drag)
  const { canvas, photo, bounds, handle, dx, dy } = drag
  return {
    left: handle.includes('w') ? clamp(canvas.left + dx, bounds.left, photo.left) : canvas.left,
    top: handle.includes('n') ? clamp(canvas.top + dy, bounds.top, photo.top) : canvas.top,
    right: handle.includes('e') ? clamp(canvas.right + dx, photo.right, bounds.right) : canvas.right,
    bottom: handle.includes('s') ? clamp(canvas.bottom + dy, photo.bottom, bounds.bottom) : canvas.bottom,
  }
}

/** Grows or shrinks about what lies opposite the handle. */
function scaleCanvas({ canvas, photo, bounds, handle, dx, dy }: EdgeDrag): ScreenRect {
  const width = canvas.right - canvas.left
  const height = canvas.bottom - canvas.top
  const anchorX = anchorOf(canvas.left, canvas.right, handle.includes('e'), handle.includes('w'))
  const anchorY = anchorOf(canvas.top, canvas.bottom, handle.includes('s'), handle.includes('n'))
  const wantedX = scaleOf(width, dx, handle.includes('e'), handle.includes('w'))
  const wantedY = scaleOf(height, dy, handle.includes('s'), handle.includes('n'))
  const ranges = (['left', 'right', 'top', 'bottom'] as const).map((edge) => {
    const anchor = edge === 'left' || edge === 'right' ? anchorX : anchorY
    const reach = canvas[edge] - anchor
    if (Math.abs(reach) < 1e-9) return { from: 0, to: Infinity }
    return { from: (photo[edge] - anchor) / reach, to: (bounds[edge] - anchor) / reach }
  })
  const least = Math.max(...ranges.map(({ from }) => from))
  const most = Math.min(...ranges.map(({ to }) => to))
  const scale = clamp(Math.max(wantedX, wantedY), least, Math.max(least, most))
  return {
    left: anchorX + (canvas.left - anchorX) * scale,
    right: anchorX + (canvas.right - anchorX) * scale,
    top: anchorY + (canvas.top - anchorY) * scale,
    bottom: anchorY + (canvas.bottom - anchorY) * scale,
  }
}

function anchorOf(start: number, end: number, movesEnd: boolean, movesStart: boolean): number {
  if (movesEnd) return start
  return movesStart ? end : (start + end) / 2
}

function scaleOf(size: number, way: number, movesEnd: boolean, movesStart: boolean): number {
  if (movesEnd) return (size + way) / size
  return movesStart ? (size - way) / size : 0
}

/** Null when the canvas is no larger than the photo. */
export function frameFromCanvasRect(
  photo: ScreenRect,
  canvas: ScreenRect,
  before: PhotoEditFrame | null,
): PhotoEditFrame | null {
  const width = canvas.right - canvas.left
  const height = canvas.bottom - canvas.top
  const w = Math.max(PHOTO_EDIT_MIN_FRAME, (photo.right - photo.left) / width)
  const h = Math.max(PHOTO_EDIT_MIN_FRAME, (photo.bottom - photo.top) / height)
  if (w > NO_ROOM && h > NO_ROOM) return null
  return {
    fill: true,
    ...before,
    x: clamp((photo.left - canvas.left) / width, 0, 1 - w),
    y: clamp((photo.top - canvas.top) / height, 0, 1 - h),
    w,
    h,
  }
}

export function moveFrame(frame: PhotoEditFrame, dx: number, dy: number): PhotoEditFrame {
  return { ...frame, x: clamp(frame.x + dx, 0, 1 - frame.w), y: clamp(frame.y + dy, 0, 1 - frame.h) }
}
