/*
 * Exports patterns through the bridge as SVG and PNG and checks the written files, the suggested
 * name and the refusals. The save dialog is replaced: each request for a place is pushed to asked,
 * and answer is the path that the user would pick, or null for a cancel. The tests share one brand
 * and its first pattern. beforeEach empties asked but leaves answer as it was, so a test sets
 * answer before an export gets as far as the dialog.
 */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { beforeEach, test } from 'node:test'
import sharp from 'sharp'
import type { SaveFileDialog } from '#desktop/dialog-provider.ts'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { createBrand, getBrand } from '#main/brands/brand-store.ts'
import { createBrandPattern } from '#main/brands/generation/pattern-versions.ts'
import { starterPatternRecipe } from '#shared/brands/patterns/pattern-proposals.ts'
import type { PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { openBridge } from '../../../support/bridge.ts'

const { userData } = await openBrandStudio()
const { bridge } = openBridge()
const asked: SaveFileDialog[] = []
let answer: string | null = null
setDialogProvider({
  message: async () => null,
  open: async () => [],
  folder: async () => null,
  save: async (dialog) => {
    asked.push(dialog)
    return answer
  },
})
beforeEach(() => {
  asked.length = 0
})

const palette = [{ hex: '#14532d', name: 'Fern', role: 'dominant' as const }]
const starter = starterPatternRecipe(palette, 1) ?? assert.fail('no recipe')
const plain = { ...starter, motif: 'dashes', organic: 0, size: 28, gap: 0.6 } satisfies PatternRecipe
const brand = createBrand({ name: 'A/B: Salt' })
const pattern = createBrandPattern(brand.id, plain, 'Rows')

test('a pattern is exported in its real size, as far as 6000 pixels reach', async () => {
  const inks = ['#14532d', '#e76f51', '#2a9d8f', '#e9c46a']
  const tall: PatternRecipe = {
    ...plain,
    motif: 'lines',
    size: 120,
    gap: 2,
    colors: inks,
    background: '#ffffff',
  }
  // The PNG has 300 pixels per inch if it fits: 22.4 mm / 25.4 * 300 gives 265 pixels, and 11.2 mm
  // gives 132. 720 mm would need about 8504 pixels, so the height stops at 6000, the width follows
  // with 1500, and the density drops to 6000 / (720 / 25.4), about 212.
  const cases: [recipe: PatternRecipe, millimetres: string, pixels: number[]][] = [
    [plain, 'width="22.4mm" height="11.2mm"', [265, 132, 300]],
    [tall, 'width="180mm" height="720mm"', [1500, 6000, 212]],
  ]
  for (const [recipe, millimetres, pixels] of cases) {
    const { id } = createBrandPattern(brand.id, recipe, 'Sized')
    answer = join(userData, 'pattern.svg')
    assert.deepEqual(await bridge.exportBrandPattern(brand.id, id, 'svg'), { ok: true, exportedPath: answer })
    assert.ok(readFileSync(answer, 'utf8').includes(millimetres))
    answer = join(userData, 'pattern.png')
    assert.deepEqual(await bridge.exportBrandPattern(brand.id, id, 'png'), { ok: true, exportedPath: answer })
    const { width, height, density } = await sharp(answer).metadata()
    assert.deepEqual([width, height, density], pixels)
    // Whole pixels rarely have the unit's proportions: its edge must be covered all the same.
    assert.ok((await sharp(answer).stats()).isOpaque)
  }
})

test('an unsaved edit is exported under its name and stays unsaved', async () => {
  answer = join(userData, 'edit.svg')
  const edit = { recipe: { ...plain, colors: ['#ff0066'] }, name: 'Rows?' }
  assert.ok((await bridge.exportBrandPattern(brand.id, pattern.id, 'svg', edit)).ok)
  assert.ok(readFileSync(answer, 'utf8').includes('#ff0066'))
  // Characters that don't suit a file name are replaced or dropped, in the brand's name as well as
  // in the edit's: "A/B: Salt" and "Rows?" become "A B Salt Rows".
  assert.equal(basename(asked[0]?.suggestedPath ?? ''), 'A B Salt Rows.svg')
  assert.deepEqual(asked[0]?.filters, [{ name: 'SVG', extensions: ['svg'] }])
  // The pattern that was created first still equals its stored form, so the edit's colour and name
  // went into the file alone.
  assert.deepEqual(getBrand(brand.id)?.patterns[0], pattern)
})

test('what cannot be exported is said before the user is asked for a place', async () => {
  const colourless = { recipe: { ...plain, colors: ['none'] } }
  // The cast lets a wrong format past the type checker, since the bridge has to check its input at
  // run time. In the last case "none" is the only colour, which leaves nothing to draw.
  const refusals = [
    await bridge.exportBrandPattern(brand.id, pattern.id, 'PNG' as 'png'),
    await bridge.exportBrandPattern('nobody', pattern.id, 'png'),
    await bridge.exportBrandPattern(brand.id, 'nothing', 'png'),
    await bridge.exportBrandPattern(brand.id, pattern.id, 'png', colourless),
  ]
  assert.deepEqual(
    refusals.map((refusal) => !refusal.ok && refusal.error),
    [
      'Invalid export request.',
      'Brand not found.',
      'Pattern not found.',
      'The pattern needs a background and at least one colour.',
    ],
  )
  assert.equal(asked.length, 0)
  answer = null
  const canceled = { ok: false, error: 'Canceled.', canceled: true }
  assert.deepEqual(await bridge.exportBrandPattern(brand.id, pattern.id, 'png'), canceled)
  // The folder doesn't exist, so the write itself fails after a place was chosen. That is an error
  // without the canceled flag.
  answer = join(userData, 'no such folder', 'pattern.svg')
  const failed = { ok: false, error: 'Could not export the pattern.' }
  assert.deepEqual(await bridge.exportBrandPattern(brand.id, pattern.id, 'svg'), failed)
})
