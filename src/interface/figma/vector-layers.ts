import {
  type Item,
  type Line,
  linesOf,
  type PathItem,
  type Scope,
  withGeometry,
} from '#interface/brands/logo-mark/geometry.ts'
import type { FigmaDomFrame, FigmaDomPoint, FigmaDomSubpath, FigmaDomVector } from '#shared/figma/dom-tree.ts'
import type { FigmaColor } from '#shared/figma/message.ts'
import { oneOf } from '#shared/records.ts'

/** Figma draws nothing that is flat. */
const MIN_SIDE = 0.01

/** From a drawing's own units to its place in the frame. */
interface View {
  x: number
  y: number
  scaleX: number
  scaleY: number
}

/** A drawing as paths that can be changed; null for one without any. */
export async function vectorLayer(
  svg: SVGSVGElement,
  box: FigmaDomFrame['box'],
): Promise<FigmaDomFrame | null> {
  const { x, y, width, height } = svg.viewBox.baseVal
  const view = { x, y, scaleX: width > 0 ? box.w / width : 1, scaleY: height > 0 ? box.h / height : 1 }
  const copy = svg.cloneNode(true) as SVGSVGElement
  // Without a size of its own the drawing keeps its units.
  for (const name of ['viewBox', 'width', 'height']) copy.removeAttribute(name)
  const markup = new XMLSerializer().serializeToString(copy)
  const children = await withGeometry((scope) => {
    const drawing = scope.project.importSVG(markup, { expandShapes: true, applyMatrix: false })
    return pathLayers(scope, drawing, view, 1)
  })
  if (!children || children.length === 0) return null
  return { kind: 'frame', name: svg.dataset['figmaName'] || 'Vector', box, opacity: 1, clip: true, children }
}

/** `opacity` is that of the groups around it. */
function pathLayers(scope: Scope, item: Item, view: View, opacity: number): FigmaDomVector[] {
  if (item.clipMask || !item.visible) return []
  const shown = opacity * item.opacity
  if (item instanceof scope.PathItem) return pathLayer(scope, item, view, shown)
  return (item.children ?? []).flatMap((child) => pathLayers(scope, child, view, shown))
}

function pathLayer(scope: Scope, item: PathItem, view: View, opacity: number): FigmaDomVector[] {
  const lines = item instanceof scope.Path ? [item] : item instanceof scope.CompoundPath ? linesOf(item) : []
  const subpaths = lines.map((line) => readLine(line, view)).filter(({ points }) => points.length > 1)
  const fill = readPaint(item.fillColor, opacity)
  const stroke = readStroke(item, view, opacity)
  if (subpaths.length === 0 || !(fill || stroke)) return []
  const points = subpaths.flatMap((subpath) => subpath.points)
  const xs = points.flatMap(({ x, ix, ox }) => [x, x + ix, x + ox])
  const ys = points.flatMap(({ y, iy, oy }) => [y, y + iy, y + oy])
  const [left, top] = [least(xs), least(ys)]
  return [
    {
      kind: 'vector',
      name: item.name || (item instanceof scope.Path ? 'Path' : 'Shape'),
      box: { x: left, y: top, w: Math.max(MIN_SIDE, most(xs) - left), h: Math.max(MIN_SIDE, most(ys) - top) },
      opacity: 1,
      subpaths: subpaths.map(({ closed, points: own }) => ({
        closed,
        points: own.map((point) => ({ ...point, x: point.x - left, y: point.y - top })),
      })),
      evenOdd: item.fillRule === 'evenodd',
      ...(fill && { fill }),
      ...(stroke && { stroke }),
    },
  ]
}

/** A drawing can have more points than a call takes arguments. */
function least(values: readonly number[]): number {
  return values.reduce((a, b) => Math.min(a, b), Infinity)
}

function most(values: readonly number[]): number {
  return values.reduce((a, b) => Math.max(a, b), -Infinity)
}

function readLine(line: Line, { x: left, y: top, scaleX, scaleY }: View): FigmaDomSubpath {
  const matrix = line.globalMatrix
  const place = (point: paper.Point) => {
    const { x, y } = matrix.transform(point)
    return { x: (x - left) * scaleX, y: (y - top) * scaleY }
  }
  const points = line.segments.map(({ point, handleIn, handleOut }): FigmaDomPoint => {
    const anchor = place(point)
    const [inward, outward] = [place(point.add(handleIn)), place(point.add(handleOut))]
    return {
      ...anchor,
      ix: inward.x - anchor.x,
      iy: inward.y - anchor.y,
      ox: outward.x - anchor.x,
      oy: outward.y - anchor.y,
    }
  })
  return { closed: line.closed, points }
}

function readPaint(color: paper.Color | null, opacity: number): FigmaColor | null {
  const alpha = (color?.alpha ?? 0) * opacity
  return color && alpha > 0 ? { r: color.red, g: color.green, b: color.blue, a: alpha } : null
}

function readStroke(
  item: PathItem,
  { scaleX, scaleY }: View,
  opacity: number,
): FigmaDomVector['stroke'] | null {
  const color = readPaint(item.strokeColor, opacity)
  if (!color || item.strokeWidth <= 0) return null
  const { a, b, c, d } = item.globalMatrix
  return {
    color,
    width: item.strokeWidth * Math.sqrt(Math.abs(a * d - b * c)) * Math.sqrt(scaleX * scaleY),
    cap: oneOf(item.strokeCap, ['round', 'square'], 'butt'),
    join: oneOf(item.strokeJoin, ['round', 'bevel'], 'miter'),
  }
}
