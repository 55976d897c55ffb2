/** SVG documents as text: these functions look at the root tag and a few known elements and leave the rest alone. */

/** Longer texts are neither rewritten nor read. */
export const MAX_LOGO_SVG_LENGTH = 2_097_152

/** A quoted value may hold a `>`. */
const ROOT_TAG = /<svg\b(?:[^<>"']|"[^<"]*"|'[^<']*')*>/i
const ATTRIBUTE_VALUE = String.raw`\s*=\s*(?:"([^"]*)"|'([^']*)')`

export interface SvgViewBox {
  minX: number
  minY: number
  width: number
  height: number
}

export interface SvgRoot {
  /** Everything up to the end of the root's opening tag. */
  open: string
  body: string
  close: string
  tail: string
}

/** An empty value counts as absent. */
export function readAttrFromOpenTag(tag: string, name: string): string | null {
  const match = new RegExp(String.raw`(?<=\s)${name}${ATTRIBUTE_VALUE}`, 'i').exec(tag)
  return (match?.[1] ?? match?.[2])?.trim() || null
}

export function removeAttributes(tag: string, ...names: string[]): string {
  // Tried only where white space begins: a file may hold a megabyte of it.
  return tag.replaceAll(new RegExp(String.raw`(?<!\s)\s+(?:${names.join('|')})${ATTRIBUTE_VALUE}`, 'gi'), '')
}

/** Every attribute of one of the names becomes `name="value"`, with the value that `rewrite` returns. */
export function rewriteAttributes(
  text: string,
  names: readonly string[],
  rewrite: (value: string) => string,
): string {
  const pattern = new RegExp(String.raw`(?<=\s)(${names.join('|')})${ATTRIBUTE_VALUE}`, 'gi')
  return text.replaceAll(pattern, (_match, name: string, double?: string, single?: string) => {
    const value = rewrite(double ?? single ?? '')
    return `${name}="${value.replaceAll('"', '&quot;')}"`
  })
}

export function escapeXmlAttribute(value: string): string {
  return value
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
}

export function readRootTag(svg: string): string | null {
  return ROOT_TAG.exec(svg)?.[0] ?? null
}

export function rewriteRootTag(svg: string, rewrite: (tag: string) => string): string {
  return svg.replace(ROOT_TAG, (tag) => rewrite(tag))
}

/** The text of `attributes` begins with a space. */
export function appendAttributes(tag: string, attributes: string): string {
  const end = tag.endsWith('/>') ? '/>' : '>'
  return tag.slice(0, -end.length).trimEnd() + attributes + end
}

export function splitSvgRoot(svg: string): SvgRoot | null {
  if (svg.length > MAX_LOGO_SVG_LENGTH) return null
  const root = ROOT_TAG.exec(svg)
  if (!root) return null
  const bodyStart = root.index + root[0].length
  const last = [...svg.slice(bodyStart).matchAll(/<\/svg\s*>/gi)].at(-1)
  if (!last) return null
  const bodyEnd = bodyStart + last.index
  return {
    open: svg.slice(0, bodyStart),
    body: svg.slice(bodyStart, bodyEnd),
    close: last[0],
    tail: svg.slice(bodyEnd + last[0].length),
  }
}

export function readSvgViewBox(svg: string): SvgViewBox | null {
  if (svg.length > MAX_LOGO_SVG_LENGTH) return null
  const numbers = readAttrFromOpenTag(readRootTag(svg) ?? '', 'viewBox')
    ?.split(/[\s,]+/)
    .map(Number)
  if (numbers?.length !== 4 || !numbers.every(Number.isFinite)) return null
  const [minX, minY, width, height] = numbers as [number, number, number, number]
  return width > 0 && height > 0 ? { minX, minY, width, height } : null
}

/** Width divided by height. */
export function readSvgAspect(svg: string): number | null {
  const box = readSvgViewBox(svg)
  return box && box.width / box.height
}

/** The root also loses its own size, so that the drawing fills whatever box shows it. */
export function setSvgViewBox(svg: string, { minX, minY, width, height }: SvgViewBox): string {
  const value = [minX, minY, width, height].map((number) => Math.round(number * 1000) / 1000).join(' ')
  return rewriteRootTag(svg, (tag) =>
    appendAttributes(removeAttributes(tag, 'viewBox', 'width', 'height'), ` viewBox="${value}"`),
  )
}

/** Without a view box, the root's size in pixels gives one. */
export function withSvgViewBox(svg: string): string {
  const tag = readRootTag(svg)
  if (!tag || readAttrFromOpenTag(tag, 'viewBox')) return svg
  const [width, height] = ['width', 'height'].map((name) => pixels(readAttrFromOpenTag(tag, name)))
  if (!width || !height) return svg
  return rewriteRootTag(svg, () => appendAttributes(tag, ` viewBox="0 0 ${width} ${height}"`))
}

function pixels(length: string | null): number {
  return length && /^\d+(\.\d+)?(px)?$/i.test(length) ? Number.parseFloat(length) : 0
}

/** Gives the root a size in pixels, so that it can be drawn: `side` is the longer one. */
export function sizeSvg(svg: string, side = 1024): string {
  return rewriteRootTag(withSvgViewBox(svg), (tag) => {
    const aspect = readSvgAspect(tag) ?? 1
    const width = aspect < 1 ? Math.round(side * aspect) : side
    const height = aspect < 1 ? side : Math.round(side / aspect)
    return appendAttributes(removeAttributes(tag, 'width', 'height'), ` width="${width}" height="${height}"`)
  })
}

/** A picture inside a mask only shapes a drawing: it doesn't count. */
export function svgHasRasterImage(svg: string): boolean {
  return /<image\b/i.test(rewriteSvgBlocks(svg, MASK_BLOCKS, () => ''))
}

/**
 * Replaces every block that begins with `opening`, a global pattern whose first group is the element's name; a
 * match without a group is a comment. Blocks of one name inside each other are not told apart.
 */
export function rewriteSvgBlocks(text: string, opening: RegExp, rewrite: (block: string) => string): string {
  const scanner = new RegExp(opening)
  const neverClosed = new Set<string>()
  let result = ''
  let kept = 0
  for (let match = scanner.exec(text); match; match = scanner.exec(text)) {
    const name = match[1]?.toLowerCase() ?? ''
    const end = neverClosed.has(name) ? null : blockEnd(text, name, scanner.lastIndex)
    if (end === null) {
      neverClosed.add(name)
      continue
    }
    result += text.slice(kept, match.index) + rewrite(text.slice(match.index, end))
    kept = end
    scanner.lastIndex = end
  }
  return result + text.slice(kept)
}

function blockEnd(text: string, name: string, from: number): number | null {
  const closing = name ? new RegExp(String.raw`</${name}\s*>`, 'gi') : /-->/g
  closing.lastIndex = from
  return closing.exec(text) ? closing.lastIndex : null
}

/** Opening tags of blocks that hold definitions, not drawings, and comments. */
export const DEFINITION_BLOCKS =
  /<(defs|clipPath|mask|pattern|symbol|marker|filter|linearGradient|radialGradient|style|script|metadata)\b[^<>]*(?<!\/)>|<!--/gi

export const MASK_BLOCKS = /<(mask)\b[^<>]*(?<!\/)>/gi

/** Hides the blocks from `rewrite`. */
export function outsideBlocks(svg: string, opening: RegExp, rewrite: (text: string) => string): string {
  const blocks: string[] = []
  const shielded = rewriteSvgBlocks(svg, opening, (block) => `\0${blocks.push(block) - 1}\0`)
  // eslint-disable-next-line no-control-regex
  return rewrite(shielded).replaceAll(/\0(\d+)\0/g, (match, index: string) => blocks[Number(index)] ?? match)
}

export function outsideDefinitions(svg: string, rewrite: (text: string) => string): string {
  return outsideBlocks(svg, DEFINITION_BLOCKS, rewrite)
}
