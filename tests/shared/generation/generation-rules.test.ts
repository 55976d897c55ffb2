/*
 * Pins down the rules that turn loose input into what an image request may carry: quality and
 * resolution, the vector sibling of a logo file, the wording about the background colour, and the
 * notes of a scene check. Each function is called directly with literal values and shares no state
 * with the others. Input that can't be used mostly yields null, so callers have to handle that
 * result.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  brandLogoSvgSibling,
  modelImageQualities,
  modelImageResolutions,
  nearestImageQuality,
  normalizeImageSettings,
  pickImageResolution,
} from '#shared/generation/generation-rules.ts'
import { normalizeKeyColorName, transparentBackgroundDirective } from '#shared/generation/key-colors.ts'
import { appendSceneNotes, normalizeSceneNotes } from '#shared/generation/scene-notes.ts'

test('a wanted quality becomes the nearest one on offer, the cheaper one on a tie', () => {
  // The rows fit the scale low, medium, high, xhigh, max. From high, both low and max are two
  // steps away, so low wins; from xhigh, max is one step away and medium two. A name off the scale
  // has no distance, so it is picked only when offered under exactly that name.
  const cases: [wanted: string, offered: string[], picked: string | null][] = [
    ['high', ['max', 'low'], 'low'],
    ['xhigh', ['medium', 'max'], 'max'],
    ['ultra', ['low'], null],
    ['ultra', ['low', 'ultra'], 'ultra'],
    ['high', ['ultra'], null],
  ]
  for (const [wanted, offered, picked] of cases) assert.equal(nearestImageQuality(wanted, offered), picked)
})

test('a wanted resolution falls to the next lower one on offer', () => {
  assert.equal(pickImageResolution('4K', ['1K', '2K']), '2K')
  // With nothing lower on offer, the lowest one is taken, even though it exceeds the wish.
  assert.equal(pickImageResolution('1K', ['2K', '4K']), '2K')
  // An unknown label can't be ranked, so it gets the lowest resolution and not the highest.
  assert.equal(pickImageResolution('8K', ['1K', '2K']), '1K')
  assert.equal(pickImageResolution('1K', []), null)
})

test('what a model offers is read from its catalogue parameters', () => {
  const supported = { resolution: { values: ['4K', '0.5K', '1K'] }, quality: { values: ['auto', 'high', 3] } }
  // The result is sorted upwards whatever the catalogue's order, and 0.5K is dropped as unknown.
  assert.deepEqual(modelImageResolutions(supported), ['1K', '4K'])
  assert.deepEqual(modelImageQualities(supported), ['high'])
  assert.deepEqual(modelImageResolutions(null), [])
})

test('image settings of a request keep only what may be sent', () => {
  assert.deepEqual(normalizeImageSettings({ resolution: '2K', quality: 'hd' }), {
    resolution: '2K',
    quality: 'hd',
  })
  // Only short lower-case words pass. These fail by capitals, by the reserved word auto, by a
  // hyphen, by being 17 letters long and by not being a string.
  for (const quality of ['HD', 'auto', 'x-high', 'a'.repeat(17), 3]) {
    assert.deepEqual(normalizeImageSettings({ resolution: '3K', quality }), {
      resolution: null,
      quality: null,
    })
  }
})

test('a logo picture finds its drawing', () => {
  // Only the last extension is swapped, so dots inside the name survive.
  assert.equal(brandLogoSvgSibling('brand-logo-a.b.png'), 'brand-logo-a.b.svg')
  // A name that is already a drawing comes back unchanged, capitals included.
  assert.equal(brandLogoSvgSibling('brand-logo-a.SVG'), 'brand-logo-a.SVG')
  assert.equal(brandLogoSvgSibling('brand-logo-a'), null)
  assert.equal(brandLogoSvgSibling('gen-a.png'), null)
})

test('the background directive names the chosen colour throughout', () => {
  const directive = transparentBackgroundDirective('green')
  assert.match(
    directive,
    /fully saturated green background: exact RGB 0, 255, 0 \(#00FF00\)\. The green field/,
  )
  // Magenta is the default, so a leftover mention would contradict the chosen green.
  assert.doesNotMatch(directive, /magenta/)
  assert.equal(normalizeKeyColorName('auto'), 'magenta')
})

test("a scene check's reply becomes a few bullet lines, or nothing", () => {
  assert.equal(normalizeSceneNotes('NONE'), null)
  assert.equal(normalizeSceneNotes('- None.'), null)
  assert.equal(normalizeSceneNotes('```\n```'), null)
  // The code fence and the heading go, and both bullet styles end up as a hyphen.
  assert.equal(
    normalizeSceneNotes('```text\nScene notes:\n* Scene: dusk\n- Ref 1: dry hair\n```'),
    '- Scene: dusk\n- Ref 1: dry hair',
  )
  const many = Array.from({ length: 15 }, (_, index) => `line ${index}`).join('\n')
  assert.equal(normalizeSceneNotes(many)?.split('\n').length, 10)
  const long = Array.from({ length: 3 }, () => 'x'.repeat(500)).join('\n')
  // Three lines of 500 characters exceed a limit on the total length. The third is left out
  // entirely instead of being kept in part.
  assert.equal(normalizeSceneNotes(long)?.split('\n').length, 2)
  assert.equal(
    appendSceneNotes('A cat', '- Scene: dusk'),
    'A cat\n\nScene notes (from checking the references against the prompt; follow them):\n- Scene: dusk',
  )
})
