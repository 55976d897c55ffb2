/*
 * Covers what a layout needs to be drawn: colours, pixel sizes, shape paths, gradients, pattern
 * tiles, contrast and the pictures in its layers. Most of these are pure calculations on numbers
 * or on a small palette. The picture tests go through the sanitizer first and follow one rule: a
 * file name pinned to a layer goes before the pool picture that its slot points to, and rewriting
 * either must not change what is shown.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { socialExportWidth, socialReferenceWidth } from '#shared/social/social-canvas.ts'
import { resolveOpaqueSocialColor, resolveSocialColor } from '#shared/social/social-colors.ts'
import { socialLayerContrast } from '#shared/social/social-contrast.ts'
import { socialGradientGeometry } from '#shared/social/social-gradients.ts'
import { socialPatternTile } from '#shared/social/social-pattern-tiles.ts'
import {
  materializeSocialTemplatePins,
  remapSocialTemplateFiles,
  socialImageLayers,
  socialSlotFile,
} from '#shared/social/social-pictures.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { socialShapePath } from '#shared/social/social-shapes.ts'
import { SOCIAL_PATTERNS, SOCIAL_SHAPES } from '#shared/social/social-template.ts'

/**
 * Leaves out the secondary and accent roles on purpose, so that the fallbacks come into play.
 */
const PALETTE = [
  { role: 'dominant', hex: '#14532d' },
  { role: 'additional', hex: '#fdf6e3' },
]

test('colours of a layout follow the palette, and have a way out where it lacks one', () => {
  // The number after the slash is a percentage that becomes the alpha byte: 40 gives 0.4 × 255 =
  // 102, or 66 in hex. Without their own entry, secondary falls to the additional colour and
  // accent to the dominant one.
  const cases: [color: string, hex: string][] = [
    ['dominant', '#14532d'],
    ['dominant/40', '#14532d66'],
    ['ink/50', '#14532d80'],
    ['paper', '#fdf6e3'],
    ['secondary', '#fdf6e3'],
    ['accent', '#14532d'],
    ['#aabbcc/0', '#aabbcc00'],
  ]
  for (const [color, hex] of cases) assert.equal(resolveSocialColor(color, PALETTE), hex, color)
  assert.equal(resolveOpaqueSocialColor('accent/40', PALETTE), '#14532d')
})

test('each format has its sizes in pixels', () => {
  assert.deepEqual([{}, { format: 'square' }].map(socialExportWidth), [2048, 2160])
  assert.deepEqual([{}, { format: 'landscape' }].map(socialReferenceWidth), [1024, 1280])
})

test('shapes fill their box', () => {
  assert.equal(socialShapePath('rect', 200, 100), 'M0 0 H200 V100 H0 Z')
  // Half of the shorter side is the largest radius, which turns a rectangle into a pill.
  assert.equal(socialShapePath('rect', 200, 100, 0.5), socialShapePath('pill', 200, 100))
  assert.match(socialShapePath('star', 100, 100), /^M50 0 L/)
  assert.equal(socialShapePath('burst', 100, 100).match(/[ML]/g)?.length, 24)
  for (const shape of SOCIAL_SHAPES) {
    // The uneven width produces long fractions, which must be cut to two decimals at most.
    // Commands must be upper case, so coordinates are absolute, and the path has to be closed.
    const path = socialShapePath(shape, 333.333, 90)
    assert.match(path, /^M[^a-z]+ Z$/, shape)
    assert.doesNotMatch(path, /NaN|\.\d{3}/, shape)
  }
})

test('gradients run across their whole box', () => {
  const stops = [
    { color: 'ink', offset: 0 },
    { color: 'paper', offset: 1 },
  ]
  const linear = (angle: number) => {
    const line = socialGradientGeometry({ type: 'linear', angle, stops }, 200, 100)
    // Narrows the union, so that the line's ends can be read below.
    assert.ok(line.type === 'linear')
    // Adding 0 takes the sign off a zero.
    return [line.x1, line.y1, line.x2, line.y2].map((value) => Math.round(value) + 0)
  }
  assert.deepEqual(linear(180), [100, 0, 100, 100])
  assert.deepEqual(linear(90), [0, 50, 200, 50])
  // The line is longer than the box is wide or high: from the centre at 100, 50 it runs 75 each
  // way on both axes. That way the two opposite corners get the pure end colours.
  assert.deepEqual(linear(45), [25, 125, 175, -25])
  // The radius reaches the farthest corner: a 30 by 40 box has a diagonal of 50.
  const corner = socialGradientGeometry({ type: 'radial', center: { x: 0, y: 0 }, stops }, 30, 40)
  assert.deepEqual(corner, { type: 'radial', cx: 0, cy: 0, r: 50 })
})

test('pattern tiles never get too small to be drawn', () => {
  for (const pattern of SOCIAL_PATTERNS) {
    // A size of 2 is raised to 4. A stroke width above zero must go together with the stroke mode.
    const { size, d, mode, strokeWidth } = socialPatternTile(pattern, 2)
    assert.deepEqual([size, mode === 'stroke'], [4, strokeWidth > 0], pattern)
    assert.doesNotMatch(d, /NaN/)
  }
})

test('models see in the pool what people pinned, and every layer keeps its picture', () => {
  const image = (slot: number, fileName?: string) => ({ type: 'image', slot, fileName })
  // The first layout is the hard one: both layers have slot 0, but one is pinned to 'c', which the
  // pool lacks. Dropping the pin must not make them show the same picture.
  const layouts: [layers: object[], pool: string[]][] = [
    [
      [image(0, 'c'), image(0)],
      ['a', 'b'],
    ],
    [
      [image(3), image(1)],
      ['a', 'b'],
    ],
    [[image(2, 'c')], []],
  ]
  for (const [layers, pool] of layouts) {
    const layout = sanitizeSocialTemplate({ layers, pool }, '', false)
    // Reads what a layer shows the way drawing does, pin first and pool second.
    const shown = (of: typeof layout) =>
      socialImageLayers(of).map((layer) => layer.fileName ?? socialSlotFile(of.pool ?? [], layer.slot))
    const settled = materializeSocialTemplatePins(layout)
    assert.deepEqual(shown(settled), shown(layout))
    assert.ok(socialImageLayers(settled).every(({ fileName }) => !fileName))
  }
})

test('a text is measured against what lies behind its first line', () => {
  const measure = (text: object, ground: object[] = []) => {
    const layout = sanitizeSocialTemplate(
      {
        background: 'paper',
        layers: [...ground, { type: 'text', role: 'headline', frame: { x: 0.1, y: 0.1, w: 0.8 }, ...text }],
      },
      '',
      false,
    )
    const headline = layout.layers.at(-1)
    assert.ok(headline?.type === 'text')
    return socialLayerContrast(layout, headline, PALETTE)
  }
  const full = { x: 0, y: 0, w: 1, h: 1 }
  const picture = (opacity: number) => ({ type: 'image', frame: full, tint: { color: 'ink', opacity } })
  // Larger text needs a ratio of 3 and smaller text 4.5, the values WCAG has for its AA level.
  assert.deepEqual([measure({ size: 0.05 }).required, measure({ size: 0.05 }).level], [3, 'ok'])
  assert.deepEqual([measure({ size: 0.03 }).required, measure({ color: 'paper' }).level], [4.5, 'low'])
  // Under a light tint the picture could have any colour, so there is no verdict. At 0.8 the tint
  // itself counts as the ground, and a fill of the text's own hides the picture.
  assert.equal(measure({}, [picture(0.3)]).level, 'unknown')
  assert.equal(measure({}, [picture(0.8)]).behind, '#14532d')
  assert.equal(measure({ fill: 'paper' }, [picture(0.3)]).behind, '#fdf6e3')
  // The shape begins at half the height, below the first line of a text at 0.1, so the background
  // counts.
  assert.equal(measure({}, [{ type: 'shape', frame: { ...full, y: 0.5 }, fill: 'ink' }]).behind, '#fdf6e3')
})

test('pictures that got other names keep their layer, and lost ones make room', () => {
  const layout = sanitizeSocialTemplate(
    {
      pool: ['a', 'b', 'c'],
      layers: [
        { type: 'image', fileName: 'b' },
        { type: 'image', fileName: 'c' },
      ],
    },
    '',
    false,
  )
  // Returning null reports a file as lost. Its layer stays but loses the pin, while the pool
  // closes the gap.
  const [renamed] = remapSocialTemplateFiles([layout], (name) => (name === 'b' ? null : `${name}2`))
  assert.ok(renamed)
  assert.deepEqual(renamed.pool, ['a2', 'c2'])
  assert.deepEqual(
    socialImageLayers(renamed).map(({ fileName }) => fileName),
    [undefined, 'c2'],
  )
})
