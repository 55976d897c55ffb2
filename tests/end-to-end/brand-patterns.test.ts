/*
 * Has the studio suggest patterns for a brand, stores an edited copy of one and exports that copy
 * as SVG and PNG. The first part runs entirely inside the page through `appBridge` and hands back
 * the brand and the copy, whose ids the export then uses. The files written to the data folder are
 * checked for their physical size.
 */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { prepareStudio } from './support/prepared-studio.ts'

const { dataFolder, open, close } = await prepareStudio()
after(close)
const studio = await open()
const { page } = studio

test('the installed studio proposes patterns for a brand, keeps an edit and exports it', async () => {
  const kept = await page.evaluate(async () => {
    const { createBrand, updateBrand, suggestBrandPatterns, cloneBrandPattern, selectBrandPatterns } =
      window.appBridge
    const created = await createBrand({ name: 'Salt' })
    if (!created.ok) return created
    const { id } = created.brand
    await updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
    const suggested = await suggestBrandPatterns(id)
    if (!suggested.ok) return suggested
    const [first, second] = suggested.brand.patterns
    // `as const` keeps `ok` a literal `false`, so that the check on `kept.ok` can tell failure
    // from success by type.
    if (!first || !second) return { ok: false as const, error: 'No patterns were proposed.' }
    await selectBrandPatterns(id, [first.id, second.id])
    // A dash to every centimetre.
    const recipe = { ...second.recipe, size: 10, gap: 1, organic: 0, colors: ['#ff0066'] }
    return cloneBrandPattern(id, second.id, recipe, 'Pink Rows', true)
  })
  if (!kept.ok) assert.fail(kept.error)
  const { brand, pattern } = kept
  assert.deepEqual(
    brand.patterns.map(({ name }) => name),
    ['Slow Swell', 'Even Rows', 'Loose Chips', 'Pink Rows'],
  )
  // The copy has taken the place of the pattern it was made from: first and second were selected,
  // now first and copy are.
  assert.deepEqual(brand.patternSelection, [brand.patterns[0]?.id, pattern.id])

  const [svg, png] = ['svg', 'png'].map((format) => join(dataFolder, `rows.${format}`))
  assert.ok(svg && png)
  // The save dialogs have to have their answers before the exports open them, in the order of the
  // exports: SVG, then PNG.
  studio.answerDialogs(svg, png)
  const exported = await page.evaluate(
    async ([brandId, patternId]) => [
      await window.appBridge.exportBrandPattern(brandId, patternId, 'svg'),
      await window.appBridge.exportBrandPattern(brandId, patternId, 'png'),
    ],
    [brand.id, pattern.id] as const,
  )
  assert.deepEqual(exported, [
    { ok: true, exportedPath: svg },
    { ok: true, exportedPath: png },
  ])
  assert.match(readFileSync(svg, 'utf8'), /^<svg [^>]* width="10mm" height="10mm"/)
  const { width, height, density } = await sharp(png).metadata()
  // The tile of 10 mm at 300 pixels per inch gives 10 / 25.4 × 300 = 118.1, so 118 pixels a side.
  assert.deepEqual([width, height, density], [118, 118, 300])
})
