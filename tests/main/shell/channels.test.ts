import assert from 'node:assert/strict'
import { test } from 'node:test'
import { bridgeMembers } from '#bridge/bridge.ts'
import { asksForRecovery } from '#main/core/channel-errors.ts'
import type { FigmaDomFrame } from '#shared/figma/dom-tree.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const { bridge, channels } = openBridge()

const sheet: FigmaDomFrame = {
  kind: 'frame',
  name: 'Sheet',
  box: { x: 0, y: 0, w: 10, h: 10 },
  opacity: 1,
  clip: false,
  children: [],
}

test('every request of the bridge has its handler', () => {
  const requests = Object.values(bridgeMembers).filter(({ kind }) => kind === 'request')
  const missing = requests.map(({ channel }) => channel).filter((channel) => !channels.has(channel))
  assert.deepEqual(missing, ['brands:replan'], 'only development builds plan a brand anew')
  assert.equal(channels.size, requests.length - missing.length)
})

test('a feature that is still to come says so, and asks for no recovery', async () => {
  const file = await bridge.figmaExportDom({ root: sheet }, 'Sample')
  assert.deepEqual(file, { ok: false, error: 'This feature is not available yet.' })
  assert.equal(asksForRecovery(file), false)
  assert.equal(asksForRecovery({ ok: false, error: 'Not found.' }), true)
  const drive = await bridge.getDriveStatus()
  assert.equal(drive.ok && drive.status.configured, false)
  studio.close()
})
