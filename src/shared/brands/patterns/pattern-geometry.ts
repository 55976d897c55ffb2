import { LATTICE_MOTIFS, type PatternLayout, type PatternRecipe, SHAPE_BLOB } from './pattern-recipes.ts'

/** The side, in pattern units, of a tile that repeats an irregular placement. */
const SUPERTILE_TARGET = 360
const MAX_REPEATS = 12

export interface PatternGeometry {
  size: number
  /** A lattice cell's sides. */
  cell: number
  cellY: number
  /** The tile's sides. */
  W: number
  H: number
  cols: number
  rows: number
}

/** How large one seamless tile is, and how many cells it holds. */
export function geometry(recipe: PatternRecipe): PatternGeometry {
  const { motif, layout, organic, rotate, colors } = recipe
  const size = Math.max(4, recipe.size)
  const cell = size * (1 + Math.max(0, recipe.gap))
  const cellY = motif === 'dashes' ? cell / 2 : cell
  const onLattice = LATTICE_MOTIFS.includes(motif)
  const baseW = motif === 'checker' || (onLattice && layout === 'half-drop') ? cell * 2 : cell
  const baseH = motif === 'checker' || (onLattice && layout === 'brick') ? cellY * 2 : cellY
  // The inks of stripes and squares take turns: a tile holds whole turns.
  const cycled = motif === 'lines' || motif === 'checker'
  const cycle = cycled ? Math.max(1, colors.length) : 1
  const irregular =
    recipe.random ||
    motif === 'terrazzo' ||
    motif === 'lines' ||
    (motif === 'dots' && recipe.sides >= SHAPE_BLOB) ||
    (colors.length > 1 && !cycled)
  let across = multipleOf(motif === 'checker' ? cycle : 1, repeatsFor(baseW, organic, irregular))
  let down = multipleOf(cycle, repeatsFor(baseH, organic, irregular))
  const square = Math.abs(baseW * across - baseH * down) <= 1e-6
  if (!square && rotate % 90 > 1e-6) {
    // A square tile has exact repeats at many angles.
    const unit = Math.max(baseW, baseH * cycle)
    const side = unit * Math.ceil(Math.max(baseW * across, baseH * down) / unit - 1e-9)
    across = Math.round(side / baseW)
    down = Math.round(side / baseH)
  }
  const [W, H] = [baseW * across, baseH * down]
  return { size, cell, cellY, W, H, cols: Math.round(W / cell), rows: Math.round(H / cellY) }
}

export function repeatsFor(side: number, organic: number, irregular: boolean): number {
  if (organic === 0 && !irregular) return 1
  return Math.min(MAX_REPEATS, Math.max(1, Math.round(SUPERTILE_TARGET / side)))
}

function multipleOf(cycle: number, repeats: number): number {
  return Math.ceil(repeats / cycle) * cycle
}

export interface Point {
  x: number
  y: number
}

/** The centres of the marks, row by row. */
export function lattice(
  layout: PatternLayout,
  cellWidth: number,
  cellHeight: number,
  columns: number,
  rows: number,
): Point[] {
  return Array.from({ length: rows * columns }, (_, index) => {
    const [row, column] = [Math.floor(index / columns), index % columns]
    const shiftX = layout === 'brick' && row % 2 === 1 ? 0.5 : 0
    const shiftY = layout === 'half-drop' && column % 2 === 1 ? 0.5 : 0
    return { x: (column + 0.5 + shiftX) * cellWidth, y: (row + 0.5 + shiftY) * cellHeight }
  })
}
