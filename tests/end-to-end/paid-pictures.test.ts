/*
 * Kills the browser while four paid pictures wait for a model that cuts them out, then starts the
 * studio again on the same data folder. The files in paid-images show how far things are: four
 * while the pictures wait, none once they are finished. The pictures must not be ordered a second
 * time.
 */
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { globSync } from 'node:fs'
import { after, test } from 'node:test'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
const hub = await startModelHub()
// The studio closes first, as it is the one that uses the hub.
after(async () => {
  await close()
  await hub.close()
})

test('pictures that wait for their cut-out when the browser dies are there after the next start', async () => {
  const variables = { LUNET_LOCAL_MODELS: hub.setting }
  // Keeps the model's download waiting until the returned function is called, so the cut-out can't
  // finish before the kill.
  const downloadModel = hub.hold('GET /lite.onnx')
  const studio = await open({ variables })
  await studio.page.evaluate(() =>
    window.appBridge.startGenerationBatch({
      prompt: 'A vase',
      modelId: 'google/gemini-3.1-flash-image',
      aspectRatio: '1:1',
      count: 4,
      transparentBgColor: 'green',
    }),
  )
  const firstCopies = () => globSync('paid-images/*.json', { cwd: dataFolder }).length
  await until(() => firstCopies() === 4)
  studio.answerDialogs('Quit anyway')
  process.kill(browserOf(studio.process.pid), 'SIGKILL')
  // The studio itself has to end in an orderly way, although its browser was killed.
  assert.equal(await studio.ended, 0)

  downloadModel()
  const { page } = await open({ variables })
  await page.getByRole('button', { name: 'Open image details' }).nth(3).waitFor()
  await until(() => firstCopies() === 0)
  assert.equal(globSync('media/gen-*.png', { cwd: dataFolder }).length, 4)
  // Counted over both starts: four requests for four pictures, so the second start has ordered
  // nothing again.
  assert.equal(services.openRouter.requestsTo('POST /api/v1/images').length, 4)
})

/** The browser's first process, which ends all others with it. */
function browserOf(studio: number | undefined): number {
  const processes = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).split('\n')
  // Each line gives a process, its parent and its command. Of the studio's direct children, the
  // browser is the one started with a data folder of its own.
  const browser = processes
    .map((line) => line.trim().split(/\s+/))
    .find(([, parent, ...args]) => parent === String(studio) && args.join(' ').includes('--user-data-dir'))
  return Number(browser?.[0])
}
