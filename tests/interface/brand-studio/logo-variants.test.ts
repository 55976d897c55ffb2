/*
 * Checks the editor for logo variants from path to colours. logoPieces cuts one path into
 * paintable pieces, pieceSvg and pieceColors write and read back a coloured drawing, and
 * usePieceColors holds the colour of each piece with its undo history. Calls to start come first,
 * as they set how many pieces there are.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

Object.defineProperty(globalThis, 'window', { value: {} })
const { logoPieces, pieceColors, pieceSvg } =
  await import('#interface/brand-studio/logo-variants/logo-pieces.ts')
const { usePieceColors } = await import('#interface/brand-studio/logo-variants/use-piece-colors.ts')

const square = (x: number, y: number, side: number) => `M${x} ${y}h${side}v${side}h-${side}Z`
const box = { x: 0, y: 0, w: 100, h: 50 }

test('a piece is a shape with its holes, and what lies in a hole is a piece of its own', async () => {
  // Of five squares, the 40 and the 30 inside it form one piece with two subpaths, the 10 inside
  // the hole is the second, and the 20 is the third. The one with a side of 0.05 is dropped as too
  // small.
  const d =
    square(0, 0, 40) + square(5, 5, 30) + square(15, 15, 10) + square(50, 0, 20) + square(90, 40, 0.05)
  const parts = { symbol: { x: 0, y: 0, w: 40, h: 40 }, wordmark: { x: 50, y: 0, w: 20, h: 20 } }
  const logo = await logoPieces({ d, fillRule: 'evenodd', box }, parts)
  assert.deepEqual(
    logo?.pieces.map(({ d: path, part }) => [path.split('M').length - 1, part]),
    [
      [2, 'symbol'],
      [1, 'symbol'],
      [1, 'wordmark'],
    ],
  )
  assert.equal(await logoPieces({ d: '', fillRule: 'nonzero', box }, null), null)
})

const palette = [
  { hex: '#14532D', name: 'Fern', role: 'dominant' as const },
  { hex: '#f97316', name: 'Fox', role: 'accent' as const },
]

test('a stored variant opens in the roles of the palette', () => {
  const pieces = Array.from({ length: 4 }, () => ({ d: square(0, 0, 1), part: null }))
  // There are three colours for four pieces, so the last one reads back as black.
  const stored = pieceSvg({ box, pieces }, ['#14532d', '#F97316', '#123456'])
  assert.deepEqual(pieceColors(stored), ['#14532d', '#F97316', '#123456', '#000000'])
  const { colors, start } = usePieceColors(() => palette)
  start(5, stored)
  // Stored colours match the palette whatever the case of their letters, and become roles. Unknown
  // ones stay as hex, and the fifth piece, which the stored drawing lacks, starts as ink.
  assert.deepEqual(colors.value, ['dominant', 'accent', '#123456', '#000000', 'ink'])
})

test('a drag through the colours is one step back, and fifty steps are kept', ({ mock }) => {
  mock.timers.enable({ apis: ['Date'] })
  const { colors, start, paint, undo, redo, canUndo, canRedo } = usePieceColors(() => palette)
  const both = new Set([0, 1])
  start(2)
  paint(new Set([0]), 'accent')
  for (const hex of ['#000001', '#000002', '#000003']) {
    // These three paints hit the same pieces 600 ms apart and merge into one step. The paint
    // before them touched piece 0 alone and keeps a step of its own.
    paint(both, hex)
    mock.timers.tick(600)
  }
  undo()
  assert.deepEqual([...colors.value], ['accent', 'ink'])
  redo()
  assert.deepEqual([...colors.value], ['#000003', '#000003'])
  assert.equal(canRedo(), false)

  // The clock stands still here, yet choosing roles does not merge as dragged hex colours do: 51
  // changes fill the history past its limit.
  for (let change = 0; change < 51; change += 1) paint(both, change % 2 ? 'accent' : 'dominant')
  let steps = 0
  for (; canUndo(); steps += 1) undo()
  assert.equal(steps, 50)
})
