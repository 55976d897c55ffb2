import type { PixelBox } from './photo-edit-masks.ts'
import { emptyPairs, type Pairs } from './tone-fitting.ts'

/** Cells next to the edge that mix both sides. */
export const INSET = 3
/** Cells behind the inset that are measured on each side. */
const DEPTH = 8
export const OPAQUE = 250

/** In cells. */
export interface GridSize {
  width: number
  height: number
}

/** A side of the photo that borders empty canvas. */
export interface Edge {
  side: 'top' | 'right' | 'bottom' | 'left'
  length: number
  /** Cells on either side of it. */
  space: { inside: number; outside: number }
  /** Depth 0 is the first cell inside, -1 the first one outside. */
  cell: (along: number, depth: number) => [x: number, y: number]
}

export function openEdges(
  photo: PixelBox,
  width: number,
  height: number,
  box: PixelBox,
  grid: GridSize,
): Edge[] {
  const [across, down] = [box.right - box.left, box.bottom - box.top]
  const edges: (Edge | false)[] = [
    photo.top > 0 && {
      side: 'top',
      length: across,
      space: { inside: down, outside: box.top },
      cell: (along, depth) => [box.left + along, box.top + depth],
    },
    photo.right < width && {
      side: 'right',
      length: down,
      space: { inside: across, outside: grid.width - box.right },
      cell: (along, depth) => [box.right - 1 - depth, box.top + along],
    },
    photo.bottom < height && {
      side: 'bottom',
      length: across,
      space: { inside: down, outside: grid.height - box.bottom },
      cell: (along, depth) => [box.left + along, box.bottom - 1 - depth],
    },
    photo.left > 0 && {
      side: 'left',
      length: down,
      space: { inside: across, outside: box.left },
      cell: (along, depth) => [box.left + depth, box.top + along],
    },
  ]
  return edges.filter((edge) => edge !== false)
}

export function measureEdge(
  edge: Edge,
  kept: Uint8Array,
  drawn: Uint8Array,
  width: number,
  isMarked: (x: number, y: number) => boolean,
): { repainted: Pairs; seam: Pairs } {
  const repainted = emptyPairs(edge.length, DEPTH)
  const seam = emptyPairs(edge.length, 1)
  const deepest = Math.max(1, Math.floor(edge.space.inside / 2))
  for (let along = 0; along < edge.length; along += 1) {
    const at = (depth: number) => {
      const [x, y] = edge.cell(along, depth)
      return (y * width + x) * 4
    }
    let pair = along * DEPTH
    // The first cells behind the edge in which both show the same.
    for (
      let depth = Math.min(INSET, deepest - 1);
      depth < deepest && pair < (along + 1) * DEPTH;
      depth += 1
    ) {
      const cell = at(depth)
      if ((kept[cell + 3] ?? 0) < OPAQUE || isMarked(...edge.cell(along, depth))) continue
      repainted.weights[pair] = 1
      repainted.from.set(drawn.subarray(cell, cell + 3), pair * 3)
      repainted.to.set(kept.subarray(cell, cell + 3), pair * 3)
      pair += 1
    }
    measureSeam(edge, along, seam, (depth, channel) => drawn[at(depth) + channel] ?? 0)
  }
  return { repainted, seam }
}

/**
 * A model may leave the photo alone and still draw other light around it. Both sides are followed up to the edge at
 * the same slope: the photo's own gradients are no seam.
 */
function measureSeam(
  { space }: Edge,
  along: number,
  seam: Pairs,
  level: (depth: number, channel: number) => number,
): void {
  const cells = Math.min(DEPTH, space.inside - INSET, space.outside - INSET)
  if (cells < 3) return
  let unrest = 0
  for (const channel of [0, 1, 2]) {
    let [inside, outside, slope, squares] = [0, 0, 0, 0]
    for (let index = 0; index < cells; index += 1) {
      const [inner, outer] = [level(INSET + index, channel), level(-1 - INSET - index, channel)]
      inside += inner / cells
      outside += outer / cells
      slope += (index - (cells - 1) / 2) * (outer - inner)
      squares += inner * inner + outer * outer
    }
    const spread = (cells * (cells * cells - 1)) / 6
    slope /= spread
    unrest += squares - cells * (inside * inside + outside * outside) - slope * slope * spread
    const toEdge = slope * (INSET + cells / 2)
    seam.from[along * 3 + channel] = outside - toEdge
    seam.to[along * 3 + channel] = inside + toEdge
  }
  // Where things end near the edge, nobody can tell what would follow.
  seam.weights[along] = (1 + Math.max(0, unrest) / (6 * cells * CALM * CALM)) ** -2
}

/** Levels by which a calm surface differs from a straight gradient. */
const CALM = 4

/** On a seam lie pixels that mix both sides and would stay as a thin line: each side covers them with its next ones. */
export function coverSeam(
  pixels: Uint8Array,
  width: number,
  height: number,
  photo: PixelBox,
  { side }: Edge,
): void {
  const { first, last, end, reach, at } = linesAlong(side, width, height, photo)
  for (let along = first; along < last; along += 1) {
    for (let step = 0; step < reach; step += 1) {
      const other = 2 * reach - 1 - step
      for (const [covered, source] of [
        [photo[side] + step, photo[side] + other],
        [photo[side] - 1 - step, photo[side] - 1 - other],
      ] as const) {
        if (Math.min(covered, source) < 0 || Math.max(covered, source) >= end) continue
        const from = at(along, source)
        pixels.copyWithin(at(along, covered), from, from + 4)
      }
    }
  }
}

/** Models like to leave a trace of the border that they have seen, also where both sides match. */
export function hasLine(
  pixels: Uint8Array,
  width: number,
  height: number,
  photo: PixelBox,
  { side }: Edge,
): boolean {
  const { first, last, end, reach, at } = linesAlong(side, width, height, photo)
  const [near, far] = [photo[side] - 2 * reach, photo[side] + 2 * reach]
  if (near < 0 || far >= end) return false
  return [0, 1, 2].some((channel) => {
    let off = 0
    for (let along = first; along < last; along += 1) {
      const level = (across: number) => pixels[at(along, across) + channel] ?? 0
      off += (level(photo[side] - 1) + level(photo[side]) - level(near) - level(far)) / 2
    }
    return Math.abs(off) / (last - first) > VISIBLE_LINE
  })
}

/** In levels, on average: the things that touch an edge are as often brighter as darker there. */
const VISIBLE_LINE = 2

function linesAlong(side: Edge['side'], width: number, height: number, photo: PixelBox) {
  const isLevel = side === 'top' || side === 'bottom'
  const [first, last, end] = isLevel ? [photo.left, photo.right, height] : [photo.top, photo.bottom, width]
  return {
    first,
    last,
    end,
    reach: Math.ceil(Math.max(width, height) * LINE_WIDTH),
    at: (along: number, across: number) => (isLevel ? across * width + along : along * width + across) * 4,
  }
}

interface View {
  /** The nearest cell of the edge. */
  along: number
  distance: number
  /** How much the edge says about the place, beside the others. */
  weight: number
}

export function seenFrom(edge: Edge, x: number, y: number, box: PixelBox): View {
  const isLevel = edge.side === 'top' || edge.side === 'bottom'
  const place = isLevel ? x - box.left : y - box.top
  const along = Math.min(edge.length - 1, Math.max(0, place))
  const depths = {
    top: y - box.top,
    left: x - box.left,
    bottom: box.bottom - 1 - y,
    right: box.right - 1 - x,
  }
  const depth = depths[edge.side]
  const aside = Math.abs(place - along)
  // Behind a corner two edges share the view. Inside the photo the nearest edge counts most.
  if (depth < 0) return { along, distance: Math.hypot(depth, aside), weight: -depth / (aside - depth) }
  return { along, distance: depth, weight: aside > 0 ? 0 : (depth + 0.5) ** -2 }
}

/** A model's picture is smaller than a large photo: stretched, its lines become some pixels wide. */
const LINE_WIDTH = 1 / 800
