/*
 * Checks how a caught failure is turned into a text for the user and when it also goes to the
 * error reporter. A reporter that collects into an array stands in for the real one; each test
 * installs its own.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { errorMessage, workErrorMessage } from '#main/core/channel-errors.ts'
import { setErrorReporter } from '#main/core/crash-reports/capture-handled.ts'

test('a failure keeps its own message, and only defects of the program are reported', (t) => {
  t.mock.method(console, 'error', () => {})
  const reported: string[] = []
  setErrorReporter((_error, context) => void reported.push(context))
  // The last column counts reports. A failed fetch is a `TypeError` too, but it means the network
  // and not a defect, so it is not reported. A thrown text or a blank message gives way to the
  // fallback.
  const cases: [thrown: unknown, text: string, reports: number][] = [
    [new Error('Model not found.'), 'Model not found.', 0],
    [new TypeError('fetch failed'), 'fetch failed', 0],
    [new TypeError('x is undefined'), 'x is undefined', 1],
    [new SyntaxError('Unexpected token'), 'Unexpected token', 1],
    ['a thrown text', 'Failed to list models.', 0],
    [new Error(' '), 'Failed to list models.', 0],
  ]
  for (const [thrown, text, reports] of cases) {
    // The array is shared by all cases, so it is emptied before each one.
    reported.length = 0
    assert.equal(errorMessage(thrown, 'Failed to list models.'), text)
    assert.deepEqual(reported, Array(reports).fill('ipc'))
  }
})

test('what work in the background leaves on a record tells of no mistake in the program, but its report does', (t) => {
  t.mock.method(console, 'error', () => {})
  const reported: unknown[] = []
  setErrorReporter((error, context) => void reported.push(error, context))
  const mistake = new TypeError('x is undefined')
  // On a record the text of a `TypeError` is replaced by the fallback, and the original error goes
  // to the report. The plain error after it keeps its message and adds no report.
  assert.equal(workErrorMessage(mistake, 'The logo failed.', 'brand-logo'), 'The logo failed.')
  assert.equal(workErrorMessage(new Error('No credit.'), 'The logo failed.', 'brand-logo'), 'No credit.')
  assert.deepEqual(reported, [mistake, 'brand-logo'])
})
