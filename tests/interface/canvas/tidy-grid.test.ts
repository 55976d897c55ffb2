/*
 * Loose items are handed to the tidying rule, and the new corner of each is compared by id. Rows
 * and columns come from where the items roughly stand, not from their order in the list, with a
 * gap of 40 between them.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type GridItem, tidyGrid } from '#interface/canvas/rules/tidy-grid.ts'

const item = (id: string, x: number, y: number, width = 100, height = 100): GridItem => {
  return { id, x, y, width, height }
}
const places = (...items: GridItem[]) =>
  Object.fromEntries([...tidyGrid(items)].map(([id, { x, y }]) => [id, [x, y]]))

test('a selection is tidied into a grid of about its own shape', () => {
  assert.deepEqual(places(item('d', 210, 190), item('a', 5, 0), item('b', 190, 12), item('c', 0, 205)), {
    a: [0, 0],
    b: [140, 0],
    c: [0, 140],
    d: [140, 140],
  })
  assert.deepEqual(places(item('a', 0, 0), item('b', 150, 8), item('c', 320, 3), item('d', 500, 5)), {
    a: [0, 0],
    b: [140, 0],
    c: [280, 0],
    d: [420, 0],
  })
  // The second item is only 50 high, so the third starts at 140 + 50 + 40 = 230.
  assert.deepEqual(
    places(item('a', 0, 0, 400), item('b', 10, 300, 300, 50), item('c', 5, 600, 400)),
    { a: [0, 0], b: [0, 140], c: [0, 230] },
    'a column is as wide as its widest item, a row as high as its highest',
  )
  // A single item has nothing to line up with, so no place is returned for it.
  assert.deepEqual(places(item('a', 7, 7)), {})
})
