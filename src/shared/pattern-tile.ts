/*
 * Draws one repeating tile of a recipe as SVG markup, and can fill a rectangle with it through a
 * pattern element. `startDrawing` limits the recipe's values and gathers geometry, noise, inks and
 * one seeded random source, which the motif functions then share; adding, removing or reordering a
 * `random()` call therefore changes existing patterns. Dots, dashes, logos and chips repeat at the
 * tile's edges through `mark`, lines and grids follow a field built on periodic noise, and checker
 * squares run one beyond each edge. Logos are handled apart from the other motifs because they
 * also need an id and definitions.
 */
import { escapeXmlAttribute } from './svg-text.ts'
import { geometry, lattice, type PatternGeometry, type Point } from './pattern-geometry.ts'
import {
  type FieldRows,
  fraction,
  mulberry32,
  type Noise,
  periodicNoise,
  type Random,
} from './pattern-noise.ts'
import {
  blobPath,
  contours,
  decimal,
  exactLines,
  type LevelPaths,
  openPath,
  polygonPath,
} from './pattern-paths.ts'
import { type PatternRecipe, sanitizePatternLogo, SHAPE_BLOB } from './pattern-recipes.ts'

/** One seamless tile of a pattern, for use inside an SVG pattern element. */
export interface PatternTile {
  width: string
  height: string
  body: string
  /** What must stand in the document's definitions. */
  defs: string
}

/** Everything that a motif draws with. Random values are drawn in a fixed order, which is part of the pattern. */
interface Drawing extends PatternGeometry {
  /**
   * A copy of the given recipe with `organic` and `weight` already limited.
   */
  recipe: PatternRecipe
  random: Random
  noiseX: Noise
  noiseY: Noise
  /** The organic amount, its part up to 1 and its part above. */
  organic: number
  /**
   * For an organic amount of 1.4, `bend` is 1 and `extra` is about 0.4.
   */
  bend: number
  extra: number
  weight: number
  /**
   * Escaped for use in attributes, and never empty: a recipe without colours gets black.
   */
  inks: string[]
  /** Draws a mark, and again wherever it crosses the tile's edge. */
  mark: (center: Point, reach: number, write: (at: Point) => string) => string
}

type Motif = (drawing: Drawing) => string

const MOTIFS: Record<Exclude<PatternRecipe['motif'], 'logo'>, Motif> = {
  dots: drawDots,
  dashes: drawDashes,
  lines: drawLines,
  grid: drawGrid,
  checker: drawChecker,
  terrazzo: drawTerrazzo,
}

/** With `inlineMarks` a logo is drawn as a path each time instead of by reference. */
export function buildPatternTile(recipe: PatternRecipe, id = 'pm', inlineMarks = false): PatternTile {
  // A pattern element clips its content to the tile, so marks that cross an edge must be repeated
  // on the other side.
  return drawTile(recipe, id, { inlineMarks, wrapMarks: true })
}

export function drawTile(
  recipe: PatternRecipe,
  id: string,
  { inlineMarks, wrapMarks }: { inlineMarks: boolean; wrapMarks: boolean },
): PatternTile {
  const drawing = startDrawing(recipe, wrapMarks)
  const size = { width: decimal(drawing.W), height: decimal(drawing.H) }
  if (recipe.motif !== 'logo') return { ...size, body: MOTIFS[recipe.motif](drawing), defs: '' }
  return { ...size, ...drawLogos(drawing, `${id}-mark`, inlineMarks) }
}

/** Fills a rectangle of the given size, in pattern units, with the pattern over its ground. */
export function patternSvg(
  recipe: PatternRecipe,
  width: number,
  height: number,
  pixelScale = 1,
  id = 'pm',
): string {
  // The tile gets the raw id because `drawLogos` escapes it itself; passing the escaped name would
  // escape it twice. `pixelScale` changes the outer size but not the viewBox, so 200 by 100 units
  // at scale 2 give 400 by 200 pixels of the same drawing.
  const tile = buildPatternTile(recipe, id)
  const name = escapeXmlAttribute(id)
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${decimal(width * pixelScale)}" height="${decimal(height * pixelScale)}">`,
    `<defs>${tile.defs}${patternElement(tile, name, recipe.rotate)}</defs>`,
    `<rect width="${width}" height="${height}" fill="${escapeXmlAttribute(recipe.background)}"/>`,
    `<rect width="${width}" height="${height}" fill="url(#${name})"/></svg>`,
  ].join('')
}

/**
 * `name` is written as it stands, so the caller must escape it. With `userSpaceOnUse` the tile's
 * size is read in pattern units and not as a share of the filled shape.
 */
export function patternElement(tile: PatternTile, name: string, rotate: number): string {
  return `<pattern id="${name}" width="${tile.width}" height="${tile.height}" patternUnits="userSpaceOnUse" patternTransform="rotate(${decimal(rotate)})">${tile.body}</pattern>`
}

function startDrawing(given: PatternRecipe, wrapMarks: boolean): Drawing {
  const organic = Math.min(2, Math.max(0, given.organic))
  const weight = Math.min(1, Math.max(0.02, given.weight))
  const recipe = { ...given, organic, weight }
  const size = geometry(recipe)
  const { W, H, cell } = size
  const extra = Math.max(0, organic - 1)
  const random = mulberry32(recipe.seed)
  // About one noise feature per three cells of the shorter side, at least one: 240 units with a
  // cell of 20 give 4, and 8 when `extra` is 1.
  const features = Math.max(1, (Math.min(W, H) / (3 * cell)) * (1 + extra))
  return {
    ...size,
    recipe,
    random,
    noiseX: periodicNoise(random, W, H, features),
    noiseY: periodicNoise(random, W, H, features),
    organic,
    bend: Math.min(organic, 1),
    extra,
    weight,
    inks: (recipe.colors.length > 0 ? recipe.colors : ['#000000']).map(escapeXmlAttribute),
    // `write` may run several times for one mark, so it must not draw random values itself, or the
    // copies would differ and the seam would show.
    mark: (center, reach, write) =>
      wrapMarks ? wrapped(center.x, center.y, reach, W, H, write) : write(center),
  }
}

/** The shape at its place and at every place where it reaches into the tile from beyond an edge. */
export function wrapped(
  x: number,
  y: number,
  reach: number,
  width: number,
  height: number,
  write: (at: Point) => string,
): string {
  let copies = ''
  for (const dx of [-width, 0, width]) {
    // With a width of 100, a mark at x = 95 with reach 10 is kept at -5 and 95 and skipped at 195.
    // Shifts go one tile each way, so a reach beyond a whole tile isn't fully covered.
    if (x + dx + reach < 0 || x + dx - reach > width) continue
    for (const dy of [-height, 0, height]) {
      if (y + dy + reach < 0 || y + dy - reach > height) continue
      copies += write({ x: x + dx, y: y + dy })
    }
  }
  return copies
}

function warp({ noiseX, noiseY }: Drawing, { x, y }: Point, amplitude: number): Point {
  return { x: x + noiseX(x, y) * amplitude, y: y + noiseY(x, y) * amplitude }
}

/**
 * Uses up one random value on each call, even with a single ink.
 */
function pickInk({ random, inks }: Drawing): string {
  return inks[Math.floor(random() * inks.length)] ?? inks[0] ?? ''
}

/** The ink whose turn it is. */
function turnInk({ inks }: Drawing, turn: number): string {
  // The second remainder brings negative turns into range: turn -1 with three inks gives index 2.
  return inks[((turn % inks.length) + inks.length) % inks.length] ?? ''
}

interface LatticeMark {
  center: Point
  scale: number
  /**
   * The full scaled size, twice a dot's nominal radius, which leaves room for uneven outlines: a
   * blob's radii can grow to 1.9 times the nominal one.
   */
  reach: number
  ink: string
}

/**
 * `shape` runs once per mark and may draw random values; the function it returns writes the copies
 * from those fixed values.
 */
function drawOnLattice(drawing: Drawing, shape: (mark: LatticeMark) => (at: Point) => string): string {
  const { recipe, random, organic, cell, cellY, cols, rows, size, inks } = drawing
  const scatter = recipe.random
  const jitter = scatter ? 0.9 : organic * 0.3
  return lattice(recipe.layout, cell, cellY, cols, rows)
    .map((point) => {
      // Both values are drawn even when `jitter` is 0. With scatter the shift is up to 0.45 of a
      // cell each way.
      const moved = {
        x: point.x + (random() - 0.5) * jitter * cell,
        y: point.y + (random() - 0.5) * jitter * cellY,
      }
      const center = warp(drawing, moved, organic * cell * 0.35)
      const spread = scatter ? 0.6 + 0.8 * random() : 1
      // With scatter and an organic amount of 2, the scale lies between 0.6 × 0.4 = 0.24 and 1.4 ×
      // 1.6 = 2.24.
      const scale = spread * (1 + (random() - 0.5) * organic * 0.6)
      const ink = inks.length > 1 ? pickInk(drawing) : (inks[0] ?? '')
      const mark = { center, scale, reach: size * scale, ink }
      return drawing.mark(center, mark.reach, shape(mark))
    })
    .join('')
}

function translate({ x, y }: Point): string {
  return `translate(${decimal(x)} ${decimal(y)})`
}

function drawDots(drawing: Drawing): string {
  const { recipe, random, organic, size } = drawing
  const sides = Math.round(recipe.sides)
  return drawOnLattice(drawing, ({ scale, ink }) => {
    const radius = (size * scale) / 2
    // An exact circle needs neither an outline nor a turn, so it leaves here before any further
    // random values are drawn.
    if (sides === 0 && organic === 0) {
      return ({ x, y }) =>
        `<circle cx="${decimal(x)}" cy="${decimal(y)}" r="${decimal(radius)}" fill="${ink}"/>`
    }
    const angle = recipe.random || organic > 0 ? random() * 360 : 0
    // Side counts of 1 and 2 make no polygon and fall to the blob, which has equal radii when
    // nothing is organic.
    const polygon = sides >= 3 && sides < SHAPE_BLOB
    const d = polygon ? dotPolygon(drawing, sides, radius) : dotBlob(drawing, sides, radius)
    return (at) => `<path d="${d}" fill="${ink}" transform="${translate(at)} rotate(${decimal(angle)})"/>`
  })
}

function dotPolygon({ random, organic }: Drawing, sides: number, radius: number): string {
  const step = (2 * Math.PI) / sides
  // An odd shape stands on a side with a corner on top; an even one lies flat on both.
  const start = -Math.PI / 2 + (sides % 2 === 0 ? step / 2 : 0)
  // At an organic amount of 2, a corner shifts by up to half a radian and its distance varies
  // between 0.4 and 1.6 of the radius.
  const corners = Array.from({ length: sides }, (_, index) => {
    const angle = start + index * step + (random() - 0.5) * organic * 0.5
    const reach = radius * Math.max(0.4, 1 + (random() - 0.5) * organic * 0.6)
    return { x: Math.cos(angle) * reach, y: Math.sin(angle) * reach }
  })
  return polygonPath(corners)
}

function dotBlob({ random, organic }: Drawing, sides: number, radius: number): string {
  // A blob asked for by its side count stays uneven even in an exact recipe; a circle made organic
  // follows the recipe's amount.
  const amount = sides >= SHAPE_BLOB ? Math.max(organic, 0.7) : organic
  const radii = Array.from({ length: 9 }, () => radius * Math.max(0.3, 1 + (random() - 0.5) * amount * 0.9))
  return blobPath(radii)
}

function drawDashes(drawing: Drawing): string {
  const { recipe, random, organic, size, cell, weight } = drawing
  // Taken from the unscaled size, so dashes of different lengths share one stroke width.
  const stroke = decimal(Math.max(0.5, weight * size * 0.4))
  const cap = organic > 0 || recipe.random ? 'round' : 'butt'
  return drawOnLattice(drawing, ({ center, scale, ink }) => {
    const half = (size * scale) / 2
    // Up to 20 degrees either way for each unit of `organic`, in radians.
    const tilt = ((random() - 0.5) * organic * 40 * Math.PI) / 180
    const points = Array.from({ length: 7 }, (_, index) => {
      const along = -half + (2 * half * index) / 6
      const straight = { x: center.x + Math.cos(tilt) * along, y: center.y + Math.sin(tilt) * along }
      // The noise is read at the dash's real place in the tile, then the centre is taken off
      // again, so that the same path can be moved to each copy.
      const bent = warp(drawing, straight, organic * cell * 0.15)
      return { x: bent.x - center.x, y: bent.y - center.y }
    })
    const d = openPath(points)
    return (at) =>
      `<path d="${d}" fill="none" stroke="${ink}" stroke-width="${stroke}" stroke-linecap="${cap}" stroke-linejoin="round" transform="${translate(at)}"/>`
  })
}

function drawLogos(drawing: Drawing, markId: string, inline: boolean): Pick<PatternTile, 'body' | 'defs'> {
  const { recipe, random, organic, size } = drawing
  // The path data goes into the markup unescaped, so it is checked here again, whatever route the
  // recipe took. Without a usable logo the tile keeps its size but has no marks.
  const logo = sanitizePatternLogo(recipe.logo)
  if (!logo) return { body: '', defs: '' }
  const { x, y, w, h } = logo.box
  // Brings the middle of the box to the origin. It stands last in the transform and so applies
  // first, which makes the mark turn and scale around its own middle.
  const centering = translate({ x: -(x + w / 2), y: -(y + h / 2) })
  const name = escapeXmlAttribute(markId)
  // The whole range of the turn, half to each side: a random recipe with no organic amount turns
  // by up to 35 degrees either way.
  const turn = organic * 120 + (recipe.random ? 70 : 0)
  const body = drawOnLattice(drawing, ({ scale, ink }) => {
    const angle = decimal((random() - 0.5) * turn)
    // Scales the longer side of the box to the mark's size. Five decimals matter for symbols with
    // large coordinates: size 28 over a box of 3000 is 0.00933.
    const factor = Math.round(((size * scale) / Math.max(w, h)) * 100_000) / 100_000
    return (at) => {
      const transform = `${translate(at)} rotate(${angle}) scale(${factor})`
      return inline
        ? `<path d="${logo.d}" fill-rule="${logo.fillRule}" fill="${ink}" transform="${transform} ${centering}"/>`
        : `<use href="#${name}" fill="${ink}" transform="${transform}"/>`
    }
  })
  // Has no fill of its own, so each `use` passes on its ink.
  const defs = `<path id="${name}" d="${logo.d}" fill-rule="${logo.fillRule}" transform="${centering}"/>`
  return { body, defs: inline ? '' : defs }
}

/**
 * Each swing runs from -1 to 1 and repeats after one turn. The zigzag is shifted to rise from 0
 * like the sine: turns of 0, 0.25 and 0.75 give 0, 1 and -1.
 */
const SWINGS: Record<PatternRecipe['lineShape'], (turns: number) => number> = {
  straight: () => 0,
  wave: (turns) => Math.sin(2 * Math.PI * turns),
  zigzag: (turns) => 1 - 4 * Math.abs(fraction(turns + 0.25) - 0.5),
}

function drawLines(drawing: Drawing): string {
  const { recipe, cell, bend, extra, weight, W, H, inks } = drawing
  // Between 0.03 and 0.9 of a cell for weights from 0 to 1, so neighbouring straight stripes keep
  // a gap unless the minimum of 0.5 takes over.
  const stroke = Math.max(0.5, cell * (0.03 + weight * 0.87))
  // Squaring keeps small amounts calm: an organic amount of 0.3 gives 0.09 × 4.5, about 0.4 of a
  // cell.
  const depth = bend ** 2 * 4.5 * (1 + extra * 0.5)
  const swing = (x: number) => SWINGS[recipe.lineShape](x / cell)
  const even = depth === 0 && !recipe.random
  const levels = even
    ? exactLines(swing, W, H, cell, stroke)
    : traceRows(drawing, swing, depth, cell + stroke)
  // With one ink all levels fit in one path; with more, the level decides whose turn it is.
  if (inks.length === 1) return strokedPath([...levels.values()].join(''), inks[0] ?? '', stroke)
  return [...levels].map(([level, d]) => strokedPath(d, turnInk(drawing, level), stroke)).join('')
}

function drawGrid(drawing: Drawing): string {
  const { recipe, cell, bend, extra, weight, W, H, noiseX, noiseY, inks } = drawing
  const stroke = Math.max(0.5, weight * cell * 0.5)
  const depth = bend ** 2 * 1.5 + extra * 0.6
  const margin = cell + stroke
  const rows = traceRows(drawing, () => 0, depth, margin)
  // The counterpart of `traceRows` with the axes swapped: the field grows by 1 per cell to the
  // right, which makes its contours columns.
  const field: FieldRows = (xs) => {
    const noise = noiseY.rows(xs)
    // Read along x alone, so it shifts a column by the same amount at each height and varies the
    // spacing without bending the line.
    const unevenness = xs.map((x) => (recipe.random ? UNEVENNESS * noiseX(x, 0) : 0))
    return (y) => {
      const row = noise(y)
      for (let index = 0; index < row.length; index += 1) {
        row[index] = (xs[index] ?? 0) / cell + depth * (row[index] ?? 0) + (unevenness[index] ?? 0) + 0.37
      }
      return row
    }
  }
  const columns = contours(field, W, H, samplingStep(cell), margin)
  return strokedPath([...rows.values(), ...columns.values()].join(''), inks[0] ?? '', stroke)
}

const UNEVENNESS = 0.35

function samplingStep(cell: number): number {
  // Sixteen samples per cell, but never finer than one unit: a cell of 32 gives 2, a cell of 10
  // gives 1.
  return Math.max(1, cell / 16)
}

function traceRows(
  { recipe, cell, W, H, noiseX, noiseY }: Drawing,
  swing: (x: number) => number,
  depth: number,
  margin: number,
): LevelPaths {
  // The field grows by 1 per cell downwards, and its contours are the lines. Whatever is added to
  // it moves a line up by that share of a cell, so a full swing of 1 lifts it by 0.22 of a cell.
  const field: FieldRows = (xs) => {
    const noise = noiseX.rows(xs)
    const swings = xs.map(swing)
    return (y) => {
      const unevenness = recipe.random ? UNEVENNESS * noiseY(0, y) : 0
      // This row is overwritten in place below and becomes the result.
      const row = noise(y)
      for (let index = 0; index < row.length; index += 1) {
        row[index] = y / cell + 0.22 * (swings[index] ?? 0) + depth * (row[index] ?? 0) + unevenness + 0.37
      }
      return row
    }
  }
  return contours(field, W, H, samplingStep(cell), margin)
}

function strokedPath(d: string, ink: string, stroke: number): string {
  return `<path d="${d}" fill="none" stroke="${ink}" stroke-width="${decimal(stroke)}" stroke-linecap="round" stroke-linejoin="round"/>`
}

function drawChecker(drawing: Drawing): string {
  const { recipe, cell, W, H, bend, extra, noiseX, noiseY } = drawing
  const amplitude = (bend + extra * 0.4) * cell * 0.45
  const uneven = recipe.random ? cell * 0.3 : 0
  // The shift depends on the undistorted point alone, so squares that meet at a corner move it to
  // the same spot.
  const move = (point: Point) => {
    const bent = warp(drawing, point, amplitude)
    return { x: bent.x + uneven * noiseX(point.x, 0), y: bent.y + uneven * noiseY(0, point.y) }
  }
  let squares = ''
  // One square beyond each edge; the noise repeats with the tile, so both sides meet.
  for (let row = -1; row <= Math.round(H / cell); row += 1) {
    for (let column = -1; column <= Math.round(W / cell); column += 1) {
      // Leaves out every other square. Halving the even sum gives whole turns, so squares on one
      // diagonal share an ink: row 0, column 2 and row 1, column 1 both have turn 1.
      if ((row + column) % 2 !== 0) continue
      const outline = squareOutline(column * cell, row * cell, cell).map(move)
      squares += `<path d="${polygonPath(outline)}" fill="${turnInk(drawing, (row + column) / 2)}"/>`
    }
  }
  return squares
}

/** Clockwise from the top left corner, each edge with five points between its corners. */
function squareOutline(x: number, y: number, side: number): Point[] {
  // The step at the full side is left out because the next edge starts with that corner; the
  // outline has 24 points.
  const steps = [0, 1, 2, 3, 4, 5].map((step) => (step / 6) * side)
  return [
    ...steps.map((along) => ({ x: x + along, y })),
    ...steps.map((along) => ({ x: x + side, y: y + along })),
    ...steps.map((along) => ({ x: x + side - along, y: y + side })),
    ...steps.map((along) => ({ x, y: y + side - along })),
  ]
}

function drawTerrazzo(drawing: Drawing): string {
  const { recipe, random, organic, size, W, H } = drawing
  const pitch = (size / Math.sqrt(2.4)) * Math.sqrt(1 + recipe.gap)
  // Rounded to whole columns and rows, so the cells fill the tile exactly and the real spacing
  // differs a little from `pitch`.
  const columns = Math.max(1, Math.round(W / pitch))
  const rows = Math.max(1, Math.round(H / pitch))
  let chips = ''
  for (let index = 0; index < columns * rows; index += 1) {
    // One chip per cell, shifted by at most 0.45 of it, so its centre stays inside.
    const center = {
      x: (((index % columns) + 0.5 + (random() - 0.5) * 0.9) * W) / columns,
      y: ((Math.floor(index / columns) + 0.5 + (random() - 0.5) * 0.9) * H) / rows,
    }
    // About 6 in 100 chips are large; the rest have a radius between 0.18 and 0.48 of the size.
    const radius = random() < 0.06 ? size * 0.8 : size * (0.18 + random() * 0.3)
    const corners = 4 + Math.floor(random() * 3)
    let angle = random() * 2 * Math.PI
    const outline = Array.from({ length: corners }, () => {
      angle += ((2 * Math.PI) / corners) * (1 + (random() - 0.5) * (0.3 + organic))
      // The lower limit matters at high organic amounts: at 2 the factor could otherwise fall to
      // -0.05 and put a corner on the opposite side.
      const reach = radius * Math.max(0.12, 1 - (0.15 + organic * 0.45) * random())
      return { x: Math.cos(angle) * reach * 1.25, y: Math.sin(angle) * reach }
    })
    const d = polygonPath(outline)
    const turn = decimal(random() * 360)
    const ink = pickInk(drawing)
    // The reach of 1.3 radii covers the outline's stretch of 1.25 at whatever angle the chip is
    // turned.
    chips += drawing.mark(
      center,
      radius * 1.3,
      (at) => `<path d="${d}" fill="${ink}" transform="${translate(at)} rotate(${turn})"/>`,
    )
  }
  return chips
}
