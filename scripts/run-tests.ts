import { run } from 'node:test'
import { spec } from 'node:test/reporters'

export interface TestCounts {
  passed: number
  failed: number
}

/** A file that hangs fails instead of holding up all others. */
const FILE_TIMEOUT_MS = 5 * 60_000

/** Runs each file in a process of its own and prints how it went. */
export function runTestFiles(files: string[], concurrency: number): Promise<TestCounts> {
  if (files.length === 0) return Promise.resolve({ passed: 0, failed: 0 })
  return new Promise((resolve) => {
    let counts: TestCounts = { passed: 0, failed: 0 }
    const opensWindows = files.some((file) => file.includes('end-to-end'))
    const execArgv = opensWindows ? ['--import', './scripts/own-display.ts'] : []
    const results = run({ files, concurrency, execArgv, timeout: FILE_TIMEOUT_MS })
    results.on('test:summary', (summary) => {
      if (summary.file) return
      counts = { passed: summary.counts.passed, failed: summary.counts.failed + summary.counts.cancelled }
    })
    results.on('end', () => resolve(counts))
    results.compose(new spec()).pipe(process.stdout, { end: false })
  })
}

/** The form in which every test command closes. */
export function printCounts({ passed, failed }: TestCounts): void {
  console.log(`${passed} passed, ${failed} failed`)
}
