/*
 * Builds the studio, runs the checks and then all tests, and sums everything up in one exit code.
 * On Linux this happens only where LUNET_PRIVATE_SESSION is set; otherwise the system is prepared
 * and the same script is handed to a private session.
 */
import { globSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { buildStudio } from './build.ts'
import { runChecks } from './checks.ts'
import { runInPrivateSession } from './private-session.ts'
import { printCounts, runTestFiles } from './run-tests.ts'
import { ensureSystemPackages } from './system-packages.ts'

// Each window brings a browser of its own: more at once would only wait for each other.
const WINDOWS_AT_ONCE = Math.max(1, Math.floor(availableParallelism() / 3))

if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  process.exitCode = await testEverything()
} else {
  ensureSystemPackages('toTry')
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}

async function testEverything(): Promise<number> {
  buildStudio()
  const red = await runChecks({ interfaceTypes: true })
  const endToEnd = globSync('tests/end-to-end/**/*.test.ts')
  const unit = globSync('tests/**/*.test.ts', { exclude: ['tests/end-to-end/**'] })
  // The awaits stand one after the other, so the windows open only when the unit tests are
  // through.
  const runs = [
    await runTestFiles(unit, availableParallelism()),
    await runTestFiles(endToEnd, WINDOWS_AT_ONCE),
  ]
  const passed = runs.reduce((sum, counts) => sum + counts.passed, 0)
  // Starts from the result of the checks: 1 there and 2 failed tests make 3, and the exit code is
  // 1.
  const failed = runs.reduce((sum, counts) => sum + counts.failed, red)
  printCounts({ passed, failed })
  return failed === 0 ? 0 : 1
}
