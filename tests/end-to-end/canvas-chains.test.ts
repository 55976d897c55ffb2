/*
 * Runs a chain of image steps on the canvas while the page is left, the nodes are removed, the
 * window is closed or the studio is killed, and counts what was ordered. Each test draws a chain
 * of its own with drawChain and follows it through the stored node statuses, so it does not depend
 * on what the page shows. Holding the image route stops a chain at a known step. The studio is
 * shared: the third test puts a new page into it and the last replaces it, so later code has to
 * read `studio` afresh.
 */
import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import type { Page } from 'playwright-core'
import type { PortId } from '#shared/canvas/node-ports.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const MODEL = 'bytedance/seedream-5'
const { services, dataFolder, open, close } = await prepareStudio()
after(close)
let studio = await open()
const { openRouter } = services

/** The picture of a prompt goes through an effect, a recipe of the user's own and an enlargement. */
async function drawChain(page: Page): Promise<number> {
  const node = (id: string, type: string, y: number, data: object) => ({
    id,
    type,
    position: { x: 0, y },
    data,
  })
  // The id is made of both ends, so there can be one line between two nodes. Some lines name
  // "ink", a node that joins only in the page, once its recipe exists.
  const line = (source: string, sourceHandle: PortId, target: string, targetHandle: PortId) => {
    return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
  }
  const document = {
    nodes: [
      node('prompt', 'prompt', 0, { prompt: 'A teapot' }),
      {
        ...node('settings', 'promptSettings', 0, { model: MODEL, numberOfRuns: 1 }),
        position: { x: -400, y: 0 },
      },
      node('glass', 'function', 400, { recipeId: 'bundled-glass' }),
      node('up', 'function', 1500, { recipeId: 'bundled-upscale' }),
    ],
    edges: [
      line('settings', 'settings-out', 'prompt', 'settings-in'),
      line('prompt', 'chain-out', 'glass', 'image-in'),
      line('glass', 'chain-out', 'ink', 'image-in'),
      line('ink', 'chain-out', 'up', 'image-in'),
    ],
  }
  const id = await page.evaluate(
    async ([modelId, { nodes, edges }]) => {
      const { appBridge } = window
      const recipe = await appBridge.createCustomRecipe({ name: 'Ink', prompt: 'Redraw it in ink.', modelId })
      // The id of the recipe is known only after it was created, which is why the ink node is
      // built here and not with the others.
      const recipeId = recipe.ok ? recipe.recipe.id : recipe.error
      const ink = { id: 'ink', type: 'function', position: { x: 0, y: 1100 }, data: { recipeId } }
      const created = await appBridge.createOrchestration({ nodes: [...nodes, ink], edges })
      // Ends in 0 when the canvas was refused; openCanvas then waits in vain for its button.
      return created.ok ? created.orchestration.id : 0
    },
    [MODEL, document] as const,
  )
  await openCanvas(page, id)
  return id
}

async function openCanvas(page: Page, id: number): Promise<void> {
  await page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  // Four steps: the prompt, the effect, the ink recipe and the enlargement. The settings node is
  // not one of them.
  await page.getByRole('button', { name: 'Run chain (4)' }).waitFor()
}

/** By the node that made them, as they are stored. */
async function statusesOf(page: Page, id: number): Promise<string[]> {
  return page.evaluate(async (documentId) => {
    const found = await window.appBridge.getOrchestration(documentId)
    const nodes = found.ok
      ? (found.orchestration.nodes as { type: string; data: Record<string, string> }[])
      : []
    // Only output nodes count; the empty list drops the rest. A finished first step reads "prompt
    // completed".
    return nodes.flatMap(({ type, data }) =>
      type === 'output' ? `${data['promptNodeId']} ${data['status']}` : [],
    )
  }, id)
}

const orders = () => openRouter.requestsTo(IMAGES_ROUTE).length
const launch = (page: Page) => page.getByRole('button', { name: 'Run chain (4)' }).click()

test('a chain costs what was said, and needs neither its page nor a window that is drawn', async () => {
  const { page } = studio
  const id = await drawChain(page)
  // All four lines are drawn, but the one from the settings is no part of the chain, which leaves
  // three.
  assert.deepEqual(
    [await page.locator('.chain-edge').count(), await page.locator('.vue-flow__edge').count()],
    [3, 4],
  )
  // The price is the only text in the prompt node that consists of digits alone. It is read before
  // the launch and held against the log at the end.
  const price = await page.locator('.vue-flow__node-prompt').getByText(/^\d+$/).textContent()
  const release = openRouter.hold(IMAGES_ROUTE)
  await launch(page)
  await until(() => orders() === 1)
  await page.getByRole('link', { name: 'Home' }).click()
  // As in a minimised window.
  await page.evaluate(() => {
    const draw = window.requestAnimationFrame
    // Frames are asked for but do not come, so a chain that waited for one would stop here. The
    // old function returns with the next change of the hash, which openCanvas brings about.
    window.requestAnimationFrame = () => 0
    addEventListener('hashchange', () => (window.requestAnimationFrame = draw), { once: true })
  })
  release()
  // The second order is the one for ink. It has to go out while the canvas is closed and no frame
  // is drawn.
  await until(() => orders() === 2)
  await openCanvas(page, id)
  // The effect has no entry, as it leaves no output node. Joining the list with commas also checks
  // the order of the nodes.
  const made = 'prompt completed,ink completed,up completed'
  await until(async () => String(await statusesOf(page, id)) === made)

  const spent = await page.evaluate(async () => {
    const log = await window.appBridge.listGenerationLog({ page: 1 })
    const images = log.ok ? log.entries.filter(({ kind }) => kind === 'image') : []
    return images.reduce((sum, { costUsd }) => sum + (costUsd ?? 0), 0)
  })
  // The log is in dollars and the price in hundredths of one: costs of 0.12 have to show as "12".
  assert.equal(`${Math.round(100 * spent)}`, price)
  const left = await page.evaluate(() => window.appBridge.listMediaFiles({ pageSize: 100 }))
  // The pictures that the effect made on the way must be gone once the chain is through. A refused
  // list gives false, which fails as well.
  assert.deepEqual(left.ok && left.files.filter(({ name }) => name.startsWith('shader-')), [])
  assert.deepEqual(studio.consoleErrors, [])
})

test('a chain runs on through steps that were removed and brought back, and buys nothing twice', async () => {
  const { page } = studio
  const id = await drawChain(page)
  const before = orders()
  const release = openRouter.hold(IMAGES_ROUTE)
  await launch(page)
  await until(() => orders() === before + 1)
  // The keys go to whatever has the focus, so the canvas needs it before everything is selected
  // and deleted.
  await page.locator('.vue-flow').focus()
  for (const key of ['Control+a', 'Delete']) await page.keyboard.press(key)
  // Five nodes were drawn; the sixth is the output that waits for the picture of the prompt.
  await page.getByText('6 nodes removed', { exact: true }).waitFor()
  // Undone before the release, so the picture comes back to a node that was gone in the meantime.
  await page.keyboard.press('Control+z')
  release()
  const made = 'prompt completed,ink completed,up completed'
  await until(async () => String(await statusesOf(page, id)) === made)
  // One order for the prompt and one for ink. The enlargement does not use this route, and
  // removing the nodes caused no new order.
  assert.equal(orders(), before + 2)
})

test('a window that was closed while a chain runs comes back to what was paid for, and the chain goes on from there', async () => {
  const { page } = studio
  const id = await drawChain(page)
  const before = orders()
  const release = openRouter.hold(IMAGES_ROUTE)
  await launch(page)
  await until(() => orders() === before + 1)
  // Answered in advance, since closing the window asks what to do with the work that still runs.
  studio.answerDialogs('Keep working')
  const session = await page.context().newCDPSession(page)
  // The answer can get lost with the window.
  session.send('Page.close').catch(() => {})
  await until(() => page.isClosed() && studio.dialogs().length === 1)
  studio.page = await studio.findPage()
  await studio.page.locator('#app > *').first().waitFor({ state: 'attached' })
  // Opened before the release: openCanvas waits for four steps to run, and with the picture of the
  // prompt there would be only three.
  await openCanvas(studio.page, id)
  release()
  // The picture that was paid for is stored, but the steps after it do not start by themselves in
  // the new window.
  await until(async () => String(await statusesOf(studio.page, id)) === 'prompt completed')
  await studio.page.getByRole('button', { name: 'Run chain (3)' }).click()
  const made = 'prompt completed,ink completed,up completed'
  await until(async () => String(await statusesOf(studio.page, id)) === made)
  // The second run takes up the stored picture and orders only ink, so both runs together make two
  // orders.
  assert.equal(orders(), before + 2)
})

test('a studio that was killed while a chain runs has what was paid for, and a canvas at rest', async () => {
  const id = await drawChain(studio.page)
  const before = orders()
  await launch(studio.page)
  await until(() => orders() === before + 1)
  // Only the orders of the next step wait.
  const answerNext = openRouter.hold(IMAGES_ROUTE)
  await until(() => orders() === before + 2)
  studio.process.kill('SIGKILL')
  await studio.ended
  // Answered only after the studio has ended, so this picture has nobody left to receive it.
  answerNext()
  studio = await open()
  await openCanvas(studio.page, id)
  await until(async () => {
    const statuses = await statusesOf(studio.page, id)
    // The first picture has to be there, and no node may go on saying that it is at work when
    // nothing is.
    return statuses.includes('prompt completed') && !statuses.some((status) => status.endsWith('processing'))
  })
  assert(await studio.page.getByRole('button', { name: 'Run chain (4)' }).isEnabled())
  // The effect had made its picture for the step that was cut short.
  await until(() => !readdirSync(join(dataFolder, 'media')).some((name) => name.startsWith('shader-')))
})
