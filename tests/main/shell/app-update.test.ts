/*
 * Follows an update from the signed offer of a test feed to the files on disk. findUpdate gives a
 * notice or null, installUpdate puts that version in its own folder and names it in `newest`, and
 * removeOldVersions clears up. The studio runs as 1.2.0 throughout. The last test leaves the feed
 * aside and looks at the channels that the interface asks.
 */
import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import type { Handle } from '#bridge/handlers.ts'
import { setAppEnvironment } from '#desktop/app.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { isTransientNetworkError, setupAppUpdate } from '#main/shell/app-update.ts'
import {
  findUpdate,
  installUpdate,
  removeOldVersions,
  type UpdateSource,
} from '#main/shell/update-download.ts'
import { openTestStudio } from '../../support/studio.ts'
import { newKeys, startUpdateFeed } from '../../support/update-feed.ts'

const studio = openTestStudio('1.2.0')
const feed = await startUpdateFeed()
after(async () => {
  await feed.close()
  studio.close()
})

const home = join(studio.userData, 'package')
const source: UpdateSource = { feed: feed.origin, publicKey: feed.publicKey, home }
const PROGRAM = { 'app/main.js': 'new' }

// Only `newest` is set back to 1.2.0. Version folders from an earlier test stay on disk, so a test
// should check for a version number that no other test installs.
beforeEach(() => {
  mkdirSync(join(home, 'versions', '1.2.0', 'app'), { recursive: true })
  writeFileSync(join(home, 'newest'), '1.2.0')
})

test('a newer version is put beside the running one and starts next', async () => {
  // As text '1.10.0' sorts before '1.2.0', so this passes only when the parts are compared as
  // numbers.
  feed.offer('1.10.0', PROGRAM)
  const notice = await findUpdate(source)
  assert.equal(notice?.version, '1.10.0')
  await installUpdate(source, notice)
  assert.equal(readFileSync(join(home, 'newest'), 'utf8'), '1.10.0')
  assert.equal(readFileSync(join(home, 'versions', '1.10.0', 'app', 'main.js'), 'utf8'), 'new')

  // 1.1.0 goes, but 1.2.0 stays although `newest` already names 1.10.0, because it is the version
  // still running.
  mkdirSync(join(home, 'versions', '1.1.0'), { recursive: true })
  await removeOldVersions(source)
  assert.equal(existsSync(join(home, 'versions', '1.1.0')), false)
  assert.equal(existsSync(join(home, 'versions', '1.2.0')), true)
})

test('what the maker did not sign changes nothing', async () => {
  // An offer signed with other keys is refused when it is looked up, before there is a notice to
  // install.
  feed.offer('1.3.0', PROGRAM, { signedBy: newKeys().privateKey })
  await assert.rejects(findUpdate(source), /not signed by its maker/)

  // Here the offer itself is properly signed and only the archive differs, so the lookup succeeds
  // and the installation has to notice. Neither `newest` nor the versions folder may have changed
  // by then.
  feed.offer('1.3.0', PROGRAM, { archive: Buffer.from('something else') })
  const notice = await findUpdate(source)
  assert.ok(notice)
  await assert.rejects(installUpdate(source, notice), /not what its maker signed/)
  assert.equal(readFileSync(join(home, 'newest'), 'utf8'), '1.2.0')
  assert.equal(existsSync(join(home, 'versions', '1.3.0')), false)
})

test('the running version and older ones are no update', async () => {
  for (const version of ['1.2.0', '1.1.9']) {
    feed.offer(version, PROGRAM)
    assert.equal(await findUpdate(source), null)
  }
})

test('only network troubles that pass by themselves are not reported', async () => {
  feed.standIn.answer('GET /*', { hangUp: true })
  await assert.rejects(findUpdate(source), isTransientNetworkError)
  // An expired certificate does not mend itself, and a bare CONNECTION_RESET lacks the net::ERR_
  // form, so neither counts as passing trouble.
  assert.equal(isTransientNetworkError(new Error('net::ERR_CERT_DATE_INVALID')), false)
  assert.equal(isTransientNetworkError(new Error('CONNECTION_RESET')), false)
})

test('a development build has no updates, but can pretend to', async () => {
  setAppEnvironment({ userData: studio.userData, version: '1.2.0', packaged: false })
  const heard: string[] = []
  // Notes each broadcast and returns an empty list as the target's answer.
  setBroadcastTarget((channel, version) => (heard.push(`${channel} ${String(version)}`), []))
  const channels = new Map<string, Parameters<Handle>[1]>()
  const ask = (channel: string) => channels.get(`app-update:${channel}`)?.(null)

  // Setting up again further down replaces the listeners in the map, as the channel names are the
  // same.
  setupAppUpdate((channel, listener) => channels.set(channel, listener))
  assert.deepEqual([await ask('check'), ask('get-ready')], [{ status: 'unavailable' }, null])

  process.env['CORVANE_FAKE_UPDATE'] = '9.0.0'
  setupAppUpdate((channel, listener) => channels.set(channel, listener))
  assert.deepEqual([await ask('check'), ask('get-ready')], [{ status: 'ready', version: '9.0.0' }, '9.0.0'])
  // Both entries come from the second setup and its questions. The first setup, without a
  // pretended version, announced nothing.
  assert.deepEqual(heard, ['app-update:ready 9.0.0', 'app-update:ready 9.0.0'])
})
