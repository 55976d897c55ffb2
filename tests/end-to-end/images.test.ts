import assert from 'node:assert/strict'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { startServices } from '#stand-ins/services.ts'
import { until } from '../support/until.ts'
import { dragImage } from './support/drag-image.ts'
import { openStudioWindow } from './support/studio-window.ts'

const services = await startServices()
const studio = await openStudioWindow({ variables: services.environment })
const { page, dataFolder, consoleErrors } = studio
// The window closes first, so that it isn't left running with its services gone.
after(async () => {
  await studio.close()
  await services.close()
})

/**
 * An exact name keeps a short label from matching a longer one that contains it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const prompt = () => page.getByRole('textbox', { name: 'What do you want to create?' })
const references = () => page.getByRole('img', { name: /^Reference / })
const drawer = () => page.getByRole('dialog', { name: 'Image details' })

/** As if the file came from another window. */
async function dropFile(path: string, target: Locator): Promise<void> {
  // An element that isn't visible has no box, and the test fails here instead of dropping at a
  // made-up place.
  const { x, y } = (await target.boundingBox()) ?? assert.fail('nowhere to drop')
  const browser = await page.context().newCDPSession(page)
  // The events of the DevTools protocol can carry paths of files on disk. A mask of 1 allows
  // copying.
  const data = { items: [], files: [path], dragOperationsMask: 1 }
  // The order is that of a real drag, in which the target accepts the file while it hovers and
  // before it is dropped. A box at 100, 200 gets all three events at 120, 210, just inside its
  // corner.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 10, data })
  }
}

async function chooseAction(name: string): Promise<void> {
  await drawer().getByRole('button', { name: 'Image actions' }).hover()
  await page.getByRole('menuitem', { name }).click()
}

test('the first run leads to the prompt box, and the tour shows what is there', async () => {
  await page.getByRole('checkbox', { name: 'I have read and accept the terms of use' }).click()
  await page.getByRole('checkbox', { name: 'I understand these risks' }).click()
  await press('Continue')
  await press('Continue')
  await page.getByRole('button', { name: 'I know OpenRouter' }).click()
  await page.getByLabel('New key').fill(STAND_IN_KEY)
  await press('Save and get started')

  await press('Start tour')
  const texts = new Set<string>()
  const bubble = page.getByRole('dialog', { name: 'Tutorial' })
  for (let presses = 0; (await bubble.count()) > 0; presses += 1) {
    // The limit turns a tour that never closes into a failure that lists the texts seen so far.
    assert.ok(presses < 50, `The tour doesn't end: ${[...texts].join('\n')}`)
    texts.add(await bubble.innerText())
    await page.keyboard.press('Enter')
  }
  // Texts are kept in a set, so a step that shows the same words again doesn't count twice.
  assert.ok(texts.size >= 8, [...texts].join('\n'))
  // The question about statistics has waited for the end of the tour.
  await press('Not this time')
})

test('a prompt with a dropped reference becomes two images', async () => {
  const picture = join(dataFolder, 'sea.png')
  await sharp({ create: { width: 300, height: 200, channels: 3, background: 'teal' } }).toFile(picture)
  await prompt().click()
  await page.keyboard.type('A lighthouse at night')
  await dropFile(picture, prompt())
  // Waiting on this locator fails if it matches more than one element, so it also proves that the
  // drop added a single reference.
  await references().waitFor()
  await page.getByRole('button', { name: /^Advanced settings/ }).click()
  // One press moves the slider one step, from one image to two.
  await page.getByRole('slider', { name: 'Number of images' }).press('ArrowRight')
  await page.keyboard.press('Escape')
  // Held before submitting, as the images could otherwise be done before both were seen
  // generating.
  const finishImages = services.openRouter.hold('POST /api/v1/images')
  await press('Submit')

  await page.getByRole('status', { name: 'Generating' }).nth(1).waitFor()
  finishImages()
  await page.getByRole('img', { name: 'A lighthouse at night' }).nth(1).waitFor()
  assert.equal(await page.getByRole('status', { name: 'Generating' }).count(), 0)
  assert.equal(await prompt().inputValue(), '')
})

test('the details lead to a similar image, and a tile dragged into the prompt becomes a reference', async () => {
  await page.getByRole('button', { name: 'Open image details' }).last().click()
  await drawer()
    .getByText(/\d+ × \d+ px/)
    .waitFor()
  await page.keyboard.press('ArrowLeft')
  await drawer().getByRole('button', { name: 'Zoom image' }).first().click()
  await page.getByRole('dialog', { name: 'A lighthouse at night' }).waitFor()
  // Escape has to close the zoomed picture alone, because the next step still uses the details
  // behind it.
  await page.keyboard.press('Escape')
  await chooseAction('Create similar')
  await drawer().waitFor({ state: 'detached' })
  await references().waitFor()
  assert.equal(await prompt().inputValue(), 'A lighthouse at night')

  const tile = page.getByRole('img', { name: 'A lighthouse at night' }).first()
  // The similar image has already brought one reference along, so the dragged tile has to become
  // the second.
  await dragImage(tile, prompt(), references().nth(1))
  await prompt().click()
  // The click may put the caret anywhere in the text, and End moves it behind the last word before
  // typing goes on.
  await page.keyboard.press('End')
  await page.keyboard.type(', in the rain')
  await press('Submit')
  await page.getByRole('img', { name: 'A lighthouse at night, in the rain' }).nth(1).waitFor()
})

test('a dropped file that is no picture is refused by its name', async () => {
  const path = join(dataFolder, 'broken.png')
  // The name ends like a picture's, so only a look at the content can tell that it is none.
  writeFileSync(path, 'no picture')
  await dropFile(path, prompt())
  await page.getByText('Could not add broken.png', { exact: true }).waitFor()
  await page.getByText("This file can't be read as an image.", { exact: true }).waitFor()
  assert.equal(await references().count(), 0)
})

test('an image dropped on the prompt of a model that takes none leaves no trace', async () => {
  await page.getByRole('button', { name: /^Select AI model/ }).click()
  await page.getByRole('option', { name: 'Krea 2 Large' }).click()
  await page.getByRole('img', { name: 'A lighthouse at night' }).last().dragTo(prompt())
  // A browser may write the address of a dragged image into a text box, so the text is checked as
  // well as the references.
  assert.equal(await prompt().inputValue(), '')
  assert.equal(await references().count(), 0)
})

test('the library finds an image, exports it and deletes it for good', async () => {
  await page.getByRole('link', { name: 'Library' }).click()
  // The filter on the file name leaves out the header row.
  const rows = page.getByRole('row').filter({ hasText: /gen-/ })
  await rows.nth(3).waitFor()
  await page.getByRole('textbox', { name: 'Search library' }).click()
  await page.keyboard.type('rain')
  // Counting doesn't wait, so the third row has to be gone before the two that match are counted.
  await rows.nth(2).waitFor({ state: 'detached' })
  await rows.nth(1).waitFor()
  assert.equal(await rows.count(), 2)
  // The file name is read from the row while it exists, to look for the file on disk after the
  // deletion.
  const name = /gen-[\w-]+\.\w+/.exec(await rows.first().innerText())?.[0] ?? assert.fail('no name')
  await rows.first().click()
  const exported = join(dataFolder, 'exported.webp')
  // The answer has to be ready before the click, because the page can't operate a system dialog.
  studio.answerDialogs(exported)
  await drawer().getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByText('Image exported', { exact: true }).waitFor()
  // The format is read from the content, so a mere renaming to webp would not pass.
  assert.equal((await sharp(exported).metadata()).format, 'webp')

  await drawer().getByRole('button', { name: 'Delete forever' }).click()
  await page
    .getByRole('dialog', { name: 'Delete this image?' })
    .getByRole('button', { name: 'Delete forever' })
    .click()
  await drawer().waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'Home' }).click()
  // Without an exact name, the images in the rain would match too and satisfy the wait for a
  // second one.
  await page.getByRole('img', { name: 'A lighthouse at night', exact: true }).nth(1).waitFor()
  // The details still slide away with their own.
  await until(async () => {
    const left = await page.getByRole('img', { name: 'A lighthouse at night, in the rain' }).count()
    return left === 1
  })
  assert.equal(existsSync(join(dataFolder, 'media', name)), false)
  // This covers the tests up to here. Those that follow make requests fail on purpose.
  assert.deepEqual(consoleErrors, [])
})

test('an image that failed is one click from the next try, and what was put together for it goes back into the prompt box', async () => {
  const images = 'POST /api/v1/images'
  // Requests for images fail from here until the bad day is taken back below.
  services.openRouter.setBadDay('down', images)
  await prompt().click()
  await page.keyboard.type('A harbour in the fog')
  await press('Submit')
  const again = page.getByRole('button', { name: 'Try again' })
  await again.nth(1).waitFor({ timeout: 8000 })
  // Both images have failed by now, so whatever is counted beyond this comes from the next try.
  const asked = services.openRouter.requestsTo(images).length
  await prompt().fill('Words that wait')
  const letFail = services.openRouter.hold(images)
  // A double click must order one try, not two. The count below may therefore grow by just one,
  // and the words written meanwhile must stay.
  await again.first().dblclick()
  await page.getByRole('status', { name: 'Generating' }).waitFor()
  letFail()
  await page
    .getByRole('button', { name: 'Open failure details' })
    .nth(1)
    .click({ position: { x: 10, y: 10 } })
  assert.equal(await prompt().inputValue(), 'Words that wait')
  assert.equal(services.openRouter.requestsTo(images).length, asked + 1)
  // The route works again before the order is edited, so that submitting it can succeed.
  services.openRouter.setBadDay(null, images)
  const failure = page.getByRole('dialog')
  await failure.getByRole('button', { name: 'Edit', exact: true }).click()
  await failure.waitFor({ state: 'detached' })
  // Unlike another try, editing replaces the words that waited with those of the failed order.
  assert.equal(await prompt().inputValue(), 'A harbour in the fog')
  // Within seconds it is no double click.
  await press('Submit')
  await page.getByRole('img', { name: 'A harbour in the fog' }).first().waitFor()
})

test('the details of an image that was given up show it once it has come after all', async () => {
  const images = 'POST /api/v1/images'
  const asked = services.openRouter.requestsTo(images).length
  const finish = services.openRouter.hold(images)
  await prompt().fill('A late harbour')
  await press('Submit')
  // Both requests of the order have to be on their way before the images are given up, so that
  // late answers exist at all.
  await until(() => services.openRouter.requestsTo(images).length === asked + 2)
  await page.evaluate(async () => {
    const { appBridge } = window
    // The limit of two matches the two images of this order.
    const answer = await appBridge.listGenerations({ limit: 2 })
    for (const { id } of answer.ok ? answer.images : []) await appBridge.clientTimeoutGeneration(id)
  })
  // The page looks after it again within some seconds. Until then the last failure is an earlier one.
  await page.getByRole('status', { name: 'Generating' }).first().waitFor({ state: 'detached' })
  await page
    .getByRole('button', { name: 'Open failure details' })
    .last()
    .click({ position: { x: 10, y: 10 } })
  const details = page.getByRole('dialog')
  await details.getByRole('button', { name: 'Try again' }).waitFor()
  // The answers are released only while the failure is open on screen, so the same dialog has to
  // turn from the failure to the image.
  finish()
  await drawer().getByRole('img', { name: 'A late harbour' }).waitFor()
  assert.equal(await details.getByRole('button', { name: 'Try again' }).count(), 0)
})
