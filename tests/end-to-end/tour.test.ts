/*
 * Checks in a freshly started studio that the start page's tour opens unasked, keeps its text
 * clear of its subject and is stored as finished.
 */
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { startServices } from '#stand-ins/services.ts'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

const services = await startServices()
let studio: StudioWindow
before(async () => {
  studio = await openStudioWindow({ variables: services.environment })
})
after(async () => {
  // Unset if the window never opened; the services must still be closed then.
  await studio?.close()
  await services.close()
})

test('the tour of the start page begins by itself, lights what it speaks of, and ends for good', async () => {
  const { page } = studio
  await page.evaluate(async (key) => {
    await window.appBridge.addOpenRouterKey(key)
    await window.appBridge.setAppSetting('onboarding.complete', '1')
    await window.appBridge.setAppSetting('terms.acceptedVersion', '1.1')
  }, STAND_IN_KEY)
  // The settings above stand in for the first run's screens; the page starts again with them in
  // place.
  await page.reload()

  const tour = page.getByRole('dialog', { name: 'Tutorial' })
  await tour.getByRole('button', { name: 'Start tour' }).click()
  await tour.getByText('choose the model').waitFor()
  const model = await page.locator('[data-tutorial="generating:model"]').boundingBox()
  const bubble = await tour.boundingBox()
  // The bubble's lower edge may touch the model's upper one: 200 + 150 = 350 passes against 360,
  // but not against 340.
  assert.ok(model && bubble && bubble.y + bubble.height <= model.y, 'the text stands above its subject')

  await page.keyboard.press('ArrowRight')
  await tour.getByText('proportions').waitFor()
  await page.keyboard.press('Escape')
  await tour.waitFor({ state: 'detached' })
  const { value } = (await page.evaluate(() =>
    window.appBridge.getAppSetting('tutorial.generating.complete'),
  )) as { value?: string }
  // Leaving by Escape halfway counts as finished too.
  assert.equal(value, '1')
})
