import assert from 'node:assert/strict'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test, type TestContext } from 'node:test'
import { moodImage } from '../support/brands.ts'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

const dataFolder = mkdtempSync(join(tmpdir(), 'lunet-brands-'))
after(() => rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5 }))

async function openWindow(context: TestContext): Promise<StudioWindow> {
  const studio = await openStudioWindow({ dataFolder })
  context.after(() => studio.close())
  return studio
}

test('a brand whose pictures were being drawn when the studio was killed is settled at the next start', async (context) => {
  const studio = await openWindow(context)
  const board = [moodImage('a'), moodImage('b', { status: 'processing', fileName: null })]
  const created = await studio.page.evaluate(async (moodImages) => {
    const answer = await window.appBridge.createBrand({ name: 'Salt' })
    return answer.ok ? window.appBridge.updateBrand(answer.brand.id, { moodImages }) : answer
  }, board)
  assert.ok(created.ok, JSON.stringify(created))
  studio.process.kill('SIGKILL')
  if (studio.process.exitCode === null) await once(studio.process, 'exit')

  const next = await openWindow(context)
  const listed = await next.page.evaluate(() => window.appBridge.listBrands())
  assert.ok(listed.ok, JSON.stringify(listed))
  assert.deepEqual(
    listed.brands.map(({ name, status, moodImages }) => [
      name,
      status,
      moodImages?.map((image) => image.error),
    ]),
    [['Salt', 'done', [null, 'Generation was interrupted when the app closed.']]],
  )
})
