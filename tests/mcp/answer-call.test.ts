/*
 * Checks how a tool call is answered when the work outlasts the assistant's patience. answerCall
 * recognizes an order by its tool and input, joins a repeat to the run in progress, and keeps a
 * late result until it has been handed over or seen through a reading tool. The tests hold each
 * run open and finish it by hand, then count the runs to see whether work was started twice.
 */
import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { z } from 'zod'
import { answerCall } from '#mcp/answer-call.ts'
import { type Block, text } from '#mcp/blocks.ts'
import { defineTool, type StudioTool } from '#mcp/tool.ts'

process.env['CORVANE_DATA_FOLDER'] = '/nowhere'

const anybody = () => new AbortController().signal

/** A tool that the test lets finish, and how often it was run. */
function slowTool(effect: StudioTool['effect']) {
  // Holds the function that finishes each run, in order of starting: runs[0] ends the first, and
  // the length tells how often the tool was run.
  const runs: ((blocks: Block[]) => void)[] = []
  const tool = defineTool({
    name: 'make_slowly',
    title: 'Make slowly',
    description: '',
    effect,
    input: z.object({}),
    resultIn: 'get_it',
    run: () => new Promise((resolve) => runs.push(resolve)),
  })
  const call = (signal = anybody()) => answerCall(tool, { of: effect }, signal)
  return { runs, call }
}

const getIt = defineTool({
  name: 'get_it',
  title: 'Get it',
  description: '',
  effect: 'reads',
  input: z.object({}),
  run: async () => [text('as it is')],
})

async function afterSeconds<T>(seconds: number, work: Promise<T>): Promise<T> {
  // Lets the call set its timer first, since a tick only reaches timers that exist. setImmediate
  // is not mocked and therefore still runs.
  await new Promise(setImmediate)
  mock.timers.tick(seconds * 1000)
  return work
}

test('paid work that takes too long goes on, and the same order fetches its result', async () => {
  mock.timers.enable({ apis: ['setTimeout'] })
  const { runs, call } = slowTool('spends')
  const first = await afterSeconds(46, call())
  assert.match(JSON.stringify(first), /still at it.*get_it shows the result/)
  // The same order while the first run is open: it waits for that run and starts no other.
  const second = call()
  runs[0]?.([text('made')])
  assert.deepEqual(await second, { content: [text('made')] })
  assert.equal(runs.length, 1, 'nothing was bought twice')

  void call()
  assert.equal(runs.length, 2, 'once handed over, the same words are a new order')
  mock.timers.reset()
})

test('an assistant that makes one call twice at once hears that it was done once', async () => {
  const { runs, call } = slowTool('changes')
  const both = [call(), call()]
  runs[0]?.([text('made')])
  const [first, second] = await Promise.all(both)
  assert.deepEqual(first, { content: [text('made')] })
  // Both get the result, but the second also gets a note, so that the assistant does not take it
  // for two changes.
  assert.match(JSON.stringify(second), /made.*It was done once/)
  assert.equal(runs.length, 1)
})

test('a result that the assistant no longer waited for is kept for it', async () => {
  const { runs, call } = slowTool('changes')
  // The signal is aborted from the start, yet the tool runs and its result is put aside for the
  // next identical call.
  const canceled = call(AbortSignal.abort())
  runs[0]?.([text('made')])
  await canceled
  assert.deepEqual(await call(), { content: [text('made')] })
  assert.equal(runs.length, 1)
})

test('once the assistant has seen elsewhere what came late, the same words are a new order', async () => {
  const { runs, call } = slowTool('deletes')
  const read = (of: string) => answerCall(getIt, { of, closely: true }, anybody())
  const first = call(AbortSignal.abort())
  // This reading comes before the result exists and so cannot count as having seen it. The one
  // after it concerns something else and does not count either.
  await read('deletes')
  runs[0]?.([text('made')])
  await first
  await read('something else')
  assert.deepEqual(await call(), { content: [text('made')] }, 'nobody had seen it yet')

  const second = call(AbortSignal.abort())
  runs[1]?.([text('made again')])
  await second
  // Now the reading follows the result and concerns the same thing, so nothing is kept and the
  // next call starts a third run.
  await read('deletes')
  void call()
  assert.equal(runs.length, 3)
})
