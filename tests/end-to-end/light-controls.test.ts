/*
 * Puts each light control and its counterpart from the kit through the same steps and demands that
 * both are perceived alike throughout. The controls live in a bundle loaded into the page as
 * lightControls, which shows one at a time and reports what can be perceived. A report is taken
 * before the first step and after each one, so a difference in between counts even if the end
 * agrees.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { isDeepStrictEqual } from 'node:util'
import { bundleForPage } from '../support/page-code.ts'
import { standStill } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { open, close } = await prepareStudio()
after(close)
const { page } = await open()
await page.evaluate(
  await bundleForPage('tests/interface/base/light-controls-in-page.ts', 'lightControls', { kit: true }),
)
const browser = await page.context().newCDPSession(page)
/**
 * An open layer may hide the rest of the page from assistive technology, and the trigger has to be
 * found even then.
 */
const trigger = page.getByRole('button', { name: 'Trigger', includeHidden: true })

async function tap(x: number, y: number): Promise<void> {
  await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  // A touch that ends has no points left, so the list is empty.
  await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

async function tapTrigger(): Promise<void> {
  const { x = 0, y = 0 } = (await trigger.boundingBox()) ?? {}
  await tap(x + 5, y + 5)
}

/**
 * Returns a step instead of pressing at once, because the lists below are built long before they
 * are run.
 */
const press = (key: string) => () => page.keyboard.press(key)
const callPage = (name: string) => () => page.evaluate(`lightControls.${name}()`)
/**
 * Forced, since an open layer may cover the trigger and the usual checks would then wait in vain.
 */
const point = () => trigger.hover({ force: true })
const leave = () => page.mouse.move(5, 5)
const click = () => trigger.click({ force: true })

/** Each way begins with a control that nobody has reached for. */
const WAYS: Record<string, readonly (() => Promise<unknown>)[]> = {
  'by mouse': [point, leave, point, click, press('Escape'), click, press('Escape'), leave],
  'by a click at once': [click, press('Escape'), click, click],
  'by keyboard': [
    () => page.getByRole('button', { name: 'Before' }).focus(),
    ...[
      'Tab',
      'Enter',
      'ArrowDown',
      'Escape',
      'ArrowDown',
      'Escape',
      'Space',
      'Escape',
      'Tab',
      'Shift+Tab',
    ].map(press),
  ],
  'by touch': [tapTrigger, () => tap(5, 5), tapTrigger, () => tap(5, 5)],
  'from outside': [
    callPage('openFromOutside'),
    press('Escape'),
    callPage('openFromOutside'),
    callPage('replaceTrigger'),
    press('Escape'),
    click,
  ],
}

async function perceiveNow(): Promise<string> {
  // Motion is settled first, so that a report doesn't depend on how far an animation has got.
  await page.evaluate(standStill)
  return page.evaluate<string>('lightControls.perceived()')
}

async function perceive(control: string, kit: 'light' | 'kit', steps: readonly (() => Promise<unknown>)[]) {
  // The mouse may still rest where the control will appear, which would count as reaching for it.
  await leave()
  await page.evaluate(`lightControls.show('${control}', '${kit}')`)
  // Four steps, as by touch, give five reports.
  const perceived = [await perceiveNow()]
  for (const step of steps) {
    await step()
    perceived.push(await perceiveNow())
  }
  await page.evaluate('lightControls.hide()')
  return perceived
}

for (const control of await page.evaluate<string[]>('lightControls.controls')) {
  test(`a light ${control} looks, sounds and answers like the kit's`, async () => {
    for (const [way, steps] of Object.entries(WAYS)) {
      // Touch is switched off again for the other ways, so that they run as on a device with a
      // mouse.
      await browser.send('Emulation.setTouchEmulationEnabled', { enabled: way === 'by touch' })
      const both = async () => [
        await perceive(control, 'light', steps),
        await perceive(control, 'kit', steps),
      ]
      let [light, kit] = await both()
      // A browser under load tells late, to either of them, what has come under a resting mouse.
      if (!isDeepStrictEqual(light, kit)) [light, kit] = await both()
      assert.deepEqual(light, kit, way)
    }
  })
}
