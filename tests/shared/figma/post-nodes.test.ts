/*
 * Turns small social posts into Figma nodes and checks place, crop, outline and text behaviour.
 * nodesOf sends the layers through the social sanitizer first, then through socialToFigmaNodes
 * with empty images and measurements that a test can replace. The result is a flat list that
 * begins with the frame of the post, which is why many tests skip its first entry. The post is
 * 1,000 pixels wide, so fractions are easily read as pixels.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { FigmaNodeChange } from '#shared/figma/message.ts'
import type { FigmaPost } from '#shared/figma/post/layer-nodes.ts'
import { socialToFigmaNodes } from '#shared/figma/post/post-nodes.ts'
import { pathOf } from '../../../scripts/figma-viewer/outlines.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

/**
 * Twice as wide as it is high, so that filling a square frame must cut off its sides.
 */
const PHOTO = { hash: new Uint8Array(20), dataBlob: 0, width: 2000, height: 1000, cutout: false }

/** A square post, 1,000 pixels wide. */
function nodesOf(
  layers: object[],
  changes: Partial<FigmaPost> & { vignette?: object } = {},
): FigmaNodeChange[] {
  const { vignette, ...post } = changes
  const template = sanitizeSocialTemplate(
    { format: 'square', background: '#ffffff', layers, vignette },
    '',
    false,
  )
  // The sanitizer adds a headline where there is none.
  const known = layers.length
  // Cuts off what was added behind the given layers; otherwise the last node would not be the one
  // under test.
  return socialToFigmaNodes({
    template: { ...template, layers: template.layers.slice(0, known) },
    look: { colors: [], displayFont: null, bodyFont: null },
    width: 1000,
    name: 'Post',
    images: new Map(),
    measured: new Map(),
    text: new Map(),
    derived: new Map(),
    addBlob: () => 0,
    ...post,
  })
}

/**
 * A square of 400 pixels with its corner at 100, 200.
 */
const FRAME = { x: 0.1, y: 0.2, w: 0.4, h: 0.4 }

test('each layer keeps its place, also beside one that has no picture', () => {
  // The image has no picture and yields no node, but its place '"' stays empty: the ellipse gets
  // '#' and not the next free sign. The hidden shape is still there, merely invisible.
  const [frame, first, last, vignette] = nodesOf(
    [
      { type: 'shape', frame: FRAME, hidden: true },
      { type: 'image', slot: 0, frame: FRAME },
      { type: 'shape', shape: 'ellipse', frame: FRAME, blur: 0.01 },
    ],
    { vignette: { color: '#000000', strength: 0.5 } },
  )
  assert.deepEqual(frame?.size, { x: 1000, y: 1000 })
  assert.deepEqual(
    [first, last, vignette].map((node) => [node?.type, node?.parentIndex?.position, node?.visible]),
    [
      ['ROUNDED_RECTANGLE', '!', false],
      ['ELLIPSE', '#', true],
      ['ROUNDED_RECTANGLE', '$', true],
    ],
  )
  // A style sheet's blur is a deviation, Figma's radius twice as much.
  assert.equal(last?.effects?.[0]?.radius, 20)
})

test('a photo shows the part that the post shows', () => {
  const photo = (changes: object) => {
    const layer = { id: 'photo', type: 'image', slot: 0, frame: FRAME, ...changes }
    const [, node] = nodesOf([layer], { images: new Map([['photo', PHOTO]]) })
    const [{ imageScaleMode, transform } = {}] = node?.fillPaints ?? []
    return { node, imageScaleMode, transform }
  }
  assert.equal(photo({}).imageScaleMode, 'FILL')
  assert.equal(photo({ fit: 'contain' }).imageScaleMode, 'FIT')
  // Filling the square shows half the photo's width, and zoom 2 halves both sides: 0.25 wide, 0.5
  // high. Focus x = 1 moves the part to the right edge, 1 - 0.25 = 0.75; y = 0 keeps it at the
  // top.
  assert.deepEqual(photo({ zoom: 2, focus: { x: 1, y: 0 } }).transform, {
    m00: 0.25,
    m01: 0,
    m02: 0.75,
    m10: 0,
    m11: 0.5,
    m12: 0,
  })
  // Twice as wide as its frame, and cut off by nothing.
  const { node } = photo({ clip: false, zoom: 2 })
  // Whole in its frame the photo measures 400 by 200, and zoom 2 makes that 800 by 400. It stays
  // centred on 300, 400, so its corner lies at 300 - 400 = -100 and 400 - 200 = 200.
  assert.deepEqual(node?.size, { x: 800, y: 400 })
  assert.deepEqual([node?.transform?.m02, node?.transform?.m12], [-100, 200])
})

test('a photo in an arch has the outline of the post, also to be changed', () => {
  const blobs: Uint8Array[] = []
  const [, photo] = nodesOf([{ id: 'photo', type: 'image', slot: 0, frame: FRAME, shape: 'arch' }], {
    images: new Map([['photo', PHOTO]]),
    // push returns the new length, so one less is the index of the blob just added.
    addBlob: (bytes) => blobs.push(bytes) - 1,
  })
  const commandsBlob = photo?.fillGeometry?.[0]?.commandsBlob ?? -1
  const shoulder = 0.32 * 400
  // Splits the path before each command. It starts at the bottom left, rises to the shoulder at
  // 0.32 × 400 = 128 and curves to the middle of the top, 200, 0.
  const [start, side, left] = pathOf(blobs[commandsBlob]!).split(/(?=[A-Z])/)
  assert.deepEqual([start, side, left?.endsWith(' 200 0')], ['M0 400', `L0 ${shoulder}`, true])
  assert.equal(blobs[photo?.vectorData?.vectorNetworkBlob ?? -1]?.[0], 5, 'points')
  assert.equal(photo?.fillPaints?.[0]?.imageScaleMode, 'FILL')
})

test('a text keeps its lines when somebody changes it, in every font', () => {
  // The line numbers decide here: [0, 0] is a text on one line, [0, 1] one that was broken into
  // two. The text is taken as the last node, because a fill puts a pill before it.
  const resizing = (changes: object, line: number[]) => {
    const layer = { id: 'text', type: 'text', text: 'Now open', leading: 1.05, frame: FRAME, ...changes }
    const text = new Map([['text', { xs: [], line, w: 300, h: 50 }]])
    const node = nodesOf([layer], { text }).at(-1)
    assert.deepEqual(node?.lineHeight, { value: 1.05, units: 'RAW' })
    return node?.textAutoResize
  }
  assert.equal(resizing({}, [0, 0]), 'HEIGHT')
  // Their boxes are as wide as the letters.
  assert.equal(resizing({ fit: 'width' }, [0, 0]), 'WIDTH_AND_HEIGHT')
  assert.equal(resizing({ fill: '#ff0000' }, [0, 0]), 'WIDTH_AND_HEIGHT')
  // A text of two lines needs its fixed width even on a pill, or its line break would be lost on
  // editing.
  assert.equal(resizing({ fill: '#ff0000' }, [0, 1]), 'HEIGHT')
})

test('a faded layer and a pill turn as a whole', () => {
  // This frame has no height, so the text's own lines decide it. The shape replaces the frame with
  // FRAME and shares just the rotation.
  const turned = { frame: { x: 0.1, y: 0.1, w: 0.5 }, rotate: 30 }
  const nodes = nodesOf([
    { type: 'shape', ...turned, frame: FRAME, fade: { type: 'linear', start: 0, end: 1 } },
    { type: 'text', text: 'Now\nopen', size: 0.05, leading: 1, fill: '#ff0000', ...turned },
  ])
  const [, group, fade, shape, pill, text] = nodes
  assert.deepEqual(
    nodes.slice(1).map(({ type, name }) => [type, name]),
    [
      ['FRAME', 'Shape: rect'],
      ['ROUNDED_RECTANGLE', 'Fade'],
      ['ROUNDED_RECTANGLE', 'Shape: rect'],
      ['FRAME', 'Body: Now'],
      ['TEXT', 'Body: Now'],
    ],
  )
  // The mask comes before the shape, since Figma applies a mask to the siblings above it.
  assert.equal(fade?.mask, true)
  // The sine of 30 degrees is 0.5. The turn sits on the outer frame, and what lies inside has
  // none, or it would be turned twice.
  for (const outer of [group, pill]) assert.equal(outer?.transform?.m10.toFixed(3), '0.500')
  assert.equal(shape?.transform?.m10, 0)
  // Two lines of 0.05 × 1000 = 50 pixels make 100; with 31 above and below that gives 162.
  assert.equal(pill?.size?.y, 162)
  assert.deepEqual(text?.transform, { m00: 1, m01: 0, m02: 60, m10: 0, m11: 1, m12: 31 })
})

test('a text names a font that Figma knows, and that of its outlines before its own', () => {
  const layer = { id: 'text', type: 'text', text: 'Hi', weight: 700, italic: true, frame: FRAME }
  const styleOf = (derived: FigmaPost['derived']) => nodesOf([layer], { derived })[1]?.fontName?.style
  assert.equal(styleOf(new Map()), 'Bold Italic')
  const derived = {} as never
  // Weight 700 and italic would give "Bold Italic", but the style that comes with the outlines
  // takes precedence.
  assert.equal(styleOf(new Map([['text', { derived, postscript: '', style: 'Italic' }]])), 'Italic')
})
