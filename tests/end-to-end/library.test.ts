/*
 * Works through a library of sample images in one window: search, favourites, single and bulk
 * deletion, tagging, accessibility and an unreadable file. The samples and a brand that uses two
 * of them are stored before the window opens. Deletions are checked both in the page and on disk,
 * because the two can change at different moments. The tests run in order: each of the first two
 * deletes one of the brand's images, and the last expects Polish text because the one before it
 * leaves the page in Polish.
 */
import assert from 'node:assert/strict'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { createBrand } from '#main/brands/brand-store.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { dataFolder, open, close } = await prepareStudio()
after(close)
await fillSampleLibrary(230)
// One of these images is deleted alone and the other in bulk, so both questions have a brand to
// name.
createBrand({ name: 'Rye', referenceFileNames: ['gen-33.jpg', 'gen-1.jpg'] })
const { page, consoleErrors } = await open()
before(() => page.getByRole('link', { name: 'Library' }).click())

const row = (name: string) => page.getByRole('row').filter({ hasText: name })
const isOnDisk = (name: string) => existsSync(join(dataFolder, 'media', name))

test('an image is found by its prompt, marked, leafed past and deleted', async () => {
  // The prompt is written in other capitals, so this passes only if the search ignores case.
  await page.getByRole('textbox', { name: 'Search library' }).fill('Fox in the SNOW')
  await row('gen-9.jpg').click()
  const drawer = page.getByRole('dialog', { name: 'Image details' })
  await drawer.getByText('A fox in the snow, soft light, number 9').first().waitFor()
  await drawer.getByRole('button', { name: 'Mark image as favorite' }).click()
  // The next image is number 33 and not a neighbour such as 10, so leafing follows the hits of the
  // search.
  await page.keyboard.press('ArrowDown')
  await drawer.getByText('number 33').first().waitFor()
  await drawer.getByRole('button', { name: 'Delete forever' }).click()
  const question = page.getByRole('dialog', { name: 'Delete this image?' })
  await question.getByText('Brand Rye').waitFor()
  await question.getByRole('button', { name: 'Delete forever' }).click()
  await drawer.waitFor({ state: 'detached' })
  await row('gen-33.jpg').waitFor({ state: 'detached' })
  // The row may vanish before the file does, hence the repeated look.
  await until(() => !isOnDisk('gen-33.jpg'))

  await page.getByRole('tab', { name: 'Favorites' }).click()
  await row('gen-9.jpg').click()
  await drawer.getByRole('button', { name: 'Remove from favorites' }).click()
  // Once unmarked, the image no longer belongs in this tab. Its row goes while the details stay
  // open, so they are closed by hand.
  await row('gen-9.jpg').waitFor({ state: 'detached' })
  await drawer.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Clear search' }).click()
})

test('many images are deleted together, and the next ones move up', async () => {
  await page.getByRole('tab', { name: 'All' }).click()
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Bulk delete' }).click()
  await page.getByRole('checkbox', { name: 'Select gen-0.jpg' }).click()
  // While selecting, a click on the row counts like one on its checkbox, which makes two selected.
  await row('gen-1.jpg').click()
  await page.getByRole('button', { name: 'Delete selected' }).click()
  const question = page.getByRole('dialog')
  const user = question.getByRole('listitem').filter({ hasText: 'Brand Rye' })
  // The brand also named gen-33.jpg, but that is deleted by now, so its entry shows this one
  // picture.
  assert.equal(await user.getByRole('img').getAttribute('alt'), 'gen-1.jpg')
  assert.deepEqual(await accessibilityProblems(page), [])
  await question.getByRole('button', { name: 'Delete 2' }).click()
  await page.getByRole('button', { name: 'More actions' }).waitFor()
  await until(() => !isOnDisk('gen-0.jpg') && !isOnDisk('gen-1.jpg'))
  // The neighbour has to survive, which a deletion reaching one too far would show.
  assert.equal(isOnDisk('gen-2.jpg'), true)
  assert.equal(await row('gen-1.jpg').count(), 0)
})

test('images are tagged and then found by what they show', async () => {
  await page.getByRole('tab', { name: 'Cut-outs' }).click()
  await page.getByRole('button', { name: 'Tagging' }).click()
  await page.getByText('Untagged in this tab: 6.').waitFor()
  await page.getByRole('button', { name: 'Tag 6' }).click()
  await page.getByText('Every image in this tab is tagged.').waitFor()
  await page.keyboard.press('Escape')

  await row('cutout-12.jpg').getByRole('button', { name: 'Filter by colour' }).first().click()
  await page.getByRole('button', { name: 'Subject and medium' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Photo' }).click()
  await page.keyboard.press('Escape')
  // The image has to pass the colour filter and the medium filter together.
  await row('cutout-12.jpg').waitFor()
  await page.getByRole('button', { name: 'Remove filter Photo' }).click()
  await page.getByRole('button', { name: 'Clear filters' }).click()
  await row('cutout-4.jpg').waitFor()
})

test('everything has a name and can be read, in both languages and themes', async () => {
  for (const language of ['en', 'pl']) {
    // The language is read from the cookie on loading, so the reload has to follow.
    await page.evaluate((code) => (document.cookie = `vellumtide_locale=${code}; path=/`), language)
    await page.reload()
    await page.getByRole('row').nth(1).waitFor()
    // The class is set after the reload, which would drop it. English is checked in light and
    // Polish in dark, so two rounds cover both languages and both themes.
    await page.evaluate((dark) => document.documentElement.classList.toggle('dark', dark), language === 'pl')
    assert.deepEqual(await accessibilityProblems(page), [], language)
  }
  assert.deepEqual(consoleErrors, [])
})

test("a picture that can't be read is called that, in its row and in the details", async () => {
  // The file is put straight into the folder, past the studio, and contains text in spite of its
  // name.
  writeFileSync(join(dataFolder, 'media', 'cutout-torn.jpg'), 'no picture')
  await page.reload()
  await row('cutout-torn.jpg').getByText('nie da się odczytać jako obrazu').waitFor()
  await row('cutout-torn.jpg').click()
  await page.getByRole('dialog').getByText('nie da się odczytać jako obrazu').waitFor()
})
