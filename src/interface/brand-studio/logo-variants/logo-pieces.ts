import { buildLogoMark } from '#interface/brands/logo-mark/build-logo-mark.ts'
import { type Line, linesOf, readOutline, withGeometry } from '#interface/brands/logo-mark/geometry.ts'
import { logoLockups } from '#interface/brands/logo-mark/logo-lockups.ts'
import type { Box, VectorLogoMark } from '#interface/brands/logo-mark/logo-mark.ts'
import { BLACK, normalizeLogoSvg, WHITE } from '#shared/media/logo-svg.ts'
import { escapeXmlAttribute, readAttrFromOpenTag, rewriteSvgBlocks } from '#shared/svg-text.ts'

/** Against the area of the logo's box: what is smaller is a speck. */
const MIN_AREA = 0.000_001

/** A filled shape with its holes: a letter, a dot, a part of the symbol. */
export interface LogoPiece {
  /** Path data. */
  d: string
  part: 'symbol' | 'wordmark' | null
}

export interface LogoPieces {
  box: Box
  /** A piece is known by its place in this list. */
  pieces: LogoPiece[]
}

/** What is at least this bright is paper that shows through the logo. */
const PAPER_FROM = 245
const GRADIENTS = /<(linearGradient|radialGradient)\b[^<>]*>/gi

/** Null for a logo that has no plain outlines. */
export async function splitLogoPieces(svg: string): Promise<LogoPieces | null> {
  // The colours don't matter here: they are about to be chosen anew.
  const plain = rewriteSvgBlocks(svg, GRADIENTS, () => '').replaceAll(/url\(#[^()]*\)/g, BLACK)
  const mark =
    (await traceInk(normalizeLogoSvg(plain, PAPER_FROM))) ??
    // A logo for dark grounds, which may bring its ground along.
    (await traceInk(normalizeLogoSvg(plain, 0).replaceAll(WHITE, BLACK)))
  if (!mark) return null
  const { symbol, wordmark } = (await logoLockups(mark)) ?? {}
  const isSplit = symbol?.kind === 'vector' && wordmark?.kind === 'vector'
  return logoPieces(mark, isSplit ? { symbol: symbol.box, wordmark: wordmark.box } : null)
}

async function traceInk(svg: string): Promise<VectorLogoMark | null> {
  const mark = await buildLogoMark({ svg })
  return mark?.kind === 'vector' ? mark : null
}

interface Shape {
  line: Line
  area: number
  inside: Point
}

type Point = Line['interiorPoint']

/** Symbol and name never overlap, so their boxes tell whose a piece is. */
export async function logoPieces(
  logo: Pick<VectorLogoMark, 'd' | 'fillRule' | 'box'>,
  parts: { symbol: Box; wordmark: Box } | null,
): Promise<LogoPieces | null> {
  const specks = logo.box.w * logo.box.h * MIN_AREA
  const pieces = await withGeometry((scope) =>
    joinHoles(
      linesOf(readOutline(scope, logo))
        .filter((line) => Math.abs(line.area) > specks)
        .map((line) => ({ line, area: Math.abs(line.area), inside: line.interiorPoint })),
    ).map(([shape, ...holes]): LogoPiece => ({
      d: [shape, ...holes].map(({ line }) => line.pathData).join(' '),
      part: parts && partAt(shape.inside, parts),
    })),
  )
  return pieces && pieces.length > 0 ? { box: logo.box, pieces } : null
}

/** Each filled shape with the holes in it. A shape in a hole is one of its own. */
function joinHoles(shapes: readonly Shape[]): [Shape, ...Shape[]][] {
  const around = new Map(shapes.map((shape) => [shape, shapes.filter((other) => surrounds(other, shape))]))
  const depth = (shape: Shape) => around.get(shape)?.length ?? 0
  const holes = Map.groupBy(
    shapes.filter((shape) => depth(shape) % 2 === 1),
    (hole) =>
      around
        .get(hole)
        ?.filter((outer) => depth(outer) === depth(hole) - 1)
        .toSorted((a, b) => a.area - b.area)[0],
  )
  return shapes.filter((shape) => depth(shape) % 2 === 0).map((shape) => [shape, ...(holes.get(shape) ?? [])])
}

function surrounds(outer: Shape, inner: Shape): boolean {
  return (
    outer.area > inner.area && outer.line.bounds.contains(inner.inside) && outer.line.contains(inner.inside)
  )
}

function partAt(point: Point, { symbol, wordmark }: { symbol: Box; wordmark: Box }): LogoPiece['part'] {
  if (boxHolds(symbol, point)) return 'symbol'
  return boxHolds(wordmark, point) ? 'wordmark' : null
}

function boxHolds({ x, y, w, h }: Box, point: Point): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h
}

/** The drawing as it is stored. Pieces without a colour are black. */
export function pieceSvg({ box, pieces }: LogoPieces, fills: readonly (string | undefined)[]): string {
  const paths = pieces.map(({ d }, number) => {
    const fill = escapeXmlAttribute(fills[number] ?? '#000000')
    return `<path data-piece="${number}" d="${d}" fill="${fill}" fill-rule="evenodd"/>`
  })
  const viewBox = [box.x, box.y, box.w, box.h].join(' ')
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${paths.join('')}</svg>`
}

/** The colours of a stored drawing by the number of their piece. */
export function pieceColors(svg: string): (string | undefined)[] {
  const colors: (string | undefined)[] = []
  for (const [tag] of svg.matchAll(/<path\b[^<>]*>/gi)) {
    const number = readAttrFromOpenTag(tag, 'data-piece') ?? ''
    const fill = readAttrFromOpenTag(tag, 'fill') ?? ''
    if (/^\d{1,5}$/.test(number) && /^#[\da-f]{3,8}$/i.test(fill)) colors[Number(number)] = fill
  }
  return colors
}
