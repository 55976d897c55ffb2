import { NAMED_COLORS } from '../named-colors.ts'
import {
  appendAttributes,
  escapeXmlAttribute,
  MASK_BLOCKS,
  MAX_LOGO_SVG_LENGTH,
  outsideBlocks,
  outsideDefinitions,
  readAttrFromOpenTag,
  readRootTag,
  readSvgViewBox,
  removeAttributes,
  rewriteAttributes,
  rewriteRootTag,
} from '../svg-text.ts'

/** Ink and paper of a two-tone logo: recolouring swaps exactly these two. */
export const BLACK = '#000000'
export const WHITE = '#ffffff'

/** The colours of the last recolouring, on the root. */
export const COLOR_ATTR_FG = 'data-ostrivel-fg'
export const COLOR_ATTR_BG = 'data-ostrivel-bg'
/** Marks the rectangle that a recolouring put behind the logo. */
const BACKGROUND_MARKER = 'data-ostrivel-bg-rect'

const PAINT_PROPERTIES = ['fill', 'stroke', 'stop-color', 'flood-color', 'lighting-color']
const RECTANGLE = /<rect\b[^<>]*\/>/gi

export interface LogoColors {
  foreground: string | null
  background: string | null
}

export interface RecolorOptions {
  foreground?: string
  background?: string
  /** On a transparent ground, white shapes become holes. */
  knockoutWhite?: boolean
}

/**
 * Brings every colour to pure black or pure white and removes the white sheet behind the drawing. A colour of at least
 * the brightness `whiteFrom`, out of 255, becomes white.
 */
export function normalizeLogoSvg(svg: string, whiteFrom = 128): string {
  if (svg.length > MAX_LOGO_SVG_LENGTH) return svg
  const snap = (value: string) => snapValue(value, whiteFrom)
  const twoTone = rewriteStyles(
    rewriteAttributes(svg, PAINT_PROPERTIES, (value) => snap(value) ?? value.trim()),
    snap,
  )
  return rewriteRootTag(outsideDefinitions(twoTone, stripFullCanvasWhiteRects), (tag) =>
    removeAttributes(tag, 'preserveAspectRatio'),
  )
}

const STYLE_PAINT = new RegExp(String.raw`(^|;)(\s*)(${PAINT_PROPERTIES.join('|')})\s*:([^;]*)`, 'gi')

function rewriteStyles(svg: string, snap: (value: string) => string | null): string {
  return rewriteAttributes(svg, ['style'], (style) =>
    style.replaceAll(STYLE_PAINT, (declaration, ...groups: string[]) => {
      const [before, space, property, value = ''] = groups
      const snapped = snap(value)
      return snapped ? `${before}${space}${property}:${snapped}` : declaration
    }),
  )
}

/** Null for what has no colour of its own to snap: no paint, references, unknown words. */
function snapValue(value: string, whiteFrom: number): string | null {
  const color = value.trim().toLowerCase()
  if (isTransparent(color)) return null
  const rgb = parseHex(color) ?? parseRgb(color) ?? namedColor(color)
  if (!rgb) return null
  const [red, green, blue] = rgb
  return 0.299 * red + 0.587 * green + 0.114 * blue < whiteFrom ? BLACK : WHITE
}

type Rgb = readonly [number, number, number]

/** The # may be missing. */
function parseHex(color: string): Rgb | null {
  const digits = color.replace('#', '')
  const pairs = digits.length === 3 ? digits.replaceAll(/./g, '$&$&') : digits
  const match = /^([0-9a-f].)([0-9a-f].)([0-9a-f].)$/.exec(pairs)
  return match && channels(match, 16)
}

function parseRgb(color: string): Rgb | null {
  const match = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/.exec(color)
  return match && channels(match, 10)
}

function channels(match: RegExpExecArray, base: number): Rgb {
  const [red = 0, green = 0, blue = 0] = match.slice(1).map((digits) => Number.parseInt(digits, base))
  return [red, green, blue]
}

function namedColor(color: string): Rgb | null {
  return Object.hasOwn(NAMED_COLORS, color) ? (NAMED_COLORS[color] ?? null) : null
}

export function isTransparent(color: string | null | undefined): boolean {
  return ['', 'transparent', 'none'].includes(color?.trim().toLowerCase() ?? '')
}

/** Anything beyond place, size and white says that the rectangle is more than the sheet behind the drawing. */
const SHAPING_PROPERTIES = ['rx', 'ry', 'opacity', 'fill-opacity', 'mask', 'clip-path', 'filter', 'stroke']
const SHAPING_STYLE = new RegExp(String.raw`(?:^|;)\s*(?:${SHAPING_PROPERTIES.join('|')})\s*:`, 'i')

export function stripFullCanvasWhiteRects(svg: string): string {
  const box = readSvgViewBox(svg)
  const near = (value: string | null, wanted: number) => Math.abs(Number(value ?? 0) - wanted) <= 0.5
  const fills = (value: string | null, side: number | undefined) =>
    value === '100%' || (value !== null && side !== undefined && near(value, side))
  return svg.replaceAll(RECTANGLE, (tag) => {
    const read = (name: string) => readAttrFromOpenTag(tag, name)
    const isSheet =
      /\sfill\s*=\s*"#ffffff"/i.test(tag) &&
      ![...SHAPING_PROPERTIES, 'transform'].some(read) &&
      !SHAPING_STYLE.test(read('style') ?? '') &&
      near(read('x'), box?.minX ?? 0) &&
      near(read('y'), box?.minY ?? 0) &&
      fills(read('width'), box?.width) &&
      fills(read('height'), box?.height)
    return isSheet ? '' : tag
  })
}

/**
 * Only pure black and white are swapped: begin with the two-tone master each time, not with a logo that was
 * recoloured before.
 */
export function recolorLogoSvg(svg: string, options: RecolorOptions): string {
  const foreground = options.foreground?.trim() ?? ''
  const background = options.background?.trim() ?? ''
  const isClear = isTransparent(background)
  const ink = escapeXmlAttribute(foreground || BLACK)
  const paper = escapeXmlAttribute(background)
  const clearPaper = options.knockoutWhite === true ? 'none' : WHITE

  // In a mask, black and white say what is hidden and what is shown.
  const recolored = outsideBlocks(stripLogoColorAttrs(svg), MASK_BLOCKS, (text) =>
    text.replaceAll(/#(?:000000|ffffff)\b/gi, (color) => {
      if (color === BLACK) return ink
      return isClear ? clearPaper : paper
    }),
  )
  const logo = ink === BLACK ? recolored : nameDefaultInk(recolored, ink)
  return stampLogoColorAttrs(
    isClear ? logo : rewriteRootTag(logo, (tag) => tag + backgroundSheet(tag, paper)),
    foreground,
    background,
  )
}

const SHAPES = /<(?:path|rect|circle|ellipse|polygon|polyline|text)\b[^<>]*>/gi

/** Shapes without a fill are black as well: they take the ink from the root, those in masks stay black. */
function nameDefaultInk(svg: string, ink: string): string {
  if (hasFill(readRootTag(svg) ?? '') || (svg.match(SHAPES) ?? []).every(hasFill)) return svg
  const withFill = (tag: string, color: string) => appendAttributes(tag, ` fill="${color}"`)
  const masksKept = svg.replaceAll(MASK_BLOCKS, (tag) => (hasFill(tag) ? tag : withFill(tag, BLACK)))
  return rewriteRootTag(masksKept, (tag) => withFill(tag, ink))
}

function hasFill(tag: string): boolean {
  const style = readAttrFromOpenTag(tag, 'style') ?? ''
  return readAttrFromOpenTag(tag, 'fill') !== null || /(?:^|;)\s*fill\s*:/i.test(style)
}

/** A tightly framed logo doesn't begin at the origin. */
function backgroundSheet(rootTag: string, paper: string): string {
  const { minX = 0, minY = 0 } = readSvgViewBox(rootTag) ?? {}
  const corner = minX || minY ? ` x="${minX}" y="${minY}"` : ''
  return `<rect ${BACKGROUND_MARKER}="1" width="100%" height="100%" fill="${paper}"${corner}/>`
}

export function readLogoColors(svg: string): LogoColors {
  const tag = readRootTag(svg) ?? ''
  return {
    foreground: readAttrFromOpenTag(tag, COLOR_ATTR_FG),
    background: readAttrFromOpenTag(tag, COLOR_ATTR_BG),
  }
}

export function stampLogoColorAttrs(
  svg: string,
  foreground?: string | null,
  background?: string | null,
): string {
  const attributes = [
    [COLOR_ATTR_FG, foreground],
    [COLOR_ATTR_BG, background],
  ].map(([name, color]) => (color ? ` ${name}="${escapeXmlAttribute(color)}"` : ''))
  return rewriteRootTag(svg, (tag) => appendAttributes(tag, attributes.join('')))
}

/** Also removes the rectangle that a recolouring put behind the logo. */
export function stripLogoColorAttrs(svg: string): string {
  return rewriteRootTag(svg, (tag) => removeAttributes(tag, COLOR_ATTR_FG, COLOR_ATTR_BG)).replaceAll(
    RECTANGLE,
    (rectangle) => (rectangle.includes(BACKGROUND_MARKER) ? '' : rectangle),
  )
}

export function applyLogoColorAttrs(
  svg: string,
  foreground?: string | null,
  background?: string | null,
): string {
  return stampLogoColorAttrs(stripLogoColorAttrs(svg), foreground, background)
}
