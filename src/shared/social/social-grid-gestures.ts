/*
 * Turns a pull or a move of a frame into a new frame on the layout grid. Each exported function
 * builds the geometry from the settings, limits the gesture to the room there is and snaps the
 * result; the frame passed in is never changed. Free resizing and moving treat the two directions
 * separately, while proportional resizing snaps the width and derives the height from it. Nothing
 * is remembered between calls, so a delta always counts from the frame that comes with it.
 */
import { gridGeometry, rounded, SLACK, snapToCells, type SocialGridGeometry } from './social-grid.ts'
import type { SocialFrame, SocialPoint } from './social-template.ts'

const MIN_WIDTH = 0.02
const MIN_HEIGHT = 0.005

function wholeCells(size: number, step: number): number {
  // The slack keeps a rounding error from costing a cell. With a step of 0.015, the minimum of
  // 0.02 takes two cells, 0.03.
  return Math.ceil(size / step - SLACK) * step
}

/** A frame or a grid, seen along one direction of the canvas. */
interface Span {
  start: number
  size: number
}

interface Axis {
  step: number
  low: number
  high: number
  minSize: number
}

function axes({ x, y, left, top, right, bottom }: SocialGridGeometry): { across: Axis; down: Axis } {
  return {
    across: { step: x, low: left, high: right, minSize: wholeCells(MIN_WIDTH, x) },
    down: { step: y, low: top, high: bottom, minSize: wholeCells(MIN_HEIGHT, y) },
  }
}

function frameOf(across: Span, down: Span): Required<SocialFrame> {
  return { x: across.start, y: down.start, w: across.size, h: down.size }
}

/**
 * Pulls the edges that `handle` names ("n", "se") and snaps all four. With `lockRatio` the frame keeps its top left
 * corner and its proportions, whatever the handle.
 */
export function resizeOnGrid(
  frame: SocialFrame,
  handle: string,
  delta: SocialPoint,
  settings: unknown,
  ratio: number,
  lockRatio = false,
): SocialFrame {
  const geometry = gridGeometry(settings, ratio)
  if (lockRatio) return resizeInProportion(frame, delta, geometry)
  // A frame without a height counts as 0 high and comes back with at least the minimum height.
  const { x, y, w, h = 0 } = frame
  const { across, down } = axes(geometry)
  return frameOf(
    resizeSpan({ start: x, size: w }, across, delta.x, handle.includes('w'), handle.includes('e')),
    resizeSpan({ start: y, size: h }, down, delta.y, handle.includes('n'), handle.includes('s')),
  )
}

function resizeSpan(
  { start, size }: Span,
  { step, low, high, minSize }: Axis,
  delta: number,
  movesStart: boolean,
  movesEnd: boolean,
): Span {
  const snapEnd = (value: number, from: number) => snapToCells(value, step, from + minSize, high, high === 1)
  const snapStart = (value: number, to: number) => snapToCells(value, step, low, to - minSize)
  // The order matters: the end is snapped first, so that the start has a limit to stay below. A
  // pulled end is then snapped again from its written place, now against the new start. Each limit
  // leaves room for the minimum size, so the edges can't cross.
  let to = snapEnd(start + size, low)
  const from = snapStart(movesStart ? start + delta : start, to)
  if (movesEnd) to = snapEnd(start + size + delta, from)
  return { start: from, size: rounded(to - from) }
}

function resizeInProportion(
  frame: SocialFrame,
  delta: SocialPoint,
  geometry: SocialGridGeometry,
): SocialFrame {
  const { x: cell, y: row, left, top, right, bottom } = geometry
  const { w, h = 0 } = frame
  const aspect = w / Math.max(h, 1e-10)
  // The height must not fall below its minimum either. At an aspect of 10, a height of 0.005 needs
  // a width of 0.05, which outweighs the 0.02.
  const minWidth = wholeCells(Math.max(MIN_WIDTH, MIN_HEIGHT * aspect), cell)
  const x = snapToCells(frame.x, cell, left, right - minWidth)
  const y = snapToCells(frame.y, row, top, bottom - Math.min(row, h))
  // The room below counts as width too. With 0.5 free to the right, 0.2 below and an aspect of 2,
  // the width may reach only 0.4.
  const available = Math.min(right - x, (bottom - y) * aspect)
  if (available + SLACK < minWidth) return frame
  const width = snapToCells(w + largerOf(delta.x, delta.y * aspect), cell, minWidth, available)
  return { x, y, w: width, h: rounded(width / aspect) }
}

/**
 * Compares by size but keeps the sign. At an aspect of 2, a delta of 0.05 across and -0.1 down
 * becomes 0.05 against -0.2, so the frame shrinks.
 */
function largerOf(a: number, b: number): number {
  return Math.abs(a) >= Math.abs(b) ? a : b
}

/** The frame keeps its size. A free one may leave the canvas but for one cell. */
export function moveOnGrid(
  frame: SocialFrame,
  delta: SocialPoint,
  settings: unknown,
  ratio: number,
  free = false,
): SocialFrame {
  const { across, down } = axes(gridGeometry(settings, ratio))
  const move = free ? moveFreely : moveInside
  return {
    ...frame,
    x: move(frame.x + delta.x, frame.w, across),
    y: move(frame.y + delta.y, frame.h ?? 0, down),
  }
}

function moveInside(start: number, size: number, { step, low, high }: Axis): number {
  return snapToCells(start, step, low, high - size, high === 1)
}

function moveFreely(start: number, size: number, { step }: Axis): number {
  // Margins don't count here. With a step of 0.1 and a size of 0.3, the start may go from -0.2 to
  // 0.9, which leaves one cell in view at either end. However large the frame is, it starts no
  // further out than -1.
  return snapToCells(start, step, Math.max(-1, step - size), 1 - step)
}

/** Pulls one corner; the opposite one stays, and so do the proportions. */
export function resizeCornerOnGrid(
  frame: SocialFrame,
  handle: string,
  delta: SocialPoint,
  settings: unknown,
  ratio: number,
  free = false,
): SocialFrame {
  const { x: cell, left, top, right, bottom } = gridGeometry(settings, ratio, free)
  const { x, y, w, h = 0 } = frame
  const [west, north] = [handle.includes('w'), handle.includes('n')]
  // The corner opposite the handle. For "nw" it is the bottom right one, and x and y are later
  // counted back from it: with the anchor at 0.6 and a new width of 0.5, x becomes 0.1.
  const anchor = { x: west ? x + w : x, y: north ? y + h : y }
  const isInside = anchor.x >= left && anchor.x <= right && anchor.y >= top && anchor.y <= bottom
  // Without a height the aspect becomes so huge that the minimum width fits nowhere, and the frame
  // comes back as it was.
  const aspect = w / Math.max(h, 1e-10)
  const minWidth = wholeCells(Math.max(MIN_WIDTH, MIN_HEIGHT * aspect), cell)
  const available = Math.min(
    west ? anchor.x - left : right - anchor.x,
    (north ? anchor.y - top : bottom - anchor.y) * aspect,
  )
  if (!isInside || available + SLACK < minWidth) return frame
  // Pulling west or north grows the frame though the delta is negative, hence the changed signs.
  const change = largerOf(west ? -delta.x : delta.x, (north ? -delta.y : delta.y) * aspect)
  const width = snapToCells(w + change, cell, minWidth, available)
  const height = rounded(width / aspect)
  return {
    x: west ? rounded(anchor.x - width) : x,
    y: north ? rounded(anchor.y - height) : y,
    w: width,
    h: height,
  }
}

/** Pulls one edge; the opposite one stays exactly where it was. */
export function resizeEdgeOnGrid(
  frame: SocialFrame,
  handle: string,
  delta: SocialPoint,
  settings: unknown,
  ratio: number,
  free = false,
): SocialFrame {
  const { across, down } = axes(gridGeometry(settings, ratio, free))
  const { x, y, w, h = 0 } = frame
  if (handle === 'e' || handle === 'w') {
    const pulled = pullEdge({ start: x, size: w }, across, delta.x, handle === 'w')
    // Only the pulled direction is replaced, so a frame without a height still has none after a
    // pull to the side.
    return pulled ? { ...frame, x: pulled.start, w: pulled.size } : frame
  }
  const pulled = pullEdge({ start: y, size: h }, down, delta.y, handle === 'n')
  return pulled ? { ...frame, y: pulled.start, h: pulled.size } : frame
}

/** Null when no whole cell fits. */
function pullEdge({ start, size }: Span, axis: Axis, delta: number, pullsStart: boolean): Span | null {
  const { step, minSize } = axis
  const end = start + size
  const [low, high] = pullsStart ? [axis.low, end - minSize] : [start + minSize, axis.high]
  if (Math.ceil(low / step - SLACK) > Math.floor(high / step + SLACK)) return null
  const edge = snapToCells((pullsStart ? start : end) + delta, step, low, high)
  // The size is measured from the edge that stays, which may lie off the grid, so it needn't be a
  // number of whole cells.
  return pullsStart ? { start: edge, size: rounded(end - edge) } : { start, size: rounded(edge - start) }
}
