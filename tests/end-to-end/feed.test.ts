/*
 * The studio is opened on a library of sample images and used through one page, which the tests
 * pass on to each other. The library is filled before the window opens, so the first load finds it
 * complete. Order matters: the first test counts the images of an untouched feed and makes it
 * grow, the logo test leaves the page in the library, and the last one goes back home. Console
 * errors are collected over the whole run and checked at the very end.
 */
import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><path fill="#000000" d="M8 8h24v24H8z"/></svg>`

const { dataFolder, open, close } = await prepareStudio()
after(close)
await fillSampleLibrary(200)
writeFileSync(join(dataFolder, 'media', 'brand-logo-mark.svg'), LOGO)
const { page, consoleErrors } = await open()

/**
 * The feed has its oldest image first in the document, so `last()` is the newest one.
 */
const tiles = () => page.getByRole('button', { name: 'Open image details' })

test('the feed opens with its newest images, and older ones join without moving what is seen', async () => {
  const newest = await tiles().last().boundingBox()
  const promptBox = await page.getByRole('textbox').boundingBox()
  // `boundingBox` gives null for something that is not visible. The newest image has to lie wholly
  // between the top of the window and the prompt box.
  assert.ok(newest && promptBox && newest.y > 0 && newest.y + newest.height < promptBox.y)

  // Measuring happens inside the page, because calls from outside would let frames pass between
  // the growth and the reading.
  const {
    before: counted,
    after: grown,
    movedBy,
  } = await page.evaluate(async () => {
    const all = () => document.querySelectorAll('main img[alt^="A "]')
    const [oldest] = all()
    const container = oldest?.closest('.overflow-y-auto')
    if (!oldest || !container) throw new Error('There is no feed.')
    const count = all().length
    // The offset is 0 at the newest end and negative above it. With a content height of 3000 and a
    // view of 800 this gives -2100, which is 100 pixels short of the oldest end and near enough to
    // call for older images.
    container.scrollTop = 100 - (container.scrollHeight - container.clientHeight)
    // Within the feed: a message that slides in above it moves both.
    const position = () => oldest.getBoundingClientRect().top - container.getBoundingClientRect().top
    // Taken after the scroll, so that only the growth can change it.
    const start = position()
    // Looks once per frame, so the position is read in the first frame that has more images,
    // before a later correction could hide a jump.
    while (all().length === count) await new Promise(requestAnimationFrame)
    return { before: count, after: all().length, movedBy: position() - start }
  })
  assert.equal(counted, 48)
  assert.ok(grown > counted)
  assert.ok(Math.abs(movedBy) <= 1, `moved by ${movedBy}`)
})

test('pictures of any shape fill their tile, cropped around the middle', async () => {
  const misfits = await page.evaluate(() =>
    Array.from(document.querySelectorAll('main img[alt^="A "]'), (image) => {
      // A picture that fills its tile shares its top and height. A tile at 100 with height 200 and
      // a picture at 110 with height 180 would be 20 + 10 = 30 apart. Only such distances are
      // returned, so a failure prints them.
      const [tile, shown] = [image.parentElement!, image].map((element) => element.getBoundingClientRect())
      return Math.abs(tile!.height - shown!.height) + Math.abs(tile!.top - shown!.top)
    }).filter((apart) => apart > 1),
  )
  assert.deepEqual(misfits, [])
})

test('the keyboard goes from the prompt to the newest image, and a click opens the image that it hits', async () => {
  await page.getByRole('button', { name: /^Advanced settings/ }).focus()
  await page.keyboard.press('Tab')
  assert.ok(
    await tiles()
      .last()
      .evaluate((tile) => tile === document.activeElement),
  )

  await page.getByRole('textbox').click()
  // The sixth from the end: of 60 tiles this is index 54. Its name is read before the click, to
  // compare it with what the dialog shows.
  const older = tiles().nth((await tiles().count()) - 6)
  const name = (await older.getByRole('img').getAttribute('alt')) ?? ''
  await older.click()
  await page.getByRole('dialog').getByRole('img', { name }).waitFor()
  // The next test clicks a link of the page, so the dialog has to be gone first.
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('a logo takes the colours that the user chooses, on screen and on disk', async () => {
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('row').filter({ hasText: 'brand-logo-mark.svg' }).dblclick()
  const drawer = page.getByRole('dialog', { name: 'File details' })
  await drawer.getByLabel('Logo').fill('#12ab34')
  // The preview carries the colour in its address, where `#` is written as `%23`.
  await drawer.locator(`img[src*="${encodeURIComponent('#12ab34')}"]`).waitFor()
  // The file may be written later than the preview changes, so it is read again until the colour
  // is in it. A read that fails counts as not yet.
  await until(() =>
    page.evaluate(async () => {
      const file = await window.appBridge.readMediaFileBytes('brand-logo-mark.svg')
      return file.ok && new TextDecoder().decode(file.data).includes('#12ab34')
    }),
  )
  // Two layers are open now, and each Escape is meant for one of them. Waiting for the menu to go
  // keeps the second press for the drawer.
  await drawer.getByRole('button', { name: 'Image actions' }).hover()
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })
})

test('feed and details are readable and named, in both languages and themes', async () => {
  await page.getByRole('link', { name: 'Home' }).click()
  for (const language of ['en', 'pl']) {
    // The language comes from the cookie when the page loads, hence the reload. The theme class is
    // set after it, since a reload would drop it. English is checked in light and Polish in dark.
    await page.evaluate((code) => (document.cookie = `vellumtide_locale=${code}; path=/`), language)
    await page.reload()
    await page.evaluate((dark) => document.documentElement.classList.toggle('dark', dark), language === 'pl')
    await page
      .getByRole('img', { name: /, number / })
      .last()
      .click()
    await page
      .getByRole('dialog')
      .getByText(/gen-.*jpg/)
      .waitFor()
    // Checked once with the dialog over the feed and once more with the feed alone.
    assert.deepEqual(await accessibilityProblems(page), [], language)
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    assert.deepEqual(await accessibilityProblems(page), [], language)
  }
  assert.deepEqual(consoleErrors, [])
})
