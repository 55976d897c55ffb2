import { decimal } from '#shared/brands/patterns/pattern-paths.ts'

/** Pieces of SVG path data. */
export type Pair = readonly [x: number, y: number]

export function at(...[x, y]: Pair): string {
  return `${decimal(x)} ${decimal(y)}`
}

export function polygon(points: readonly Pair[]): string {
  return `M${points.map((point) => at(...point)).join(' L')} Z`
}

/** From where the path stands, with two control points. */
export function curve(...points: [Pair, Pair, Pair]): string {
  return `C${points.map((point) => at(...point)).join(', ')}`
}

/** Clockwise, by the shorter way. */
export function arc(radii: Pair, to: Pair): string {
  return `A${at(...radii)} 0 0 1 ${at(...to)}`
}

export function ellipse([x, y]: Pair, radii: Pair): string {
  const [left, right]: Pair[] = [
    [x - radii[0], y],
    [x + radii[0], y],
  ] as const
  return `M${at(...left)} ${arc(radii, right)} ${arc(radii, left)} Z`
}
