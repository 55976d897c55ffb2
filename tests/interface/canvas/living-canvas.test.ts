/*
 * Checks when an open document is written, what goes into a write and how long one copy of it is
 * shared. A fake bridge records every write, and `write` decides how and when it is answered. Time
 * is mocked and moves only through `pass`, so the limits can be hit exactly: one second after the
 * last change, or three seconds while changes keep coming. The later tests go through `openCanvas`
 * and `leaveCanvas` to see when a document is let go.
 */
import assert from 'node:assert/strict'
import { afterEach, beforeEach, mock, test } from 'node:test'
import { effectScope, watch } from 'vue'
import {
  emptyGlobals,
  type Orchestration,
  type OrchestrationPayload,
} from '#shared/canvas/canvas-document.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'

const prompt = (id: string, text: string) => ({
  id,
  type: 'prompt',
  position: { x: 0, y: 0 },
  data: { prompt: text },
})
const line = { id: 'line', source: 'a', sourceHandle: 'chain-out', target: 'b', targetHandle: 'image-in' }

let stored: Orchestration
let written: OrchestrationPayload[] = []
let reads = 0
/** What the next write waits for, and answers. */
let write: (body: OrchestrationPayload) => Promise<{ ok: boolean; error?: string }>

const appBridge = {
  getOrchestration: async () => {
    reads += 1
    return { ok: true, orchestration: stored }
  },
  updateOrchestration: (_id: number, body: OrchestrationPayload) => {
    // Copied at the moment of the write, so later changes to the document can't alter what was
    // recorded.
    written.push(structuredClone(body))
    return write(body)
  },
  listAdminModels: async () => ({ ok: true, models: [] }),
}
// Must be in place before the modules below are loaded, hence the dynamic imports.
Object.defineProperty(globalThis, 'window', { value: { appBridge, addEventListener: () => {} } })
const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { leaveCanvas, openCanvas } = await import('#interface/canvas/open-canvases.ts')

beforeEach(() => {
  // Only `setTimeout` is mocked. `setImmediate` has to stay real, or `answered` would never
  // resolve.
  mock.timers.enable({ apis: ['setTimeout'] })
  mock.method(console, 'error', () => {})
  written = []
  reads = 0
  write = async () => ({ ok: true })
  stored = {
    id: 1,
    title: 'Tea',
    globals: emptyGlobals(),
    nodes: [prompt('a', 'A pot'), prompt('b', 'A cup')],
    edges: [line],
    createdAt: 1,
    updatedAt: 1,
  }
})
afterEach(() => mock.reset())

/**
 * An immediate runs after the queue of settled promises has been worked off, so a chain of
 * promises that are ready has come to its end by then.
 */
const answered = () => new Promise((resolve) => setImmediate(resolve))
/**
 * The tick fires the timers that are due, and the wait lets the writes they started be answered. A
 * timer set during that wait needs another `pass`, if only of 0 ms.
 */
async function pass(ms: number): Promise<void> {
  mock.timers.tick(ms)
  await answered()
}
/**
 * The bridge hands out the same `stored` for every id, so the id is put right first. The tests use
 * different ids, because the module that keeps the open documents is loaded once for all of them.
 */
async function open(id = 1) {
  stored.id = id
  const answer = await openCanvas(id)
  assert(answer.ok)
  return answer.canvas
}
const promptNode = (canvas: ReturnType<typeof createLivingCanvas>, id: string) =>
  canvas.node(id) as NodeOf<'prompt'>

test('a letter typed into one node is heard by that node alone, and saved once typing pauses', async () => {
  const canvas = createLivingCanvas(stored, [])
  const heard = { a: 0, b: 0, wiring: 0 }
  const scope = effectScope()
  scope.run(() => {
    // Synchronous watchers count every single change instead of one for a batch.
    const hear = (name: keyof typeof heard, read: () => unknown) =>
      watch(read, () => (heard[name] += 1), { flush: 'sync' })
    hear('a', () => promptNode(canvas, 'a').data)
    hear('b', () => promptNode(canvas, 'b').data)
    // The getter builds a new array each time, so any rerun counts as a change. The zero below
    // therefore means that typing touched neither the nodes nor the edges.
    hear('wiring', () => [canvas.nodes, canvas.edgesInto('b')])
  })
  // 900 ms after each letter is just short of the one-second pause, and 2700 ms in all is short of
  // the three seconds after which a save comes anyway. The 100 ms further down complete the pause.
  for (const text of ['A pot o', 'A pot of', 'A pot of tea']) {
    canvas.updateNodeData(promptNode(canvas, 'a'), { prompt: text })
    await pass(900)
  }
  assert.deepEqual(heard, { a: 3, b: 0, wiring: 0 })
  assert.equal(written.length, 0)
  await pass(100)
  assert.deepEqual(
    written.map(({ nodes }) => nodes?.map((node) => (node as NodeOf<'prompt'>).data.prompt)),
    [['A pot of tea', 'A cup']],
  )
  scope.stop()
})

test('what describes a moment of work is neither saved nor worth a save', async () => {
  const canvas = createLivingCanvas(stored, [])
  canvas.updateNodeData(promptNode(canvas, 'a'), { isGenerating: true, runRefCount: 1 })
  // This is the text the node already has, so it is no change.
  canvas.updateNodeData(promptNode(canvas, 'a'), { prompt: 'A pot' })
  canvas.followDrag(new Map([['a', { x: 5, y: 5 }]]))
  canvas.noteSize('a', { width: 10, height: 10 })
  await pass(5000)
  assert.equal(written.length, 0)
  // The title brings about a write, and that write takes the dragged position along although
  // dragging alone caused none. The size and the flags stay out.
  canvas.setTitle('Coffee')
  await pass(1000)
  const first = written[0]?.nodes?.[0] as NodeOf<'prompt'> | undefined
  assert.deepEqual(
    [written[0]?.title, first?.position, Object.keys(first ?? {})],
    ['Coffee', { x: 5, y: 5 }, ['id', 'type', 'position', 'data']],
  )
  assert.equal('isGenerating' in (first?.data ?? {}), false)
})

test('data changed in place is an error, not a change that nobody saves', () => {
  const canvas = createLivingCanvas(stored, [])
  // The cast only quiets the compiler. What counts is that the assignment throws at run time.
  const data = promptNode(canvas, 'a').data as { prompt: string }
  assert.throws(() => (data.prompt = 'Lost'), TypeError)
})

test('the last state is written last, one write at a time', async () => {
  const canvas = createLivingCanvas(stored, [])
  let finish = () => {}
  // Each write puts its own resolver into `finish`, so `finish` answers the latest write.
  write = () => new Promise((resolve) => (finish = () => resolve({ ok: true })))
  canvas.setTitle('One')
  await pass(1000)
  canvas.setTitle('Two')
  await pass(1000)
  // The second title is due by now but has to wait, as the first write is unanswered.
  assert.deepEqual([written.length, canvas.saveStatus], [1, 'saving'])
  finish()
  await answered()
  assert.equal(canvas.saveStatus, 'saving')
  // Lets no time go by, but fires what is due.
  await pass(0)
  finish()
  await answered()
  assert.deepEqual([written.map(({ title }) => title), canvas.saveStatus], [['One', 'Two'], 'saved'])
  await pass(2000)
  assert.equal(canvas.saveStatus, null)
})

test('who types on without a pause is saved every three seconds', async () => {
  const canvas = createLivingCanvas(stored, [])
  let finish = () => {}
  write = () => new Promise((resolve) => (finish = () => resolve({ ok: true })))
  // Two letters a second, so the pause of a full second never comes about.
  const type = async (seconds: number) => {
    for (let letter = 0; letter < seconds * 2; letter += 1) {
      canvas.setTitle(`${canvas.title}.`)
      await pass(500)
    }
  }
  // The first letter falls at 0 ms and the last at 2500 ms. The write at 3000 ms is thus due to
  // the limit and not to a pause.
  await type(3)
  assert.equal(written.length, 1)
  // A slow write is followed at once by the one that was due meanwhile, and by no other.
  await type(4)
  assert.equal(written.length, 1)
  finish()
  await answered()
  assert.equal(written.length, 2)
  finish()
  await type(2)
  assert.deepEqual([written.length, canvas.saveStatus], [2, 'saving'])
  // The last letter was 500 ms ago, so this completes the second of quiet.
  await pass(500)
  assert.equal(written.at(-1)?.title, canvas.title)
})

test('a failed save says so until the next change, which saves everything', async () => {
  // A refusal and a rejected promise have to end in the same state.
  for (const failure of [
    async () => ({ ok: false, error: 'Disk full' }),
    () => Promise.reject(new Error()),
  ]) {
    const canvas = createLivingCanvas(stored, [])
    write = failure
    canvas.setTitle('Kept')
    await pass(1000)
    // A minute goes by without another attempt changing the state.
    await pass(60_000)
    assert.deepEqual([canvas.saveStatus, canvas.hasUnsaved], ['failed', true])
    write = async () => ({ ok: true })
    // Removing the node takes its line with it. The write carries the title from the failed save
    // as well, so nothing of that is lost.
    canvas.removeNodes(['a'])
    await pass(1000)
    const last = written.at(-1)
    assert.deepEqual([last?.title, last?.nodes?.length, last?.edges], ['Kept', 1, []])
    assert.equal(canvas.hasUnsaved, false)
  }
})

test('a document that is left is saved at once, and read anew by the next visitor', async () => {
  const canvas = await open(2)
  canvas.setTitle('Left')
  // Well before the pause is over, so the write must come from leaving.
  await pass(300)
  await leaveCanvas(canvas)
  // Another copy may be at work by now.
  canvas.setTitle('Late')
  await pass(5000)
  assert.deepEqual(
    written.map(({ title }) => title),
    ['Left'],
  )
  assert.notEqual(await open(2), canvas)
  assert.equal(reads, 2)
})

test('while work runs on a document, and while a save of it has failed, everybody gets the same one', async () => {
  const canvas = await open(3)
  let finish = () => {}
  const work = canvas.whileWorking(() => new Promise<void>((resolve) => (finish = resolve)))
  await leaveCanvas(canvas)
  assert.equal(await open(3), canvas)
  await leaveCanvas(canvas)

  // The document has been left, but the work keeps it. Now a save fails too, and that alone has to
  // hold it once the work is done.
  write = async () => ({ ok: false, error: 'Disk full' })
  canvas.updateNodeData(promptNode(canvas, 'a'), { error: 'Refused' })
  await pass(1000)
  finish()
  await work
  write = async () => ({ ok: true })
  assert.equal(await open(3), canvas)
  // Nothing was changed since the document was reopened, and still the failed save is made good.
  await pass(1000)
  assert.equal(canvas.hasUnsaved, false)
  // With no work and nothing unsaved, leaving lets go of the document.
  await leaveCanvas(canvas)
  assert.notEqual(await open(3), canvas)
})
