import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings, setSetting } from '#main/core/database/settings.ts'
import { generationTelemetryAttribution } from '#main/core/telemetry/telemetry-attribution.ts'
import { TelemetryQueue } from '#main/core/telemetry/telemetry-queue.ts'
import {
  setTelemetryConsent,
  startTelemetry,
  stopTelemetry,
  trackTelemetry,
} from '#main/core/telemetry/telemetry.ts'
import { startAdminService } from '#stand-ins/admin.ts'
import { openTestStudio } from '../../../support/studio.ts'

const MINUTE = 60_000
const accepted = () => Response.json({ success: true })

interface SentBatch {
  batchId: string
  rows: { event: string; n: number }[]
}

let studio = openTestStudio()
let now = 0
let sent: SentBatch[] = []
let answer: (signal: AbortSignal) => Response | Promise<Response> = accepted

beforeEach(() => {
  // Closes the studio of the test before; the one opened at load time gives the first run
  // something to close.
  studio.close()
  studio = openTestStudio()
  migrateAppSettings()
  now = new Date('2026-12-31T12:00:00').getTime()
  sent = []
  answer = accepted
})
after(() => studio.close())

function openQueue(consent: 'granted' | 'denied' | null = 'granted') {
  return new TelemetryQueue({
    consent,
    clock: () => now,
    send: async (payload, signal) => {
      sent.push(JSON.parse(payload))
      return answer(signal)
    },
  })
}

function pendingRows() {
  return getDatabase()
    .prepare('SELECT event, source, model, features, kind, n FROM telemetry_pending ORDER BY rowid')
    .all()
    .map((row) => ({ ...row }))
}

test('equal events are one row, and only what belongs to an event is kept', () => {
  const queue = openQueue()
  const image = { source: 'somewhere', model: 'm', features: 'style,brand,style,secret', kind: 'x' }
  queue.track('gen', image)
  // Writing between two equal events makes the second one meet a row that is already in the table:
  // it has to raise n to 2 there, not add a row.
  queue.persist()
  queue.track('gen', image)
  // Source, model and features don't belong to this event and are dropped, so the three calls
  // share a row. 99,999 and 5 would make 100,004, but the count stops at 100,000, and 0.5 must not
  // leave a fraction.
  queue.track('create', { ...image, kind: 'brand' }, 99_999)
  queue.track('create', { kind: 'brand' }, 5)
  queue.track('create', { kind: 'brand' }, 0.5)
  queue.persist()
  assert.deepEqual(pendingRows(), [
    { event: 'gen', source: 'other', model: 'm', features: 'brand,style', kind: '', n: 2 },
    { event: 'create', source: '', model: '', features: '', kind: 'brand', n: 100_000 },
  ])
})

test('many rows leave in batches, and a refused batch blocks nothing', async () => {
  const queue = openQueue()
  // Each kind is different, so there are 2500 rows, which leave as 1000, 1000 and 500. The 413 for
  // the second batch drops its rows instead of repeating them, and the fourth flush finds nothing
  // to send.
  for (let index = 0; index < 2500; index += 1) queue.track('mcp', { kind: `tool-${index}` })
  const answers = [accepted(), new Response('', { status: 413 }), accepted()]
  answer = () => answers.shift() ?? accepted()
  for (let flush = 0; flush < 4; flush += 1) await queue.flush()
  assert.deepEqual(
    sent.map((batch) => batch.rows.length),
    [1000, 1000, 500],
  )
  assert.deepEqual(pendingRows(), [])
})

test('a failed batch is sent again unchanged, after ever longer waits and after a restart', async () => {
  let queue = openQueue()
  queue.track('enrich')
  answer = () => Response.json({ success: false })
  // The wait doubles from 15 minutes up to 240 and then stays at 360. The clock first stops one
  // millisecond short of it, where a flush must send nothing, and then takes the last step.
  for (const minutes of [15, 30, 60, 120, 240, 360, 360]) {
    await queue.flush()
    const before = sent.length
    now += minutes * MINUTE - 1
    await queue.flush()
    assert.equal(sent.length, before, `no sooner than ${minutes} minutes later`)
    now += 1
  }
  queue.stop()
  queue = openQueue()
  // These three come too late for the batch that is still open. It goes out after the restart with
  // its old batchId and its count of 1, and they follow in the next flush.
  queue.track('enrich', {}, 3)
  answer = accepted
  await queue.flush()
  assert.equal(new Set(sent.map((batch) => batch.batchId)).size, 1)
  assert.deepEqual(
    sent.at(-1)?.rows.map(({ n }) => n),
    [1],
  )
  await queue.flush()
  assert.deepEqual(
    sent.at(-1)?.rows.map(({ n }) => n),
    [3],
  )
})

test('withdrawn consent erases everything, also under a running send, and the day may count again', async () => {
  const queue = openQueue()
  queue.active()
  queue.active()
  // This send ends only when its signal is aborted, so the flush could not finish if withdrawing
  // consent left it running. It then even reports success, which must not bring any rows back.
  answer = (signal) => new Promise((resolve) => signal.addEventListener('abort', () => resolve(accepted())))
  const flushing = queue.flush()
  queue.track('enrich')
  queue.setConsent('denied')
  await flushing
  queue.track('enrich')
  queue.persist()
  assert.deepEqual(pendingRows(), [])

  answer = accepted
  queue.setConsent('granted')
  queue.active()
  await queue.flush()
  assert.deepEqual(
    sent.at(-1)?.rows.map(({ event, n }) => [event, n]),
    [['active', 1]],
  )
  // The day's report was accepted this time, while the earlier one was cut off. The memory of an
  // accepted day therefore has to outlast the erasing that a denial brings.
  queue.setConsent('denied')
  queue.setConsent('granted')
  queue.active()
  queue.persist()
  assert.deepEqual(pendingRows(), [], 'a day that was reported already counts once')
})

test('rows that a user without consent still has are erased at the start', () => {
  const queue = openQueue()
  queue.track('enrich')
  // Stopping writes what was counted so far, which leaves a row for the next queue to find. That
  // queue erases it while it is being built, without a further call.
  queue.stop()
  assert.equal(pendingRows().length, 1)
  openQueue(null)
  assert.deepEqual(pendingRows(), [])
})

test('the service takes what the running studio sends', async (t) => {
  const service = await startAdminService()
  Object.assign(process.env, service.environment)
  setSetting('telemetry.consent', 'denied')
  // Just setTimeout is replaced, so the tick can fire the delayed send at once while setImmediate
  // stays real. The loop below needs that to let the request over the network finish.
  t.mock.timers.enable({ apis: ['setTimeout'] })
  startTelemetry()
  trackTelemetry('enrich')
  assert.throws(() => setTelemetryConsent('yes'), { message: 'Invalid telemetry consent.' })
  setTelemetryConsent('granted')
  trackTelemetry('export', { kind: 'brand' })
  t.mock.timers.tick(2 * MINUTE)
  while (pendingRows().length > 0) await new Promise(setImmediate)
  stopTelemetry()
  await service.close()
  const [request, ...others] = service.requestsTo('POST /api/device/telemetry')
  assert.equal(others.length, 0)
  const { rows } = JSON.parse((request?.json as { payload: string } | undefined)?.payload ?? '') as SentBatch
  assert.deepEqual(
    rows.map(({ event }) => event),
    ['active', 'export'],
  )
})

test('an image remembers where it was asked for, and with what', () => {
  // The second argument decides about 'orchestration': with 1 and no source it is the answer,
  // while 'mcp' with 0 stays 'mcp' in spite of an orchestrationId of 4. One reference called
  // 'character-face-1.jpg' counts as both 'character' and 'refs'.
  const cases: [
    request: Parameters<typeof generationTelemetryAttribution>[0],
    own: number,
    expected: object,
  ][] = [
    [{}, 0, { source: 'prompt_bar', features: '' }],
    [{ source: 'mcp', orchestrationId: 4, styleId: 's' }, 0, { source: 'mcp', features: 'style' }],
    [
      { orchestrationId: 0, referenceFileNames: ['character-face-1.jpg'], transparentBgColor: 'green' },
      1,
      { source: 'orchestration', features: 'character,refs,transparent' },
    ],
    [
      { source: 'brand', brandIds: ['b'], enriched: true },
      0,
      { source: 'brand_moodboard', features: 'brand,enrich' },
    ],
  ]
  for (const [request, own, expected] of cases) {
    assert.deepEqual(generationTelemetryAttribution(request, own), expected)
  }
})
