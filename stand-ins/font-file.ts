/*
 * Cuts a typeface down to the wanted letters and writes it as a new TrueType file, byte by byte.
 * trueTypeFile collects glyphs from two pieces that sourceFont opens, outline and the other
 * helpers turn them into tables, and fontFile sets these behind a directory. One order of glyphs
 * holds everywhere: the outlines, their offsets, the widths and the character map count by the
 * same index. Numbers are written with the high byte first, through words and long.
 */
import { readFileSync } from 'node:fs'
import { create, type Font, type Glyph } from 'fontkit'
import { figmaFontStyle } from '#shared/figma/text-layout.ts'
import { type Style, typefaceFile } from './typefaces.ts'

export interface FontFileRequest extends Style {
  letters: string
}

/** A font file as the service sends it to programs that are no browser: TrueType, one weight, only these letters. */
export async function trueTypeFile({ letters, ...wanted }: FontFileRequest): Promise<Buffer> {
  const { family, weight, italic } = wanted
  const [latin, extended] = await Promise.all([sourceFont(wanted, 'latin'), sourceFont(wanted, 'latin-ext')])
  // The set drops repeated letters and walks by code point, so a surrogate pair stays one letter:
  // "abba" gives 97 and 98. They are sorted because the character map must ascend.
  const drawn = Array.from(new Set(letters), (letter) => letter.codePointAt(0) ?? 0)
    .toSorted((a, b) => a - b)
    .flatMap((codePoint) => {
      // The Latin piece wins where both have a letter. A letter that neither has is left out
      // without an error.
      const source = [latin, extended].find((font) => font.hasGlyphForCodePoint(codePoint))
      return source ? [{ codePoint, glyph: source.glyphForCodePoint(codePoint) }] : []
    })
  // Glyph 0 is what programs show for a character that the font lacks, so the drawn letters start
  // at 1.
  const glyphs = [latin.getGlyph(0), ...drawn.map(({ glyph }) => glyph)]
  const outlines = glyphs.map(outline)
  const { ascent, descent } = latin
  const style = figmaFontStyle({ weight, italic })
  const postscript = `${family}-${style}`.replaceAll(' ', '')
  // The tables stand in alphabetical order, which the directory needs and fontFile keeps. The loca
  // table has one offset more than there are glyphs, as each glyph ends where the next begins.
  return fontFile({
    cmap: characterMap(drawn.map(({ codePoint }) => codePoint)),
    glyf: Buffer.concat(outlines),
    head: words([1, 0, 1, 0, 0, 0, 0x5f0f, 0x3cf5, 0, latin.unitsPerEm, ...zeros(12), 0, 8, 2, 1, 0]),
    hhea: words([1, 0, ascent, descent, 0, 4096, ...zeros(3), 1, ...zeros(7), glyphs.length]),
    hmtx: words(glyphs.flatMap((glyph) => [glyph.advanceWidth, glyph.bbox.minX])),
    loca: words([0, ...outlines.map((_, index) => bytesOf(outlines.slice(0, index + 1)))].flatMap(long)),
    maxp: words([1, 0, glyphs.length, 999, 99, 0, 0, 2, ...zeros(8)]),
    name: names({ 1: family, 2: style, 4: `${family} ${style}`, 6: postscript }),
    post: words([3, 0, ...zeros(14)]),
  })
}

/** One piece of a typeface, in the wanted weight. */
export async function sourceFont(wanted: Style, subset: string): Promise<Font> {
  const font = create(readFileSync(await typefaceFile(wanted, subset)))
  if (!('variationAxes' in font)) throw new Error('This is a collection of fonts.')
  // A variable font is set to the weight; one without that axis is taken as it is.
  return font.variationAxes['wght'] ? font.getVariation({ wght: wanted.weight }) : font
}

interface Point {
  x: number
  y: number
  onCurve: boolean
}

/**
 * Expects lines and quadratic curves. A curve brings four numbers, a control point off the curve
 * and an end point on it; a line or a move brings two.
 */
function outline(glyph: Glyph): Buffer {
  const contours: Point[][] = []
  for (const { command, args } of glyph.path.commands) {
    if (command === 'moveTo') contours.push([])
    const [x = 0, y = 0, endX, endY] = args.map(Math.round)
    // Contours close by themselves in TrueType; without this, the missing numbers would add a
    // point at 0, 0.
    if (command === 'closePath') continue
    contours.at(-1)?.push({ x, y, onCurve: endX === undefined })
    if (endX !== undefined && endY !== undefined) contours.at(-1)?.push({ x: endX, y: endY, onCurve: true })
  }
  const points = contours.flat()
  // A space has no points. Its empty record gives it two equal offsets in loca.
  if (points.length === 0) return Buffer.alloc(0)
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  // The index of the last point of each contour: contours of 4 and 3 points give 3 and 6.
  const ends = contours.map((_, index) => contours.slice(0, index + 1).flat().length - 1)
  // Coordinates are stored as differences: 100, 150, 120 become 100, 50, -30.
  const steps = (values: number[]) => values.map((value, index) => value - (values[index - 1] ?? 0))
  const record = Buffer.concat([
    words([contours.length, Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys), ...ends, 0]),
    Buffer.from(points.map(({ onCurve }) => (onCurve ? 1 : 0))),
    words([...steps(xs), ...steps(ys)]),
  ])
  return padded(record)
}

/**
 * Writes a group of 12 bytes for each code point, behind a head of 16: three letters make 52. The
 * glyph is index + 1 because of glyph 0.
 */
function characterMap(codePoints: number[]): Buffer {
  const groups = codePoints.flatMap((code, index) => [code, code, index + 1].flatMap(long))
  const size = 16 + 12 * codePoints.length
  return words([0, 1, 3, 10, 0, 12, 12, 0, ...long(size), 0, 0, ...long(codePoints.length), ...groups])
}

function names(texts: Record<number, string>): Buffer {
  const entries = Object.entries(texts).map(([id, text]) => ({
    id: Number(id),
    bytes: Buffer.from(text, 'utf16le').swap16(),
  }))
  // Each start counts from the end of the records, not from the start of the table. Four names put
  // that end at 6 + 48 = 54 bytes.
  const records = entries.flatMap(({ id, bytes }, index) => {
    const start = bytesOf(entries.slice(0, index).map((entry) => entry.bytes))
    return [3, 1, 0x409, id, bytes.length, start]
  })
  const head = words([0, entries.length, 6 + 2 * records.length, ...records])
  return Buffer.concat([head, ...entries.map(({ bytes }) => bytes)])
}

function fontFile(tables: Record<string, Buffer>): Buffer {
  const entries = Object.entries(tables)
  // The first table follows the header and the directory: with nine tables, at byte 156.
  let offset = 12 + 16 * entries.length
  const directory = entries.map(([tag, table]) => {
    const record = Buffer.concat([
      Buffer.from(tag, 'latin1'),
      words([0, 0, ...long(offset), ...long(table.length)]),
    ])
    // The directory keeps the true length, while the offset moves by the padded one: 54 bytes take
    // up 56.
    offset += padded(table).length
    return record
  })
  const head = words([1, 0, entries.length, 0, 0, 0])
  return Buffer.concat([head, ...directory, ...entries.map(([, table]) => padded(table))])
}

/** Most of a font file is numbers of 16 bits, signed or not. */
function words(values: number[]): Buffer {
  const bytes = Buffer.alloc(2 * values.length)
  // The mask turns negatives into two's complement, -30 into 65506. Larger numbers lose their
  // upper bits and must go through long.
  for (const [index, value] of values.entries()) bytes.writeUInt16BE(Math.round(value) & 0xffff, 2 * index)
  return bytes
}

/**
 * The upper half first: 70000 becomes 1 and 4464.
 */
function long(value: number): number[] {
  return [value >>> 16, value & 0xffff]
}

function zeros(count: number): number[] {
  return Array.from({ length: count }, () => 0)
}

/**
 * The outer remainder keeps a length that already fits from growing by 4: 5 bytes get 3 more, 8
 * get none.
 */
function padded(bytes: Buffer): Buffer {
  return Buffer.concat([bytes, Buffer.alloc((4 - (bytes.length % 4)) % 4)])
}

function bytesOf(buffers: Buffer[]): number {
  return buffers.reduce((sum, { length }) => sum + length, 0)
}
