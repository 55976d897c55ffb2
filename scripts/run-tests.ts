import { run } from 'node:test'
import { spec } from 'node:test/reporters'
import { isSecretStorageAvailable } from '#desktop/secrets.ts'

export interface TestCounts {
  passed: number
  failed: number
}

/** For one test: what hangs fails instead of holding up all others. Waits inside a test end earlier and say why. */
const TEST_TIMEOUT_MS = 4 * 60_000

/** Runs each file in a process of its own and prints how it went. */
export async function runTestFiles(files: string[], concurrency: number): Promise<TestCounts> {
  if (files.length === 0) return { passed: 0, failed: 0 }
  // Puts the encryption key into the keyring. Files that start together would each make one, and only the last
  // would stay.
  await isSecretStorageAvailable()
  return new Promise((resolve) => {
    let counts: TestCounts = { passed: 0, failed: 0 }
    const opensWindows = files.some((file) => file.includes('end-to-end'))
    const execArgv = ['file-deadline.ts', ...(opensWindows ? ['own-display.ts'] : [])].flatMap(
      (preparation) => ['--import', `./scripts/${preparation}`],
    )
    // A file is done with its last test, whatever a test that failed has left running.
    const results = run({ files, concurrency, execArgv, timeout: TEST_TIMEOUT_MS, forceExit: true })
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
