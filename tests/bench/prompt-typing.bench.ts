/*
 * Measures the work that a keystroke costs the page in the prompt field, which holds ten mentions,
 * against a plain text area with the same text in the same window. Both fields are filled once and
 * then typed into by turns, so they grow equally, by ten letters a round. What counts is the
 * difference in the page's working seconds, not the time that passes, so the pauses between keys
 * add nothing themselves.
 */
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { addReadyBrand } from '../support/brands.ts'
import { median, report } from './limits.ts'
import { pageWork } from './page-work.ts'

const ROUNDS = 15
const KEYS = 10
const TEXT = `${'@brand-Fern walks along the quiet harbour, '.repeat(10)}and then`

const { open, close } = await prepareStudio()
addReadyBrand('Fern')
const { page } = await open()
await page.getByRole('button', { name: 'Choose a brand' }).waitFor()
await page.locator('#prompt-input').fill(TEXT)
// Typing starts only with all ten mentions drawn as elements of their own; otherwise the prompt
// would be measured as plain text.
assert.equal(await page.getByText('@brand-Fern', { exact: true }).count(), 10)
await page.evaluate(
  `document.body.insertAdjacentHTML('beforeend', '<textarea id="bare" style="position: fixed; top: 6rem; left: 20rem; width: 40rem; height: 10rem; font-size: 1rem">')`,
)
await page.locator('#bare').fill(TEXT)

const browser = await page.context().newCDPSession(page)
const secondsWorked = await pageWork(page)

/** From the key to the painted letter. */
async function typeInto(selector: string): Promise<number> {
  await page.locator(selector).focus()
  await page.keyboard.press('Control+End')
  // Lets the work of focusing and moving the caret end before the first reading.
  await wait(150)
  const before = await secondsWorked()
  for (let key = 0; key < KEYS; key += 1) {
    await browser.send('Input.dispatchKeyEvent', { type: 'char', text: 'a' })
    // The pause gives each letter a frame of its own, instead of several sharing one paint.
    await wait(40)
  }
  return (await secondsWorked()) - before
}

const times: [prompt: number[], bare: number[]] = [[], []]
for (let round = 0; round < ROUNDS; round += 1) {
  times[0].push(await typeInto('#prompt-input'))
  times[1].push(await typeInto('#bare'))
}
report(
  'a keystroke among ten mentions against one in a bare text area',
  median(times[0]) / median(times[1]),
  1.8,
)

await close()
