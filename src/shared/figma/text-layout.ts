import { isFiniteNumber, isRecord } from '../records.ts'
import type { FigmaDerivedText } from './message.ts'

/** What a text is set in. */
export interface FigmaFace {
  family: string
  /** 100 to 900. */
  weight: number
  italic: boolean
  /** `figmaFontStyle` of both. */
  style: string
}

/** Where the letters of a text stand, measured where it was drawn. Lengths are pixels of the output. */
export interface FigmaTextLayout {
  /** By UTF-16 position: the left edge of the letter that starts there; null where nothing is drawn. */
  xs: (number | null)[]
  /** By UTF-16 position: the line as it was shown, from 0. */
  line: number[]
  /** Of the text's box. */
  w: number
  h: number
  /** The outer size of the pill that the text is set on. */
  pill?: { w: number; h: number }
  /** Of the face that the letters were drawn in, where that isn't the one that the text asks for. */
  weight?: number
}

/** What a text's node says of its font, and the text as it was laid out. */
export interface FigmaLaidOutText {
  postscript: string
  style: string
  derived: FigmaDerivedText
}

type Places = Pick<FigmaTextLayout, 'xs' | 'line'>

/**
 * Letters that were written as two signs, such as z and a dot, become one, as fonts have them: few have the dot alone.
 * Each keeps its place.
 */
export function composeLetters<Layout extends Places>(
  text: string,
  layout: Layout,
): Layout & { text: string } {
  if (text.normalize('NFC') === text) return { ...layout, text }
  const [xs, line]: [Places['xs'], Places['line']] = [[], []]
  let composed = ''
  for (const { segment, index } of new Intl.Segmenter().segment(text)) {
    const letter = segment.normalize('NFC')
    xs.push(...layout.xs.slice(index, index + letter.length))
    line.push(...layout.line.slice(index, index + letter.length))
    composed += letter
  }
  return { ...layout, xs, line, text: composed }
}

/** By layer, what a page has measured. An entry without places for its letters is left out. */
export function sanitizeFigmaText(sent: unknown): Map<string, FigmaTextLayout> {
  const entries = Object.entries(isRecord(sent) ? sent : {})
  return new Map(
    entries.flatMap(([id, layout]) => {
      const { xs, line, w, h, pill, weight } = isRecord(layout) ? layout : {}
      if (!Array.isArray(xs) || !Array.isArray(line)) return []
      const clean: FigmaTextLayout = {
        xs: xs.map((x) => (isFiniteNumber(x) ? x : null)),
        line: line.map((index) => Math.max(0, Math.trunc(numberOr0(index)))),
        w: numberOr0(w),
        h: numberOr0(h),
        ...(isRecord(pill) && { pill: { w: numberOr0(pill['w']), h: numberOr0(pill['h']) } }),
        ...(isFiniteNumber(weight) && { weight }),
      }
      return [[id, clean]]
    }),
  )
}

function numberOr0(value: unknown): number {
  return isFiniteNumber(value) ? value : 0
}

const STYLE_NAMES = [
  'Thin',
  'ExtraLight',
  'Light',
  'Regular',
  'Medium',
  'SemiBold',
  'Bold',
  'ExtraBold',
  'Black',
]

/** Figma finds a font by its family and this name, and never makes up a bold or italic. */
export function figmaFontStyle({ weight = 400, italic }: { weight?: number; italic?: boolean }): string {
  const step = Math.min(9, Math.max(1, Math.round(weight / 100)))
  const name = STYLE_NAMES[step - 1] ?? 'Regular'
  if (!italic) return name
  return name === 'Regular' ? 'Italic' : `${name} Italic`
}
