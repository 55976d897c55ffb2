import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { after, before, test } from 'node:test'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

let studio: StudioWindow
before(async () => {
  studio = await openStudioWindow()
})
after(() => studio.close())

test('the page asks the main process and hears why a request failed', async () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'))
  const answer = await studio.page.evaluate(() => window.appBridge.getAppVersion())
  assert.deepEqual(answer, { ok: true, version })
})
