/*
 * Runs an installed package against a local update feed and follows one update from its discovery
 * to the start of the new version. In the offered version `node` is a shell script, so the restart
 * shows only in a file that the script writes. An image request held open in between keeps the
 * restart blocked, and letting it go enables the button.
 */
import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { until } from '../support/until.ts'
import { startUpdateFeed } from '../support/update-feed.ts'
import { installPackage } from './support/studio-window.ts'
import { prepareStudio } from './support/prepared-studio.ts'

test('an update is found, fetched and announced, and the restart runs it', async (context) => {
  const [feed, { services, open, close }] = await Promise.all([startUpdateFeed(), prepareStudio()])
  const { home, program } = installPackage()
  // The script writes under another name and then renames, so this file is complete from the
  // moment it exists.
  const mark = join(home, 'started')
  // The new version only has to show that it was started.
  feed.offer('99.0.0', {
    node: `#!/bin/sh\necho "$@" > ${mark}.new && mv ${mark}.new ${mark}\n`,
    'app/main.js': '',
  })
  context.after(async () => {
    await close()
    await feed.close()
  })
  const studio = await open({
    program,
    variables: { LUNET_UPDATE_FEED: feed.origin, LUNET_UPDATE_PUBLIC_KEY: feed.publicKey },
  })
  const { page } = studio

  // The held answer keeps one image in progress, which is the (1) in the message below.
  const finishImages = services.openRouter.hold('POST /api/v1/images')
  await page.evaluate(() =>
    window.appBridge.startGenerationBatch({
      prompt: 'A hill',
      modelId: 'openai/gpt-image-2',
      aspectRatio: '1:1',
    }),
  )
  const readyUpdate = () => page.evaluate(() => window.appBridge.getReadyAppUpdate())
  await until(async () => (await readyUpdate()) === '99.0.0')
  assert.deepEqual(await page.evaluate(() => window.appBridge.checkAppUpdate()), {
    status: 'ready',
    version: '99.0.0',
  })
  await page.getByText('Wait until the images in progress are finished (1).').first().waitFor()
  await page.getByRole('button', { name: 'Restart now', disabled: true }).waitFor()

  // It stays until it is answered, also after somebody has looked at it and gone on working.
  await page.clock.install()
  finishImages()
  const restart = page.getByRole('button', { name: 'Restart now', disabled: false })
  await restart.hover()
  await page.mouse.move(1, 1)
  // A minute of page timers runs at once; an offer that closes by a timeout would be gone
  // afterwards.
  await page.clock.runFor(60_000)
  assert.equal(await page.locator('[data-state=open]').filter({ has: restart }).count(), 1)

  // The window closes under the click. While the new image is still being tagged, the offer returns instead.
  await until(async () => {
    // The click may fail because the window goes away beneath it, so its error is dropped and the
    // exit code decides.
    await restart.click().catch(() => {})
    return studio.process.exitCode !== null
  })
  assert.equal(await studio.ended, 0)
  // The old process has ended by now, but the new one may not have run its script yet.
  await until(() => existsSync(mark))
  assert.match(readFileSync(mark, 'utf8'), /versions\/99\.0\.0\/app\/main\.js/)
})
