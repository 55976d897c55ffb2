/*
 * Draws the outline of a named shape as path data, in a box whose top left corner is 0 0 and whose
 * y grows downwards. `socialShapePath` looks the shape up in a table of functions, which work out
 * corners or control points from width and height and leave the path syntax mostly to the helpers
 * of the paths module.
 */
import { decimal } from '#shared/brands/patterns/pattern-paths.ts'
import { arc, at, curve, ellipse, type Pair, polygon } from './social-paths.ts'
import type { SocialShapeLayer } from './social-template.ts'

type Shape = SocialShapeLayer['shape']

/** The outline of a shape that fills a box, as SVG path data. `radius` is a share of the box's shorter side. */
export function socialShapePath(shape: Shape, w: number, h: number, radius = 0): string {
  // A shape that the table doesn't know is drawn as a rectangle. Only `rect` uses the radius.
  return (OUTLINES[shape] ?? OUTLINES.rect)(w, h, radius)
}

const OUTLINES: Record<Shape, (w: number, h: number, radius: number) => string> = {
  // From share to drawing units: 0.1 in a box of 400 by 200 is a radius of 20.
  rect: (w, h, radius) => roundedRectangle(w, h, radius * Math.min(w, h)),
  ellipse: (w, h) => ellipse([w / 2, h / 2], [w / 2, h / 2]),
  pill: (w, h) => roundedRectangle(w, h, Math.min(w, h) / 2),
  arch: (w, h) => {
    // The same share as `PICTURE_ARCH_RISE`, but written out here: a change to one doesn't reach
    // the other.
    const shoulder = 0.32 * h
    return `M${at(0, shoulder)} ${arc([w / 2, shoulder], [w, shoulder])} L${at(w, h)} L${at(0, h)} Z`
  },
  triangle: (w, h) =>
    polygon([
      [w / 2, 0],
      [w, h],
      [0, h],
    ]),
  diamond: (w, h) =>
    polygon([
      [w / 2, 0],
      [w, h / 2],
      [w / 2, h],
      [0, h / 2],
    ]),
  chevron: (w, h) =>
    polygon([
      [0, 0],
      [w / 2, h / 3],
      [w, 0],
      [w, (h * 2) / 3],
      [w / 2, h],
      [0, (h * 2) / 3],
    ]),
  cross: (w, h) => crossOutline([0, w / 3, (w * 2) / 3, w], [0, h / 3, (h * 2) / 3, h]),
  star: (w, h) => starOutline(w, h, 5, 0.5),
  burst: (w, h) => starOutline(w, h, 12, 0.76),
  blob: (w, h) => smoothLoop(pointsAround(w, h, [1, 0.86, 0.97, 0.82, 1, 0.88, 0.93])),
  // The lower edge mirrors the upper one, so the band swells and narrows. Control points lie a
  // quarter of the height off each edge's middle line, but the curve goes only about 0.29 of that
  // way.
  wave: (w, h) => {
    const [step, quarter] = [h / 4, w / 4]
    return [
      `M${at(0, step)}`,
      curve([quarter, 0], [quarter, 2 * step], [w / 2, step]),
      curve([w - quarter, 0], [w - quarter, 2 * step], [w, step]),
      `L${at(w, h - step)}`,
      curve([w - quarter, h - 2 * step], [w - quarter, h], [w / 2, h - step]),
      curve([quarter, h - 2 * step], [quarter, h], [0, h - step]),
      'Z',
    ].join(' ')
  },
}

function roundedRectangle(w: number, h: number, radius: number): string {
  // At most half of either side, or opposite corners would overlap: 30 in a box of 100 by 40
  // becomes 20.
  const r = Math.max(0, Math.min(radius, w / 2, h / 2))
  if (r === 0) return `M0 0 H${decimal(w)} V${decimal(h)} H0 Z`
  // Has to run clockwise, as `arc` does; the other way round the corners would bend inwards.
  return [
    `M${at(r, 0)} H${decimal(w - r)} ${arc([r, r], [w, r])}`,
    `V${decimal(h - r)} ${arc([r, r], [w - r, h])}`,
    `H${decimal(r)} ${arc([r, r], [0, h - r])}`,
    `V${decimal(r)} ${arc([r, r], [r, 0])} Z`,
  ].join(' ')
}

type Thirds = readonly [start: number, third: number, twoThirds: number, end: number]

function crossOutline([x0, x1, x2, x3]: Thirds, [y0, y1, y2, y3]: Thirds): string {
  const top: Pair[] = [
    [x1, y0],
    [x2, y0],
    [x2, y1],
    [x3, y1],
  ]
  const bottom: Pair[] = [
    [x3, y2],
    [x2, y2],
    [x2, y3],
    [x1, y3],
    [x1, y2],
    [x0, y2],
    [x0, y1],
    [x1, y1],
  ]
  return polygon([...top, ...bottom])
}

/** `inner` is how far out the corners between the points lie. */
function starOutline(w: number, h: number, points: number, inner: number): string {
  // Even corners are the points, so the first one is at the top.
  const reach = Array.from({ length: points * 2 }, (_, corner) => (corner % 2 === 0 ? 1 : inner))
  return polygon(pointsAround(w, h, reach))
}

/** Evenly around the middle of the box, from the top on. `reach` says how far out each of them lies. */
function pointsAround(w: number, h: number, reach: readonly number[]): Pair[] {
  return reach.map((share, index) => {
    // The quarter turn taken off moves the start from the right to the top: four full reaches in a
    // box of 100 by 100 begin with [50, 0], [100, 50].
    const angle = (index / reach.length - 0.25) * 2 * Math.PI
    return [(w / 2) * (1 + Math.cos(angle) * share), (h / 2) * (1 + Math.sin(angle) * share)]
  })
}

/** A closed curve through all the points, without a corner. */
function smoothLoop(points: readonly Pair[]): string {
  // Wraps around at both ends: -1 is the last point, and an index equal to the length is the
  // first.
  const point = (index: number): Pair => points.at(index % points.length) ?? [0, 0]
  const curves = points.map((from, index) => {
    const [before, to, after] = [point(index - 1), point(index + 1), point(index + 2)]
    // Both control points next to a point lie on one line through it, parallel to the line between
    // its neighbours and a sixth as long on either side. That keeps the joints smooth.
    return curve(
      [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6],
      [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6],
      to,
    )
  })
  return `M${at(...point(0))} ${curves.join(' ')} Z`
}
