/*
 * Builds a finished brand in the data folder before the studio opens, exports its design system
 * through the menu, and reads the saved .fig back to see whether its texts, colours and pictures
 * arrived in editable form. The second test goes on from the brand page that the first one opened
 * and dismisses the save dialog. Both go through the same export helper, which follows the sheet
 * as it comes into the page and leaves it again.
 */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { sampleBrand } from '#interface/dev/sample-brand.ts'
import { SAMPLE_LOGOS } from '#interface/dev/sample-logos.ts'
import type { FigmaNodeChange } from '#shared/figma/message.ts'
import { archiveFaults } from '../../scripts/figma-viewer/faults.ts'
import { readArchive } from '../../scripts/figma-viewer/read-archive.ts'
import { moodImage } from '../support/brands.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { dataFolder, open, close } = await prepareStudio()
after(close)

const logo = await saveBrandLogoUpload('logo.svg', Buffer.from(SAMPLE_LOGOS.symbolBeside))
// Failing here also narrows the type, so the file names of the logo can be read below.
if (!logo.ok) assert.fail(logo.error)
const photo = sharp({ create: { width: 900, height: 600, channels: 3, background: 'teal' } })
await writeGeneratedMediaFile('loaf.jpg', await photo.jpeg().toBuffer())
const { colors, patterns } = sampleBrand()
const { id } = createBrand({ name: 'Żyto i Żar', companyDescription: 'Chleb na zakwasie.' })
// Of the two mood images, loaf.jpg has been written and gone.jpg has not, so the sheet must put a
// notice in the place of the second. The language decides that this notice is in Polish.
updateBrand(id, {
  colors: colors ?? [],
  language: 'Polski',
  // It has one weight.
  fonts: [{ family: 'Bebas Neue', category: 'display', source: 'google', reason: '', selected: true }],
  logoFileName: logo.fileName,
  logoSvgFileName: logo.logoSvgFileName,
  moodImages: [
    moodImage('loaf', { fileName: 'loaf.jpg', title: 'Bochenek' }),
    moodImage('gone', { fileName: 'gone.jpg' }),
  ],
})
// A pattern has to be created before it can be selected, since the selection goes by id. One is
// enough for the repeat that is looked for in the file.
selectBrandPatterns(
  id,
  patterns.slice(0, 1).map(({ recipe, name }) => createBrandPattern(id, recipe, name).id),
)
setBrandStatus(id, 'done')

const studio = await open()
const { page } = studio
const menu = page.getByRole('button', { name: 'More actions' })
const entry = page.getByRole('menuitem', { name: 'Export design system (.fig)' })
const sheet = page.locator('[data-figma-root]')

/**
 * The first wait is needed: before the export begins there is no sheet either, so waiting for its
 * absence alone would end at once. Attached is enough, as the sheet need not be visible.
 */
async function exportDesignSystem(): Promise<void> {
  await menu.click()
  await entry.click()
  await sheet.waitFor({ state: 'attached' })
  // It stands there only for as long as it is read and saved.
  await sheet.waitFor({ state: 'detached' })
}

test('a design system reaches Figma in texts, shapes and colours that can be worked with', async () => {
  await page.getByRole('link', { name: 'Brands', exact: true }).click()
  await page.getByRole('article').getByRole('link').first().click()
  const path = join(dataFolder, 'brand.fig')
  // The path has to be ready before the export asks where to save.
  studio.answerDialogs(path)
  await exportDesignSystem()
  const notice = page.getByText('Saved the .fig. Open it in Figma with Import.', { exact: true })
  await notice.waitFor()
  // Checked after the notice of success, because an absence that is checked too early proves
  // nothing.
  assert.equal(await page.getByText('texts came without glyphs').count(), 0)

  const archive = readArchive(readFileSync(path))
  assert.deepEqual(await archiveFaults(archive), [])
  const nodes = archive.nodes as FigmaNodeChange[]
  // A name that is missing gives undefined, and the comparisons below then fail instead of
  // throwing.
  const named = (name: string) => nodes.find((node) => node.name === name)
  const sheetNode = named('Żyto i Żar / Design system v1')
  assert.equal(sheetNode?.size?.x, 1920)
  const accent = named('accent/500')
  assert.equal(accent?.type, 'VARIABLE')
  // The swatch has to point to the variable by its id. With a fixed colour in its place, a change
  // of the variable would not reach it.
  assert.deepEqual(named('Colors / accent / 500')?.fillPaints?.[0]?.colorVar?.value, {
    alias: { guid: accent?.guid },
  })
  // These are the texts tied to a text style. The set shows that they all carry the brand's name,
  // and the length that there are ten of them.
  const samples = nodes.filter(({ styleIdForText }) => styleIdForText)
  assert.deepEqual(new Set(samples.map(({ textData }) => textData?.characters)), new Set(['Żyto i Żar']))
  assert.equal(samples.length, 10)
  // The font has one weight, so its sample has to name the style that exists.
  assert.equal(samples[0]?.fontName?.style, 'Regular')
  // The last argument puts the name of the picture into the message, or a failure in the loop
  // would not tell which one it was.
  for (const picture of ['Bochenek', 'Logo / Primary / light / Artwork', 'Patterns / Tide / Repeat']) {
    assert.equal(named(picture)?.fillPaints?.[0]?.type, 'IMAGE', picture)
  }
  assert.ok(named('Zdjęcie niedostępne'), 'a picture that was deleted')
  assert.equal(named('Path')?.type, 'VECTOR')
})

test('whoever closes the dialog hears no more of it, and can export again', async () => {
  // Without a path the save dialog counts as closed by the user.
  studio.answerDialogs()
  await exportDesignSystem()
  await menu.click()
  // An export that ended without a file must not leave the entry disabled, nor report an error.
  assert.ok(await entry.isEnabled())
  assert.equal(await page.getByText('Something went wrong').count(), 0)
})
