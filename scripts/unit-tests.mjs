// Runs every test that needs no window, one process for each file: node scripts/unit-tests.mjs [FILE...]
import { globSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { run } from 'node:test'
import { spec } from 'node:test/reporters'
import { runInPrivateSession } from './private-session.ts'

const asked = process.argv.slice(2)

if (process.env.LUNET_PRIVATE_SESSION || process.platform !== 'linux') runTests()
else process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))

function runTests() {
  const files =
    asked.length > 0 ? asked : globSync('tests/**/*.test.ts', { exclude: ['tests/end-to-end/**'] })
  const results = run({ files, concurrency: availableParallelism() })
  results.on('test:fail', () => (process.exitCode = 1))
  results.on('test:summary', ({ file, counts }) => {
    if (file) return
    process.on('exit', () =>
      console.log(`${counts.passed} passed, ${counts.failed + counts.cancelled} failed`),
    )
  })
  results.compose(new spec()).pipe(process.stdout)
}
