/*
 * Checks the texts that tell a designer about canvas, structures, pictures and layouts. The
 * numbers in them have to agree with the canvas format, because the model places its layers by
 * them. Phrases are looked up in the longer texts, while short lines are compared whole.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { socialArtDirection } from '#main/social/prompts/art-direction.ts'
import { SOCIAL_COMPOSITIONS, socialCompositionShortlist } from '#main/social/prompts/compositions.ts'
import { socialTemplateContract } from '#main/social/prompts/layer-contract.ts'
import { socialMediumLines } from '#main/social/prompts/medium-lines.ts'
import { describePoolEntry, describeTemplateStructure } from '#main/social/prompts/picture-lines.ts'
import { describeEditorNumbering } from '#main/social/prompts/refine-prompt.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

test('the numbers that a designer is told are those of the canvas', () => {
  const says = (text: string, ...parts: string[]) => {
    for (const part of parts) assert.ok(text.includes(part), `${part} is missing`)
  }
  // Twenty columns on a 4:5 canvas make 20 × 5 / 4 = 25 rows of square cells. A cell is then 1/20
  // = 0.05 of the width and 1/25 = 0.04 of the height.
  says(
    socialTemplateContract(),
    'a canvas of 4:5',
    '"layoutGrid": {"columns":20,"margin":0}',
    'x = column / 20 and y = row / 25',
    'One square is 0.05 of the canvas width and 0.04 of the canvas height',
    'w = 1.25 × h',
    'S × 0.8 of the canvas height',
  )
  // Four columns would leave less than one row on this strip: 4 × 90 / 728 is about 0.49. The grid
  // grows to 728 / 90 = 8.0889 columns, which gives exactly one row.
  says(
    socialTemplateContract('ad-728x90', { columns: 4, margin: 1 }),
    '{"columns":8.0888888889,"margin":1}',
    'x = column / 8.0888888889 and y = row / 1.',
    'a step is 1/10 of a row: 0.1 of the canvas height',
  )
  // Here 16 / 9 gives 1.778, and 9 / 16 = 0.5625 is told as 0.563.
  says(socialArtDirection('vertical'), 'The canvas is 9:16.', 'w = 1.778 × h', 'size × leading × 0.563')
  says(socialMediumLines().join('\n'), '4:5, 1080×1350 px', '0.01 of the width is 11 px')
  says(
    socialMediumLines('ad-320x50', 'THE NEW CANVAS').join('\n'),
    'THE NEW CANVAS — 32:5, 320×50 px',
    'the headline at least 14 px (0.0438 of the width)',
    'the mark at least 40 px (0.1250 of the width)',
    'no photograph',
    'a strip',
  )
  // The share is rounded up: 200 / 728 is 0.27473 and is told as 0.2748, so a designer who keeps
  // to it doesn't fall below 200 pixels.
  says(socialMediumLines('ad-728x90').join('\n'), '200 px (0.2748 of the width)', 'a strip')
  says(socialMediumLines('ad-300x600').join('\n'), 'a small poster')
  says(socialMediumLines('ad-160x600').join('\n'), 'a column')
})

test("a brand's posts take turns with the structures that suit their pictures", () => {
  // Each entry counts the structures whose range includes that number of pictures, so a new
  // structure or a changed range shows up here.
  const counts = [0, 1, 2, 3, 4, 5, 10, 11].map(
    (count) => SOCIAL_COMPOSITIONS.filter(({ min, max }) => min <= count && count <= max).length,
  )
  assert.deepEqual(counts, [4, 16, 16, 7, 3, 2, 2, 0])
  const shortlist = (pictures: number, sequence: number) =>
    socialCompositionShortlist(pictures, sequence)
      .map(({ key }) => key)
      .join(' ')
  assert.equal(shortlist(0, 1), 'type-poster type-monolith type-ledger')
  // Sequences 0 and 1 share no structure when sixteen are available. With four, as for no
  // pictures, neighbouring lists have to overlap. A negative sequence still yields three, and a
  // number of pictures that suits no structure yields an empty list.
  assert.equal(shortlist(1, 0), 'number-hero band cut-shape')
  assert.equal(shortlist(1, 1), 'object-on-line held-panel corner-anchored')
  assert.equal(shortlist(7, 3), 'collage grid-set')
  assert.equal(shortlist(0, -1), 'type-ledger sticker-stack type-poster')
  assert.equal(shortlist(11, 2), '')
})

test('pictures and layouts are told in one line', () => {
  const entry = { fileName: '', title: 'A loaf, cut open', width: 800, height: 1000 }
  // The "cutout-" at the start of the file name marks the picture as transparent here; the entry
  // below says so with a flag.
  assert.equal(
    describePoolEntry({ ...entry, fileName: 'cutout-loaf.png' }, 1),
    '  slot 1 — "A loaf, cut open" — TRANSPARENT CUTOUT — keep its silhouette; no further background removal — aspect 0.80 (800x1000)',
  )
  assert.match(
    describePoolEntry({ ...entry, pending: true, transparent: true }, 0),
    /aspect 0\.80 \(800x1000\) — BEING DRAWN RIGHT NOW — .+ — WILL ARRIVE AS A TRANSPARENT CUTOUT/,
  )
  const layout = sanitizeSocialTemplate(
    {
      background: 'paper',
      layers: [
        { id: 'a', type: 'image', slot: 1, hidden: true },
        { id: 'b', type: 'text', role: 'headline', text: ' Open ', size: 0.12 },
        { id: 'c', type: 'text', text: 'Come in', size: 0.03, fill: 'accent' },
      ],
    },
    '',
    false,
  )
  // The picture that is switched off still counts, and the text with a fill counts both as copy
  // and as a pill.
  assert.equal(
    describeTemplateStructure(layout),
    '1 picture, 2 runs of copy, a filled pill, ground "paper", largest type 0.120',
  )
  // Copy and pictures are numbered separately. Slot 1 leads to the second entry of the pool, hence
  // "The oven".
  assert.deepEqual(describeEditorNumbering(layout, [entry, { ...entry, title: 'The oven' }]), [
    '  copy 1 id "b" — "Open"',
    '  copy 2 id "c" — "Come in"',
    '  picture 1 id "a" — slot 1 — "The oven" — switched off',
  ])
})
