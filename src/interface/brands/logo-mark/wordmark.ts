import type { Box } from './logo-mark.ts'
import { boxAround, type Ink, type Piece, pieceHeight } from './ink-pieces.ts'

type Bounds = Omit<Piece, 'id'>

/** Shares of the whole logo's height. */
const LETTER_MIN_HEIGHT = 0.04
const BASELINE_TOLERANCE = 0.015
const BASELINE_TOLERANCE_MIN_PX = 2
/** Against the typical letter: whatever is taller stands beside the word. */
const LETTER_MAX_HEIGHT = 1.8
const MIN_LETTERS = 3
/** Small letters are no measure. */
const CAP_MIN_HEIGHT = 0.6

/** The letters from left to right: pieces of similar height that stand on one line. Empty when there is no name. */
export function findWordmark({ h, pieces }: Ink): Piece[] {
  const tall = pieces.filter((piece) => pieceHeight(piece) >= LETTER_MIN_HEIGHT * h)
  const outer = tall.filter((piece) => !tall.some((other) => liesInside(piece, other)))
  const tolerance = Math.max(BASELINE_TOLERANCE_MIN_PX, BASELINE_TOLERANCE * h)
  let best: Piece[] = []
  for (const { y1 } of outer) {
    const line = readLine(outer.filter((piece) => Math.abs(piece.y1 - y1) <= tolerance))
    const isLonger = line.length > best.length
    if (isLonger || (line.length === best.length && tallest(line) > tallest(best))) best = line
  }
  return best
}

/** The letters among pieces that stand on one line; none when they don't follow each other. */
function readLine(standing: readonly Piece[]): Piece[] {
  const typical = upperMedian(standing.map(pieceHeight))
  const letters = standing
    .filter((piece) => pieceHeight(piece) <= LETTER_MAX_HEIGHT * typical)
    .toSorted((a, b) => a.x0 - b.x0)
  const inTurn = letters.every((letter, index) => {
    const before = letters[index - 1]
    return !before || letter.x0 >= (before.x0 + before.x1) / 2
  })
  return inTurn && letters.length >= MIN_LETTERS ? letters : []
}

/** The letter that spaces and sizes around the logo are measured with, as shares of its width and height. */
export function capLetterBox(ink: Ink): Box | null {
  const letters = findWordmark(ink)
  const cap = letters.find((letter) => pieceHeight(letter) >= CAP_MIN_HEIGHT * tallest(letters)) ?? letters[0]
  if (!cap) return null
  return {
    x: cap.x0 / ink.w,
    y: cap.y0 / ink.h,
    w: (cap.x1 - cap.x0 + 1) / ink.w,
    h: pieceHeight(cap) / ink.h,
  }
}

/** Shares of the height of the letters found first. */
const ACCENT_MAX_GAP = 0.2
const ACCENT_MAX_HEIGHT = 0.4
/** Round letters are a little taller than straight ones. */
const OVERSHOOT = 0.1
const DESCENDER_MAX_HEIGHT = 1.8
const NEIGHBOUR_MIN_GAP = 0.1
/** Against the typical gap between two letters. */
const NEIGHBOUR_MAX_GAP = 1.5

export interface LogoParts {
  symbol: Piece[]
  wordmark: Piece[]
}

/** Which pieces are the name and which the symbol; null for a logo that is only one of them. */
export function splitSymbolWordmark(ink: Ink): LogoParts | null {
  const letters = findWordmark(ink)
  const letterBox = boxAround(letters)
  if (!letterBox) return null
  const height = pieceHeight(letterBox)
  const gaps = letters.slice(1).map((letter, index) => Math.max(0, letter.x0 - letters[index]!.x1 - 1))
  const nearby = Math.max(NEIGHBOUR_MIN_GAP * height, NEIGHBOUR_MAX_GAP * upperMedian(gaps))

  let wordmark: Piece[] = []
  let symbol = ink.pieces
  let word = letterBox
  // A letter that joins at an end may bring its accent or dot along.
  for (;;) {
    const joins = (piece: Piece) => isPartOfLetters(piece) || isLetterBeside(piece)
    const { joining = [], staying = [] } = Object.groupBy(symbol, (piece) =>
      joins(piece) ? 'joining' : 'staying',
    )
    if (joining.length === 0) break
    wordmark = [...wordmark, ...joining]
    symbol = staying
    const { x0, x1 } = boxAround([word, ...joining])!
    word = { ...word, x0, x1 }
  }
  return symbol.length > 0 ? { symbol, wordmark } : null

  function isPartOfLetters(piece: Piece): boolean {
    if (piece.x1 < word.x0 || piece.x0 > word.x1) return false
    if (piece.y1 >= word.y0 && piece.y0 <= word.y1) return true
    const above = word.y0 - piece.y1
    return above > 0 && above <= ACCENT_MAX_GAP * height && pieceHeight(piece) < ACCENT_MAX_HEIGHT * height
  }

  /** At the ends of the word, where one that reaches below the line or is round was not found with the rest. */
  function isLetterBeside(piece: Piece): boolean {
    const gap = Math.max(piece.x0 - word.x1, word.x0 - piece.x1)
    const overshoot = OVERSHOOT * height
    return (
      gap <= nearby &&
      piece.y0 >= word.y0 - overshoot &&
      piece.y0 <= word.y1 &&
      piece.y1 >= word.y1 - overshoot &&
      pieceHeight(piece) <= DESCENDER_MAX_HEIGHT * height
    )
  }
}

function liesInside(inner: Bounds, outer: Bounds): boolean {
  const fits = (a: Bounds, b: Bounds) => a.x0 >= b.x0 && a.y0 >= b.y0 && a.x1 <= b.x1 && a.y1 <= b.y1
  return fits(inner, outer) && !fits(outer, inner)
}

function tallest(pieces: readonly Piece[]): number {
  return Math.max(0, ...pieces.map(pieceHeight))
}

/** 0 for an empty list. */
function upperMedian(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
}
