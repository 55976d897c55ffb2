import { gridGeometry, type SocialLayoutGrid } from '#shared/social/social-grid.ts'
import {
  moveOnGrid,
  resizeCornerOnGrid,
  resizeEdgeOnGrid,
  resizeOnGrid,
} from '#shared/social/social-grid-gestures.ts'
import { socialImageFocus, socialImageZoom } from '#shared/social/social-pictures.ts'
import type {
  SocialFrame,
  SocialImageLayer,
  SocialLayer,
  SocialPoint,
  SocialTextLayer,
} from '#shared/social/social-template.ts'

/**
 * What a gesture makes of a layer. Everything is worked out from the layer as it was grasped and the pointer's whole
 * way since then, so that nothing adds up and nothing needs a screen.
 */

/** By the edges that they pull. */
export const RESIZE_HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type ResizeHandle = (typeof RESIZE_HANDLES)[number]
export type Handle = ResizeHandle | 'rotate'

/** In pixels. */
export interface Size {
  width: number
  height: number
}

/** The canvas that the layer lies on. */
export interface Stage extends Size {
  grid: SocialLayoutGrid
  /** The canvas's height over its width. */
  ratio: number
}

export interface HeldLayer {
  layer: SocialLayer
  /** The layer's, with the height that it shows. */
  frame: Required<SocialFrame>
  /** Null moves the layer as a whole. */
  handle: Handle | null
  stage: Stage
  /** As large as it is drawn: set while the picture moves inside its frame. */
  picture?: Size
  /** What a text shows, as a share of the canvas width. */
  textSize?: number
}

/** In pixels. */
export interface PointerWay {
  from: SocialPoint
  to: SocialPoint
  /** Where the layer's centre was. */
  center: SocialPoint
  /** Shift is held. */
  inSteps: boolean
}

export function draggedLayer(held: HeldLayer, way: PointerWay): SocialLayer {
  const { layer, frame, handle, picture, stage } = held
  const pixels = { x: way.to.x - way.from.x, y: way.to.y - way.from.y }
  const delta = { x: pixels.x / stage.width, y: pixels.y / stage.height }
  if (picture && layer.type === 'image') return panPicture(layer, frame, picture, pixels, stage)
  if (handle === 'rotate') return turnLayer(layer, turnedBy(way), way.inSteps)
  if (handle === null) return moveLayer(layer, frame, delta, stage)
  return resizeLayer({ ...held, handle }, delta, pixels)
}

/** Shapes and patterns may reach the edge of the canvas, whatever margin the others keep. */
function gridFor({ type }: SocialLayer, grid: SocialLayoutGrid): SocialLayoutGrid {
  return type === 'shape' || type === 'pattern' ? { ...grid, margin: 0 } : grid
}

export function moveLayer(
  layer: SocialLayer,
  frame: Required<SocialFrame>,
  delta: SocialPoint,
  { grid, ratio }: Pick<Stage, 'grid' | 'ratio'>,
): SocialLayer {
  const { x, y } = moveOnGrid(frame, delta, gridFor(layer, grid), ratio, layer.type === 'image')
  // A height that was only measured stays out of the layout: the text must be free to grow.
  return { ...layer, frame: { ...layer.frame, x, y } }
}

/** One cell in the direction of an arrow key; null for any other key. */
export function arrowKeyDelta(
  key: string,
  { grid, ratio }: Pick<Stage, 'grid' | 'ratio'>,
): SocialPoint | null {
  const { x, y } = gridGeometry(grid, ratio)
  const steps: Record<string, SocialPoint> = {
    ArrowLeft: { x: -x, y: 0 },
    ArrowRight: { x, y: 0 },
    ArrowUp: { x: 0, y: -y },
    ArrowDown: { x: 0, y },
  }
  return steps[key] ?? null
}

function resizeLayer(
  held: HeldLayer & { handle: ResizeHandle },
  delta: SocialPoint,
  pixels: SocialPoint,
): SocialLayer {
  const { layer, frame, handle, stage } = held
  const { grid, ratio } = stage
  if (layer.type === 'image') {
    if (layer.rotate) {
      return { ...layer, frame: resizeTurned(frame, handle, pixels, layer.rotate, stage) }
    }
    const resize = handle.length === 2 ? resizeCornerOnGrid : resizeEdgeOnGrid
    return { ...layer, frame: resize(frame, handle, delta, grid, ratio, true) }
  }
  const resized = resizeOnGrid(frame, handle, delta, gridFor(layer, grid), ratio, layer.type === 'logo')
  if (layer.type !== 'text') return { ...layer, frame: resized }
  const isNarrowed = handle === 'e' || handle === 'w'
  // Pulled at its sides alone, a text that grows by itself goes on doing so.
  const { h: _height, ...free } = resized
  const kept = layer.frame.h === undefined && isNarrowed ? free : resized
  return { ...withShownSize(layer, held.textSize), frame: kept }
}

/** A line as wide as its frame would change its size with it. */
function withShownSize(layer: SocialTextLayer, shown: number | undefined): SocialTextLayer {
  if (!layer.fit) return layer
  const { fit: _fit, ...free } = layer
  return { ...free, size: shown ?? layer.size }
}

/** How far beyond the canvas a turned picture may reach, in canvases. */
const MAX_TURNED_SIZE = 3

/** Pulls along the picture's own edges. The corner or edge across from the handle stays where it is. */
function resizeTurned(
  frame: Required<SocialFrame>,
  handle: ResizeHandle,
  pixels: SocialPoint,
  degrees: number,
  { width: canvasW, height: canvasH, grid, ratio }: Stage,
): SocialFrame {
  const cell = gridGeometry(grid, ratio)
  const [cellW, cellH] = [cell.x * canvasW, cell.y * canvasH]
  const [w, h] = [frame.w * canvasW, frame.h * canvasH]
  const pulled = turned(pixels, -degrees)
  const east = direction(handle, 'e', 'w')
  const south = direction(handle, 's', 'n')
  let [width, height] = [w, h]
  if (east !== 0 && south !== 0) {
    const aspect = w / h
    const isSideways = Math.abs(pulled.x) >= Math.abs(pulled.y * aspect)
    const change = isSideways ? pulled.x * east : pulled.y * south * aspect
    const most = Math.min(MAX_TURNED_SIZE * canvasW, MAX_TURNED_SIZE * canvasH * aspect)
    width = Math.max(cellW, cellH * aspect, Math.min(most, w + change))
    height = width / aspect
  } else if (east !== 0) {
    width = Math.max(cellW, Math.min(MAX_TURNED_SIZE * canvasW, w + pulled.x * east))
  } else {
    height = Math.max(cellH, Math.min(MAX_TURNED_SIZE * canvasH, h + pulled.y * south))
  }
  const shift = turned({ x: (east * (width - w)) / 2, y: (south * (height - h)) / 2 }, degrees)
  const center = { x: frame.x * canvasW + w / 2 + shift.x, y: frame.y * canvasH + h / 2 + shift.y }
  return {
    x: fourDecimals(within((center.x - width / 2) / canvasW, -1, 1)),
    y: fourDecimals(within((center.y - height / 2) / canvasH, -1, 1)),
    w: width === w ? frame.w : fourDecimals(width / canvasW),
    h: height === h ? frame.h : fourDecimals(height / canvasH),
  }
}

function direction(handle: ResizeHandle, forwards: string, backwards: string): -1 | 0 | 1 {
  if (handle.includes(forwards)) return 1
  return handle.includes(backwards) ? -1 : 0
}

function turned({ x, y }: SocialPoint, degrees: number): SocialPoint {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return { x: x * cos - y * sin, y: x * sin + y * cos }
}

function turnedBy({ from, to, center }: PointerWay): number {
  const angleOf = ({ x, y }: SocialPoint) => Math.atan2(y - center.y, x - center.x)
  return ((angleOf(to) - angleOf(from)) * 180) / Math.PI
}

const TURN_STEP = 15

function turnLayer(layer: SocialLayer, degrees: number, inSteps: boolean): SocialLayer {
  const step = inSteps ? TURN_STEP : 1
  const angle = Math.round(((layer.rotate ?? 0) + degrees) / step) * step
  const { rotate: _before, ...straight } = layer
  const rotate = halfTurns(angle)
  return rotate === 0 ? straight : { ...straight, rotate }
}

/** The same direction, from -180 to 179. */
function halfTurns(angle: number): number {
  return ((((angle + 180) % 360) + 360) % 360) - 180
}

/** What the model of a layout can hold. */
const MAX_FOCUS = 20

/** The picture follows the pointer inside its frame, until only one cell of it is left there. */
function panPicture(
  layer: SocialImageLayer,
  frame: Required<SocialFrame>,
  picture: Size,
  pixels: SocialPoint,
  { width, height, grid, ratio }: Stage,
): SocialImageLayer {
  const cell = gridGeometry(grid, ratio)
  const moved = turned(pixels, -(layer.rotate ?? 0))
  const before = socialImageFocus(layer)
  const focus = {
    x: panFocus(before.x, frame.w * width, picture.width, cell.x * width, moved.x),
    y: panFocus(before.y, frame.h * height, picture.height, cell.y * height, moved.y),
  }
  return focus.x === before.x && focus.y === before.y ? layer : { ...layer, focus }
}

function panFocus(focus: number, frame: number, picture: number, cell: number, moved: number): number {
  const room = frame - picture
  if (Math.abs(room) < 0.01) return focus
  const kept = Math.min(cell, frame, picture)
  const ends = [(frame - kept) / room, (kept - picture) / room].toSorted((a, b) => a - b)
  const wanted = within(focus + moved / room, ends[0]!, ends[1]!)
  return fourDecimals(within(wanted, -MAX_FOCUS, MAX_FOCUS))
}

/** The editor's own limits: a stored picture may lie beyond them until somebody zooms it. */
export const MIN_ZOOM = 0.5
export const MAX_ZOOM = 4

const ZOOM_PER_PIXEL = 0.002

/** `pixels` is how far the wheel has scrolled. */
export function zoomPicture(layer: SocialImageLayer, pixels: number): SocialImageLayer {
  const zoom = within(socialImageZoom(layer) * Math.exp(-pixels * ZOOM_PER_PIXEL), MIN_ZOOM, MAX_ZOOM)
  return zoom === socialImageZoom(layer) ? layer : { ...layer, zoom }
}

/** How large a picture is drawn in its frame. */
export function drawnPictureSize(layer: SocialImageLayer, frame: Size, natural: Size): Size | null {
  if (!natural.width || !natural.height || !frame.width || !frame.height) return null
  const [across, down] = [frame.width / natural.width, frame.height / natural.height]
  const isWhole = layer.fit === 'contain' || layer.clip === false
  const scale = (isWhole ? Math.min(across, down) : Math.max(across, down)) * socialImageZoom(layer)
  return { width: natural.width * scale, height: natural.height * scale }
}

/** A turned layer can only be moved, unless it is a picture. A logo keeps its shape. */
export function handlesOf(layer: SocialLayer): readonly ResizeHandle[] {
  if (layer.type === 'image') return RESIZE_HANDLES
  if (layer.rotate) return []
  return layer.type === 'logo' ? ['se'] : RESIZE_HANDLES
}

const CURSORS = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'] as const

/** Points along the way in which the handle pulls, also on a turned layer. */
export function handleCursor(handle: ResizeHandle, degrees = 0): string {
  const clockwise = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'].indexOf(handle)
  const eighths = (((clockwise + Math.round(degrees / 45)) % 4) + 4) % 4
  return CURSORS[eighths]!
}

function within(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value))
}

function fourDecimals(value: number): number {
  // Adding 0 turns -0 into 0.
  return Math.round(value * 1e4) / 1e4 + 0
}
