import { type Drawing, pickInk, translate, warp } from './pattern-drawing.ts'
import { lattice, type Point } from './pattern-geometry.ts'
import { blobPath, decimal, openPath, polygonPath } from './pattern-paths.ts'
import { sanitizePatternLogo, SHAPE_BLOB } from './pattern-recipes.ts'
import { escapeXmlAttribute } from '#shared/svg-text.ts'

export function drawDots(drawing: Drawing): string {
  const { recipe, random, organic, size } = drawing
  const sides = Math.round(recipe.sides)
  return drawOnLattice(drawing, ({ scale, ink, place }) => {
    const radius = (size * scale) / 2
    if (sides === 0 && organic === 0) {
      return place(
        ({ x, y }) => `<circle cx="${decimal(x)}" cy="${decimal(y)}" r="${decimal(radius)}" fill="${ink}"/>`,
      )
    }
    const angle = recipe.random || organic > 0 ? random() * 360 : 0
    const polygon = sides >= 3 && sides < SHAPE_BLOB
    const d = polygon ? dotPolygon(drawing, sides, radius) : dotBlob(drawing, sides, radius)
    return place(
      (at) => `<path d="${d}" fill="${ink}" transform="${translate(at)} rotate(${decimal(angle)})"/>`,
    )
  })
}

function dotPolygon({ random, organic }: Drawing, sides: number, radius: number): string {
  const step = (2 * Math.PI) / sides
  // An odd shape stands on a side with a corner on top; an even one lies flat on both.
  const start = -Math.PI / 2 + (sides % 2 === 0 ? step / 2 : 0)
  const corners = Array.from({ length: sides }, (_, index) => {
    const angle = start + index * step + (random() - 0.5) * organic * 0.5
    const reach = radius * Math.max(0.4, 1 + (random() - 0.5) * organic * 0.6)
    return { x: Math.cos(angle) * reach, y: Math.sin(angle) * reach }
  })
  return polygonPath(corners)
}

function dotBlob({ random, organic }: Drawing, sides: number, radius: number): string {
  const amount = sides >= SHAPE_BLOB ? Math.max(organic, 0.7) : organic
  const radii = Array.from({ length: 9 }, () => radius * Math.max(0.3, 1 + (random() - 0.5) * amount * 0.9))
  return blobPath(radii)
}

export function drawDashes(drawing: Drawing): string {
  const { recipe, random, organic, size, cell, weight } = drawing
  const stroke = Math.max(0.5, weight * size * 0.4)
  const cap = organic > 0 || recipe.random ? 'round' : 'butt'
  return drawOnLattice(drawing, ({ center, scale, ink, place }) => {
    const half = (size * scale) / 2
    const tilt = ((random() - 0.5) * organic * 40 * Math.PI) / 180
    const points = Array.from({ length: 7 }, (_, index) => {
      const along = -half + (2 * half * index) / 6
      const straight = { x: center.x + Math.cos(tilt) * along, y: center.y + Math.sin(tilt) * along }
      const bent = warp(drawing, straight, organic * cell * 0.15)
      return { x: bent.x - center.x, y: bent.y - center.y }
    })
    const d = openPath(points)
    // In a wide lattice a wild dash is pushed further than its own length.
    const extent = Math.max(...points.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)])) + stroke / 2
    return place(
      (at) =>
        `<path d="${d}" fill="none" stroke="${ink}" stroke-width="${decimal(stroke)}" stroke-linecap="${cap}" stroke-linejoin="round" transform="${translate(at)}"/>`,
      extent,
    )
  })
}

export function drawLogos(drawing: Drawing, markId: string, inline: boolean): { body: string; defs: string } {
  const { recipe, random, organic, size } = drawing
  const logo = sanitizePatternLogo(recipe.logo)
  if (!logo) return { body: '', defs: '' }
  const { x, y, w, h } = logo.box
  const centering = translate({ x: -(x + w / 2), y: -(y + h / 2) })
  const name = escapeXmlAttribute(markId)
  const turn = organic * 120 + (recipe.random ? 70 : 0)
  const body = drawOnLattice(drawing, ({ scale, ink, place }) => {
    const angle = decimal((random() - 0.5) * turn)
    const factor = Math.round(((size * scale) / Math.max(w, h)) * 100_000) / 100_000
    return place((at) => {
      const transform = `${translate(at)} rotate(${angle}) scale(${factor})`
      return inline
        ? `<path d="${logo.d}" fill-rule="${logo.fillRule}" fill="${ink}" transform="${transform} ${centering}"/>`
        : `<use href="#${name}" fill="${ink}" transform="${transform}"/>`
    })
  })
  const defs = `<path id="${name}" d="${logo.d}" fill-rule="${logo.fillRule}" transform="${centering}"/>`
  return { body, defs: inline ? '' : defs }
}

export function drawTerrazzo(drawing: Drawing): string {
  const { recipe, random, organic, size, W, H } = drawing
  const pitch = (size / Math.sqrt(2.4)) * Math.sqrt(1 + recipe.gap)
  const columns = Math.max(1, Math.round(W / pitch))
  const rows = Math.max(1, Math.round(H / pitch))
  let chips = ''
  for (let index = 0; index < columns * rows; index += 1) {
    const center = {
      x: (((index % columns) + 0.5 + (random() - 0.5) * 0.9) * W) / columns,
      y: ((Math.floor(index / columns) + 0.5 + (random() - 0.5) * 0.9) * H) / rows,
    }
    const radius = random() < 0.06 ? size * 0.8 : size * (0.18 + random() * 0.3)
    const corners = 4 + Math.floor(random() * 3)
    let angle = random() * 2 * Math.PI
    const outline = Array.from({ length: corners }, () => {
      angle += ((2 * Math.PI) / corners) * (1 + (random() - 0.5) * (0.3 + organic))
      const reach = radius * Math.max(0.12, 1 - (0.15 + organic * 0.45) * random())
      return { x: Math.cos(angle) * reach * 1.25, y: Math.sin(angle) * reach }
    })
    const d = polygonPath(outline)
    const turn = decimal(random() * 360)
    const ink = pickInk(drawing)
    chips += drawing.mark(
      center,
      radius * 1.3,
      (at) => `<path d="${d}" fill="${ink}" transform="${translate(at)} rotate(${turn})"/>`,
    )
  }
  return chips
}

interface LatticeMark {
  center: Point
  scale: number
  ink: string
  /** Draws the mark. Its `extent` from the centre counts where it is larger than the motif. */
  place: (write: (at: Point) => string, extent?: number) => string
}

function drawOnLattice(drawing: Drawing, shape: (mark: LatticeMark) => string): string {
  const { recipe, random, organic, cell, cellY, cols, rows, size, inks } = drawing
  const scatter = recipe.random
  const jitter = scatter ? 0.9 : organic * 0.3
  return lattice(recipe.layout, cell, cellY, cols, rows)
    .map((point) => {
      const moved = {
        x: point.x + (random() - 0.5) * jitter * cell,
        y: point.y + (random() - 0.5) * jitter * cellY,
      }
      const center = warp(drawing, moved, organic * cell * 0.35)
      const spread = scatter ? 0.6 + 0.8 * random() : 1
      const scale = spread * (1 + (random() - 0.5) * organic * 0.6)
      const ink = inks.length > 1 ? pickInk(drawing) : (inks[0] ?? '')
      const place: LatticeMark['place'] = (write, extent = 0) =>
        drawing.mark(center, Math.max(size * scale, extent), write)
      return shape({ center, scale, ink, place })
    })
    .join('')
}
