import type { Font } from 'fontkit'
import { sourceFont } from './font-file.ts'

export interface Lettering {
  /** With y upwards from the line that they stand on. */
  letters: { outline: string; x: number }[]
  width: number
  height: number
}

const fonts = new Map<string, Promise<Font[]>>()

/** A name as outlines of a typeface in bold, each letter by itself. */
export async function letteringOf(name: string, family: string): Promise<Lettering> {
  const known = fonts.get(family) ?? loadFonts(family)
  fonts.set(family, known)
  const pieces = await known
  const letters: Lettering['letters'] = []
  let width = 0
  for (const letter of name) {
    const code = letter.codePointAt(0) ?? 0
    const glyph = (pieces.find((font) => font.hasGlyphForCodePoint(code)) ?? pieces[0])?.glyphForCodePoint(
      code,
    )
    if (!glyph) continue
    const outline = glyph.path.toSVG()
    if (outline) letters.push({ outline, x: width })
    width += glyph.advanceWidth
  }
  return { letters, width, height: pieces[0]?.capHeight ?? 0 }
}

function loadFonts(family: string): Promise<Font[]> {
  const style = { family, weight: 700, italic: false }
  return Promise.all(['latin', 'latin-ext'].map((subset) => sourceFont(style, subset)))
}
