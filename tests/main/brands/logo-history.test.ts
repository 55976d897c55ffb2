/*
 * Checks that a brand keeps the logos it has had, together with the versions and the idea
 * belonging to each, and that a logo stays on offer while its files can still supply a picture.
 * Each saved logo is a pair of files, a picture and an SVG drawing, in the media folder of a
 * temporary studio. The studio is opened and its tables are migrated before the tests create
 * brands, and the tests then delete files to see what the list and the picture check make of it.
 */
import assert from 'node:assert/strict'
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { deliverLogoCandidate } from '#main/brands/awaited-pictures.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { getBrandSnapshot } from '#main/brands/brand-snapshots.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { newLogo } from '#main/brands/logo-history.ts'
import { findFinishedLogo, listBrandLogos } from '#main/brands/logo-list.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { hasLogoPicture, saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { migrateBrandStores } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()
migrateBrandStores()
migrateMediaTags()

/**
 * The drawing is the same each time, but every call must give new file names, since the tests tell
 * logos apart by them. A refused upload fails the test with its own message.
 */
async function saveLogo(): Promise<{ logoFileName: string; logoSvgFileName: string }> {
  const square = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 1h7v7H1z"/></svg>'
  const saved = await saveBrandLogoUpload('logo.svg', Buffer.from(square))
  return saved.ok
    ? { logoFileName: saved.fileName, logoSvgFileName: saved.logoSvgFileName }
    : assert.fail(saved.error)
}
/**
 * Without `force`, `rmSync` throws when the file is absent, so a removal also proves that the file
 * was there.
 */
const remove = (file: string) => rmSync(join(getMediaDirectory(), file))

test('a brand can go back to each logo that it has had, and finds its versions there', async () => {
  const [first, second, late] = [await saveLogo(), await saveLogo(), await saveLogo()]
  const { id } = createBrand({ name: 'Salt', ...first })
  updateBrand(id, { logoVariants: { negative: 'white.svg' }, logoIdea: 'a square' })
  // Versions belong to a logo, not to the brand: the white one stays behind with the first logo
  // and the second starts with none.
  assert.deepEqual(updateBrand(id, second)?.logoVariants, {})
  updateBrand(id, { logoVariants: { mono: 'black.svg' } })
  // It was paid for, and the build that ordered it is gone.
  const { logoFileName: fileName, logoSvgFileName: svgFileName } = late
  // The brand has no build that could take this candidate, yet it must turn up in the list.
  deliverLogoCandidate(id, 'of a stopped build', { fileName, svgFileName, logoIdea: null, logoSummary: null })

  const logos = await listBrandLogos(id)
  // Sets leave the order of the list open and compare only which logos are in it.
  assert.deepEqual(
    new Set(logos.map((logo) => logo.fileName)),
    new Set([first, second, late].map((logo) => logo.logoFileName)),
  )
  assert.deepEqual(updateBrand(id, first)?.logoVariants, { negative: 'white.svg' })
  assert.deepEqual(updateBrand(id, second)?.logoVariants, { mono: 'black.svg' })
  const brand = getBrand(id) ?? assert.fail('no brand')
  // The brand uses the second logo by now, so the idea has to come from what was kept for the
  // first.
  assert.equal(findFinishedLogo(brand, `current:${first.logoFileName}`)?.logoIdea, 'a square')
  assert.ok(
    !JSON.stringify(getBrandSnapshot(id)).includes(first.logoFileName),
    'only the logo in use travels',
  )

  // With only the picture gone the logo still counts, because its drawing remains. Once the
  // drawing is removed too, the list drops from three to two.
  remove(first.logoFileName)
  assert.equal((await listBrandLogos(id)).length, 3)
  remove(first.logoSvgFileName)
  assert.equal((await listBrandLogos(id)).length, 2)
})

test('a logo that is drawn again leaves the earlier one to choose from', async () => {
  const { id } = createBrand({ name: 'Salt' })
  const [first, second] = [await saveLogo(), await saveLogo()]
  const build = emptyBuild('guided', 'logo_review')
  for (const { logoFileName: fileName, logoSvgFileName: svgFileName } of [first, second]) {
    // Both rounds use the id `redrawn`, and the second replaces the whole candidate list. The
    // earlier logo must survive under an id of its own, while `redrawn` leads to the newer file.
    const logo = newLogo({ source: 'generated', id: 'redrawn', status: 'completed', fileName, svgFileName })
    setBrandBuildState(id, { ...build, logoCandidates: [logo] })
  }
  const logos = await listBrandLogos(id)
  assert.deepEqual([logos.length, new Set(logos.map((logo) => logo.id)).size], [2, 2])
  const brand = getBrand(id) ?? assert.fail('no brand')
  assert.equal(findFinishedLogo(brand, 'redrawn')?.fileName, second.logoFileName)
})

test("a logo's picture that was deleted is made again from the drawing", async () => {
  const logo = await saveLogo()
  remove(logo.logoFileName)
  assert.equal(await hasLogoPicture(logo), true)
  assert.ok(existsSync(join(getMediaDirectory(), logo.logoFileName)))
  // This removal works only because the check above wrote the picture again. With the drawing gone
  // as well there is nothing left to make it from.
  remove(logo.logoFileName)
  remove(logo.logoSvgFileName)
  assert.equal(await hasLogoPicture(logo), false)
})
