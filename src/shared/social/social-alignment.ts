import { socialCanvasOf } from './social-canvas.ts'
import { resizeOnGrid } from './social-grid-gestures.ts'
import {
  gridGeometry,
  rounded,
  sanitizeLayoutGrid,
  SLACK,
  snapToCells,
  type SocialGridGeometry,
  type SocialLayoutGrid,
} from './social-grid.ts'
import { fitSocialLogoFrames, liftOccludedLogos, socialLogoPlate } from './social-logo-frames.ts'
import type { SocialFrame, SocialLayer, SocialTemplate } from './social-template.ts'

const MIN_WIDTH = 0.02
const MIN_HEIGHT = 0.005

/**
 * Puts a layout that somebody wrote on its grid: copy and marks within the margins, forms up to the edge of the
 * canvas, every mark in its own proportions and covered by nothing. Pictures stay where they are.
 */
export function alignAuthoredSocialTemplate(
  template: SocialTemplate,
  logoAspect: number | null | undefined,
  inheritedGrid?: SocialLayoutGrid,
): SocialTemplate {
  const fitted = fitSocialLogoFrames(template, logoAspect, false)
  const { ratio } = socialCanvasOf(template)
  const { margin, ...grid } = sanitizeLayoutGrid(template.layoutGrid ?? inheritedGrid)
  const geometry = gridGeometry({ ...grid, margin }, ratio)
  const columns = rounded(1 / geometry.x)
  const parts = socialRowParts(geometry, ratio)
  const area = {
    across: spanOf(geometry.x, geometry.left, geometry.right),
    down: spanOf(geometry.y / parts, geometry.top, geometry.bottom),
  }

  const { frames, plateIds } = placeCopy(fitted, template, area)
  const snapped = (layer: SocialLayer): SocialFrame => {
    const frame = frames.get(layer.id) ?? layer.frame
    if (layer.type !== 'shape' && layer.type !== 'pattern') return frame
    const cells = { columns: columns * parts, margin: plateIds.has(layer.id) ? margin : 0 }
    const whole = { h: geometry.y, ...frame }
    if (layer.type === 'shape' && layer.shape !== 'rect' && hangsOver(whole))
      return inWholeCells(whole, geometry)
    return withRules(resizeOnGrid(whole, 'se', { x: 0, y: 0 }, cells, ratio), frame, geometry)
  }
  const layers = fitted.layers.map((layer) => ({ ...layer, frame: snapped(layer) }))
  return liftOccludedLogos({ ...fitted, layoutGrid: { columns, margin }, layers })
}

function hangsOver({ x, y, w, h }: Required<SocialFrame>): boolean {
  return Math.min(x, y) < -SLACK || Math.max(x + w, y + h) > 1 + SLACK
}

/** Cut at the edge of the canvas, a circle would become an egg. */
function inWholeCells({ x, y, w, h }: Required<SocialFrame>, cell: SocialGridGeometry): SocialFrame {
  const snap = (value: number, step: number) => rounded(Math.round(value / step) * step)
  return {
    x: snap(x, cell.x),
    y: snap(y, cell.y),
    w: Math.max(cell.x, snap(w, cell.x)),
    h: Math.max(cell.y, snap(h, cell.y)),
  }
}

/** A hairline is thinner than any cell. It lies on a line of the grid and stays a hairline. */
function withRules(onGrid: SocialFrame, written: SocialFrame, { x, y }: SocialGridGeometry): SocialFrame {
  const { w, h = y } = written
  return {
    ...onGrid,
    ...(w < x / 2 && { x: snapToCells(written.x, x, 0, 1 - w, true), w }),
    ...(h < y / 2 && { y: snapToCells(written.y, y, 0, 1 - h, true), h }),
  }
}

/** Where texts and marks go, and the plates behind these. */
function placeCopy(
  fitted: SocialTemplate,
  written: SocialTemplate,
  area: Area,
): { frames: Map<string, SocialFrame>; plateIds: Set<string> } {
  const frames = new Map<string, SocialFrame>()
  const plateIds = new Set<string>()
  for (const layer of fitted.layers) {
    if (layer.type === 'text') frames.set(layer.id, placeBox(layer.frame, area))
    if (layer.type !== 'logo') continue
    const before = written.layers.find(({ id }) => id === layer.id)?.frame ?? layer.frame
    const logo = placeLogo(layer.frame, before, area)
    const plate = socialLogoPlate(fitted, layer)
    if (plate) {
      const placed = placePlate(plate.frame, layer.frame, logo, area)
      plateIds.add(plate.id)
      frames.set(plate.id, placed.plate).set(layer.id, placed.logo)
    } else {
      frames.set(layer.id, logo)
    }
  }
  return { frames, plateIds }
}

/** A canvas at least this many times as wide as it is high. */
const STRIP_ASPECT = 4
const STRIP_ROWS = 10

/**
 * A strip has two or three rows. By whole ones, everything on it would stick to its upper edge, so it goes by this
 * fraction of them.
 */
export function socialRowParts({ y }: Pick<SocialGridGeometry, 'y'>, ratio: number): number {
  return ratio * STRIP_ASPECT <= 1 ? Math.ceil(STRIP_ROWS * y - SLACK) : 1
}

/** The whole cells between two margins. */
interface Span {
  step: number
  first: number
  last: number
}

interface Area {
  across: Span
  down: Span
}

function spanOf(step: number, low: number, high: number): Span {
  return { step, first: Math.ceil(low / step - SLACK), last: Math.floor(high / step + SLACK) }
}

function cellsFor(size: number, { step }: Span): number {
  return Math.ceil(size / step - SLACK)
}

function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value))
}

/** The whole cell nearest to `start` from which `size` still ends within the span. */
function placeStart(start: number, size: number, { step, first, last }: Span): number {
  const latest = Math.floor(last - size / step + SLACK)
  return rounded(clamp(Math.round(start / step), first, Math.max(first, latest)) * step)
}

/** A text, or whatever else has no shape to keep. */
function placeBox({ x, y, w, h }: SocialFrame, { across, down }: Area): SocialFrame {
  const cells = clamp(Math.round(w / across.step), cellsFor(MIN_WIDTH, across), across.last - across.first)
  const width = rounded(cells * across.step)
  const left = placeStart(x, width, across)
  if (h === undefined) return { x: left, y: placeStart(y, down.step, down), w: width }
  const rows = clamp(cellsFor(h, down), cellsFor(MIN_HEIGHT, down), down.last - down.first)
  const height = rounded(rows * down.step)
  return { x: left, y: placeStart(y, height, down), w: width, h: height }
}

/** The width is a number of whole cells, and the height follows it. */
function placeLogo(fitted: SocialFrame, written: SocialFrame, area: Area): SocialFrame {
  const { across, down } = area
  if (!fitted.h) return placeBox(fitted, area)
  const aspect = fitted.w / fitted.h
  const narrowest = cellsFor(Math.max(MIN_WIDTH, MIN_HEIGHT * aspect), across)
  const room = (down.last - down.first) * down.step * aspect
  const widest = Math.min(across.last - across.first, Math.floor(room / across.step + SLACK))
  // Too slender for whole cells: a frame that merely holds the mark.
  if (narrowest > widest) return placeBox({ ...written, w: MIN_WIDTH }, area)
  const width = rounded(clamp(Math.round(fitted.w / across.step), narrowest, widest) * across.step)
  const height = rounded(width / aspect)
  return {
    x: placeStart(fitted.x, width, across),
    y: placeStart(fitted.y, height, down),
    w: width,
    h: height,
  }
}

/**
 * A plate lies on whole cells, and the mark in the middle of it. So that the mark keeps its space where both meet a
 * margin, they are moved as one. `from` is the mark as the plate was made for it, `to` as it has become.
 */
function placePlate(
  plate: SocialFrame,
  from: SocialFrame,
  to: SocialFrame,
  { across, down }: Area,
): { plate: SocialFrame; logo: SocialFrame } {
  const { w, h: markHeight = 0 } = to
  const left = Math.max(0, cellsFor(from.x - plate.x, across))
  const right = Math.max(0, cellsFor(plate.x + plate.w - from.x - from.w, across))
  const x = placeStart(from.x, w, { ...across, first: across.first + left, last: across.last - right })
  const wanted = (plate.h ?? 0) + markHeight - (from.h ?? 0)
  const height = Math.min(down.last - down.first, cellsFor(wanted, down)) * down.step
  const y = placeStart(plate.y + ((plate.h ?? 0) - height) / 2, height, down)
  return {
    plate: { x: x - left * across.step, y, w: w + (left + right) * across.step, h: height },
    logo: { ...to, x, y: rounded(y + (height - markHeight) / 2) },
  }
}
