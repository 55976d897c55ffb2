import type paper from 'paper/dist/paper-core.js'
import sharp from 'sharp'
import { BLACK, WHITE } from '#shared/media/logo-svg.ts'
import { readAttrFromOpenTag, rewriteSvgBlocks, splitSvgRoot } from '#shared/svg-text.ts'
import { drawSvg } from './draw-svg.ts'

/** The render check draws both versions at this size. */
const CHECK_EDGE = 512
const MIN_AGREEMENT = 0.985
const MAX_SHAPES = 600
const MAX_PATH_DATA = 400_000

const METADATA = /<(metadata)\b[^<>]*(?<!\/)>/gi
const IGNORED_BLOCKS = /<(metadata|title|desc)\b[^<>]*(?<!\/)>|<!--/gi
/** What hides a part of a shape or lets others shine through. */
const VEILS = ['opacity', 'fill-opacity', 'clip-path', 'mask', 'filter']
/** Set on the root, these change every shape. */
const PAINT_PROPS = ['fill', 'fill-rule', 'stroke', ...VEILS]

export interface LogoShape {
  /** Path data. */
  d: string
  /** Black adds to the logo, white cuts out of it. */
  ink: boolean
  fillRule: string
  transform: string | null
}

/**
 * Turns a stack of black and white shapes into one black shape with the white ones cut out. What can't be
 * flattened, or would look different, comes back as it was.
 */
export async function flattenLogoSvg(svg: string): Promise<string> {
  try {
    const root = splitSvgRoot(svg)
    const shapes = root && readShapes(root.open, root.body)
    if (!shapes || (shapes.length === 1 && shapes[0]?.ink)) return svg
    const ink = await resolveInk(shapes)
    if (!ink) return svg
    const path = `<path fill="${BLACK}" fill-rule="${ink.fillRule}" d="${ink.d}"/>`
    const flat = root.open + firstMetadata(root.body) + path + root.close + root.tail
    return (await rendersAlike(flat, svg)) ? flat : svg
  } catch {
    return svg
  }
}

/** Null for a logo with anything but plain black and white paths. */
export function readShapes(rootTag: string, body: string): LogoShape[] | null {
  if (PAINT_PROPS.some((name) => readPaint(rootTag, name))) return null
  const shapes: LogoShape[] = []
  let pathData = 0
  for (const [tag, name = ''] of rewriteSvgBlocks(body, IGNORED_BLOCKS, () => '').matchAll(
    /<([a-z][^\s/<>]*)[^<>]*>/gi,
  )) {
    if (/^<g\s*\/?>$/i.test(tag)) continue
    if (name.toLowerCase() !== 'path' || VEILS.some((veil) => readPaint(tag, veil))) return null
    if ((readPaint(tag, 'stroke') ?? 'none').toLowerCase() !== 'none') return null
    const fill = (readPaint(tag, 'fill') ?? BLACK).toLowerCase()
    if (fill !== BLACK && fill !== WHITE) return null
    const d = readAttrFromOpenTag(tag, 'd')
    if (!d) continue
    pathData += d.length
    if (shapes.length === MAX_SHAPES || pathData > MAX_PATH_DATA) return null
    shapes.push({
      d,
      ink: fill === BLACK,
      fillRule: (readPaint(tag, 'fill-rule') ?? 'nonzero').toLowerCase(),
      transform: readAttrFromOpenTag(tag, 'transform'),
    })
  }
  return shapes.length > 0 ? shapes : null
}

/** A style wins over the attribute of the same name. */
function readPaint(tag: string, name: string): string | null {
  const style = readAttrFromOpenTag(tag, 'style') ?? ''
  const declared = new RegExp(String.raw`(?:^|;)\s*${name}\s*:([^;]*)`, 'i').exec(style)?.[1]?.trim()
  return declared || readAttrFromOpenTag(tag, name)
}

/** Unites the black shapes in their order, with each white one cut out of those below it. */
export async function resolveInk(shapes: LogoShape[]): Promise<{ d: string; fillRule: string } | null> {
  // Loaded when first needed: the start of the studio would wait for it.
  const { default: geometry } = await import('paper/dist/paper-core.js')
  const scope = new geometry.PaperScope()
  scope.setup(new scope.Size(1, 1))
  try {
    let ink: paper.PathItem | null = null
    for (const shape of shapes) {
      const matrix = shape.transform === null ? null : toMatrix(shape.transform)
      if (shape.transform !== null && !matrix) return null
      const path: paper.PathItem = new scope.CompoundPath({ pathData: shape.d, insert: false })
      path.fillRule = shape.fillRule === 'evenodd' ? 'evenodd' : 'nonzero'
      if (matrix) path.transform(new scope.Matrix(matrix))
      if (shape.ink) ink = ink ? ink.unite(path, { insert: false }) : path
      else ink &&= ink.subtract(path, { insert: false })
    }
    return ink && !ink.isEmpty() ? { d: ink.pathData, fillRule: ink.fillRule || 'nonzero' } : null
  } catch {
    return null
  } finally {
    scope.project.remove()
  }
}

type Affine = [a: number, b: number, c: number, d: number, e: number, f: number]

/** Only a single move or a single matrix. */
export function toMatrix(transform: string): Affine | null {
  const [, name = '', list = ''] = /^(translate|matrix)\(([^()]*)\)$/i.exec(transform) ?? []
  const numbers = list
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  if (!name || !numbers.every(Number.isFinite)) return null
  if (name.toLowerCase() === 'matrix') return numbers.length === 6 ? (numbers as Affine) : null
  const [x = 0, y = 0] = numbers
  return [1, 0, 0, 1, x, y]
}

function firstMetadata(body: string): string {
  const blocks: string[] = []
  rewriteSvgBlocks(body, METADATA, (block) => {
    blocks.push(block)
    return block
  })
  return blocks[0] ?? ''
}

export async function rendersAlike(a: string, b: string): Promise<boolean> {
  const [inkA, inkB] = await Promise.all([renderInk(a), renderInk(b)])
  let both = 0
  let either = 0
  for (const [index, isInk] of inkA.entries()) {
    both += isInk & inkB[index]!
    either += isInk | inkB[index]!
  }
  return either > 0 && both / either >= MIN_AGREEMENT
}

/** One for each dark pixel. */
async function renderInk(svg: string): Promise<Uint8Array> {
  const size = { width: CHECK_EDGE, height: CHECK_EDGE, fit: 'fill' } as const
  const { data, width, height } = await drawSvg({ svg: Buffer.from(svg), size })
  const gray = await sharp(data, { raw: { width, height, channels: 4 } })
    .flatten({ background: WHITE })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  return Uint8Array.from(gray, (value) => Number(value < 128))
}
