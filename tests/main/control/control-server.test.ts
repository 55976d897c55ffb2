/*
 * Runs the control server on real local ports and checks how it binds, how it publishes its
 * address in a handshake file and how it refuses requests. One studio serves all tests, while the
 * tests that need a server start and stop their own, so no two listen at once. Settings go in
 * through environment variables, which belong to the whole process; a test deletes what it set, or
 * the next server would start with it.
 */
import assert from 'node:assert/strict'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { after, test } from 'node:test'
import { guardMessage, guardStatus } from '#main/control/answers.ts'
import {
  getControlServerStatus,
  startControlServer,
  stopControlServer,
} from '#main/control/control-server.ts'
import { handshakePath } from '#main/control/handshake.ts'
import { openControlServer } from '../../support/assistant.ts'
import { openSpendingStudio } from '../../support/spending.ts'
import { until } from '../../support/until.ts'

const studio = await openSpendingStudio()
after(() => studio.close())

/** A port that is free a moment ago, with whoever holds it meanwhile. */
async function holdPort() {
  // Port 0 lets the system pick a free port. The holder goes on listening until `free` is called,
  // so the server under test really meets a taken port.
  const holder = createServer().listen(0, '127.0.0.1')
  await until(() => holder.listening)
  return { port: (holder.address() as AddressInfo).port, free: () => holder.close() }
}

test('a taken port makes the server listen elsewhere, and the handshake says where', async () => {
  const { port, free } = await holdPort()
  process.env['CORVANE_CONTROL_PORT'] = String(port)
  // A file mode given on writing counts only when the file is created. Writing into this leftover
  // would keep 0644, and the check for 0600 below would fail.
  writeFileSync(`${handshakePath()}.tmp`, 'left behind', { mode: 0o644 })
  startControlServer()
  await until(() => getControlServerStatus().running)
  const { port: bound, token } = getControlServerStatus()
  assert.notEqual(bound, port)
  // The server can be running before its handshake is on disk, and taking fields out of null would
  // throw.
  await until(() => readHandshake() !== null)
  // The two fields with unpredictable values are set aside. Comparing `rest` as a whole then also
  // fails when a further field appears in the handshake.
  const { url, pid, channel, bridgeHash: _, updatedAt: __, ...rest } = readHandshake()
  assert.deepEqual([url, pid, channel], [`http://127.0.0.1:${bound}`, process.pid, 'release'])
  assert.deepEqual(rest, { token, port: bound, appVersion: '1.0.0' })
  assert.equal(statSync(handshakePath()).mode & 0o777, 0o600, 'only its owner may read the token')
  await stopControlServer()
  assert.equal(readHandshake(), null)
  free()
  delete process.env['CORVANE_CONTROL_PORT']
})

function readHandshake() {
  try {
    return JSON.parse(readFileSync(handshakePath(), 'utf8'))
  } catch {
    // A missing file and a half-written one look the same to the caller, so polling can simply go
    // on.
    return null
  }
}

test('a port that no computer has leaves the studio running without the server', () => {
  // The highest TCP port is 65535. The status is read right after the call, so the start must
  // neither throw nor report a running server.
  process.env['CORVANE_CONTROL_PORT'] = '99999'
  startControlServer()
  assert.equal(getControlServerStatus().running, false)
  delete process.env['CORVANE_CONTROL_PORT']
})

test('without the exact token there is no answer but a refusal', async () => {
  const server = await openControlServer()
  const { token } = getControlServerStatus()
  // In turn: nothing, the scheme alone, one character too many, the scheme in lower case, and the
  // token without its scheme. An unknown path answers 401 as well, so a refusal does not tell
  // which routes exist.
  for (const authorization of ['', 'Bearer', `Bearer ${token}x`, `bearer ${token}`, token ?? '']) {
    for (const path of ['/health', '/nowhere']) {
      const answer = await server.ask(path, undefined, { authorization })
      assert.deepEqual(answer, { status: 401, body: { ok: false, error: 'Unauthorized.' } })
    }
  }
  // Ten refused requests do not count as contact; the first accepted one sets the time.
  assert.equal(getControlServerStatus().lastContactAt, null)
  assert.deepEqual(await server.ask('/health'), { status: 200, body: { ok: true } })
  assert.ok(getControlServerStatus().lastContactAt)

  process.env['CORVANE_CONTROL_TOKEN'] = '  '
  assert.equal(getControlServerStatus().token, token, 'white space is no token')
  // The variable is trimmed and takes effect on the running server, so the token that `ask` sends
  // by itself is refused from here on.
  process.env['CORVANE_CONTROL_TOKEN'] = ' chosen '
  assert.equal((await server.ask('/health')).status, 401)
  assert.equal((await server.ask('/health', undefined, { authorization: 'Bearer chosen' })).status, 200)
  delete process.env['CORVANE_CONTROL_TOKEN']
  await server.close()
})

test('what no route takes is refused in words', async () => {
  const server = await openControlServer()
  // The escape in the first preview path is cut short, so decoding it throws; the second decodes
  // to a name with `../` in it. `null` is valid JSON but no object, whereas an empty body passes
  // as one without a name. Tool names are trimmed but must match in case.
  const cases: [path: string, body: unknown, status: number, error: string | undefined][] = [
    ['/health', {}, 404, 'Not found.'],
    ['/health/', undefined, 404, 'Not found.'],
    ['/dev/tobrin-raw', undefined, 404, 'Not found.'],
    ['/dev/tobrin-raw', { questions: {} }, 404, 'Not found.'],
    ['/preview/%E0%A4%A', undefined, 500, 'URI malformed'],
    ['/preview/..%2Fvellumtide.db', undefined, 400, 'Invalid file name.'],
    ['/telemetry/tool', '{"name":', 400, 'Invalid JSON body.'],
    ['/telemetry/tool', 'null', 400, 'Invalid JSON body.'],
    ['/telemetry/tool', '', 400, 'Unknown tool.'],
    ['/telemetry/tool', { name: 'List-Models' }, 400, 'Unknown tool.'],
    ['/telemetry/tool', { name: ' list_models ' }, 200, undefined],
  ]
  for (const [path, body, status, error] of cases) {
    const answer = await server.ask(path, body)
    assert.deepEqual([answer.status, answer.body.error], [status, error], path)
  }
  // An oversized body gets no answer: the connection breaks off. The request after it shows that
  // the server goes on working.
  await assert.rejects(server.ask('/telemetry/tool', { name: 'x'.repeat(5_000_001) }), /fetch failed/)
  assert.equal((await server.ask('/health')).status, 200)
  await server.close()
})

test('refusals of the spend guard tell the assistant what to do', () => {
  assert.deepEqual([guardStatus('mcp_rate_limit'), guardStatus('key_limit')], [429, 400])
  // 12,400 ms are 12.4 seconds, rounded up to 13 so that nobody comes back too early.
  assert.match(guardMessage('mcp_rate_limit', 'Limit reached.', 12_400), /^Limit reached\. Wait 13s before/)
  assert.equal(guardMessage('model_disabled', 'It is off.'), 'It is off.')
})
