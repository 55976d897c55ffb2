/*
 * Works out in pixels where the zoomed canvas lies in its area and where a region's panel fits
 * beside it. A pan is counted from the centred position, so zero means centred at any zoom.
 */
import { clamp } from './region-geometry.ts'

export interface Size {
  width: number
  height: number
}

export interface Point {
  x: number
  y: number
}

/** Where the canvas lies in the area that shows it, in pixels. */
export interface StageRect extends Size {
  left: number
  top: number
}

export interface StageView {
  zoom: number
  pan: Point
}

export const MAX_ZOOM = 6

/** The canvas is centred; it can be moved only as far as some of it lies beyond the area. */
export function clampPan(area: Size, stage: Size, pan: Point): Point {
  const within = (value: number, room: number, size: number) => {
    // A stage of 1000 in an area of 800 may move 100 either way; one of 600 gets 0 and stays
    // centred.
    const beyond = Math.max(0, size - room) / 2
    return clamp(value, -beyond, beyond)
  }
  return { x: within(pan.x, area.width, stage.width), y: within(pan.y, area.height, stage.height) }
}

export function stageRect(area: Size, fitted: Size, { zoom, pan }: StageView): StageRect {
  const width = fitted.width * zoom
  const height = fitted.height * zoom
  return { width, height, left: (area.width - width) / 2 + pan.x, top: (area.height - height) / 2 + pan.y }
}

/** What lies under the anchor stays there. */
export function zoomAbout(
  area: Size,
  fitted: Size,
  view: StageView,
  wanted: number,
  anchor: Point,
): StageView {
  const zoom = clamp(wanted, 1, MAX_ZOOM)
  const before = stageRect(area, fitted, view)
  const stage = { width: fitted.width * zoom, height: fitted.height * zoom }
  const along = (at: number, start: number, size: number) => (size === 0 ? 0.5 : (at - start) / size)
  // This is stageRect solved for the pan. With area and fitted width 800, no pan and the anchor at
  // 600, its share is 0.75; at zoom 2 the pan is 600 - 1200 + 400 = -200.
  const pan = {
    x: anchor.x - along(anchor.x, before.left, before.width) * stage.width - (area.width - stage.width) / 2,
    y:
      anchor.y - along(anchor.y, before.top, before.height) * stage.height - (area.height - stage.height) / 2,
  }
  // The limits win over the anchor, so near an edge the point under it may shift.
  return { zoom, pan: clampPan(area, stage, pan) }
}

export const REGION_PANEL_WIDTH = 384
const PANEL_GAP = 12

/** Beside the region, else below or above it, else over it. */
export function placeRegionPanel(
  area: Size,
  region: StageRect,
  panelHeight: number,
): { left: number; top: number } {
  const gap = PANEL_GAP
  const right = region.left + region.width
  const bottom = region.top + region.height
  // The inner maximum keeps the upper limit from falling below the gap when the panel is taller
  // than the area; it then starts at the gap.
  const top = clamp(region.top, gap, Math.max(gap, area.height - panelHeight - gap))
  const left = clamp(region.left, gap, Math.max(gap, area.width - REGION_PANEL_WIDTH - gap))
  if (right + gap + REGION_PANEL_WIDTH <= area.width - gap) return { left: right + gap, top }
  if (region.left - gap - REGION_PANEL_WIDTH >= gap)
    return { left: region.left - gap - REGION_PANEL_WIDTH, top }
  if (bottom + gap + panelHeight <= area.height - gap) return { left, top: bottom + gap }
  if (region.top - gap - panelHeight >= gap) return { left, top: region.top - gap - panelHeight }
  return { left, top }
}
