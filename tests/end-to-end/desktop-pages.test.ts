/*
 * Tests the desktop layer on its own, with windows that show a tiny page instead of the studio:
 * messages over the bridge, the check of who may ask, crashes, and pictures and prints of a page.
 * One set of bare windows is started for the file, and the tests open and close their own in it.
 * Code for the page is passed as text, and its result comes back as the answer.
 */
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { onNote, onRequest } from '#desktop/messages.ts'
import { capturePage, printPage, resizePage } from '#desktop/page-output.ts'
import { configureErrorRecovery } from '#main/core/error-recovery.ts'
import { createRendererSecurity } from '#main/shell/renderer-security.ts'
import { inPage, pageReady, startBareWindows, type BareWindows } from './support/bare-window.ts'

/**
 * The left half is red and the right half blue, so the first and last pixel of a picture show
 * whether it reaches from corner to corner. The full height is needed for the colours to fill the
 * page.
 */
const PAGE = `<!doctype html><title>Bare</title>
<style>html, body { height: 100%; margin: 0 } body { background: linear-gradient(90deg, #ff0000 50%, #0000ff 50%) }</style>`

let windows: BareWindows
before(async () => {
  windows = await startBareWindows(PAGE)
})
// If the start failed there are no windows to close, and the question mark keeps that failure from
// being hidden by a second one.
after(() => windows?.close())

test('25 MB of bytes cross the bridge both ways, byte for byte', async () => {
  // The handler gives back what it received, so one call tests both directions.
  onRequest('media:save-file', (_sender, payload) => {
    const { data } = payload as { data: Uint8Array }
    return data
  })
  const window = await windows.open()
  // A byte array keeps the remainder by 256, so index 37 gives 259 and is stored as 3. The bytes
  // are compared inside the page, and just three small values have to come back as the answer.
  const answer = await inPage(
    window,
    `(async () => {
      const bytes = new Uint8Array(25_000_000).map((_, index) => index * 7)
      const back = await appBridge.saveMediaFile('a.png', bytes)
      return [back instanceof Uint8Array, back.length, back.every((byte, index) => byte === bytes[index])]
    })()`,
  )
  assert.deepEqual(answer, [true, 25_000_000, true])
  window.close()
})

test('a one-way message reaches its window, and then an event the page', async () => {
  const window = await windows.open()
  const told = new Promise((resolve) => {
    // The listener takes itself off at the first note, so it does not remain for later windows.
    const stop = onNote('app:renderer-ready', (sender) => {
      stop()
      resolve(sender.window)
    })
  })
  await inPage(window, `appBridge.notifyAppReady()`)
  assert.equal(await told, window)
  // Not awaited yet: the promise settles when the event arrives, and the event is sent further
  // down.
  const version = inPage(window, `new Promise((resolve) => void appBridge.onAppUpdateReady(resolve))`)
  // The page is asked once more, so it listens by now.
  await inPage(window, '')
  window.send('app-update:ready', '2.0.0')
  assert.equal(await version, '2.0.0')
  window.close()
})

test('only a protected window gets answers, and a failure asks for one recovery', async () => {
  let recoveries = 0
  configureErrorRecovery(async () => {
    recoveries += 1
  })
  const security = createRendererSecurity(false)
  security.handle('media:file-sizes', () => ({ ok: false, error: 'No such file.' }))
  const window = await windows.open()
  // The error is turned into its message inside the page, so a refusal comes back as a text to
  // compare.
  const ask = `appBridge.mediaFileSizes([]).catch((error) => error.message)`
  assert.match(String(await inPage(window, ask)), /Untrusted IPC sender\.$/)
  // The refusal of a sender is not a failure of the handler and must not start a recovery.
  assert.equal(recoveries, 0)

  security.protectWindow(window)
  assert.deepEqual(await inPage(window, ask), { ok: false, error: 'No such file.' })
  // The same failure again: the count stays at one, although the handler has now failed twice.
  await inPage(window, ask)
  assert.equal(recoveries, 1)
  window.close()
})

test('a window shows its page also when it opens while the last one closes', async () => {
  // The pause grows from 0 to 11 milliseconds, so the next window opens at a different point of
  // the last one's closing each time. The test fails if one of them can't be opened.
  for (let pause = 0; pause < 12; pause += 1) {
    const window = await windows.open()
    window.close()
    await new Promise((resolve) => {
      setTimeout(resolve, pause)
    })
  }
})

test('a crashed page is told, and works again once it is loaded anew', async () => {
  const window = await windows.open()
  // Listening starts before the crash is asked for, or the event could pass unheard. The command
  // itself may fail along with the page, so its error is dropped.
  const crashed = once(window, 'crashed')
  window
    .session()
    .send('Page.crash')
    .catch(() => {})
  await crashed
  await window.session().send('Page.reload')
  // The reload command can return before the page is usable, so the test waits for the page
  // itself.
  await pageReady(window)
  window.close()
})

test('what waits for a page fails when the page crashes or is closed', async () => {
  const window = await windows.open()
  // The promise in the page never settles, so nothing but the end of the page can end the wait.
  // The pattern asks for an error that speaks of the page.
  const waiting = () => assert.rejects(inPage(window, 'new Promise(() => {})'), /^Error: The page /)
  const crashed = waiting()
  window
    .session()
    .send('Page.crash')
    .catch(() => {})
  await crashed
  await window.session().send('Page.reload')
  await pageReady(window)
  const closed = waiting()
  window.close()
  await closed
})

test('what a page leaves open stays transparent in its picture', async () => {
  const page = await windows.open({ offScreen: true })
  await inPage(
    page,
    `document.body.style.background = 'linear-gradient(90deg, transparent 50%, rgb(0 0 255 / 0.4) 50%)'`,
  )
  const size = { width: 400, height: 300 }
  await resizePage(page, size)
  // The raw data keeps four bytes for each pixel, the last of them its opacity.
  const pixels = await sharp(await capturePage(page, size))
    .raw()
    .toBuffer()
  assert.deepEqual([...pixels.subarray(0, 4)], [0, 0, 0, 0])
  // The last byte is the opacity of the bottom right pixel: 0.4 of 255 is 102.
  assert.equal(pixels.at(-1), 102)
  page.close()
})

test('a page that nobody sees is captured and printed in exactly the size asked for', async () => {
  // One page more than the first: it needs a window of its own.
  const other = await windows.open({ offScreen: true })
  const page = await windows.open({ offScreen: true })
  other.close()
  // Both sides are odd numbers, so a size that was rounded to an even one would show.
  await resizePage(page, { width: 1081, height: 1351 })
  const { data, info } = await sharp(await capturePage(page, { width: 1081, height: 1351 }))
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  assert.deepEqual([info.width, info.height], [1081, 1351])
  // Without the alpha channel a pixel has three bytes: the first three are the top left corner,
  // the last three the bottom right.
  assert.deepEqual([...data.subarray(0, 3)], [255, 0, 0])
  assert.deepEqual([...data.subarray(-3)], [0, 0, 255])

  // In latin1 each byte becomes one character, so the patterns can search a file that is partly
  // binary.
  const pdf = (await printPage(page, { width: 1280, height: 960 })).toString('latin1')
  assert.match(pdf, /^%PDF-/)
  // A CSS pixel is 1/96 of an inch and a PDF point 1/72, so 1280 by 960 pixels become 960 by 720
  // points.
  assert.match(pdf, /\/MediaBox \[0 0 960 720\]/)
  page.close()
})
