import { arc, at, curve, ellipse, polygon } from './social-paths.ts'
import type { SocialPatternLayer } from './social-template.ts'

type Pattern = SocialPatternLayer['pattern']

/** What a pattern layer repeats across its frame. */
export interface SocialPatternTile {
  /** Of its edge, in drawing units. */
  size: number
  /** SVG path data. */
  d: string
  mode: 'fill' | 'stroke'
  /** 0 for filled tiles. */
  strokeWidth: number
}

/** Smaller tiles would be a grey mist that takes for ever to draw. */
const SMALLEST_TILE = 4

export function socialPatternTile(pattern: Pattern, size: number): SocialPatternTile {
  const edge = Math.max(SMALLEST_TILE, size)
  const { draw, line = 0 } = MOTIFS[pattern] ?? MOTIFS.stripes
  return { size: edge, d: draw(edge), mode: line ? 'stroke' : 'fill', strokeWidth: edge * line }
}

/** `line` is the width of a drawn line as a share of the tile; without one the motif is filled. */
const MOTIFS: Record<Pattern, { draw: (n: number) => string; line?: number }> = {
  stripes: { draw: (n) => rectangle(0, 0, n / 2, n) },
  dots: { draw: (n) => ellipse([n / 2, n / 2], [n / 6, n / 6]) },
  grid: { draw: (n) => `M0 0 L${at(n, 0)} M0 0 L${at(0, n)}`, line: 1 / 12 },
  checker: { draw: (n) => `${rectangle(0, 0, n / 2, n / 2)} ${rectangle(n / 2, n / 2, n, n)}` },
  waves: {
    draw: (n) => {
      const [start, middle, end] = [at(0, n / 2), [n / 2, n / 2], [n, n / 2]] as const
      return `M${start} ${curve([n / 4, 0], [n / 4, n], middle)} ${curve([(3 * n) / 4, 0], [(3 * n) / 4, n], end)}`
    },
    line: 1 / 10,
  },
  zigzag: { draw: (n) => `M${at(0, 0.75 * n)} L${at(n / 2, 0.25 * n)} L${at(n, 0.75 * n)}`, line: 1 / 10 },
  scallop: { draw: (n) => `M${at(0, n)} ${arc([n / 2, n / 2], [n, n])} Z` },
}

function rectangle(left: number, top: number, right: number, bottom: number): string {
  return polygon([
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ])
}
