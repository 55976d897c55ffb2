/*
 * Checks how the window deals with pictures and files: copying from a thumbnail's menu, the sign
 * for a missing picture, and the system's dialog behind a file input. The tests put their own
 * elements into the studio's page and share one window and one picture, whose name contains a
 * space and so has to be encoded in addresses. The studio helper answers the dialogs and keeps a
 * list of them. That list grows from test to test, so their order matters: the first expects it to
 * be empty, and the third reads its first entry.
 */
import assert from 'node:assert/strict'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

let studio: StudioWindow
let picture: string
before(async () => {
  studio = await openStudioWindow()
  const media = join(studio.dataFolder, 'media')
  picture = join(media, 'a lamp.png')
  mkdirSync(media, { recursive: true })
  await sharp({ create: { width: 1200, height: 800, channels: 3, background: 'teal' } }).toFile(picture)
})
after(() => studio?.close())

test('a right click on a thumbnail copies the image in full size', async () => {
  const { page } = studio
  // The first screen takes the keyboard when it appears, also from a menu.
  await page.locator('h1:focus').waitFor()
  await page.evaluate(async () => {
    const image = new Image()
    image.id = 'thumbnail'
    image.src = `/app-media/thumb/${encodeURIComponent('a lamp.png')}`
    // The highest z-index keeps the app's own elements from covering the thumbnail and catching
    // the click.
    Object.assign(image.style, { position: 'fixed', inset: '100px auto auto 100px', zIndex: 2147483647 })
    document.body.append(image)
    // The right click has to meet a loaded image, not an empty element.
    await image.decode()
  })
  await page.click('#thumbnail', { button: 'right' })
  await page.waitForSelector('window-menu', { state: 'attached' })
  // No entry is chosen beforehand, so copying has to be what the menu offers on Enter.
  await page.keyboard.press('Enter')

  // Not awaited yet: the page must already be listening when the pasting below begins.
  const pasted = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        document.addEventListener('paste', (event) => {
          const [file] = event.clipboardData?.files ?? []
          // A paste without a file is ignored and the next one tried. A picture that can't be
          // decoded resolves with its error, so the comparison fails instead of waiting on.
          if (file) createImageBitmap(file).then(({ width }) => resolve(width), resolve)
        })
      }),
  )
  // The image reaches the clipboard a moment after the menu has closed.
  const pasting = setInterval(() => void page.keyboard.press('Control+v').catch(() => {}), 300)
  // 1200 is the width of the file itself; a copied thumbnail would give its own width. The timer
  // is stopped even when the page fails.
  assert.equal(await pasted.finally(() => clearInterval(pasting)), 1200)
  assert.deepEqual(studio.dialogs(), [])
})

test('a picture that was deleted is shown as missing, until its place holds another one', async () => {
  const shown = await studio.page.evaluate(async () => {
    const image = new Image()
    document.querySelector('#app')?.append(image)
    const signs: boolean[] = []
    // No file called deleted.png was ever written. Both names go through the same element, so the
    // second round shows that the sign disappears again.
    for (const name of ['deleted.png', 'a lamp.png']) {
      await new Promise((resolve) => {
        // A missing picture may end in either event, and the test only needs the attempt to be
        // over.
        for (const outcome of ['load', 'error']) image.addEventListener(outcome, resolve, { once: true })
        image.src = `/app-media/thumb/${encodeURIComponent(name)}`
      })
      // The sign is a picture set through the CSS property content, whose computed value then
      // begins with url(.
      signs.push(getComputedStyle(image).content.startsWith('url('))
    }
    image.remove()
    return signs
  })
  assert.deepEqual(shown, [true, false])
})

test('a file input takes what was chosen in the dialog, and keeps its file when that was left', async () => {
  const { page } = studio
  await page.evaluate(() => {
    const input = Object.assign(document.createElement('input'), {
      type: 'file',
      id: 'file',
      accept: 'image/png',
    })
    Object.assign(input.style, { position: 'fixed', inset: '10px auto auto 100px', zIndex: 2147483647 })
    document.body.append(input)
  })
  const chosen = (): Promise<string | undefined> =>
    page.evaluate(() => document.querySelector<HTMLInputElement>('#file')?.files?.[0]?.name)
  // There is one answer for two dialogs: the first gets the picture, and the second is left
  // without a choice.
  studio.answerDialogs([picture])
  await page.click('#file')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#file')?.files?.length)
  assert.equal(await chosen(), 'a lamp.png')
  await page.click('#file')
  // The name was there before the second click, so it proves something only once the second dialog
  // has been opened.
  while (studio.dialogs().length < 2) await page.waitForTimeout(50)
  assert.equal(await chosen(), 'a lamp.png')
  // The input accepts image/png, which reaches the dialog as the file extension png.
  assert.deepEqual(studio.dialogs()[0]?.['filters'], [{ name: 'Files', extensions: ['png'] }])
})

test('the system’s dialogs speak the language that was chosen for the pages', async () => {
  const { page } = studio
  for (const [language, title] of [
    ['pl', 'Otwórz'],
    ['en', 'Open'],
  ] as const) {
    await page.evaluate((code) => (document.cookie = `vellumtide_locale=${code}; path=/`), language)
    await page.reload()
    // The language of the document shows that the reloaded page has taken up the cookie.
    await page.locator(`html[lang=${language}] h1`).first().waitFor()
    // Dialogs of earlier tests and rounds are still in the list, so a new one is recognised by the
    // growing count.
    const earlier = studio.dialogs().length
    // The reload has removed inputs added before, so the id is unique again.
    await page.evaluate(() => {
      const input = Object.assign(document.createElement('input'), { type: 'file', id: 'file' })
      Object.assign(input.style, { position: 'fixed', inset: '10px auto auto 100px', zIndex: 2147483647 })
      document.body.append(input)
    })
    await page.click('#file')
    while (studio.dialogs().length === earlier) await page.waitForTimeout(50)
    assert.equal(studio.dialogs().at(-1)?.['title'], title)
  }
})
