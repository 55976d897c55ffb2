/*
 * Sends a report to a local service and checks that it names the failure without giving away
 * secrets, then tests the scrubbing functions alone. Reporting is set up from environment
 * variables, so they must be in place before `initCrashReporting` runs.
 */
import assert from 'node:assert/strict'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { initCrashReporting, setCrashReportDevice } from '#main/core/crash-reports/crash-reporting.ts'
import { scrubDeep, scrubString } from '#main/core/crash-reports/scrub.ts'
import { startCrashReportService } from '#stand-ins/crash-reports.ts'
import { openTestStudio } from '../../../support/studio.ts'
import { until } from '../../../support/until.ts'

const studio = openTestStudio('2.0.1')
const service = await startCrashReportService()
after(async () => {
  studio.close()
  await service.close()
})

const KEY = 'sk-or-v1-0123456789abcdef'
const TOKEN = 'Bearer abcdefgh.12345678=='

test('a report says what failed and where, but no secret that the error or the log held', async (t) => {
  t.mock.method(console, 'error', () => {})
  process.env['LUNET_CRASH_REPORT_DSN'] = ''
  await initCrashReporting()
  // Handled before the service's settings are in place. It must not turn up later, which the check
  // for exactly one event confirms.
  captureHandled(new Error('never sent'), 'startup')

  Object.assign(process.env, service.environment)
  await initCrashReporting()
  setCrashReportDevice('7K2M-QX9T-0BDA-H4RW')
  // Logged lines travel with a later report, so secrets go in here both as text and inside an
  // error object.
  console.error(`refused ${TOKEN}`, new Error(`inner ${KEY}`))
  // The cause is a second way into the report, and it carries an address and a key.
  const cause = new Error(`ada@example.com used ${KEY}`)
  captureHandled(new Error(`Cannot open ${join(homedir(), 'media')}`, { cause }), 'gdrive-upload')
  await until(() => service.events().length > 0)

  const [report, ...others] = service.events()
  assert.equal(others.length, 0)
  assert.partialDeepStrictEqual(report, {
    release: 'vellumtide@2.0.1',
    environment: 'production',
    tags: { context: 'gdrive-upload' },
    user: { id: '7K2M-QX9T-0BDA-H4RW' },
  })
  // Searching the whole report as text finds a secret wherever it ended up, not just in the fields
  // one would think of.
  const text = JSON.stringify(report)
  assert.match(text, /Cannot open ~/)
  assert.match(text, /\[redacted-email\] used \[redacted\]/)
  assert.match(text, /Bearer \[redacted\]/)
  for (const secret of [KEY, 'abcdefgh', 'ada@example.com', homedir()]) assert.ok(!text.includes(secret))
})

test('every kind of secret is replaced, and the words around it stay', () => {
  // Besides the secret, each case has words, punctuation or parameters around it that must
  // survive: the full stop after the key, the scope after the code. The home folder is passed in
  // and shortened to `~`.
  const cases: [text: string, scrubbed: string][] = [
    [`key ${KEY}.`, 'key [redacted].'],
    ['https://x.test/?a=1&access_token=abc&b=2', 'https://x.test/?a=1&access_token=[redacted]&b=2'],
    ['{"refresh_token": "1//0abc", "n": 1}', '{"refresh_token": "[redacted]", "n": 1}'],
    ['got ya29.a0Af_x-y and 1//0123456789abcdefghijklm', 'got [redacted] and [redacted]'],
    ['code=4/0Abc&scope=drive', 'code=[redacted]&scope=drive'],
    ['write to ada.l+x@mail.example.com!', 'write to [redacted-email]!'],
    ['/home/ada/media/a.png', '~/media/a.png'],
  ]
  for (const [text, scrubbed] of cases) assert.equal(scrubString(text, '/home/ada'), scrubbed)
})

test('structures keep their shape: keys are scrubbed, circles stay circles, depths are cut', () => {
  const date = new Date()
  const record: Record<string, unknown> = { '/home/ada/a': 1, date }
  // The record contains itself. The copy must point to the copy, not back to the unscrubbed
  // original, and following the circle naively would never end.
  record['self'] = record
  const copy = scrubDeep(record, '/home/ada') as Record<string, unknown>
  assert.deepEqual([copy['~/a'], copy['date'], copy['self'] === copy], [1, date, true])

  let deep: object = {}
  // Twenty levels are nested with one key each; twelve keys remain after the cut.
  for (let level = 0; level < 20; level += 1) deep = { deep }
  assert.equal(JSON.stringify(scrubDeep(deep, '')).match(/deep/g)?.length, 12)
})
