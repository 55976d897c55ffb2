/*
 * Feeds the sanitizer incomplete, oversized and malformed layouts and checks the form that comes
 * out. The second argument is the headline to fall back on. Where the third is false, the tests
 * look at single fields of the template, not at its layers. Nothing here throws on bad input: a
 * value is repaired, replaced by a default or left out.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sanitizeColor } from '#shared/social/social-colors.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

test('an empty reply becomes a layout with a picture and a headline', () => {
  const { layers, ...template } = sanitizeSocialTemplate(null, 'Salt')
  assert.deepEqual(
    layers.map((layer) => [layer.id, layer.type === 'text' && layer.text]),
    [
      ['image', false],
      ['headline', 'Salt'],
    ],
  )
  // The id is generated, so its form is checked here and it is blanked for the comparison below.
  // That comparison is strict: an optional field has to be absent, not merely undefined.
  assert.match(template.id, /^tpl-[a-z0-9]+$/)
  assert.deepEqual(
    { ...template, id: '' },
    { id: '', name: 'Untitled layout', vibe: '', background: 'dominant' },
  )
})

test('layers keep their place in the source, get ids of their own, and nobody sees an invisible shape', () => {
  const { layers } = sanitizeSocialTemplate(
    {
      layers: [
        { id: 'a', type: 'shape', filled: false },
        'text',
        { id: 'a', type: 'text', role: 'headline', text: 'Hi\r\nyou\rall', transform: 'upper', rotate: 90 },
        { type: 'logo', variant: 'Original', rotate: 5 },
        { id: 'a', type: 'image', slot: 3.6, rotate: 170, clip: 'false' },
      ],
    },
    '',
  )
  // The bare string is dropped, but the logo without an id is still called l3 after its index in
  // the source, not its new place. Repeated ids get a counter. The text's 90 degrees are cut to
  // 60, while the image keeps its 170.
  assert.deepEqual(
    layers.map(({ id, rotate }) => [id, rotate]),
    [
      ['a', 0],
      ['a-2', 60],
      ['l3', 5],
      ['a-3', 170],
    ],
  )
  // An unfilled shape without a stroke would show nothing, so `filled` is taken away.
  assert.ok(!('filled' in (layers[0] ?? {})) && !('variant' in (layers[2] ?? {})))
  assert.equal(layers[1]?.type === 'text' && layers[1].text, 'HI\nYOU\nALL')
  assert.deepEqual(layers[2]?.frame, { x: 0.08, y: 0.08, w: 0.6, h: 0.06 })
})

test('a headline that had to be added is still there when the layout is read again', () => {
  const image = { type: 'image' }
  const shapes = Array.from({ length: 30 }, () => ({ type: 'shape' }))
  // The three cases are shapes beyond the cap with no picture, a full stack whose only picture
  // comes last, and a full stack of pictures. In each one a layer has to give way to the headline.
  for (const given of [shapes, [...shapes.slice(0, 24), image], Array.from({ length: 25 }, () => image)]) {
    const { layers } = sanitizeSocialTemplate({ layers: given }, 'Salt')
    assert.equal(layers.length, 25)
    // The second reading gets no headline to fall back on, so "Salt" can only come from the stored
    // layers.
    const again = sanitizeSocialTemplate({ layers }, '').layers
    assert.deepEqual(
      again.map(({ id }) => id),
      layers.map(({ id }) => id),
    )
    assert.ok(again.some((layer) => layer.type === 'text' && layer.text === 'Salt'))
    assert.ok(again.some(({ type }) => type === 'image'))
  }
})

test('a pool keeps its holes only while pictures are to come', () => {
  const pool = [' a.png', '', 7, 'b.png']
  const waiting = sanitizeSocialTemplate(
    { pool, pendingSlots: [2, 1, 2, 12], pendingError: ' late ' },
    '',
    false,
  )
  // Entries 1 and 2 become empty strings, which keeps b.png at index 3 while those slots are
  // pending. The slots themselves are sorted, without the repeated 2 and the 12.
  assert.deepEqual(
    [waiting.pool, waiting.pendingSlots, waiting.pendingError],
    [['a.png', '', '', 'b.png'], [1, 2], 'late'],
  )
  assert.deepEqual(sanitizeSocialTemplate({ pool }, '', false).pool, ['a.png', 'b.png'])
  assert.equal(sanitizeSocialTemplate({ pendingSlots: [1] }, '', false).pendingSlots, undefined)
})

test('colours are tokens or long hexes, with an opacity below full', () => {
  // 150 counts as full opacity, which is not written out, while 0 is kept. Tokens are
  // case-sensitive, hexes are lowercased, and an opacity of four digits makes the whole value
  // unreadable, so the fallback is used.
  const cases: [given: unknown, color: string][] = [
    ['accent/150', 'accent'],
    ['accent/0', 'accent/0'],
    [' #AABBCC/7 ', '#aabbcc/7'],
    ['Accent', 'ink'],
    ['#abc', 'ink'],
    ['accent/1000', 'ink'],
    [null, 'ink'],
  ]
  for (const [given, color] of cases) assert.equal(sanitizeColor(given, 'ink'), color)
})

test('gradients come out in order and need two colours', () => {
  const stop = (offset: number) => ({ color: 'ink', offset })
  const gradient = (stops: unknown[]) =>
    sanitizeSocialTemplate({ backgroundGradient: { type: 'linear', stops } }, '').backgroundGradient
  assert.deepEqual(
    gradient([stop(1), stop(0), stop(0.5)])?.stops.map(({ offset }) => offset),
    [0, 0.5, 1],
  )
  assert.equal(gradient([stop(1), 'x']), undefined)
})
