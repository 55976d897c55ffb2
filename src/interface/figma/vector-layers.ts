import {
  type Item,
  type Line,
  linesOf,
  type PathItem,
  type Scope,
  withGeometry,
} from '#interface/brands/logo-mark/geometry.ts'
import { MAX_SUBPATH_POINTS, MAX_SUBPATHS, MAX_VECTOR_POINTS } from '#shared/figma/dom-sanitizer.ts'
import type { FigmaDomFrame, FigmaDomPoint, FigmaDomSubpath, FigmaDomVector } from '#shared/figma/dom-tree.ts'
import type { FigmaColor } from '#shared/figma/message.ts'
import { oneOf } from '#shared/records.ts'
import { nextTurn } from './next-turn.ts'

/** Figma draws nothing that is flat. */
const MIN_SIDE = 0.01

/** From a drawing's own units to its place in the frame. */
interface View {
  x: number
  y: number
  scaleX: number
  scaleY: number
}

/** More shapes than this are slow to read here, and nobody could work with them there. */
const MAX_SHAPES = 12_000
const MAX_LAYERS = 500
/** The sine of an angle that is none. */
const STRAIGHT = 1e-6
/** A page shows two patterns at most, and nothing else in paths. */
const MAX_POINTS = MAX_VECTOR_POINTS / 2

/** The drawings on a page that Figma gets as paths; null for one without any. */
export type Vectors = ReadonlyMap<Element, FigmaDomFrame | null>

/**
 * Reads them before the page is measured. One that is too dense loses its `data-figma-vector`, by which the page can
 * say so, and goes as a picture.
 */
export async function readVectors(page: HTMLElement): Promise<Vectors> {
  const vectors = new Map<Element, FigmaDomFrame | null>()
  for (const image of page.querySelectorAll<HTMLImageElement>('img[data-figma-vector]')) {
    await nextTurn()
    const vector = await readVector(image)
    if (vector === 'tooDense') delete image.dataset['figmaVector']
    else vectors.set(image, vector)
  }
  await nextTurn()
  return vectors
}

async function readVector(image: HTMLImageElement): Promise<FigmaDomFrame | null | 'tooDense'> {
  const drawing = parseDrawing(image.src)
  if (drawing.querySelectorAll('*').length > MAX_SHAPES || hasTooManyBends(drawing)) return 'tooDense'
  const { width: w, height: h } = image.getBoundingClientRect()
  const [x = 0, y = 0, width = w, height = h] = drawing.getAttribute('viewBox')?.split(' ').map(Number) ?? []
  // Without a size of its own the drawing keeps its units.
  for (const name of ['viewBox', 'width', 'height']) drawing.removeAttribute(name)
  const shapes = await withGeometry((scope) => {
    const item = scope.project.importSVG(drawing as SVGElement, { expandShapes: true, applyMatrix: false })
    return shapesIn(scope, item, { x, y, scaleX: w / width, scaleY: h / height }, 1)
  })
  if (!shapes || shapes.length === 0) return null
  const subpaths = shapes.flatMap((shape) => shape.subpaths)
  const points = subpaths.reduce((sum, subpath) => sum + subpath.points.length, 0)
  const isTooLong = subpaths.some((subpath) => subpath.points.length > MAX_SUBPATH_POINTS)
  if (shapes.length > MAX_LAYERS || points > MAX_POINTS || isTooLong) return 'tooDense'
  const name = image.dataset['figmaName'] || 'Vector'
  const box = { x: 0, y: 0, w, h }
  return { kind: 'frame', name, box, opacity: 1, clip: true, children: shapes.map(shapeLayer) }
}

/**
 * As XML that knows nothing of styles: of shapes that can have some, the geometry library asks the browser for twenty
 * each, which takes longer than all else.
 */
function parseDrawing(address: string): Element {
  const markup = decodeURIComponent(address.slice(address.indexOf(',') + 1))
  const plain = markup.replace(' xmlns="http://www.w3.org/2000/svg"', ' fill="#000"')
  return new DOMParser().parseFromString(plain, 'text/xml').documentElement
}

/** Told by its text alone: to read such a drawing takes the window's time for seconds. */
function hasTooManyBends(drawing: Element): boolean {
  let all = 0
  for (const path of drawing.querySelectorAll('path')) {
    for (const line of (path.getAttribute('d') ?? '').split('M')) {
      const bends = countBends(line)
      if (bends > MAX_SUBPATH_POINTS) return true
      all += bends
    }
  }
  return all > MAX_POINTS
}

/** Corners between straight pieces. Points between two pieces of one direction don't count: they will be left out. */
function countBends(line: string): number {
  let bends = 0
  let [fromX, fromY, stepX, stepY] = [NaN, NaN, NaN, NaN]
  for (const point of line.split('L')) {
    const [x = NaN, y = NaN] = point.split(' ').map(Number)
    const [alongX, alongY] = [x - fromX, y - fromY]
    const turn = Math.abs(stepX * alongY - stepY * alongX)
    if (turn > STRAIGHT * Math.hypot(stepX, stepY) * Math.hypot(alongX, alongY)) bends += 1
    ;[fromX, fromY, stepX, stepY] = [x, y, alongX, alongY]
  }
  return bends
}

/** Measured from the drawing's corner. */
type Shape = Pick<FigmaDomVector, 'name' | 'subpaths' | 'fill' | 'evenOdd' | 'stroke'>

/** `opacity` is that of the groups around it. */
function shapesIn(scope: Scope, item: Item, view: View, opacity: number): Shape[] {
  if (item.clipMask || !item.visible) return []
  const shown = opacity * item.opacity
  if (item instanceof scope.PathItem) return readShape(scope, item, view, shown)
  const placed = (item.children ?? []).flatMap((child) => {
    const shapes = shapesIn(scope, child, view, shown)
    return shapes.length > 0 ? [{ shapes, bounds: child.strokeBounds }] : []
  })
  return joinAlike(placed)
}

/** Shapes that only touch don't lie over each other. */
const TOUCH = 0.01

/**
 * Shapes of one colour become one layer: a pattern has thousands. What lies over another shape stays over it: it joins
 * only a layer above all that it covers.
 */
function joinAlike(placed: readonly { shapes: Shape[]; bounds: paper.Rectangle }[]): Shape[] {
  const layers: (Shape & { paint: string })[] = []
  const under: { left: number; right: number; top: number; bottom: number; layer: number }[] = []
  for (const { shapes, bounds } of placed) {
    const { left, right, top, bottom } = bounds
    let lowest = 0
    for (const other of under) {
      if (
        other.layer >= lowest &&
        other.left < right - TOUCH &&
        left < other.right - TOUCH &&
        other.top < bottom - TOUCH &&
        top < other.bottom - TOUCH
      ) {
        lowest = other.layer + 1
      }
    }
    for (const shape of shapes) {
      const paint = JSON.stringify([shape.fill, shape.evenOdd, shape.stroke])
      const layer = layers.findIndex(
        (known, index) =>
          index >= lowest &&
          known.paint === paint &&
          known.subpaths.length + shape.subpaths.length <= MAX_SUBPATHS,
      )
      if (layer === -1) layers.push({ ...shape, subpaths: [...shape.subpaths], paint })
      else layers[layer]!.subpaths.push(...shape.subpaths)
      lowest = layer === -1 ? layers.length - 1 : layer
      under.push({ left, right, top, bottom, layer: lowest })
      // Those of one group lie in its own order.
      lowest += 1
    }
  }
  return layers
}

function readShape(scope: Scope, item: PathItem, view: View, opacity: number): Shape[] {
  const lines = item instanceof scope.Path ? [item] : item instanceof scope.CompoundPath ? linesOf(item) : []
  const subpaths = lines.map((line) => readLine(line, view)).filter(({ points }) => points.length > 1)
  const fill = readPaint(item.fillColor, opacity)
  const stroke = readStroke(item, view, opacity)
  if (subpaths.length === 0 || !(fill || stroke)) return []
  return [
    {
      name: item.name || (item instanceof scope.Path ? 'Path' : 'Shape'),
      subpaths,
      evenOdd: item.fillRule === 'evenodd',
      ...(fill && { fill }),
      ...(stroke && { stroke }),
    },
  ]
}

function shapeLayer({ name, subpaths, fill, evenOdd, stroke }: Shape): FigmaDomVector {
  const points = subpaths.flatMap((subpath) => subpath.points)
  const xs = points.flatMap(({ x, ix, ox }) => [x, x + ix, x + ox])
  const ys = points.flatMap(({ y, iy, oy }) => [y, y + iy, y + oy])
  const [left, top] = [least(xs), least(ys)]
  return {
    kind: 'vector',
    name,
    box: { x: left, y: top, w: Math.max(MIN_SIDE, most(xs) - left), h: Math.max(MIN_SIDE, most(ys) - top) },
    opacity: 1,
    subpaths: subpaths.map(({ closed, points: own }) => ({
      closed,
      points: own.map((point) => ({ ...point, x: point.x - left, y: point.y - top })),
    })),
    evenOdd,
    ...(fill && { fill }),
    ...(stroke && { stroke }),
  }
}

/** A drawing can have more points than a call takes arguments. */
function least(values: readonly number[]): number {
  return values.reduce((a, b) => Math.min(a, b), Infinity)
}

function most(values: readonly number[]): number {
  return values.reduce((a, b) => Math.max(a, b), -Infinity)
}

function readLine(line: Line, { x: left, y: top, scaleX, scaleY }: View): FigmaDomSubpath {
  // Points on a straight line are of no use.
  line.reduce({ simplify: true })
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
