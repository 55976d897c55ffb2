/*
 * Rebuilds a text node as the browser has laid it out, in text layers with a place and a line for
 * its letters. Each letter is measured with a range, white space is collapsed as the style says,
 * and the line follows from the height at which a letter stands. The units are then grouped by
 * line and packed into parts of limited length. Each part becomes a layer whose box, places and
 * line numbers count from its own start.
 */
import { MAX_TEXT } from '#shared/figma/dom-sanitizer.ts'
import type { FigmaDomText } from '#shared/figma/dom-tree.ts'
import { textStart } from '#shared/records.ts'
import { boxFrom, readColor, readLength } from './box-styles.ts'
import type { DrawnFace } from './drawn-face.ts'

const NAME_LENGTH = 60
/** Of the font size, where the style names none. */
const NORMAL_LINE_HEIGHT = 1.2

interface TextSetting {
  /** Of the element that holds the text. */
  style: CSSStyleDeclaration
  textStyle: string | undefined
  /** Of the frame around it. */
  corner: DOMRect
  /** Null when nobody knows where the letters of the real typeface would stand. */
  face: DrawnFace | null
}

/** A text of the page. What is too long for one layer comes in several, parted between lines. */
export function textLayers(node: Text, { style, textStyle, corner, face }: TextSetting): FigmaDomText[] {
  const color = readColor(style.color)
  if (!color || node.data.trim() === '') return []
  const size = readLength(style.fontSize)
  const lineHeight = style.lineHeight === 'normal' ? size * NORMAL_LINE_HEIGHT : readLength(style.lineHeight)
  const font = {
    family: firstFamily(style.fontFamily),
    weight: face?.weight ?? (Number.parseInt(style.fontWeight, 10) || 400),
    italic: style.fontStyle === 'italic',
    size,
    lineHeight,
    letterSpacing: readLength(style.letterSpacing),
    color,
  }
  // Each part ends in something visible, so it has at least one place and the minimum and maximum
  // below are finite.
  return partedByLines(shownUnits(node, style, lineHeight)).map((units): FigmaDomText => {
    const text = units.map((unit) => unit.text).join('')
    const places = units.flatMap(({ place }) => place ?? [])
    const left = Math.min(...places.map((place) => place.left))
    const right = Math.max(...places.map((place) => place.right))
    const [firstLine, lastLine] = [units[0]?.line ?? 0, units.at(-1)?.line ?? 0]
    // The box is built from line heights, not from the letters' own rectangles: a first letter
    // from 12 to 28 has its middle at 20, so with a line height of 24 the box begins at 8.
    return {
      kind: 'text',
      name: textStart(text, NAME_LENGTH),
      box: boxFrom(corner, {
        left,
        top: (places[0] ? middleOf(places[0]) : 0) - lineHeight / 2,
        width: right - left,
        height: (lastLine - firstLine + 1) * lineHeight,
      }),
      opacity: 1,
      text,
      font,
      xs: face ? units.map(({ place }) => place && place.left - left) : [],
      line: units.map(({ line }) => line - firstLine),
      ...(textStyle && { textStyle }),
    }
  })
}

/** One UTF-16 unit of a text as it is shown. Only what begins a letter has a place. */
interface ShownUnit {
  text: string
  /**
   * Null for kept line breaks, for spaces put in at a line's end, and for the second half of a
   * surrogate pair.
   */
  place: DOMRect | null
  line: number
}

function shownUnits(node: Text, style: CSSStyleDeclaration, lineHeight: number): ShownUnit[] {
  const collapse = style.getPropertyValue('white-space-collapse')
  // With preserve-breaks, line breaks stay but runs of spaces still shrink to one.
  const keepsBreaks = collapse !== 'collapse'
  const keepsSpaces = keepsBreaks && collapse !== 'preserve-breaks'
  const units: ShownUnit[] = []
  const range = document.createRange()
  let firstMiddle: number | null = null
  let hasGap = false
  let at = 0
  // Goes by code points, so an emoji of two units is measured whole and moves the offset by 2.
  for (const letter of node.data) {
    range.setStart(node, at)
    range.setEnd(node, at + letter.length)
    at += letter.length
    const last = units.at(-1)
    if (letter === '\n' && keepsBreaks) {
      // A break belongs to the line that it ends; one before the first letter is dropped.
      if (last) units.push({ text: letter, place: null, line: last.line })
      continue
    }
    const place = range.getClientRects()[0] ?? null
    const isSpace = /[ \t\r\n]/.test(letter)
    // Spaces that collapse away have no width, stand at the very start or follow another space.
    // The gap is remembered, as it may turn out to be the end of a line.
    if (isSpace && !keepsSpaces && (!place?.width || !last || /\s/.test(last.text))) {
      hasGap = true
      continue
    }
    if (!place) continue
    firstMiddle ??= middleOf(place)
    const line = Math.max(0, Math.round((middleOf(place) - firstMiddle) / lineHeight))
    // A space at which a line ends isn't drawn, but the words stay apart.
    if (hasGap && last && line > last.line && !/\s/.test(last.text)) {
      units.push({ text: ' ', place: null, line: last.line })
    }
    hasGap = false
    // The text is split into UTF-16 units so that places and line numbers match its indexes one to
    // one. A tab or a collapsed break becomes a plain space.
    const [first = '', ...others] = isSpace ? ' ' : letter.split('')
    units.push({ text: first, place, line }, ...others.map((text) => ({ text, place: null, line })))
  }
  return units
}

function middleOf({ top, bottom }: DOMRect): number {
  return (top + bottom) / 2
}

function partedByLines(units: readonly ShownUnit[]): ShownUnit[][] {
  const parts: ShownUnit[][] = []
  for (const line of Map.groupBy(units, (unit) => unit.line).values()) {
    const part = parts.at(-1)
    // With room for 100 units, lines of 60, 30 and 20 become parts of 90 and 20.
    if (part && part.length + line.length <= MAX_TEXT) part.push(...line)
    else parts.push([...line])
  }
  return parts.map(withoutEnd).filter(({ length }) => length > 0)
}

/**
 * A part of nothing but white space finds no index, so -1 + 1 cuts it to nothing and the caller
 * drops it.
 */
function withoutEnd(units: ShownUnit[]): ShownUnit[] {
  return units.slice(0, units.findLastIndex(({ text }) => text.trim() !== '') + 1)
}

function firstFamily(families: string): string {
  const [first = ''] = families.split(',')
  return first.trim().replace(/^["']|["']$/g, '') || 'Inter'
}
