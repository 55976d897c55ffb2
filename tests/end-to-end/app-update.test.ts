import assert from 'node:assert/strict'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { test } from 'node:test'
import { startUpdateFeed } from '../support/update-feed.ts'
import { openStudioWindow } from './support/studio-window.ts'

/** Lays the bundled studio out as an installed package. */
function installPackage(): { home: string; program: string } {
  const home = mkdtempSync(join(tmpdir(), 'lunet-package-'))
  const version = join(home, 'versions', '1.0.0')
  mkdirSync(version, { recursive: true })
  cpSync('build/testing', join(version, 'app'), { recursive: true })
  symlinkSync(resolve('build/interface'), join(version, 'interface'))
  symlinkSync(resolve('node_modules'), join(version, 'node_modules'))
  writeFileSync(join(home, 'newest'), '1.0.0')
  return { home, program: join(version, 'app', 'studio.js') }
}

test('an update is found, fetched and announced, and the restart runs it', async (context) => {
  const feed = await startUpdateFeed()
  const { home, program } = installPackage()
  const mark = join(home, 'started')
  // The new version only has to show that it was started.
  feed.offer('99.0.0', { node: `#!/bin/sh\necho "$@" > ${mark}\n`, 'app/main.js': '' })
  const studio = await openStudioWindow({
    program,
    variables: { LUNET_UPDATE_FEED: feed.origin, LUNET_UPDATE_PUBLIC_KEY: feed.publicKey },
  })
  context.after(async () => {
    await studio.close()
    await feed.close()
    rmSync(home, { recursive: true, force: true })
  })

  await studio.page.waitForFunction(async () => (await window.appBridge.getReadyAppUpdate()) === '99.0.0')
  assert.deepEqual(await studio.page.evaluate(() => window.appBridge.checkAppUpdate()), {
    status: 'ready',
    version: '99.0.0',
  })

  const ended = once(studio.process, 'exit')
  await studio.page.evaluate(() => void window.appBridge.installAppUpdate())
  assert.deepEqual(await ended, [0, null])
  while (!existsSync(mark)) await new Promise((later) => void setTimeout(later, 20))
  assert.match(readFileSync(mark, 'utf8'), /versions\/99\.0\.0\/app\/main\.js/)
})
