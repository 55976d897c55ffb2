import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import { isTransientNetworkError } from '#main/shell/app-update.ts'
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

beforeEach(() => {
  mkdirSync(join(home, 'versions', '1.2.0', 'app'), { recursive: true })
  writeFileSync(join(home, 'newest'), '1.2.0')
})

test('a newer version is put beside the running one and starts next', async () => {
  feed.offer('1.10.0', PROGRAM)
  const notice = await findUpdate(source)
  assert.equal(notice?.version, '1.10.0')
  await installUpdate(source, notice)
  assert.equal(readFileSync(join(home, 'newest'), 'utf8'), '1.10.0')
  assert.equal(readFileSync(join(home, 'versions', '1.10.0', 'app', 'main.js'), 'utf8'), 'new')

  mkdirSync(join(home, 'versions', '1.1.0'), { recursive: true })
  await removeOldVersions(source)
  assert.equal(existsSync(join(home, 'versions', '1.1.0')), false)
  assert.equal(existsSync(join(home, 'versions', '1.2.0')), true)
})

test('what the maker did not sign changes nothing', async () => {
  feed.offer('1.3.0', PROGRAM, { signedBy: newKeys().privateKey })
  await assert.rejects(findUpdate(source), /not signed by its maker/)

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
  assert.equal(isTransientNetworkError(new Error('net::ERR_CERT_DATE_INVALID')), false)
  assert.equal(isTransientNetworkError(new Error('CONNECTION_RESET')), false)
})
