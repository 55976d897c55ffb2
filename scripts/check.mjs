// The quick checks while building: format, lint with types, the interface's types, unit tests.
//   node scripts/check.mjs                 everything but the end-to-end tests
//   node scripts/check.mjs --fast          without the interface's types
//   node scripts/check.mjs --changed REV   the interface's types only when something changed that they read
import { execFileSync } from 'node:child_process'
import { runCheck, runChecks } from './checks.ts'

const options = process.argv.slice(2)

const [red, tested] = await Promise.all([
  runChecks({ interfaceTypes: interfaceTypesWanted() }),
  runCheck({ name: 'unit tests', script: 'scripts/unit-tests.mjs', args: [] }),
])
process.exitCode = red === 0 && tested ? 0 : 1

function interfaceTypesWanted() {
  if (options.includes('--fast')) return false
  if (!options.includes('--changed')) return true
  const since = options[options.indexOf('--changed') + 1]
  const changed = execFileSync('git', ['diff', '--name-only', since], { encoding: 'utf8' })
  return /^src\/(interface|bridge|shared)\//m.test(changed)
}
