/*
 * Runs a chosen set of test files, in this process or, on Linux without LUNET_PRIVATE_SESSION, by
 * way of a private session.
 */
import { globSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { buildStudio } from './build.ts'
import { runInPrivateSession } from './private-session.ts'
import { printCounts, runTestFiles } from './run-tests.ts'
import { ensureSystemPackages } from './system-packages.ts'

// Runs the test files that are named, or all that need no window: npm run try tests/end-to-end/library.test.ts
const named = process.argv.slice(2)

if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  const files =
    named.length > 0 ? named : globSync('tests/**/*.test.ts', { exclude: ['tests/end-to-end/**'] })
  // Only end-to-end files need the built studio, so other runs skip the build.
  if (files.some((file) => file.includes('end-to-end'))) buildStudio()
  const counts = await runTestFiles(files, availableParallelism())
  printCounts(counts)
  process.exitCode = counts.failed > 0 ? 1 : 0
} else {
  ensureSystemPackages('toTry')
  // Without its first entry, `argv` holds this script and the named files, so the session gets the
  // same choice.
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}
