/*
 * Measures how much work the page does on a large canvas and sets it against the same actions on a
 * bare graph, and typing and sliding among many cards against one card alone. A task is measured
 * by reading the page's work counter before and after it, with a wait for quiet on both sides, so
 * that earlier work stays out and delayed work is counted. All measurements share one page, so a
 * canvas is left before the next one opens. The rounds alternate between the two sides, which
 * spreads a slow phase of the computer over both.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { createOrchestration } from '#main/canvas/orchestrations.ts'
import { DRAWN_SIZES } from '#shared/canvas/node-sizes.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { effectCards, largeCanvas } from '../support/large-canvas.ts'
import { bundleForPage } from '../support/page-code.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { median, report } from './limits.ts'
import { pageWork } from './page-work.ts'

const ROUNDS = 7
const STEPS = 30
const KEYS = 10
const CONTROL = 2

const studio = await prepareStudio()
const boards = largeCanvas(50, await fillSampleLibrary(30))
const large = createOrchestration({ title: 'Large', ...boards })
/**
 * The small canvas takes its one prompt from the large one, so that the typing comparison differs
 * in the neighbours and not in the prompt.
 */
const [prompt] = boards.nodes.filter(({ type }) => type === 'prompt')
const small = createOrchestration({ title: 'Small', nodes: [prompt] })
const effects = createOrchestration({ title: 'Effects', nodes: effectCards(20) })
const effect = createOrchestration({ title: 'Effect', nodes: effectCards(1) })

const { page } = await studio.open()
await page.setViewportSize({ width: 1440, height: 900 })
// Leaves a global `bareGraph` in the page, which later calls reach by name. It survives because
// the routes change only the hash and the page is not loaded again.
await page.evaluate(await bundleForPage('tests/bench/bare-graph.ts', 'bareGraph'))
const browser = await page.context().newCDPSession(page)
const secondsWorked = await pageWork(page)

/** Whatever was begun before has ended: pictures that load, cards that draw themselves. */
async function quiet(): Promise<void> {
  // Two readings 300 ms apart must differ by less than 0.01. With readings of 4.200, 4.350 and
  // 4.355 the first difference of 0.15 moves the base to 4.350, and the second of 0.005 ends the
  // wait.
  let before = await secondsWorked()
  for (;;) {
    await wait(300)
    const now = await secondsWorked()
    if (now - before < 0.01) return
    before = now
  }
}

async function workOf(task: () => Promise<unknown>): Promise<number> {
  await quiet()
  const before = await secondsWorked()
  await task()
  // Still inside the measurement: drawing that goes on after the task's promise has settled
  // belongs to the task.
  await quiet()
  return (await secondsWorked()) - before
}

async function openCanvas(id: number): Promise<void> {
  await page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  await page.locator('.vue-flow__node').first().waitFor()
}

async function leaveCanvas(): Promise<void> {
  await page.evaluate(() => (location.hash = '#/styles'))
  // Without this wait, the next opening could take a node of the old canvas for its own first
  // node.
  await page.locator('.vue-flow').waitFor({ state: 'detached' })
}

/** Plain boxes of the same size at the same places. They too know their size, or all would be mounted to be measured. */
async function openBareGraph(): Promise<void> {
  const nodes = boards.nodes.map(({ id, type, position }) => {
    const { width, height } = DRAWN_SIZES[type]
    return { id, position, width, height, dimensions: { width, height }, label: type }
  })
  const edges = boards.edges.map(({ id, source, target }) => ({ id, source, target, type: 'smoothstep' }))
  // The call travels as source text, so nodes and edges are written into it as JSON literals.
  await page.evaluate(`bareGraph.showBareGraph(${JSON.stringify(nodes)}, ${JSON.stringify(edges)})`)
  await page.locator('.vue-flow__node').first().waitFor()
}

async function turnWheel(deltaX: number, deltaY: number, modifiers = 0): Promise<void> {
  const place = { x: 800, y: 500 }
  await browser.send('Input.dispatchMouseEvent', { type: 'mouseWheel', ...place, deltaX, deltaY, modifiers })
  // About one frame at 60 Hz, so that the steps spread over frames instead of arriving in one
  // burst.
  await wait(16)
}

async function pan(): Promise<void> {
  // Thirty steps of 60 by 40 turn the wheel by 1800 and 1200 in all, then by the same amount back,
  // so the zooming that follows starts near the first view.
  for (const direction of [1, -1]) {
    for (let step = 0; step < STEPS; step += 1) await turnWheel(60 * direction, 40 * direction)
  }
}

/** Until a third of the document is in sight, and back. */
async function zoom(turn: number): Promise<void> {
  // Raw wheel events carry their own modifier bits, so Control is held as a key here and also
  // named in the events below.
  await page.keyboard.down('Control')
  for (const direction of [1, -1]) {
    for (let step = 0; step < STEPS; step += 1) await turnWheel(0, turn * direction, CONTROL)
  }
  await page.keyboard.up('Control')
}

interface Work {
  opening: number
  panning: number
  zooming: number
}

async function workOnGraph(open: () => Promise<void>, turn: number, close: () => Promise<unknown>) {
  // The fields are evaluated in the order written: opening has to come first, for panning and
  // zooming need the open graph. Closing happens after the last reading and is not counted.
  const work: Work = {
    opening: await workOf(open),
    panning: await workOf(pan),
    zooming: await workOf(() => zoom(turn)),
  }
  await close()
  return work
}

async function typeInto(id: number): Promise<number> {
  await openCanvas(id)
  await page.locator('.vue-flow__node-prompt textarea').first().focus()
  await page.keyboard.press('Control+End')
  const work = await workOf(async () => {
    for (let key = 0; key < KEYS; key += 1) {
      // The event puts in the letter directly, without a key going down or up. The result covers
      // all ten letters, which the ratio of two such sums cancels out.
      await browser.send('Input.dispatchKeyEvent', { type: 'char', text: 'a' })
      await wait(40)
    }
  })
  await leaveCanvas()
  return work
}

/** All of them are in sight. */
async function slideIn(id: number): Promise<number> {
  await openCanvas(id)
  // Until every preview has been drawn and lies still.
  await page.waitForFunction(() => {
    const previews = Array.from(document.querySelectorAll<HTMLCanvasElement>('.vue-flow__node canvas'))
    // `every` is true for an empty list, so without the check of the length the wait would end
    // before the first preview exists.
    return previews.length > 0 && previews.every(({ style }) => style.display === 'none')
  })
  await page.getByRole('slider').first().focus()
  const work = await workOf(async () => {
    for (let key = 0; key < KEYS; key += 1) {
      await page.keyboard.press('ArrowRight')
      await wait(40)
    }
  })
  await leaveCanvas()
  return work
}

// The first visit also brings the code, and the library's styles.
await openCanvas(small.id)
await page.getByRole('button', { name: "What's new" }).click()
await page.getByRole('dialog', { name: "What's new" }).getByRole('button', { name: 'Close' }).click()
await leaveCanvas()
await openCanvas(effect.id)
await leaveCanvas()
const onCanvas: Work[] = []
const onBareGraph: Work[] = []
const typing: [among: number[], alone: number[]] = [[], []]
const sliding: [among: number[], alone: number[]] = [[], []]
for (let round = 0; round < ROUNDS; round += 1) {
  onCanvas.push(await workOnGraph(() => openCanvas(large.id), 5, leaveCanvas))
  // Its wheel turns more slowly.
  onBareGraph.push(await workOnGraph(openBareGraph, 50, () => page.evaluate('bareGraph.hideBareGraph()')))
  typing[0].push(await typeInto(large.id))
  typing[1].push(await typeInto(small.id))
  sliding[0].push(await slideIn(effects.id))
  sliding[1].push(await slideIn(effect.id))
}
await studio.close()

function ratio(kind: keyof Work): number {
  // The medians are taken per side and then divided, so one disturbed round among the seven hardly
  // moves the result.
  return median(onCanvas.map((work) => work[kind])) / median(onBareGraph.map((work) => work[kind]))
}
report(
  'panning a canvas of 300 nodes, a third of them recipes, against the bare graph library with plain boxes',
  ratio('panning'),
  2,
)
report('zooming it', ratio('zooming'), 2.3)
report('opening it', ratio('opening'), 3.5)
report(
  'a letter typed into one of its prompts against the same prompt alone',
  median(typing[0]) / median(typing[1]),
  1.5,
)
report(
  'a slider step on one of twenty effect cards against the same card alone',
  median(sliding[0]) / median(sliding[1]),
  1.8,
)
