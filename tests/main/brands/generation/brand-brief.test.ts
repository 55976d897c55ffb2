/*
 * Checks the brand brief that is sent to a model as text, and the pictures attached to it. Brands
 * are made in the store and then spread into objects with extra fields, which go straight to the
 * functions under test. Pictures are real files, because withPresentReferences compares a brand
 * with the media folder. It has to run before the text and the attachments are built, or they
 * would still mention deleted files.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import {
  buildUserPrompt,
  inspirationAttachments,
  withPresentReferences,
} from '#main/brands/generation/brand-brief.ts'
import { deleteMediaFile } from '#main/media/media-files.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { Brand, BrandInspiration } from '#shared/brands/brands.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'

await openBrandStudio()

function addBrand(changes: Parameters<typeof updateBrand>[1] = {}): Brand {
  return updateBrand(createBrand({ name: 'Salt' }).id, changes) ?? assert.fail('no brand')
}

/**
 * Returns the name reported by the media folder, which the tests use from then on instead of the
 * one they asked for.
 */
async function addPicture(name: string): Promise<string> {
  const bytes = await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const written = await writeGeneratedMediaFile(name, bytes)
  return written.ok ? written.fileName : assert.fail(written.error)
}

test('a model reads the brief, and the settled identity when there is one', () => {
  const brand: Brand = {
    ...addBrand({ ageRange: [25, 70], illustrationLevel: 4, preferredColors: ['#abcdef'] }),
    archetype: 'hero',
    archetypeScores: [
      { key: 'hero', percent: 60 },
      { key: 'sage', name: 'Sage', percent: 9 },
      { key: 'ruler', name: 'Ruler', percent: 20 },
    ] as Brand['archetypeScores'],
    illustrationSystem: { formLogic: 'round' } as Brand['illustrationSystem'],
    brandContext: 'A bakery.',
  }
  const brief = buildUserPrompt(brand, null)
  // The upper age of 70 is written as 65+.
  assert.match(brief, /^Brand name: Salt\nBrand description: \(none provided\)\nTarget age range: 25–65\+$/m)
  // The hero entry has no name, yet the brief says The Hero. Of the other two, the ruler at 20% is
  // blended in and the sage at 9% is left out.
  assert.match(brief, /The primary archetype is The Hero, blended with The Ruler \(20%\)\. Use this/)
  assert.match(brief, /: #abcdef \(primary\)$/m)
  assert.doesNotMatch(brief, /A bakery/)

  // The third argument brings in the settled identity: the business context appears, and the
  // locked palette replaces the preferred colour.
  const locked = buildUserPrompt(brand, [{ hex: '#14532d', name: 'Fern', role: 'dominant' }], true)
  assert.match(
    locked,
    /^Established business context: A bakery\.\nLOCKED PALETTE .* dominant #14532d "Fern"$/m,
  )
  assert.doesNotMatch(locked, /#abcdef|ILLUSTRATION SYSTEM/)
  // With the same illustration system, level 4 leaves it out of the brief and level 40 includes
  // it.
  assert.match(buildUserPrompt({ ...brand, illustrationLevel: 40 }, null, true), /SYSTEM .*"round"/)
})

test('images that left the media folder are neither sent nor spoken of', async () => {
  const names = ['kept.png', 'gone.png', 'sheet.png', 'logo.png']
  const [kept, gone, sheet, logo] = await Promise.all(names.map(addPicture))
  assert.ok(kept && gone && sheet && logo)
  const inspiration = {
    status: 'accepted',
    sourceFileNames: [kept, gone],
    text: 'Rough paper.',
    mashupFileName: sheet,
    mashupText: 'Rough paper.',
  } as unknown as BrandInspiration
  const brand = { ...addBrand(), logoFileName: logo, referenceFileNames: [kept, gone], inspiration }
  // Strict equality on objects compares identity: with every file present, the same brand comes
  // back, not a copy.
  assert.equal(await withPresentReferences(brand), brand)
  // While the style sheet exists it is sent in place of the two source pictures.
  assert.deepEqual(inspirationAttachments(brand), [{ kind: 'image', fileName: sheet }])
  assert.match(buildUserPrompt(brand, null), /"Rough paper\."[^]*2x2 style sheet[^]*logo is available/)

  await Promise.all([gone, sheet, logo].map(deleteMediaFile))
  const present = await withPresentReferences(brand)
  // Without the sheet the sources are sent again, but only the one whose file is left.
  assert.deepEqual(inspirationAttachments(present), [{ kind: 'image', fileName: kept }])
  const brief = buildUserPrompt(present, null)
  // The inspiration text does not depend on any file, so it stays in the brief.
  assert.match(brief, /"Rough paper\."[^]*^1 reference image/m)
  assert.doesNotMatch(brief, /2x2 style sheet|logo is available/)
})
