/*
 * Pins the sentences that the layout checks return, word for word, so a changed threshold, unit or
 * wording shows up here. Each layout goes through the sanitizer first, and the checks then measure
 * the stored form, not the written one. The first two tests read the findings on legibility,
 * overlap and canvas edges. The last one compares a written layout with its sanitized and aligned
 * form and reads what was lost between them.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { describeSocialLint, lintSocialTemplate } from '#shared/social/social-lint.ts'
import { describeSanitizerNotes } from '#shared/social/social-notes.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

const COLORS = [
  { role: 'dominant', hex: '#f3ead8' },
  { role: 'accent', hex: '#e4572e' },
  { role: 'supporting', hex: '#1b1b1b' },
]
const CLEAN = ['No geometry or contrast problems found. Judge the design on the render.']

/**
 * The frame has no height, so the checks have to estimate one from the copy. Whatever is in `rest`
 * wins, and a frame given there replaces this one whole, so it has to bring x, y and w itself.
 */
const text = (id: string, rest: object = {}) => ({
  id,
  type: 'text',
  role: 'headline',
  text: 'Open late',
  size: 0.05,
  frame: { x: 0.1, y: 0.1, w: 0.8 },
  ...rest,
})

function lint(layers: object[], format?: string): string[] {
  // The expected findings count on the layers given here being the only ones; an added picture or
  // headline would bring findings of its own.
  const template = sanitizeSocialTemplate({ background: 'dominant', format, layers }, '', false)
  return describeSocialLint(lintSocialTemplate(template, COLORS))
}

test('what nobody could read is named, the worst first', () => {
  assert.deepEqual(lint([text('a')]), CLEAN)
  // Dominant on a dominant ground would have no contrast at all, yet a hidden layer is not judged.
  assert.deepEqual(lint([text('a', { hidden: true, color: 'dominant' })]), CLEAN)
  // "small" comes first in the layers but last in the answer: findings are ordered by severity,
  // not by layer.
  assert.deepEqual(
    lint([
      text('small', { size: 0.02 }),
      text('pale', { color: 'paper', frame: { x: 0.1, y: 0.5, w: 0.8 } }),
    ]),
    [
      'ERROR: "pale" has contrast 1.0:1 against #f3ead8; it needs 3:1. Change the colour, tint what is behind it, or move it.',
      'WARN: "small" is 0.020 of the width (22 px); in a feed, type under about 0.025 is lost at thumbnail size.',
    ],
  )
  // 0.03 is above the 0.025 limit of a feed, but a banner is judged in real pixels: 0.03 × 300 = 9
  // px, under 11.
  assert.deepEqual(lint([text('a', { size: 0.03 })], 'ad-300x250'), [
    'ERROR: "a" is 9.0 px tall on a 300×250 banner; nothing under 11 px reads at 1:1.',
  ])
  const photograph = { id: 'photo', type: 'image', frame: { x: 0, y: 0, w: 1, h: 1 } }
  assert.deepEqual(lint([photograph, text('a')]), [
    'NOTE: "a" sits on an untinted picture: check its legibility on the render.',
  ])
})

test('what lies on each other or leaves the canvas is measured', () => {
  assert.deepEqual(lint([text('a'), text('b', { frame: { x: 0.1, y: 0.12, w: 0.8 } })]), [
    'ERROR: "a" and "b" overlap by about 58% of the smaller run.',
  ])
  // The badge starts at 0.28 and the mark ends at 0.30. They share 0.02 of the mark's width of 0.2
  // over its full height, hence 10%.
  const badge = { id: 'badge', type: 'shape', fill: 'accent', frame: { x: 0.28, y: 0.8, w: 0.1, h: 0.1 } }
  const mark = { id: 'mark', type: 'logo', frame: { x: 0.1, y: 0.8, w: 0.2, h: 0.1 } }
  assert.deepEqual(lint([text('a'), mark, badge]), [
    'ERROR: The mark "mark" overlaps "badge" by about 10% of its box. The mark gets clear space on every side.',
  ])
  assert.deepEqual(lint([text('a'), mark, { ...badge, filled: false, stroke: {} }]), CLEAN)
  // The plate spans 0.05 to 0.35 and 0.75 to 0.95, so it holds the whole mark and lies below it in
  // the stack. That counts as a ground, not as a collision.
  const plate = { ...badge, id: 'plate', frame: { x: 0.05, y: 0.75, w: 0.3, h: 0.2 } }
  assert.deepEqual(lint([text('a'), plate, mark]), CLEAN, 'a mark may lie on a plate')
  assert.deepEqual(lint([text('low', { frame: { x: 0.1, y: 0.982, w: 0.8 } })]), [
    'WARN: "low" reaches past the canvas edge by its estimated size (0.03 of the height below, 0.00 of the width right); intentional only for a cropped display word.',
  ])
  // 0.2 × 728 is 145.6, reported as 146 px. The text starts at 0.3, clear of the picture, so no
  // legibility note joins the warning.
  const stamp = { id: 'stamp', type: 'image', frame: { x: 0, y: 0, w: 0.2, h: 1 } }
  assert.deepEqual(lint([stamp, text('a', { frame: { x: 0.3, y: 0, w: 0.6 } })], 'ad-728x90'), [
    'WARN: Picture "stamp" is 146 px wide on this banner; under 200 px it is a smudge. Drop it or run it at full height.',
  ])
})

test('an assistant hears what its layout lost on the way', () => {
  const notesFor = (written: Record<string, unknown>) =>
    describeSanitizerNotes(
      written,
      alignAuthoredSocialTemplate(sanitizeSocialTemplate(written, '', false), 2),
    )
  // The stops are written in the wrong order on purpose: sorting them must not be reported as a
  // clamped value.
  const stops = [
    { color: 'ink', offset: 1 },
    { color: 'paper', offset: 0 },
  ]
  const frame = { x: 0.1, y: 0.08, w: 0.8 }
  const fine = { layers: [text('a', { frame })], backgroundGradient: { type: 'linear', angle: 90, stops } }
  const [grid, ...more] = notesFor(fine)
  assert.match(grid ?? '', /^Layout grid: 20 columns, 0 margin cell\(s\)\./)
  assert.deepEqual(more, [])

  // The mark shares its corner with the text that follows it, which is what gets it lifted in the
  // stack.
  const mark = { id: 'mark', type: 'logo', frame: { x: 0.1, y: 0.08, w: 0.25, h: 0.1 } }
  // With the mark and the text these 28 make 30 layers, five over the cap.
  const forms = Array.from({ length: 28 }, (_, index) => ({
    id: `form${index}`,
    type: 'shape',
    frame: { x: 0.5, y: 0.8, w: 0.05, h: 0.04 },
  }))
  const notes = notesFor({
    name: 'n'.repeat(61),
    grain: 3,
    layers: [mark, text('a', { frame, text: 'x'.repeat(250), size: 9 }), ...forms],
  })
  assert.deepEqual(
    notes.filter((note) => !note.startsWith('Layout grid')),
    [
      'Sent 30 layers, stored 25. Unknown layer types are dropped and the cap is 25.',
      'Copy on "a" was truncated at 240 characters.',
      'The layout name was truncated at 60 characters.',
      'Geometry or numeric values were clamped/aligned to the contract (including text/logo/shape/pattern grid alignment) on: a.',
      'Layer order changed: a mark that later layers covered was lifted to the top of the stack.',
      'A number on the post itself (grain, vignette or the ground gradient) was clamped to the contract range.',
    ],
  )
})
