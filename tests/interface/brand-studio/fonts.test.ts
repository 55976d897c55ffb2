/*
 * Checks how font names are read, for guessing a category and for searching.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { guessFontCategory, searchFonts } from '#interface/brand-studio/fonts/font-names.ts'
import type { FontFace } from '#shared/brands/brand-fonts.ts'

test('installed fonts are sorted by what their names tell', () => {
  // Several names hold misleading parts: "Sans Serif" also contains "Serif", and "Monotype" begins
  // like "Mono" without being monospace.
  const cases: [family: string, category: string][] = [
    ['Comic Sans MS', 'handwriting'],
    ['Microsoft Sans Serif', 'sans-serif'],
    ['Source Code Pro', 'monospace'],
    ['Courier New', 'monospace'],
    ['Times New Roman', 'serif'],
    ['Monotype Corsiva', 'sans-serif'],
    ['Poster Bodoni', 'serif'],
  ]
  for (const [family, category] of cases) assert.equal(guessFontCategory(family), category, family)
})

test('the search finds names without their accents, the closest first', () => {
  const fonts = ['Old Rubik', 'Rubik Mono', 'Rubik', 'Łódź Rübik', 'मुकुल'].map((family): FontFace => ({
    family,
    category: 'serif',
    source: 'google',
  }))
  // An exact name comes before one that begins with the query, and that before a match in a later
  // word.
  assert.deepEqual(
    searchFonts(fonts, 'rubik').map(({ family }) => family),
    ['Rubik', 'Rubik Mono', 'Old Rubik', 'Łódź Rübik'],
  )
  // Unicode normalisation does not split Ł into L and a mark, so stripping accents alone would
  // miss this.
  assert.equal(searchFonts(fonts, 'lodz')[0]?.family, 'Łódź Rübik')
  assert.deepEqual(searchFonts(fonts, 'मकल'), [], 'vowels are no accents')
})
