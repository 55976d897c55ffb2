/*
 * Compares the requests that the bridge declares with the handlers that are really registered,
 * then checks how a feature without configuration answers through that same bridge.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { bridgeMembers } from '#bridge/bridge.ts'
import { asksForRecovery } from '#main/core/channel-errors.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const { bridge, channels } = openBridge()

test('every request of the bridge has its handler', () => {
  const requests = Object.values(bridgeMembers).filter(({ kind }) => kind === 'request')
  const missing = requests.map(({ channel }) => channel).filter((channel) => !channels.has(channel))
  assert.deepEqual(missing, ['brands:replan'], 'only development builds plan a brand anew')
  // The list above finds requests without a handler. The equal count also finds the reverse, a
  // handler for which the bridge has no request.
  assert.equal(channels.size, requests.length - missing.length)
})

test('a feature that this build lacks says so, and asks for no recovery', async () => {
  const drive = await bridge.getDriveStatus()
  assert.equal(drive.ok && drive.status.configured, false)
  const upload = await bridge.syncDriveFile('photo.png')
  assert.deepEqual(upload, { ok: false, error: 'not_configured', code: 'not_configured' })
  // The code 'not_configured' marks a state that recovery cannot change, while a plain error
  // without a code does ask for it.
  assert.equal(asksForRecovery(upload), false)
  assert.equal(asksForRecovery({ ok: false, error: 'Not found.' }), true)
  studio.close()
})
