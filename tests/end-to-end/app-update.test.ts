import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { until } from '../support/until.ts'
import { startUpdateFeed } from '../support/update-feed.ts'
import { installPackage } from './support/installed-package.ts'
import { openStudioWindow } from './support/studio-window.ts'

test('an update is found, fetched and announced, and the restart runs it', async (context) => {
  const feed = await startUpdateFeed()
  const { home, program } = installPackage()
  const mark = join(home, 'started')
  // The new version only has to show that it was started.
  feed.offer('99.0.0', {
    node: `#!/bin/sh\necho "$@" > ${mark}.new && mv ${mark}.new ${mark}\n`,
    'app/main.js': '',
  })
  const studio = await openStudioWindow({
    program,
    variables: { LUNET_UPDATE_FEED: feed.origin, LUNET_UPDATE_PUBLIC_KEY: feed.publicKey },
  })
  context.after(async () => {
    await studio.close()
    await feed.close()
  })

  const readyUpdate = () => studio.page.evaluate(() => window.appBridge.getReadyAppUpdate())
  await until(async () => (await readyUpdate()) === '99.0.0')
  assert.deepEqual(await studio.page.evaluate(() => window.appBridge.checkAppUpdate()), {
    status: 'ready',
    version: '99.0.0',
  })

  await studio.page.evaluate(() => void window.appBridge.installAppUpdate())
  assert.equal(await studio.ended, 0)
  await until(() => existsSync(mark))
  assert.match(readFileSync(mark, 'utf8'), /versions\/99\.0\.0\/app\/main\.js/)
})
