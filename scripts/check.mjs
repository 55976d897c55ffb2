// The quick checks while building: format, lint with types, the interface's types, unit tests.
//   node scripts/check.mjs                 everything but the end-to-end tests
//   node scripts/check.mjs --fast          without the interface's types
//   node scripts/check.mjs --changed REV   only what the changes since REV can have broken
//   node scripts/check.mjs --lint          format, lint and types alone
import { execFileSync } from 'node:child_process'
import { affectedTests } from './affected-tests.ts'
import { runCheck, runChecks } from './checks.ts'

const options = process.argv.slice(2)
const since = options.includes('--changed') ? options[options.indexOf('--changed') + 1] : null

const [red, tested] = await Promise.all([
  runChecks({ interfaceTypes: interfaceTypesWanted() }),
  options.includes('--lint') || runUnitTests(),
])
process.exitCode = red === 0 && tested ? 0 : 1

function runUnitTests() {
  const files = since ? affectedTests(since) : []
  if (since && files.length === 0) return true
  // The tests that kill the studio again and again take their time only when everything is tested.
  if (since) process.env.KILLS ??= '2'
  return runCheck({ name: `unit tests ${files.join(' ')}`, script: 'scripts/unit-tests.mjs', args: files })
}

function interfaceTypesWanted() {
  if (options.includes('--fast') || options.includes('--lint')) return false
  if (!since) return true
  const changed = execFileSync('git', ['diff', '--name-only', since], { encoding: 'utf8' })
  return /^src\/(interface|bridge|shared)\//m.test(changed)
}
