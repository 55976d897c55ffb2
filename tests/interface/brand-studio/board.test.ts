/*
 * Covers the pure functions behind the mood board. Placeholders are collected by addPlaceholders,
 * laid over the stored pictures by boardTiles and taken away again by dropArrived as pictures come
 * in. The mosaic functions are checked at their width limits and in the arithmetic of fitted rows,
 * and the tile block on how it sorts an error.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addPlaceholders, boardTiles, dropArrived } from '#interface/brand-studio/board/board-tiles.ts'
import { moodTileBlock } from '#interface/brand-studio/board/mood-tile-block.ts'
import { fitPostIntoRows, moodColumnCount, moodTileSpan } from '#interface/brand-studio/board/mosaic.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

const stored = [{ id: 'a', status: 'completed' } as MoodImage]
const quiet = { stored, placeholders: null, isRebuilding: false, awaitsPatternShots: false }

test('ordered pictures stand in front of the board, a new board takes the place of the old one', () => {
  // The two appends add up to 1 + 2 = 3 waiting tiles in front of the stored 'a'. A later replace
  // throws these three away and hides 'a' as well.
  const first = addPlaceholders(null, 'append', 1)
  const second = addPlaceholders(first, 'append', 2)
  const idsOf = (tiles: MoodImage[]) =>
    tiles.map(({ id }) => (id.startsWith('optimistic') ? '·' : id)).join('')
  assert.equal(idsOf(boardTiles({ ...quiet, placeholders: second })), '···a')
  assert.equal(idsOf(boardTiles({ ...quiet, placeholders: addPlaceholders(second, 'replace', 2) })), '··')
  assert.equal(idsOf(boardTiles({ ...quiet, isRebuilding: true })), '·'.repeat(12))
  const drawn = [{ id: 'b', status: 'processing' } as MoodImage]
  assert.equal(idsOf(boardTiles({ ...quiet, stored: drawn, isRebuilding: true })), 'b')
})

test('pictures that were ordered while others are drawn keep their places until they arrive', () => {
  const awaited = addPlaceholders(addPlaceholders(null, 'append', 1), 'append', 2)
  const [own, planned] = [{ id: 'own', type: 'custom' } as MoodImage, { id: 'planned' } as MoodImage]
  // A custom picture was not among the ordered ones, so its arrival leaves all three places. The
  // planned one uses up a place, and it is the last that goes.
  assert.equal(dropArrived(awaited, stored, [own, ...stored])?.tiles.length, 3)
  assert.deepEqual(dropArrived(awaited, stored, [planned, ...stored])?.tiles, awaited.tiles.slice(0, 2))
})

test('the mosaic begins anew after twelve pictures, and only where there is room for it', () => {
  assert.deepEqual([0, 639, 640, 895, 896].map(moodColumnCount), [6, 2, 4, 4, 6])
  assert.deepEqual(moodTileSpan(12), { columns: 2, rows: 2 })
  assert.deepEqual(moodTileSpan(2), { columns: 1, rows: 2 })
})

test("the rows beside the brand's post end where it ends", () => {
  for (const [width, columns, height] of [
    [1000, 6, 720],
    [700, 4, 900],
    [1400, 6, 80],
  ] as const) {
    // A post 720 high has to give rows and 16 px gaps that add up to 701. The 80 px post leaves
    // just 61 for them.
    const fit = fitPostIntoRows(width, columns, height)
    assert.ok(fit)
    // It begins 20 px above the rows, and has a border of one.
    assert.equal(Math.round(fit.rows * fit.rowHeight + (fit.rows - 1) * 16), height + 1 - 20)
  }
  // Without a measured width or height there is nothing to fit, which the caller gets as null.
  assert.equal(fitPostIntoRows(0, 6, 500), null)
  assert.equal(fitPostIntoRows(1000, 6, 0), null)
})

test('a picture of the board that an empty account has refused says so', () => {
  const error = 'google/gemini: This request requires more credits, or fewer max_tokens.'
  const refused = moodTileBlock({ id: 'a', status: 'failed', error } as MoodImage, 'brand')
  assert.equal(refused.generation?.errorCategory, 'no_credits')
})
