/*
 * Compares the work that one step of the size slider causes in the pattern editor with the same
 * drawing made by a bare slider in an empty page. Both are measured by `workOfSteps` in the same
 * tab and over the same browser session. The editor has to come first, since `setContent` then
 * replaces the studio's page. What counts is the working time of the page's thread, not the time
 * on the clock.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { rolldown } from 'rolldown'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { createBrandPattern } from '#main/brands/generation/pattern-versions.ts'
import { starterPatternRecipe } from '#shared/brands/patterns/pattern-proposals.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { median, report } from './limits.ts'

const ROUNDS = 15
const STEPS = 10

const { open, close } = await prepareStudio()
const { id } = createBrand({ name: 'Fern' })
const brand = updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
setBrandStatus(id, 'done')
const recipe = starterPatternRecipe(brand?.colors ?? [], 7)
if (!recipe) throw new Error('No pattern to edit.')
createBrandPattern(id, recipe, 'Swell')

const { page } = await open()
const browser = await page.context().newCDPSession(page)
// What the page's own thread works, so that a busy computer doesn't count.
await browser.send('Performance.enable', { timeDomain: 'threadTicks' })

await page.getByRole('link', { name: 'Brands' }).waitFor()
await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
await page.getByRole('button', { name: 'Brand pattern' }).click()
await page.getByRole('button', { name: 'Edit pattern' }).click()
// The steps are key presses, which go to whatever has the focus.
await page.getByRole('slider', { name: 'Size' }).focus()
/**
 * The bare page draws at this same width, so that both paint equally many pixels.
 */
const side = await page.locator('svg[viewBox="0 0 800 800"]').evaluate((svg) => svg.clientWidth)
const inEditor = await workOfSteps()

// The same drawings and nothing else, at the hand of a bare slider.
const bundle = await rolldown({ input: 'src/shared/brands/patterns/pattern-tile.ts' })
/**
 * As an iife the bundle puts its exports in a global `patterns`, which the script in the bare page
 * calls.
 */
const { output } = await bundle.generate({ format: 'iife', name: 'patterns' })
await page.setContent(
  `<style>svg { display: block; width: ${side}px; height: ${side}px }</style>
  <input type="range" min="8" max="120" value="${recipe.size}"><div></div>`,
)
await page.evaluate(`${output[0].code}
  const input = document.querySelector('input')
  input.addEventListener('input', () => {
    const recipe = { ...${JSON.stringify(recipe)}, size: Number(input.value) }
    document.querySelector('div').innerHTML = patterns.patternSvg(recipe, 800, 800)
  })
  input.focus()`)
const inEmptyPage = await workOfSteps()

report(
  'a step of a slider in the pattern editor against the same drawing in an empty page',
  median(inEditor) / median(inEmptyPage),
  1.8,
)
await close()

async function workOfSteps(): Promise<number[]> {
  // Lets the work of opening the page die down before the first reading.
  await wait(500)
  const seconds: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const before = await secondsWorked()
    for (let step = 0; step < STEPS; step += 1) {
      // Even rounds go ten steps up and odd ones ten down, so the slider moves to and fro instead
      // of running to its end.
      await page.keyboard.press(round % 2 === 0 ? 'ArrowRight' : 'ArrowLeft')
      // Time for the page to draw each step, or several presses could end up in one drawing.
      await wait(40)
    }
    seconds.push((await secondsWorked()) - before)
  }
  return seconds
}

/**
 * A running total since the measuring began, so callers subtract an earlier reading.
 */
async function secondsWorked(): Promise<number> {
  const { metrics } = await browser.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
}
