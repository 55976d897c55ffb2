import type { Font, Glyph, PathCommand } from 'fontkit/core'
import type { FigmaBaseline } from '#shared/figma/message.ts'
import {
  type FigmaFace,
  figmaFontStyle,
  type FigmaLaidOutText,
  type FigmaTextLayout,
} from '#shared/figma/text-layout.ts'
import { loadFace, type LoadedFace } from './font-faces.ts'

interface TextOptions {
  text: string
  face: FigmaFace
  /** In pixels. */
  fontSize: number
  /** As a multiple of the font size. */
  leading: number
  /** Adds to the message's blobs and answers the number. */
  addBlob: (bytes: Uint8Array) => number
}

/** In these scripts a letter looks otherwise beside others. */
const SHAPED_SCRIPTS =
  'Arabic Syriac Thaana Nko Devanagari Bengali Gurmukhi Gujarati Oriya Tamil Telugu Kannada Malayalam Sinhala Thai Lao Tibetan Myanmar Khmer'
const SHAPED_LETTER = new RegExp(
  SHAPED_SCRIPTS.replaceAll(/\w+/g, String.raw`\p{Script=$&}`).replaceAll(' ', '|'),
  'u',
)

/**
 * A text in Figma's outlines, each letter where it was measured. Null when the font can't be had or lacks one of the
 * letters, such as an emoji, and when letters can't be drawn one by one: Figma then sets the text itself.
 */
export async function figmaDerivedText(
  options: TextOptions & { layout: FigmaTextLayout },
): Promise<FigmaLaidOutText | null> {
  const face = await loadFace(options.face, options.text)
  return face && layOut(face, options)
}

/** A short text on one line, for which nobody has measured anything. The letter spacing is in pixels. */
export async function figmaSampleText(
  options: TextOptions & { letterSpacing: number },
): Promise<(FigmaLaidOutText & { width: number }) | null> {
  const { text, fontSize, leading, letterSpacing } = options
  const face = await loadFace(options.face, text)
  if (!face) return null
  const xs: number[] = []
  let x = 0
  for (const { letter, at } of lettersOf(text)) {
    xs[at] = x
    x += advanceOf(face.font, letter) * fontSize + letterSpacing
  }
  const width = Math.max(1, x - letterSpacing)
  const laidOut = layOut(face, { ...options, layout: { xs, line: [], w: width, h: fontSize * leading } })
  return laidOut && { ...laidOut, width }
}

interface PlacedLetter {
  letter: string
  /** Its UTF-16 position in the text. */
  at: number
  x: number
  line: number
  advance: number
}

function layOut(
  { font, digest, postscript, weight, outlines: drawn }: LoadedFace,
  { text, face, fontSize, leading, layout, addBlob }: TextOptions & { layout: FigmaTextLayout },
): FigmaLaidOutText | null {
  if (SHAPED_LETTER.test(text)) return null
  const letters = lettersOf(text).flatMap(({ letter, at }): PlacedLetter[] => {
    const x = layout.xs[at] ?? null
    if (x === null || letter === '\n') return []
    return [{ letter, at, x, line: layout.line[at] ?? 0, advance: advanceOf(font, letter) }]
  })
  // Without places there is nothing to show, and Figma would show just that.
  if (letters.length === 0 && text.trim()) return null
  if (!letters.every(({ letter }) => isInvisible(letter) || glyphOf(font, letter))) return null

  const style = weight === face.weight ? face.style : figmaFontStyle({ weight, italic: face.italic })
  const em = font.unitsPerEm
  const fontLineHeight = (font.ascent - font.descent) / em
  const lineHeight = fontSize * leading
  const lineAscent = (font.ascent / em) * fontSize
  // The letters stand in the middle of their line, as in a browser.
  const baselineY = (line: number) =>
    line * lineHeight + (lineHeight - fontLineHeight * fontSize) / 2 + lineAscent

  const outlines = new Map<number, number>()
  const outlineOf = (letter: string): number => {
    const glyph = glyphOf(font, letter)
    const id = glyph?.id ?? -1
    const outline = drawn.get(id) ?? (glyph ? commandsBlob(font, glyph) : NO_OUTLINE)
    drawn.set(id, outline)
    const blob = outlines.get(id) ?? addBlob(outline)
    outlines.set(id, blob)
    return blob
  }
  const lines = [...Map.groupBy(letters, ({ line }) => line)].toSorted(([a], [b]) => a - b)
  const baselines = lines.map(([line, onLine]): FigmaBaseline => {
    const left = Math.min(...onLine.map(({ x }) => x))
    const right = Math.max(...onLine.map(({ x, advance }) => x + advance * fontSize))
    const [first, last] = [onLine[0], onLine.at(-1)]
    return {
      position: { x: left, y: baselineY(line) },
      width: right - left,
      lineY: line * lineHeight,
      lineHeight,
      lineAscent,
      firstCharacter: first?.at ?? 0,
      endCharacter: last ? last.at + last.letter.length : 0,
    }
  })
  return {
    postscript,
    style,
    derived: {
      layoutSize: { x: layout.w, y: layout.h },
      baselines,
      glyphs: letters.map(({ letter, at, x, line, advance }) => ({
        commandsBlob: outlineOf(letter),
        position: { x, y: baselineY(line) },
        fontSize,
        firstCharacter: at,
        advance,
        rotation: 0,
      })),
      fontMetaData: [
        {
          key: { family: face.family, style, postscript: '' },
          fontLineHeight,
          fontDigest: digest,
          fontStyle: face.italic ? 'ITALIC' : 'NORMAL',
          fontWeight: weight,
        },
      ],
      truncationStartIndex: -1,
      truncatedHeight: -1,
      derivedLines: baselines.map(() => ({ directionality: 'LTR' })),
    },
  }
}

function lettersOf(text: string): { letter: string; at: number }[] {
  let next = 0
  return Array.from(text, (letter) => {
    const at = next
    next += letter.length
    return { letter, at }
  })
}

/** The service may leave these out of a font that was asked for by its letters. */
function isInvisible(letter: string): boolean {
  return /^[\s\p{Default_Ignorable_Code_Point}]$/u.test(letter)
}

/** Null for a letter that the font lacks: the font's own answer would be an empty box. */
function glyphOf(font: Font, letter: string): Glyph | null {
  const codePoint = letter.codePointAt(0) ?? 0
  return font.hasGlyphForCodePoint(codePoint) ? font.glyphForCodePoint(codePoint) : null
}

/** As a share of the font size. */
function advanceOf(font: Font, letter: string): number {
  return (glyphOf(font, letter)?.advanceWidth ?? 0) / font.unitsPerEm
}

const NO_OUTLINE = Uint8Array.of(0)

const COMMANDS: Record<PathCommand['command'], number> = {
  closePath: 0,
  moveTo: 1,
  lineTo: 2,
  quadraticCurveTo: 3,
  bezierCurveTo: 4,
}

/** An outline as Figma keeps it: in shares of the font size, growing upwards from the baseline. */
export function commandsBlob(font: Font, glyph: Glyph): Uint8Array {
  const { commands } = glyph.path
  // The font looks it up each time.
  const { unitsPerEm } = font
  const size = commands.reduce((bytes, { args }) => bytes + 1 + 4 * args.length, 1)
  const blob = Buffer.alloc(size)
  let end = 1
  for (const { command, args } of commands) {
    end = blob.writeUInt8(COMMANDS[command], end)
    for (const value of args) end = blob.writeFloatLE(value / unitsPerEm, end)
  }
  return blob
}
