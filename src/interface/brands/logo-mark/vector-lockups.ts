/*
 * Does for outlines what is done elsewhere with pixels: each closed line of the logo is matched to
 * a piece of ink, and so goes to the symbol or to the name. The two groups are measured, and a
 * scaled copy of the symbol is joined with the name into the missing arrangement. All of it runs
 * synchronously inside one geometry scene, and only path data and plain boxes leave it.
 */
import { type Item, type Line, linesOf, type Outline, readOutline, withGeometry } from './geometry.ts'
import type { Ink } from './ink-pieces.ts'
import { bothArrangements, composeLockup, lockupArrangement } from './lockup-layout.ts'
import { type Box, boxWithin, type LogoLockups, type VectorLogoMark } from './logo-mark.ts'
import type { LogoParts } from './wordmark.ts'

const SAMPLES = 12
/** Pixels around each sample that are asked too: outlines run along soft edges. */
const REACH = 2

export function vectorLockups(mark: VectorLogoMark, parts: LogoParts): Promise<LogoLockups | null> {
  return withGeometry((scope) => {
    const { capLetter, ink, box, fillRule } = mark
    if (!capLetter || !ink) return null
    const lines = linesOf(readOutline(scope, mark))
    const pieceIds = lines.map((line) => pieceOfLine(line, ink, box))
    // One line without a piece gives up the whole logo, since it would otherwise be counted as
    // part of the name.
    if (pieceIds.includes(null)) return null
    const ofSymbol = new Set<number | null>(parts.symbol.map(({ id }) => id))
    const symbol = join(lines.filter((_line, index) => ofSymbol.has(pieceIds[index]!)))
    const wordmark = join(lines.filter((_line, index) => !ofSymbol.has(pieceIds[index]!)))
    if (symbol.isEmpty() || wordmark.isEmpty()) return null

    const [symbolBox, wordmarkBox] = [boxOf(symbol), boxOf(wordmark)]
    const arrangement = lockupArrangement(symbolBox, wordmarkBox)
    if (!arrangement) return null
    const cap = boxWithin(box, capLetter)
    const { scale, dx, dy } = composeLockup(arrangement, symbolBox, wordmarkBox, cap)
    // A copy, because the symbol is also returned by itself at its original size.
    const placed = symbol.clone({ insert: false })
    placed.transform(new scope.Matrix(scale, 0, 0, scale, dx, dy))
    const composed = join([...linesOf(placed), ...linesOf(wordmark)])
    return {
      ...bothArrangements(arrangement, mark, toMark(composed)),
      symbol: toMark(symbol),
      wordmark: toMark(wordmark),
    }

    function join(children: readonly Line[]): Outline {
      // Lines are cloned because a path has one parent: adding it here would take it out of the
      // outline it came from.
      return new scope.CompoundPath({
        children: children.map((line) => line.clone({ insert: false })),
        insert: false,
      })
    }

    function toMark(outline: Outline): VectorLogoMark {
      return { kind: 'vector', d: outline.pathData, fillRule, box: boxOf(outline) }
    }
  })
}

function boxOf({ bounds: { x, y, width, height } }: Item): Box {
  return { x, y, w: width, h: height }
}

/** The piece that most of the line runs along. Null when it runs along none. */
function pieceOfLine(line: Line, ink: Ink, box: Box): number | null {
  const votes = new Map<number, number>()
  for (let sample = 0; sample < SAMPLES; sample += 1) {
    // Samples start at 0 and stop at 11/12 of the length, as the end of a closed line is its start
    // again.
    const { x, y } = line.getPointAt((sample / SAMPLES) * line.length)
    const column = Math.floor(((x - box.x) / box.w) * ink.w)
    const row = Math.floor(((y - box.y) / box.h) * ink.h)
    for (const id of labelsAround(ink, column, row)) votes.set(id, (votes.get(id) ?? 0) + 1)
  }
  let [winner, most]: [number | null, number] = [null, 0]
  // On a tie the piece that was met first wins.
  for (const [id, count] of votes) if (count > most) [winner, most] = [id, count]
  return winner
}

function* labelsAround({ w, h, labels }: Ink, column: number, row: number): Iterable<number> {
  // A point on the far edge gives column w, one too many; clamping still asks the last two
  // columns.
  for (let y = Math.max(0, row - REACH); y <= Math.min(h - 1, row + REACH); y += 1) {
    for (let x = Math.max(0, column - REACH); x <= Math.min(w - 1, column + REACH); x += 1) {
      const id = labels[y * w + x]!
      if (id !== -1) yield id
    }
  }
}
