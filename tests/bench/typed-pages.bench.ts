/*
 * Writes a word on six pages of the studio, round after round in the same window, and reads the
 * used memory after each round to see whether the pages leave anything behind. The readings are
 * comparable because each is taken on the settings page after a garbage collection. The last is
 * divided by the one that ends the warm-up, so what the first visits load for good does not count
 * as growth.
 */
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { report } from './limits.ts'

const ROUNDS = Number(process.env['ROUNDS'] ?? 12)
/** The first visits also load what stays. */
const WARM_UP_ROUNDS = 2

const studio = await prepareStudio()
await fillSampleLibrary(60)
const { id: brandId } = createBrand({ name: 'Rye' })
updateBrand(brandId, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
setBrandStatus(brandId, 'done')
const { page } = await studio.open()
const browser = await page.context().newCDPSession(page)

/** Where people write, with the button that opens the form. */
const PLACES: [path: string, opens?: string][] = [
  ['/'],
  ['/library'],
  [`/brands/${brandId}`],
  [`/social?brand=${brandId}`, 'New post'],
  ['/characters', 'New character'],
  ['/settings?tab=models'],
]

async function writeOn([path, opens]: (typeof PLACES)[number]): Promise<boolean> {
  await page.evaluate((hash) => (location.hash = hash), `#${path}`)
  await page.waitForTimeout(300)
  const button = opens && page.getByRole('button', { name: opens }).first()
  if (button && (await button.isVisible())) await button.click()
  // An opened form is expected after the fields of its page, so the last visible, enabled field is
  // the one written in.
  const field = page.getByRole('textbox').and(page.locator(':visible:enabled')).last()
  // A field may go in the same moment, with a form that is closing.
  const isThere = await field.focus({ timeout: 3000 }).then(
    () => true,
    () => false,
  )
  if (isThere) await page.keyboard.type('word ')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  return isThere
}

async function usedMemory(): Promise<number> {
  await page.evaluate(() => (location.hash = '#/settings'))
  await page.waitForTimeout(500)
  // Collects first, so that the reading holds only what is still referenced and not what merely
  // waits to be freed.
  await browser.send('HeapProfiler.collectGarbage')
  return (await browser.send('Runtime.getHeapUsage')).usedSize
}

const memory: number[] = []
let written = 0
for (let round = 0; round < ROUNDS; round += 1) {
  for (const place of PLACES) written += Number(await writeOn(place))
  memory.push(await usedMemory())
}
await studio.close()
console.log(`${written} texts written;`, memory.map((bytes) => `${(bytes / 1e6).toFixed(1)} MB`).join(' '))
/**
 * With two warm-up rounds this takes the second reading: a run of 12 compares the twelfth with the
 * second. A run of one round has no such reading, and the ratio is NaN.
 */
const [first = NaN] = memory.slice(WARM_UP_ROUNDS - 1)
report(
  'the memory of a window in which was written for long, against one just opened',
  memory.at(-1)! / first,
  1.5,
)
