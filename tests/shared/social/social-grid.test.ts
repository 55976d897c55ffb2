/*
 * Covers the grid's geometry and the gestures that move and resize frames on it. Geometry turns
 * columns and a margin into cell sizes and limits, and the gestures snap a frame to these after
 * adding the pointer's movement. Movement and frames are shares of the canvas, and the ratio is
 * height divided by width, so a column of 0.05 goes with a row of 0.04 on the 1.25 canvas.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import {
  moveOnGrid,
  resizeCornerOnGrid,
  resizeEdgeOnGrid,
  resizeOnGrid,
} from '#shared/social/social-grid-gestures.ts'
import { gridGeometry, sanitizeLayoutGrid, snapToCells } from '#shared/social/social-grid.ts'

const PORTRAIT = 1.25
const still = { x: 0, y: 0 }
const ratioOf = (format: string) => socialCanvasOf({ format }).ratio

test('cells are square, and a margin always leaves room for one', () => {
  const portrait = gridGeometry({ columns: 20, margin: 2 }, PORTRAIT)
  assert.deepEqual(portrait, { x: 0.05, y: 0.04, left: 0.1, right: 0.9, top: 0.08, bottom: 0.92 })
  // Four columns would make square cells higher than this strip, so a cell is limited to the full
  // height of 90 pixels. About eight of those fit across 728, and four at both sides would leave
  // no whole one, hence three.
  const leaderboard = gridGeometry({ columns: 4, margin: 4 }, ratioOf('ad-728x90'))
  assert.deepEqual([leaderboard.y, leaderboard.top, leaderboard.bottom], [1, 0, 1])
  assert.equal(Math.round(leaderboard.left / leaderboard.x), 3)
  const banner = gridGeometry({ columns: 20, margin: 4 }, ratioOf('ad-320x50'))
  assert.equal(Math.round(banner.top / banner.y), 1)
  // Columns may be fractional, the margin may not. A string is not taken as a number, and the
  // margin stops at 4.
  assert.deepEqual(sanitizeLayoutGrid({ columns: 37.5, margin: 2.6 }), { columns: 37.5, margin: 3 })
  assert.deepEqual(sanitizeLayoutGrid({ columns: '8', margin: 9 }), { columns: 20, margin: 4 })
})

test('a frame of any width sits flush with the edge of the canvas, and snaps to cells elsewhere', () => {
  const frame = { x: 0.11, y: 0.1, w: 0.33, h: 0.2 }
  // 0.11 + 0.6 would put the right edge at 1.04, so the frame stops flush at 1 - 0.33 = 0.67,
  // which is no grid line. With a margin of one cell the limit is 0.62, and the frame takes the
  // line before it, 0.6.
  assert.equal(moveOnGrid(frame, { x: 0.6, y: 0 }, {}, PORTRAIT).x, 0.67)
  assert.deepEqual(moveOnGrid(frame, { x: 0.03, y: 0.05 }, {}, PORTRAIT), { ...frame, x: 0.15, y: 0.16 })
  assert.equal(moveOnGrid(frame, { x: 0.6, y: 0 }, { margin: 1 }, PORTRAIT).x, 0.6)
  assert.equal(snapToCells(-0.01, 0.05, 0, 1), 0)
  // Rounding a small negative number gives -0, which === does not tell from 0 but Object.is does.
  assert.ok(Object.is(snapToCells(-0.01, 0.05, -1, 1), 0), 'no negative zero, which other JSON would show')
})

test('a free frame may leave the canvas but for one cell', () => {
  const frame = { x: 0, y: 0, w: 0.5, h: 0.5 }
  // One cell stays in view, 0.05 of the width on the left and 0.04 of the height at the bottom, so
  // the frame can still be grabbed.
  assert.deepEqual(moveOnGrid(frame, { x: -9, y: 9 }, {}, PORTRAIT, true), { ...frame, x: -0.45, y: 0.96 })
})

test('resizing snaps all edges, keeps a smallest size and stops at the margin', () => {
  const frame = { x: 0.11, y: 0.1, w: 0.3, h: 0.2 }
  const grid = { margin: 2 }
  const snapped = { x: 0.1, y: 0.12, w: 0.3, h: 0.2 }
  // With no handle and no movement this is pure snapping: 0.1 is 2.5 rows and goes up to 3, or
  // 0.12.
  assert.deepEqual(resizeOnGrid(frame, '', still, grid, PORTRAIT), snapped)
  assert.deepEqual(resizeOnGrid(frame, 'se', { x: 9, y: 9 }, grid, PORTRAIT), { ...snapped, w: 0.8, h: 0.8 })
  // The right edge stays at 0.4, and the left one stops a cell before it.
  assert.deepEqual(resizeOnGrid(frame, 'w', { x: 9, y: 0 }, grid, PORTRAIT), {
    ...snapped,
    x: 0.35,
    w: 0.05,
  })
})

test('what keeps its proportions keeps them, and the corner opposite the handle too', () => {
  const logo = { x: 0.1, y: 0.12, w: 0.4, h: 0.08 }
  // The width snaps and the height follows from the proportions, even though 0.1 is no whole
  // number of rows.
  assert.deepEqual(resizeOnGrid(logo, 'se', { x: 0.1, y: 0 }, {}, PORTRAIT, true), {
    ...logo,
    w: 0.5,
    h: 0.1,
  })
  const picture = { x: 0.2, y: 0.2, w: 0.4, h: 0.4 }
  // The lower right corner stays at 0.6, 0.6 while the other moves.
  const pulled = resizeCornerOnGrid(picture, 'nw', { x: -0.1, y: 0 }, {}, PORTRAIT, true)
  assert.deepEqual(pulled, { x: 0.1, y: 0.1, w: 0.5, h: 0.5 })
  const outside = { ...picture, x: 1.5 }
  // A frame wholly off the canvas comes back as the same object.
  assert.equal(resizeCornerOnGrid(outside, 'se', { x: 0.1, y: 0 }, {}, PORTRAIT), outside)
})

test('pulling one edge leaves the opposite one exactly where it was', () => {
  const frame = { x: 0.123, y: 0.1, w: 0.4, h: 0.2 }
  // The moved edge snaps, 0.623 to 0.6, while the left one stays off the grid at 0.123.
  assert.deepEqual(resizeEdgeOnGrid(frame, 'e', { x: 0.1, y: 0 }, {}, PORTRAIT), { ...frame, w: 0.477 })
  assert.deepEqual(resizeEdgeOnGrid(frame, 'w', { x: -0.1, y: 0 }, {}, PORTRAIT), {
    ...frame,
    x: 0,
    w: 0.523,
  })
  const narrow = { ...frame, x: 0.96, w: 0.03 }
  // The right edge is at 0.99. A left edge at 0.95 would leave 0.04, less than a cell, so it goes
  // to 0.9.
  assert.equal(resizeEdgeOnGrid(narrow, 'w', still, {}, PORTRAIT).w, 0.09, 'no narrower than a cell')
})
