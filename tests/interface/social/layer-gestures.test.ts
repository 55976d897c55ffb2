/*
 * Runs pointer gestures on layers of a post without a browser and compares the layer that comes
 * out. The drag helper turns a way in pixels into the pointer positions and the centre that
 * draggedLayer expects, while frames are fractions of the stage. The last cases cover what follows
 * a gesture: writing its result into the template and reordering the layers.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  draggedLayer,
  type HeldLayer,
  handleCursor,
  type PointerWay,
  zoomPicture,
} from '#interface/social/editor/layer-gestures.ts'
import { commitLayer, moveLayerNextTo } from '#interface/social/editor/template-edits.ts'
import type { SocialImageLayer, SocialLayer, SocialTextLayer } from '#shared/social/social-template.ts'
import { postLayout } from '../../support/social.ts'

/**
 * A column is 400 / 20 = 20 pixels, which is 0.05 of the width and 0.04 of the height.
 */
const STAGE = { width: 400, height: 500, ratio: 1.25, grid: { columns: 20, margin: 1 } }
const PICTURE: SocialImageLayer = {
  id: 'picture',
  type: 'image',
  slot: 0,
  fit: 'cover',
  frame: { x: 0.25, y: 0.2, w: 0.5, h: 0.4 },
}
const LINE: SocialTextLayer = {
  id: 'line',
  type: 'text',
  role: 'headline',
  text: 'Baked before noon',
  font: 'display',
  size: 0.05,
  leading: 1.2,
  color: 'ink',
  frame: { x: 0.1, y: 0.2, w: 0.4 },
}

/** `way` is how far the pointer has gone from the layer's right edge, in pixels. */
function drag(
  layer: SocialLayer,
  way: [x: number, y: number],
  held: Partial<HeldLayer> = {},
  inSteps = false,
) {
  const frame = { ...layer.frame, h: layer.frame.h ?? 0.08 }
  const center = { x: (frame.x + frame.w / 2) * STAGE.width, y: (frame.y + frame.h / 2) * STAGE.height }
  // The pointer starts 100 pixels right of the centre, so the angle of a turn can be read off the
  // way.
  const from = { x: center.x + 100, y: center.y }
  const to = { x: from.x + way[0], y: from.y + way[1] }
  const pointer: PointerWay = { from, to, center, inSteps }
  return draggedLayer({ layer, frame, handle: null, stage: STAGE, ...held }, pointer)
}

test('what a layer snaps to depends on its kind', () => {
  const logo = { id: 'mark', type: 'logo', color: 'ink', align: 'left' } as const
  const shape = { id: 'bar', type: 'shape', shape: 'rect', fill: 'ink', radius: 0 } as const
  const frame = { x: 0.1, y: 0.2, w: 0.2, h: 0.08 }
  // All three are pulled 0.75 of the width to the left, to -0.65. The logo stops at the margin of
  // one column, the shape at the edge, and the picture where one column of its 0.2 is still on the
  // stage: -0.15 + 0.2 = 0.05.
  const places = [
    { ...logo, frame },
    { ...shape, frame },
    { ...PICTURE, frame },
  ].map((layer) => drag(layer, [-300, 0]).frame.x)
  assert.deepEqual(places, [0.05, 0, -0.15])
})

test('a text without a height stays free to grow when it is moved or pulled at its sides', () => {
  // 21 pixels are 0.0525, so x comes to 0.1525 and snaps to 0.15.
  assert.deepEqual(drag(LINE, [21, 0]).frame, { x: 0.15, y: 0.2, w: 0.4 })
  assert.deepEqual(drag(LINE, [-40, 0], { handle: 'e' }).frame, { x: 0.1, y: 0.2, w: 0.3 })
  assert.equal(drag(LINE, [0, 40], { handle: 's' }).frame.h, 0.16)
})

test('a line as wide as its frame keeps the size that it shows when the frame changes', () => {
  // The width no longer decides the size afterwards, so the 0.11 seen on screen is written down
  // and fit goes.
  const fitted = drag({ ...LINE, fit: 'width' }, [80, 0], { handle: 'e', textSize: 0.11 })
  assert.deepEqual(
    [fitted.type === 'text' && fitted.fit, fitted.type === 'text' && fitted.size],
    [undefined, 0.11],
  )
})

test('a layer turns by whole degrees, with Shift in steps, and half a turn has one name', () => {
  const turn = (way: [number, number], rotate?: number, inSteps = false) =>
    drag({ ...PICTURE, ...(rotate && { rotate }) }, way, { handle: 'rotate' }, inSteps).rotate
  // From (100, 0) to (0, 100) around the centre is a quarter turn clockwise, as y grows downwards.
  // With 90 to start from, that makes 180, stored as -180; the last case comes back to 0 and drops
  // the field.
  assert.equal(turn([-100, 100]), 90)
  assert.equal(turn([-100, 100], 90), -180)
  assert.equal(turn([0, 20]), 11)
  assert.equal(turn([0, 20], undefined, true), 15)
  assert.equal(turn([-100, -100], 90), undefined)
})

test('a turned picture keeps the corner across from the one that is pulled', () => {
  const layer = { ...PICTURE, rotate: 30 }
  // Turns the upper left corner by 30 degrees around the middle of the frame, as the frame itself
  // is stored unturned.
  const corner = ({ frame: { x, y, w, h = 0 } }: SocialLayer) => {
    const [halfW, halfH] = [(w * STAGE.width) / 2, (h * STAGE.height) / 2]
    const [cos, sin] = [Math.cos(Math.PI / 6), Math.sin(Math.PI / 6)]
    // The upper left one.
    return [
      x * STAGE.width + halfW - halfW * cos + halfH * sin,
      y * STAGE.height + halfH - halfW * sin - halfH * cos,
    ].map(Math.round)
  }
  const pulled = drag(layer, [60, 40], { handle: 'se' })
  assert.ok(pulled.frame.w > layer.frame.w)
  assert.equal((pulled.frame.w / pulled.frame.h!).toFixed(2), '1.25')
  assert.deepEqual(corner(pulled), corner(layer))
})

test('a picture follows the pointer inside its frame until one cell of it is left there', () => {
  const picture = { width: 300, height: 200 }
  const focusOf = (way: [number, number]) => {
    const panned = drag(PICTURE, way, { picture })
    return panned.type === 'image' ? panned.focus : undefined
  }
  // Covering its frame of 200 by 200 pixels, the picture is 300 wide and has 100 to spare: 20 /
  // 100 takes the focus from 0.5 to 0.3. Nothing is spare vertically, so a way straight down
  // changes nothing. At 2.8 the picture is shifted by 280, which leaves 20 pixels, one column.
  assert.deepEqual(focusOf([20, 30]), { x: 0.3, y: 0.5 })
  assert.deepEqual(focusOf([-5000, 0]), { x: 2.8, y: 0.5 })
  assert.equal(focusOf([0, 30]), undefined)
})

test('the wheel zooms within the limits of the editor, also a picture that lies beyond them', () => {
  assert.equal(zoomPicture(PICTURE, -5000).zoom, 4)
  assert.equal(zoomPicture(PICTURE, 5000).zoom, 0.5)
  assert.equal(zoomPicture({ ...PICTURE, zoom: 7 }, 1).zoom, 4)
})

test('a handle on a turned layer shows the way in which it pulls', () => {
  assert.deepEqual(
    [handleCursor('n'), handleCursor('n', 90), handleCursor('se', -45), handleCursor('e', 180)],
    ['ns-resize', 'ew-resize', 'ew-resize', 'ew-resize'],
  )
})

test('a gesture changes nothing of the layer but what it moved', () => {
  const template = postLayout()
  const [picture, star] = template.layers
  assert.ok(picture && star)
  // The star's opacity changed after the gesture had begun; the copy that the gesture started from
  // must not bring the old one back.
  const recolored = { ...template, layers: [picture, { ...star, opacity: 0.5 }, ...template.layers.slice(2)] }
  const moved = commitLayer(recolored, star, { ...star, frame: { ...star.frame, x: 0.9 } })
  assert.deepEqual(moved.layers[1], { ...star, opacity: 0.5, frame: { ...star.frame, x: 0.9 } })
  // The very same template must come back, not an equal one.
  assert.equal(commitLayer(recolored, star, { ...star }), recolored)
})

test('a layer that is dropped above another one in the list lies on top of it', () => {
  const ids = (template = postLayout()) => template.layers.map(({ id }) => id)
  const [first, second, third, fourth] = ids()
  // Later layers lie on top, so above in the list means after in the array.
  assert.deepEqual(ids(moveLayerNextTo(postLayout(), first!, third!, 'above')), [
    second,
    third,
    first,
    fourth,
  ])
  assert.deepEqual(ids(moveLayerNextTo(postLayout(), fourth!, second!, 'below')), [
    first,
    fourth,
    second,
    third,
  ])
})
