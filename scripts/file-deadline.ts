// Ends a test file in which one test after the other hangs: together they would hold up all other files for long.
import { appendFileSync } from 'node:fs'
import { isMainThread } from 'node:worker_threads'

const FILE_TIMEOUT_MS = 8 * 60_000

setTimeout(() => {
  console.error(`The tests of this file took longer than ${FILE_TIMEOUT_MS / 60_000} minutes.`)
  process.exit(1)
}, FILE_TIMEOUT_MS).unref()

// `run-tests.ts` ends this process if it doesn't end by itself. A thread that has ended says nothing about the tests.
const list = process.env['LUNET_TEST_PROCESSES']
if (list && isMainThread) appendFileSync(list, `${process.pid} ${process.argv[1]}\n`)
