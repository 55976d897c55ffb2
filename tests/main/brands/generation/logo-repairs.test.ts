/*
 * Runs repairBrandLogos over logo files made by hand, one per case, and checks which are converted
 * and which stay as they are. Each file is tied to a brand of its own, since the repair is judged
 * by the brand's file names as well as by the contents on disk. The repair runs three times in a
 * fixed order: with the drive absent, with one file missing, and after that file has turned up.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { repairBrandLogos } from '#main/brands/generation/logo-repairs.ts'
import { migrateAppSettings, setSetting } from '#main/core/database/settings.ts'
import { getMediaDirectory, getSvgMasterDirectory } from '#main/media/media-folder.ts'
import { recolorLogoSvg } from '#shared/media/logo-svg.ts'
import { migrateBrandStores } from '../../../support/brands.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
before(() => {
  migrateAppSettings()
  migrateBrandStores()
  mkdirSync(getSvgMasterDirectory(), { recursive: true })
})
after(() => studio.close())

/**
 * A path without a fill is black in SVG, so this is a black square with a white one painted over
 * it. To become a single shape, the inner square has to turn into a hole.
 */
const layered = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect width="100" height="100" fill="#ffffff"/><path d="M20 20h60v60h-60z"/><path fill="#ffffff" d="M40 40h20v20h-20z"/></svg>`
/**
 * A leftover ground or a second path would not match.
 */
const ONE_SHAPE = /^<svg[^>]*><path fill="#000000"[^>]*\/><\/svg>$/
const inMedia = (name: string) => join(getMediaDirectory(), name)
const read = (name: string | null | undefined) => readFileSync(inMedia(name ?? ''), 'utf8')

function addBrand(logoFileName: string, logoSvgFileName: string | null): string {
  const { id } = createBrand({ name: 'Salt', logoFileName, logoSvgFileName })
  updateBrand(id, { logoIdea: 'A square ring' })
  return id
}

test('logos of earlier versions are brought up to date once, those that users made stay', async () => {
  const picture = await sharp(Buffer.from(layered)).png().toBuffer()
  // An SVG in name only: it wraps the bitmap and holds no shapes.
  const embedded = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><image width="100" height="100" href="data:image/png;base64,${picture.toString('base64')}"/></svg>`
  const recoloured = recolorLogoSvg(layered, { foreground: '#0f766e', background: '#fde9c9' })
  writeFileSync(inMedia('old.png'), picture)
  writeFileSync(inMedia('brand-logo-a.svg'), embedded)
  writeFileSync(inMedia('brand-logo-b.svg'), layered)
  writeFileSync(inMedia('brand-logo-c.svg'), recoloured)
  writeFileSync(join(getSvgMasterDirectory(), 'brand-logo-c.svg'), layered)
  writeFileSync(inMedia('brand-logo-upload-d.svg'), embedded)
  // A string pattern replaces only the first match, so the outer square turns orange and the inner
  // one stays white.
  writeFileSync(inMedia('brand-logo-e.svg'), layered.replace('<path', '<path fill="orange"'))

  // This file is not written until the last step, so the first full repair cannot find it.
  const lost = addBrand('lost.png', null)
  const onlyPicture = addBrand('old.png', null)
  const embeds = addBrand('brand-logo-a.jpg', 'brand-logo-a.svg')
  for (const name of ['brand-logo-b', 'brand-logo-c', 'brand-logo-upload-d', 'brand-logo-e'])
    addBrand(`${name}.jpg`, `${name}.svg`)
  const { updatedAt } = getBrand(onlyPicture)!

  // At a start without the drive that holds them, nothing can be said of any.
  setSetting('media_directory', join(studio.userData, 'drive', 'pictures'))
  // The test never creates this folder. The repair must reject as a whole instead of taking every
  // logo for lost.
  setSetting('media_directory_mount', join(studio.userData, 'drive'))
  await assert.rejects(repairBrandLogos(), /not connected/)
  for (const key of ['media_directory', 'media_directory_mount']) setSetting(key, '')

  await repairBrandLogos()
  for (const id of [onlyPicture, embeds]) {
    const { logoFileName, logoSvgFileName, logoIdea } = getBrand(id)!
    assert.match(read(logoSvgFileName), /<rect [^>]*mask=/)
    // Picture and vector file of a repaired logo share one base name.
    assert.equal(logoFileName, logoSvgFileName?.replace('.svg', '.jpg'))
    assert.equal(logoIdea, 'A square ring')
  }
  // The repair does not count as a change to the brand.
  assert.equal(getBrand(onlyPicture)?.updatedAt, updatedAt)
  assert.match(read('brand-logo-b.svg'), ONE_SHAPE)
  assert.equal(read('brand-logo-c.svg'), recoloured)
  // For a recoloured logo the master is reduced to one shape, while the coloured file in use stays
  // as it was.
  assert.match(read(join('.svg-masters', 'brand-logo-c.svg')), ONE_SHAPE)
  // The content equals that of brand-logo-a.svg, which was converted; the upload in the name makes
  // the difference.
  assert.equal(read('brand-logo-upload-d.svg'), embedded)
  assert.match(read('brand-logo-e.svg'), /<rect [^>]*mask=/, 'a light logo is not lost on white')

  // The first repair missed a file: it alone runs again.
  writeFileSync(inMedia('lost.png'), picture)
  // Put back to its unrepaired form on purpose: if it is still layered after the next run,
  // finished logos are not visited again.
  writeFileSync(inMedia('brand-logo-b.svg'), layered)
  await repairBrandLogos()
  assert.match(read(getBrand(lost)?.logoSvgFileName), /<rect [^>]*mask=/)
  assert.equal(read('brand-logo-b.svg'), layered)
})
