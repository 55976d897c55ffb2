import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { after, test } from 'node:test'
import { fetchWithTimeout, parseJsonResponseBody } from '#main/core/fetch-with-timeout.ts'
import { startStandIn } from '#stand-ins/stand-in.ts'

const service = await startStandIn({
  'GET /slow': { delayMs: 2_000 },
  'GET /stalls': { body: 'half of this', stall: true },
  'GET /empty': { status: 204 },
  'GET /fine': { status: 418, body: { tea: true } },
  'GET /page': { body: '<html>' },
})
after(() => service.close())

test('the deadline covers the time to the headers and the reading of the body', async () => {
  await assert.rejects(fetchWithTimeout(`${service.origin}/slow`, { timeoutMs: 50 }), {
    message: 'Request timed out after 0.05s',
  })
  // The headers arrive at once here, so the promise resolves and the deadline strikes during
  // text().
  const readAll = async () => (await fetchWithTimeout(`${service.origin}/stalls`, { timeoutMs: 500 })).text()
  await assert.rejects(readAll, { message: 'Request timed out after 0.5s' })
})

test('what arrived while the computer slept is read before the deadline counts', async () => {
  // The server needs a process of its own, because this one is about to block its only thread and
  // could not answer itself.
  const answers = `require('node:http').createServer((request, response) => {
      console.log('asked')
      setTimeout(() => response.end('a picture'), 300)
    })
    .listen(0, '127.0.0.1', function () { console.log(this.address().port) })`
  const server = spawn(process.execPath, ['-e', answers], { stdio: ['ignore', 'pipe', 'inherit'] })
  try {
    const [port] = await once(server.stdout, 'data')
    const answer = fetchWithTimeout(`http://127.0.0.1:${String(port).trim()}`, { timeoutMs: 1_000 })
    // The second output means the request has arrived, so the answer is sent while this process
    // stands still.
    await once(server.stdout, 'data')
    // Blocks the event loop for 2.5 s. The answer comes after 0.3 s and the 1 s deadline passes
    // meanwhile, so both are due on waking and the answer has to win.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2_500)
    assert.equal(await (await answer).text(), 'a picture')
  } finally {
    server.kill()
  }
})

test("a caller's cancellation keeps its own reason, before and after the headers", async () => {
  const early = AbortSignal.abort(new Error('changed my mind'))
  await assert.rejects(fetchWithTimeout(`${service.origin}/slow`, { signal: early }), /changed my mind/)
  const later = new AbortController()
  const response = await fetchWithTimeout(`${service.origin}/stalls`, { signal: later.signal })
  later.abort(new Error('enough'))
  await assert.rejects(response.text(), /enough/)
})

test('an answer behaves like an ordinary one', async () => {
  const response = await fetchWithTimeout(`${service.origin}/fine`)
  assert.equal(response.status, 418)
  assert.equal(response.url, `${service.origin}/fine`)
  assert.deepEqual(await parseJsonResponseBody(response, 'tea'), { tea: true })
  assert.equal((await fetchWithTimeout(`${service.origin}/empty`)).status, 204)
  const page = await fetchWithTimeout(`${service.origin}/page`)
  // The label given by the caller ends up in the error, which tells which answer could not be
  // parsed.
  await assert.rejects(parseJsonResponseBody(page, 'admin models'), /admin models/)
})
