/*
 * Turns boxes and lassos, given as shares of a picture, into per-pixel weights for blending the
 * model's picture over the photo. createRegionMask allocates the weights and passes the regions
 * through addRegions to a box or a lasso painter, with a feather as wide as blendMargin says.
 * addFillMask can then open the canvas around the photo on the same mask. Painting only raises a
 * pixel, so where shapes overlap the strongest weight wins and their order doesn't matter. Fully
 * open pixels hold exactly 1, which blendInto tests for to copy them outright.
 */
import type {
  LassoPoint,
  PhotoEditBox,
  PhotoEditFrame,
  PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'

/** In pixels. Right and bottom are the first that no longer belong to it. */
export interface PixelBox {
  left: number
  top: number
  right: number
  bottom: number
}

/** How much each pixel takes from the model's picture: 0 keeps the photo. Row by row. */
export type Mask = Float32Array

/**
 * Coordinates are shares of the picture, so the same region serves the full picture and a coarse
 * grid. With points, the box has to enclose them: the feather and the painted area both come from
 * the box.
 */
export type MarkedArea = PhotoEditBox & Pick<PhotoEditRegion, 'points' | 'invert'>

/** The feather: a share of the region's shorter side, within bounds that depend on the picture's. */
export const BLEND_REGION_FRACTION = 0.15
export const BLEND_MIN_IMAGE_FRACTION = 0.03
export const BLEND_MAX_IMAGE_FRACTION = 0.1
/** Most steps along the longer side of a lasso. Between them its mask is interpolated. */
export const LASSO_GRID = 256
/** How far new surroundings reach into the photo: a share of the canvas's shorter side. */
export const FRAME_BLEND_FRACTION = 0.06
export const FRAME_BLEND_MIN_PIXELS = 6

export function createRegionMask(width: number, height: number, regions: readonly MarkedArea[]): Mask {
  const mask = new Float32Array(width * height)
  addRegions(
    mask,
    width,
    height,
    regions.filter(({ invert }) => !invert),
  )
  // Inverted regions are first united on a mask of their own and then turned round. Opening the
  // outside of each in turn would let one open what another keeps.
  const kept = regions.filter(({ invert }) => invert)
  if (kept.length > 0) {
    const protection = new Float32Array(width * height)
    addRegions(protection, width, height, kept)
    for (let index = 0; index < mask.length; index += 1) {
      // A feathered protection of 0.25 opens the pixel by 0.75, unless a normal region already
      // opened it further.
      const open = 1 - (protection[index] ?? 0)
      if (open > (mask[index] ?? 0)) mask[index] = open
    }
  }
  return mask
}

export function addRegions(mask: Mask, width: number, height: number, regions: readonly MarkedArea[]): void {
  for (const region of regions) {
    const bounds = regionBounds(region, width, height)
    const margin = blendMargin(bounds, width, height)
    // The feather lies outside the bounds, so the painted area grows by the margin and is then cut
    // to the picture. Without the cut, indexes would run into neighbouring rows.
    const area = {
      left: Math.max(0, Math.floor(bounds.left - margin)),
      top: Math.max(0, Math.floor(bounds.top - margin)),
      right: Math.min(width, Math.ceil(bounds.right + margin)),
      bottom: Math.min(height, Math.ceil(bounds.bottom + margin)),
    }
    if (region.points) {
      const outline = region.points.map(([x, y]): LassoPoint => [x * width, y * height])
      addLassoMask(mask, width, area, outline, margin)
    } else {
      addBoxMask(mask, width, area, bounds, margin)
    }
  }
}

/**
 * Rounds outwards, so a partly covered pixel belongs to the box: x 0.1 and w 0.25 on a width of
 * 101 give 10.1 to 35.35, hence left 10 and right 36.
 */
export function regionBounds({ x, y, w, h }: PhotoEditBox, width: number, height: number): PixelBox {
  return {
    left: Math.max(0, Math.floor(x * width)),
    top: Math.max(0, Math.floor(y * height)),
    right: Math.min(width, Math.ceil((x + w) * width)),
    bottom: Math.min(height, Math.ceil((y + h) * height)),
  }
}

/**
 * On a 1000 by 800 picture the margin stays within 24 and 80 pixels: a shorter side of 200 gives
 * 30, one of 100 is raised from 15 to 24, one of 700 is lowered from 105 to 80.
 */
export function blendMargin(bounds: PixelBox, width: number, height: number): number {
  const shorter = Math.min(width, height)
  const side = Math.min(bounds.right - bounds.left, bounds.bottom - bounds.top)
  return Math.min(
    BLEND_MAX_IMAGE_FRACTION * shorter,
    Math.max(BLEND_MIN_IMAGE_FRACTION * shorter, BLEND_REGION_FRACTION * side),
  )
}

/**
 * Flat at both ends, so a feather starts and stops without a visible edge. It doesn't clamp:
 * callers must keep t within 0 and 1, as smoothstep(-1) is 5.
 */
export function smoothstep(t: number): number {
  return t * t * (3 - 2 * t)
}

export function addBoxMask(mask: Mask, width: number, area: PixelBox, box: PixelBox, margin: number): void {
  for (let y = area.top; y < area.bottom; y += 1) {
    // Measured from the pixel's centre and 0 inside the box. With bottom at 100, row 99 gives 0
    // and row 100 gives 0.5.
    const dy = Math.max(box.top - y - 0.5, 0, y + 0.5 - box.bottom)
    for (let x = area.left; x < area.right; x += 1) {
      const dx = Math.max(box.left - x - 0.5, 0, x + 0.5 - box.right)
      const value = dx + dy === 0 ? 1 : smoothstep(Math.max(0, 1 - Math.sqrt(dx * dx + dy * dy) / margin))
      const index = y * width + x
      if (value > (mask[index] ?? 0)) mask[index] = value
    }
  }
}

/** Measures a grid and reads the pixels between its nodes: their number times that of the points would be too much. */
export function addLassoMask(
  mask: Mask,
  width: number,
  area: PixelBox,
  outline: readonly LassoPoint[],
  margin: number,
): void {
  const [across, down] = [area.right - area.left, area.bottom - area.top]
  // An area of 1000 by 600 gets a step of 4, hence 251 by 151 nodes. The extra column and row
  // close the last interval.
  const step = Math.max(1, Math.ceil(Math.max(across, down) / LASSO_GRID))
  const [columns, rows] = [Math.ceil(across / step) + 1, Math.ceil(down / step) + 1]
  const nodes = measureNodes({ ...area, step, columns, rows }, outline, margin)
  const line = new Float32Array(columns)
  for (let y = area.top; y < area.bottom; y += 1) {
    const row = Math.floor((y - area.top) / step)
    const between = (y - area.top) / step - row
    const next = Math.min(rows - 1, row + 1)
    // Interpolates down the columns once per pixel row, so that along the row only a start and a
    // slope are needed.
    for (let column = 0; column < columns; column += 1) {
      const above = nodes[row * columns + column] ?? 0
      line[column] = above + ((nodes[next * columns + column] ?? 0) - above) * between
    }
    for (let column = 0; column < columns; column += 1) {
      const from = line[column] ?? 0
      const slope = ((line[Math.min(columns - 1, column + 1)] ?? 0) - from) / step
      const start = y * width + area.left + column * step
      // The last interval may be wider than what is left of the area. Past the right edge of the
      // picture it would write into the next row.
      const end = Math.min(start + step, y * width + area.right)
      if (from === 0 && slope === 0) continue
      if (from === 1 && slope === 0) mask.fill(1, start, Math.max(start, end))
      else raiseMask(mask, start, end, from, slope)
    }
  }
}

function raiseMask(mask: Mask, start: number, end: number, from: number, slope: number): void {
  for (let index = start; index < end; index += 1) {
    const value = from + (index - start) * slope
    if (value > (mask[index] ?? 0)) mask[index] = value
  }
}

interface Grid {
  left: number
  top: number
  step: number
  columns: number
  rows: number
}

function measureNodes(grid: Grid, outline: readonly LassoPoint[], margin: number): Float32Array {
  const { left, top, step, columns, rows } = grid
  // The reach covers the feather and also one step, because the inside test below relies on real
  // distances that close to the outline. The array holds distances at first, and each is replaced
  // by its weight once read.
  const nodes = nearbyDistances(grid, outline, margin + step)
  for (let row = 0; row < rows; row += 1) {
    let inside = false
    for (let column = 0; column < columns; column += 1) {
      const distance = nodes[row * columns + column] ?? 0
      // Further than a step from the outline nothing can have changed since the node before.
      if (column === 0 || distance <= step) {
        inside = insidePolygon(left + column * step + 0.5, top + row * step + 0.5, outline)
      }
      nodes[row * columns + column] = inside ? 1 : smoothstep(Math.max(0, 1 - distance / margin))
    }
  }
  return nodes
}

/** From each node to the outline; infinite beyond the reach. */
function nearbyDistances(grid: Grid, outline: readonly LassoPoint[], reach: number): Float32Array {
  const { left, top, step, columns, rows } = grid
  const distances = new Float32Array(columns * rows).fill(Infinity)
  // Each side updates only the nodes in its surrounding rectangle, so long outlines stay
  // affordable. For the first point, at(-1) supplies the last one and closes the outline.
  for (const [index, point] of outline.entries()) {
    const side = [outline.at(index - 1) ?? point, point]
    const xs = side.map(([x]) => (x - left) / step)
    const ys = side.map(([, y]) => (y - top) / step)
    const first = (places: number[]) => Math.max(0, Math.floor(Math.min(...places) - reach / step))
    const last = (places: number[], count: number) =>
      Math.min(count - 1, Math.ceil(Math.max(...places) + reach / step))
    for (let row = first(ys); row <= last(ys, rows); row += 1) {
      for (let column = first(xs); column <= last(xs, columns); column += 1) {
        const distance = distanceToOutline(left + column * step + 0.5, top + row * step + 0.5, side)
        const at = row * columns + column
        if (distance < (distances[at] ?? 0)) distances[at] = distance
      }
    }
  }
  return distances
}

/** By the even-odd rule. */
export function insidePolygon(x: number, y: number, outline: readonly LassoPoint[]): boolean {
  let inside = false
  let before = outline.at(-1)
  for (const point of outline) {
    // A side counts only if its ends lie on different sides of y. A corner exactly at y is thus
    // not counted twice, and level sides drop out, which keeps the division below from dividing by
    // zero.
    if (before && point[1] > y !== before[1] > y) {
      const crossing = ((before[0] - point[0]) * (y - point[1])) / (before[1] - point[1]) + point[0]
      // Counts crossings to the right: in a square from 0 to 10, the point 5, 5 has only the one
      // at 10 and is inside.
      if (x < crossing) inside = !inside
    }
    before = point
  }
  return inside
}

/**
 * Treats the outline as closed and compares squares, taking one root at the end. An empty outline
 * is infinitely far away.
 */
export function distanceToOutline(x: number, y: number, outline: readonly LassoPoint[]): number {
  let nearest = Infinity
  let before = outline.at(-1)
  for (const point of outline) {
    if (before) nearest = Math.min(nearest, squaredDistance(x, y, before, point))
    before = point
  }
  return Math.sqrt(nearest)
}

function squaredDistance(x: number, y: number, from: LassoPoint, to: LassoPoint): number {
  const alongX = to[0] - from[0]
  const alongY = to[1] - from[1]
  const length = alongX * alongX + alongY * alongY
  // Two equal points make a side without length, where the division would give NaN.
  const projected = length === 0 ? 0 : ((x - from[0]) * alongX + (y - from[1]) * alongY) / length
  // Beyond an end the nearest place is that end: from 0, 0 to 10, 0 the point 13, 4 projects to
  // 1.3, is held at 1 and gives 9 + 16 = 25.
  const share = Math.min(1, Math.max(0, projected))
  const dx = x - from[0] - share * alongX
  const dy = y - from[1] - share * alongY
  return dx * dx + dy * dy
}

/** The place of the photo on an expanded canvas. */
export function photoEditFramePixels(frame: PhotoEditFrame, width: number, height: number): PixelBox {
  const w = Math.max(1, Math.min(width, Math.round(frame.w * width)))
  const h = Math.max(1, Math.min(height, Math.round(frame.h * height)))
  // The size is settled first, then the box is pushed back onto the canvas: on a width of 100, x
  // 0.8 and w 0.3 give 70 to 100.
  const left = Math.max(0, Math.min(width - w, Math.round(frame.x * width)))
  const top = Math.max(0, Math.min(height - h, Math.round(frame.y * height)))
  return { left, top, right: left + w, bottom: top + h }
}

/** Opens all of the empty canvas, and the photo a little way from there. */
export function addFillMask(mask: Mask, width: number, height: number, photo: PixelBox): void {
  const band = Math.max(FRAME_BLEND_MIN_PIXELS, Math.min(width, height) * FRAME_BLEND_FRACTION)
  for (let y = 0; y < height; y += 1) {
    const row = y * width
    if (y < photo.top || y >= photo.bottom) {
      mask.fill(1, row, row + width)
      continue
    }
    mask.fill(1, row, row + photo.left)
    mask.fill(1, row + photo.right, row + width)
    // Between the bands the rows in the middle are far from every edge.
    const inner = openEdgeDistance((photo.left + photo.right) / 2, y, width, height, photo) >= band
    // In an inner row only pixels near the left and right edges can be within the band, so the
    // middle is skipped. Other rows are walked in full.
    const leftEnd = inner ? Math.min(photo.right, photo.left + Math.ceil(band)) : photo.right
    fadeRow(photo.left, leftEnd)
    if (inner) fadeRow(Math.max(leftEnd, photo.right - Math.ceil(band)), photo.right)

    function fadeRow(from: number, to: number): void {
      for (let x = from; x < to; x += 1) {
        const distance = openEdgeDistance(x, y, width, height, photo)
        // Also keeps the argument of smoothstep from going negative. With a band of 30, a distance
        // of 15 gives 0.5.
        if (distance >= band) continue
        const value = smoothstep(1 - distance / band)
        if (value > (mask[row + x] ?? 0)) mask[row + x] = value
      }
    }
  }
}

/** How far a pixel of the photo is from the empty canvas. */
export function openEdgeDistance(
  x: number,
  y: number,
  width: number,
  height: number,
  photo: PixelBox,
): number {
  // Only edges with empty canvas beyond them count. A photo that fills the canvas stays at
  // Infinity, so nothing in it is opened.
  let distance = Infinity
  if (photo.left > 0) distance = x + 0.5 - photo.left
  if (photo.right < width) distance = Math.min(distance, photo.right - x - 0.5)
  if (photo.top > 0) distance = Math.min(distance, y + 0.5 - photo.top)
  if (photo.bottom < height) distance = Math.min(distance, photo.bottom - y - 0.5)
  return distance
}
