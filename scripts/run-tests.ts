import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { run } from 'node:test'
import { spec } from 'node:test/reporters'
import { isSecretStorageAvailable } from '#desktop/secrets.ts'

export interface TestCounts {
  passed: number
  failed: number
}

/** For one test: what hangs fails instead of holding up all others. Waits inside a test end earlier and say why. */
const TEST_TIMEOUT_MS = 4 * 60_000

/** A file whose tests are done needs a moment to end. One that takes longer hangs in the end of its process. */
const END_TIMEOUT_MS = 20_000

/** Runs each file in a process of its own and prints how it went. */
export async function runTestFiles(files: string[], concurrency: number): Promise<TestCounts> {
  if (files.length === 0) return { passed: 0, failed: 0 }
  // Puts the encryption key into the keyring. Files that start together would each make one, and only the last
  // would stay.
  await isSecretStorageAvailable()
  const folder = mkdtempSync(join(tmpdir(), 'lunet-tests-'))
  const processList = join(folder, 'processes')
  process.env['LUNET_TEST_PROCESSES'] = processList
  const counts = await runInProcesses(files, concurrency, processList)
  rmSync(folder, { recursive: true, force: true })
  return counts
}

function runInProcesses(files: string[], concurrency: number, processList: string): Promise<TestCounts> {
  return new Promise((resolve) => {
    let counts: TestCounts = { passed: 0, failed: 0 }
    let endedByForce = 0
    const deadlines: NodeJS.Timeout[] = []
    const opensWindows = files.some((file) => file.includes('end-to-end'))
    const execArgv = ['file-deadline.ts', ...(opensWindows ? ['own-display.ts'] : [])].flatMap(
      (preparation) => ['--import', `./scripts/${preparation}`],
    )
    // A file is done with its last test, whatever a test that failed has left running.
    const results = run({ files, concurrency, execArgv, timeout: TEST_TIMEOUT_MS, forceExit: true })
    results.on('test:summary', (summary) => {
      const { file } = summary
      if (file) {
        const end = (): void => {
          if (endIfRunning(file, processList)) endedByForce += 1
        }
        deadlines.push(setTimeout(end, END_TIMEOUT_MS))
        return
      }
      const { passed, failed, cancelled } = summary.counts
      // Such a file counts as a failed test itself, whatever its own tests have said.
      counts = { passed, failed: failed + cancelled - endedByForce }
    })
    results.on('end', () => {
      for (const deadline of deadlines) clearTimeout(deadline)
      resolve(counts)
    })
    results.compose(new spec()).pipe(process.stdout, { end: false })
  })
}

/** Answers whether the process of this test file was still there. */
function endIfRunning(file: string, processList: string): boolean {
  const line = readFileSync(processList, 'utf8')
    .split('\n')
    .findLast((entry) => entry.endsWith(` ${file}`))
  try {
    process.kill(Number.parseInt(line ?? '', 10), 'SIGKILL')
    console.error(`The tests of ${file} were done, but its process did not end: it was ended.`)
    return true
  } catch {
    // It has ended, as it should.
    return false
  }
}

/** The form in which every test command closes. */
export function printCounts({ passed, failed }: TestCounts): void {
  console.log(`${passed} passed, ${failed} failed`)
}
