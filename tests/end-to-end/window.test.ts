/*
 * Drives a running studio window through its page. One test waits until the start cover has left
 * the page, the other calls the bridge from inside it and checks a good answer and a rejected
 * call. Both share the one window opened before them.
 */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { after, before, test } from 'node:test'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

let studio: StudioWindow
before(async () => {
  studio = await openStudioWindow()
})
// If opening failed, nothing was assigned, and the optional call keeps the clean-up from adding an
// error of its own.
after(() => studio?.close())

test('the splash gives way to the painted interface', async () => {
  await studio.page.getByRole('heading', { name: 'Welcome to Vellumtide' }).waitFor()
  await studio.page.locator('window-cover').waitFor({ state: 'detached' })
})

test('the page asks the main process and hears why a request failed', async () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'))
  const answer = await studio.page.evaluate(() => window.appBridge.getAppVersion())
  assert.deepEqual(answer, { ok: true, version, hasMakerService: false, hasUpdates: false })
  const refusal = await studio.page.evaluate(() =>
    window.appBridge.writeClipboardText(5 as never).catch((error: Error) => error.message),
  )
  assert.equal(refusal, 'The request clipboard:write-text failed: Clipboard text must be a string.')
})
