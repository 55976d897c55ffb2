/*
 * Measures how long a brand's mood board of 60 pictures takes to show, against a bare page with
 * the same pictures. The board is opened once beforehand to learn which pictures it shows, and
 * their sources then make up the bare page.
 */
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { moodImage } from '../support/brands.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { report } from './limits.ts'
import { ratioToBarePage } from './painted-pictures.ts'

const studio = await prepareStudio()
const names = await fillSampleLibrary(60)
const { id } = createBrand({ name: 'Fern' })
// One tile for each library file, so the 60 pictures are all different.
updateBrand(id, {
  colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
  fonts: [{ family: 'Inter', reason: 'Clear' }],
  moodImages: names.map((fileName, index) => moodImage(`${index}`, { fileName })),
})
setBrandStatus(id, 'done')

const { page } = await studio.open()
// The whole board in sight, as far as it is shown before somebody asks for the older pictures.
await page.setViewportSize({ width: 1400, height: 2400 })
// Changing the hash switches the route within the loaded page, without a reload.
await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
// The start page, which goes meanwhile, has pictures too.
await page.getByRole('heading', { name: 'Mood board' }).waitFor()
const tiles = page.locator('main img[draggable=true]')
await tiles.first().waitFor()
/**
 * The sources are taken as written in the attribute, so both pages ask for the same addresses.
 */
const shown = await tiles.evaluateAll((images) => images.map((image) => image.getAttribute('src')))
/**
 * The count tells how many tiles the board has to show, and equals the number of images on the
 * bare page.
 */
const ratio = await ratioToBarePage(
  page,
  { route: `#/brands/${id}`, pictures: 'main img[draggable=true]', count: shown.length },
  shown.map((source) => `<img width="200" height="200" src="${source}">`).join('\n'),
)
await studio.close()
report(`a board of 60 pictures, ${shown.length} of them in sight, against a bare page of those`, ratio, 1.8)
