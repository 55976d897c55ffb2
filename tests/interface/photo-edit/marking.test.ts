/*
 * Pins down the arithmetic behind marking a photo: moving and regrouping regions, thinning out a
 * lasso, widening the canvas, zooming, and placing a panel. Regions and frames are shares of a
 * picture from 0 to 1, while canvas edges, stage and panel are in pixels. A frame says which part
 * of the widened canvas the photo takes, and null stands for a canvas that is just the photo. The
 * tests share two helpers and no state, so their order does not matter.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  dragCanvasEdges,
  type EdgeDrag,
  fitFrameToRatio,
  frameFromCanvasRect,
  growFrame,
} from '#interface/photo-edit/canvas-frame.ts'
import {
  moveResizeRegion,
  regroupRegions,
  remapRegions,
  simplifyLasso,
} from '#interface/photo-edit/region-geometry.ts'
import { placeRegionPanel, stageRect, zoomAbout } from '#interface/photo-edit/stage-geometry.ts'
import type { LassoPoint, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'

const region = (changes: Partial<PhotoEditRegion> = {}): PhotoEditRegion => ({
  x: 0.2,
  y: 0.2,
  w: 0.2,
  h: 0.2,
  instruction: '',
  group: 0,
  ...changes,
})
/**
 * Sums of fractions such as 0.2 + 0.2 + 0.2 are not exact, so each number is cut to three
 * decimals, at any depth, before it is compared.
 */
const rounded = (value: unknown) =>
  JSON.parse(
    JSON.stringify(value, (_key, one) => (typeof one === 'number' ? Math.round(one * 1000) / 1000 : one)),
  )

test('a region stays on the canvas, keeps a size, and takes its lasso along', () => {
  // A width of 0.2 leaves 0.8 as the furthest x, and y stops at 0.
  assert.deepEqual(rounded(moveResizeRegion(region(), 2, -2, null)), region({ x: 0.8, y: 0 }))
  // Pulling the left edge moves x only as far as the right edge at 0.4 allows: the smallest width,
  // 0.005, is left over, hence 0.395.
  assert.deepEqual(rounded(moveResizeRegion(region(), 0.5, 0, 'w')), region({ x: 0.395, w: 0.005 }))
  const lasso = region({
    points: [
      [0.2, 0.2],
      [0.4, 0.2],
      [0.3, 0.4],
    ],
  })
  // The width grows from 0.2 to 0.4, so the distance of each point from the left edge doubles: 0.3
  // goes to 0.4, and 0.4 to 0.6.
  assert.deepEqual(rounded(moveResizeRegion(lasso, 0.2, 0, 'e').points), [
    [0.2, 0.2],
    [0.6, 0.2],
    [0.4, 0.4],
  ])
})

test('a long lasso keeps its shape with few points, a line is none', () => {
  const circle = Array.from({ length: 2000 }, (_, index): LassoPoint => {
    const angle = (index / 2000) * 2 * Math.PI
    return [0.5 + 0.3 * Math.cos(angle), 0.5 + 0.3 * Math.sin(angle)]
  })
  const kept = simplifyLasso(circle, 0.001)
  assert.ok(kept && kept.points.length < 100)
  assert.deepEqual(
    rounded([kept.w, kept.h]).map((side: number) => side > 0.59),
    [true, true],
  )
  // With no tolerance hardly a point could be dropped, so this checks the upper limit on their
  // number.
  assert.ok((simplifyLasso(circle, 0)?.points.length ?? 0) <= 400)
  assert.equal(
    simplifyLasso(
      [
        [0, 0],
        [0.5, 0.5],
        [1, 1],
      ],
      0.001,
    ),
    null,
  )
})

test('joining a group adds the words to its own, leaving it takes a free colour, and nobody else changes colour', () => {
  const regions = [
    region({ instruction: 'a mug\nin red' }),
    { ...region(), group: undefined },
    region({ instruction: 'in red \n\non a tray', group: 2 }),
  ]
  // Words are joined line by line: 'in red ' is trimmed and found to be there already, the blank
  // line goes, and only 'on a tray' is added. Every member of the group then carries the same
  // words.
  const joined = regroupRegions(regions as PhotoEditRegion[], [2], 0)
  assert.deepEqual(
    joined.map(({ group, instruction }) => [group, instruction]),
    [
      [0, 'a mug\nin red\non a tray'],
      [1, ''],
      [0, 'a mug\nin red\non a tray'],
    ],
  )
  // Groups 0 and 1 are taken, so the region that leaves gets 2. It keeps the words of the group it
  // left.
  const split = regroupRegions(joined, [2], 'new')
  assert.deepEqual(
    split.map(({ group, instruction }) => [group, instruction]),
    [
      [0, 'a mug\nin red\non a tray'],
      [1, ''],
      [2, 'a mug\nin red\non a tray'],
    ],
  )
  // Joining again with the same words must not double them, and a group without words takes over
  // those of the region that joins.
  const [again, wordless] = [regroupRegions(split, [2], 0), regroupRegions(split, [0], 1)]
  assert.deepEqual(
    [again[0]?.instruction, wordless[1]?.instruction],
    [split[0]?.instruction, split[0]?.instruction],
  )
})

test('a new shape only adds room, and regions stay with the photo', () => {
  // The canvas gets wider by 16/9 : 4/3 = 4/3, so the photo takes 3/4 of it, with 0.125 free on
  // either side.
  const wide = fitFrameToRatio(null, 4 / 3, 16 / 9)
  assert.deepEqual(rounded(wide), { x: 0.125, y: 0, w: 0.75, h: 1, fill: true })
  assert.equal(fitFrameToRatio(null, 4 / 3, 4 / 3), null)
  assert.deepEqual(growFrame(null, 2, 2), { x: 0.25, y: 0.25, w: 0.5, h: 0.5, fill: true })

  const marked = [region({ x: 0, w: 0.1 }), region({ x: 0, w: 0.25 }), region({ x: 0.5 })]
  // Back on the bare photo, the first region ends at 0.1, before the photo begins at 0.125, and is
  // dropped. The second is cut to what lies on the photo, 0.125 / 0.75 = 0.167, and the third
  // starts at (0.5 - 0.125) / 0.75 = 0.5.
  const back = remapRegions(marked, wide, null)
  assert.deepEqual(rounded(back.map(({ x, w }) => [x, w])), [
    [0, 0.167],
    [0.5, 0.267],
  ])
})

test('a canvas is pulled out, never into the photo, and keeps its shape when asked', () => {
  const photo = { left: 100, top: 100, right: 300, bottom: 200 }
  const drag = (changes: Partial<EdgeDrag>) =>
    dragCanvasEdges({
      canvas: photo,
      photo,
      bounds: { left: 8, top: 8, right: 392, bottom: 292 },
      handle: 'e',
      dx: 0,
      dy: 0,
      proportional: false,
      ...changes,
    })
  assert.deepEqual(drag({ dx: 500 }), { ...photo, right: 392 })
  assert.deepEqual(drag({ dx: -50 }), photo)
  // The photo is 200 by 100, so a width of 240 asks for a height of 120: 10 pixels more at the top
  // and at the bottom.
  assert.deepEqual(drag({ dx: 40, proportional: true }), { left: 100, top: 90, right: 340, bottom: 210 })
  // Half a pixel does not count as a wider canvas.
  assert.equal(frameFromCanvasRect(photo, { ...photo, right: 300.5 }, null), null)
  assert.deepEqual(frameFromCanvasRect(photo, { ...photo, right: 500 }, null), {
    x: 0,
    y: 0,
    w: 0.5,
    h: 1,
    fill: true,
  })
})

test('what lies under the pointer stays there while zooming', () => {
  const area = { width: 800, height: 600 }
  const fitted = { width: 800, height: 400 }
  const before = { zoom: 2, pan: { x: 100, y: 0 } }
  const anchor = { x: 600, y: 300 }
  // Where the anchor lies on the stage, as a share of its size. This share must be the same before
  // and after zooming.
  const shareOf = (view: typeof before) => {
    const stage = stageRect(area, fitted, view)
    return rounded([(anchor.x - stage.left) / stage.width, (anchor.y - stage.top) / stage.height])
  }
  const after = zoomAbout(area, fitted, before, 3, anchor)
  assert.deepEqual(shareOf(after), shareOf(before))
  // Zooming out ends at 1, and there the pan is taken back as well.
  assert.deepEqual(zoomAbout(area, fitted, before, 0.2, anchor), { zoom: 1, pan: { x: 0, y: 0 } })
})

test('the panel of a region lies beside it where there is room', () => {
  const area = { width: 1000, height: 700 }
  const place = (left: number, width: number, top = 100, height = 100) =>
    placeRegionPanel(area, { left, top, width, height }, 200)
  assert.deepEqual(place(100, 100), { left: 212, top: 100 })
  // On the right the panel would leave the area, so it goes to the left of the region. Below it is
  // put under the region, or above when there is no room underneath: 450 - 12 - 200 = 238.
  assert.deepEqual(place(800, 100), { left: 404, top: 100 })
  assert.deepEqual(place(300, 400), { left: 300, top: 212 })
  assert.deepEqual(place(300, 400, 450), { left: 300, top: 238 })
})
