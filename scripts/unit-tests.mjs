// Runs every test that needs no window: node scripts/unit-tests.mjs [FILE...]
import { globSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { runInPrivateSession } from './private-session.ts'
import { printCounts, runTestFiles } from './run-tests.ts'

const asked = process.argv.slice(2)

if (process.env.LUNET_PRIVATE_SESSION || process.platform !== 'linux') {
  const files =
    asked.length > 0 ? asked : globSync('tests/**/*.test.ts', { exclude: ['tests/end-to-end/**'] })
  const counts = await runTestFiles(files, availableParallelism())
  printCounts(counts)
  process.exitCode = counts.failed > 0 ? 1 : 0
} else {
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}
