/*
 * Runs sanitized layouts through logo fitting and grid alignment and compares the resulting
 * frames. Fitting gives a mark its own proportions and evens out the plate behind it; alignment
 * then moves layers to grid lines, with different rules for copy, forms, pictures and hairlines.
 * Frames are shares of the canvas width and height, so equal numbers on the two axes are not equal
 * lengths. Layouts without a format have the 4:5 canvas, where a share of the height is 1.25 times
 * as long as the same share of the width.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { rounded } from '#shared/social/social-grid.ts'
import { fitSocialLogoFrames } from '#shared/social/social-logo-frames.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialFrame, SocialTemplate } from '#shared/social/social-template.ts'

const layout = (layers: object[], rest: object = {}) => sanitizeSocialTemplate({ ...rest, layers }, '', false)
const logo = (frame: SocialFrame, rest: object = {}) => ({ id: 'logo', type: 'logo', frame, ...rest })
const plate = (frame: SocialFrame) => ({ id: 'plate', type: 'shape', fill: 'paper', frame })
const headline = (frame: SocialFrame, rest: object = {}) => ({
  id: 'headline',
  type: 'text',
  role: 'headline',
  text: 'Open',
  frame,
  ...rest,
})

function frameOf(template: SocialTemplate, id: string): SocialFrame | undefined {
  const frame = template.layers.find((layer) => layer.id === id)?.frame
  // Rounding removes floating-point residue that would break an exact comparison. Just the keys
  // present are copied, so a text without a height stays without one.
  return (
    frame && (Object.fromEntries(Object.entries(frame).map(([key, size]) => [key, rounded(size)])) as never)
  )
}

test('a mark keeps its own shape where its frame has another', () => {
  const fitted = (align: string) => {
    // A mark twice as wide as high needs 0.1 × 2 × 1.25 = 0.25 of the width. The spare 0.05 goes
    // to the right, to both sides or to the left, depending on the alignment.
    const written = layout([logo({ x: 0.1, y: 0.1, w: 0.3, h: 0.1 }, { align })])
    return frameOf(fitSocialLogoFrames(written, 2), 'logo')
  }
  assert.deepEqual(fitted('left'), { x: 0.1, y: 0.1, w: 0.25, h: 0.1 })
  assert.equal(fitted('center')?.x, 0.125)
  assert.equal(fitted('right')?.x, 0.15)
})

test('the plate behind a mark has even space around it, and moves with it', () => {
  const written = layout([
    plate({ x: 0.1, y: 0.1, w: 0.4, h: 0.2 }),
    logo({ x: 0.15, y: 0.15, w: 0.3, h: 0.1 }),
  ])
  const fitted = fitSocialLogoFrames(written, 2)
  assert.deepEqual(frameOf(fitted, 'logo'), { x: 0.175, y: 0.15, w: 0.25, h: 0.1 })
  // The space is 0.05 of the width at the sides and 0.04 of the height above and below, which is
  // the same length on a 4:5 canvas.
  assert.deepEqual(frameOf(fitted, 'plate'), { x: 0.125, y: 0.11, w: 0.35, h: 0.18 })

  // Four cells of margin are 0.2 across and 0.16 down, which is where the plate lands. Its height
  // grows from 0.18 to five whole rows, and the mark is centred on it again.
  const aligned = alignAuthoredSocialTemplate({ ...written, layoutGrid: { columns: 20, margin: 4 } }, 2)
  assert.deepEqual(frameOf(aligned, 'plate'), { x: 0.2, y: 0.16, w: 0.35, h: 0.2 })
  assert.deepEqual(frameOf(aligned, 'logo'), { x: 0.25, y: 0.21, w: 0.25, h: 0.1 })
  // Alignment must be stable, or a layout would drift each time it is aligned.
  assert.deepEqual(alignAuthoredSocialTemplate(aligned, 2), aligned, 'aligning again changes nothing')
})

test('copy keeps to the cells within the margins, forms may reach the edge, and pictures stay', () => {
  const frame = { x: 0, y: 0.01, w: 0.61 }
  const written = layout(
    [
      { id: 'picture', type: 'image', frame: { x: -0.033, y: 0.017, w: 1.01, h: 0.5 } },
      { id: 'form', type: 'shape', frame: { x: 0.01, y: 0.61, w: 0.98, h: 0.4 } },
      headline(frame),
      { ...headline({ x: 0.6, y: 0.95, w: 0.61, h: 0.05 }), id: 'second' },
    ],
    { layoutGrid: { columns: 20, margin: 2 } },
  )
  const aligned = alignAuthoredSocialTemplate(written, null)
  // The margins are at 0.1 and 0.08, and 0.61 of the width becomes twelve cells.
  assert.deepEqual(frameOf(aligned, 'headline'), { x: 0.1, y: 0.08, w: 0.6 })
  // The width is kept and the frame is shifted back: 0.9 - 0.6 = 0.3, and 0.92 - 0.08 = 0.84.
  assert.deepEqual(frameOf(aligned, 'second'), { x: 0.3, y: 0.84, w: 0.6, h: 0.08 })
  assert.deepEqual(frameOf(aligned, 'form'), { x: 0, y: 0.6, w: 1, h: 0.4 })
  // Compared with the sanitized frame, which lies on no grid line.
  assert.deepEqual(frameOf(aligned, 'picture'), written.layers[0]?.frame)
  assert.deepEqual(alignAuthoredSocialTemplate(aligned, null), aligned, 'aligning again changes nothing')
})

test('a hairline stays one, on a line of the grid', () => {
  const rules = [
    { id: 'level', type: 'shape', frame: { x: 0.1, y: 0.31, w: 0.8, h: 0.005 } },
    { id: 'upright', type: 'shape', frame: { x: 0.34, y: 0, w: 0.02, h: 1 } },
  ]
  const aligned = alignAuthoredSocialTemplate(layout(rules), null)
  // The position snaps, 0.31 to 0.32, but the thickness does not. A height of 0.005 rounded to
  // rows of 0.04 would vanish or become a bar.
  assert.deepEqual(frameOf(aligned, 'level'), { x: 0.1, y: 0.32, w: 0.8, h: 0.005 })
  assert.deepEqual(frameOf(aligned, 'upright'), { x: 0.35, y: 0, w: 0.02, h: 1 })
})

test('a circle that hangs over the edge stays round, and a plane ends there', () => {
  const frame = { x: 0.61, y: -0.13, w: 0.6, h: 0.48 }
  const forms = [
    { id: 'sun', type: 'shape', shape: 'ellipse', frame },
    { id: 'plane', type: 'shape', shape: 'rect', frame },
  ]
  const aligned = alignAuthoredSocialTemplate(layout(forms), null)
  // 0.6 of the width and 0.48 of the height are equal lengths, so cropping the sun would make it
  // an oval. The plane loses what lies outside: 0.48 - 0.12 = 0.36 of the height.
  assert.deepEqual(frameOf(aligned, 'sun'), { x: 0.6, y: -0.12, w: 0.6, h: 0.48 })
  assert.deepEqual(frameOf(aligned, 'plane'), { x: 0.6, y: 0, w: 0.4, h: 0.36 })
})

test('a layout without a grid follows the one that it comes from', () => {
  const written = layout([headline({ x: 0.123, y: 0.1, w: 0.61 })])
  const inherited = { columns: 10, margin: 1 }
  // The inherited grid has cells of 0.1 by 0.08, and it is written into the result.
  const aligned = alignAuthoredSocialTemplate(written, null, inherited)
  assert.deepEqual(aligned.layoutGrid, inherited)
  assert.deepEqual(frameOf(aligned, 'headline'), { x: 0.1, y: 0.08, w: 0.6 })
})

test('on a strip, which has hardly any rows, nothing is pushed to the upper edge', () => {
  // A cell of a twentieth of the width is 36.4 pixels, about 0.4 of the height of 90. Snapped to
  // such rows, the button's top at 0.2 would fall to 0.
  const written = layout(
    [
      { id: 'button', type: 'shape', frame: { x: 0.8, y: 0.2, w: 0.15, h: 0.6 } },
      logo({ x: 0.05, y: 0.25, w: 0.2, h: 0.5 }),
      headline({ x: 0.3, y: 0.34, w: 0.4 }, { size: 0.04, leading: 1 }),
    ],
    { format: 'ad-728x90' },
  )
  const aligned = alignAuthoredSocialTemplate(written, 3.2)
  const middles = ['button', 'logo'].map((id) => {
    // A layer that got lost has its middle at 0 and fails the check below.
    const { y = 0, h = 0 } = frameOf(aligned, id) ?? {}
    return y + h / 2
  })
  for (const middle of middles) assert.ok(Math.abs(middle - 0.5) < 0.05, `${middle} is no middle`)
  assert.ok(Math.abs((frameOf(aligned, 'headline')?.y ?? 0) - 0.34) < 0.05)
  const { w = 0, h = 1 } = frameOf(aligned, 'logo') ?? {}
  // The two shares refer to different sides, so the canvas ratio is needed to get the proportions
  // in pixels.
  assert.equal(((w / h) * (728 / 90)).toFixed(3), '3.200')
})

test('a mark that most of a headline lies on comes to the top, a faint form leaves it where it is', () => {
  const mark = logo({ x: 0.1, y: 0.1, w: 0.2, h: 0.08 })
  const over = headline({ x: 0.1, y: 0.12, w: 0.8 }, { size: 0.1 })
  const order = (layers: object[]) =>
    alignAuthoredSocialTemplate(layout(layers), 2).layers.map(({ id }) => id)
  // Later layers are drawn over earlier ones, so the last place is the top.
  assert.deepEqual(order([mark, over]), ['headline', 'logo'])
  // The veil covers the whole mark, but at an opacity of 0.3 it does not hide it. The headline at
  // 0.6 is well below the mark.
  const veil = { ...plate({ x: 0, y: 0, w: 1, h: 1 }), opacity: 0.3 }
  assert.deepEqual(order([mark, veil, headline({ x: 0.1, y: 0.6, w: 0.8 })]), ['logo', 'plate', 'headline'])
})
