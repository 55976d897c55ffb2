import { execFileSync } from 'node:child_process'
import { affectedTests } from './affected-tests.ts'
import { runCheck, runChecks } from './checks.ts'
import { ensureSystemPackages } from './system-packages.ts'

// The quick checks while building: format, lint with types, the interface's types, the tests that need no window.
//   npm run check                     all of it
//   npm run check -- --changed REV    only what the changes since REV can have broken
//   npm run check -- --fast           without the interface's types
//   npm run check -- --lint           format, lint and types alone
const options = process.argv.slice(2)
const since = options.includes('--changed') ? (options[options.indexOf('--changed') + 1] ?? 'HEAD') : null

ensureSystemPackages('toTry')
const [red, tested] = await Promise.all([
  runChecks({ interfaceTypes: interfaceTypesWanted() }),
  options.includes('--lint') || runTests(),
])
process.exitCode = red === 0 && tested ? 0 : 1

async function runTests(): Promise<boolean> {
  const files = since ? affectedTests(since) : []
  if (since && files.length === 0) return true
  // The tests that kill the studio again and again take their time only when everything is tested.
  if (since) process.env['KILLS'] ??= '2'
  return runCheck({ name: `tests ${files.join(' ')}`, script: 'scripts/try.ts', args: files })
}

function interfaceTypesWanted(): boolean {
  if (options.includes('--fast') || options.includes('--lint')) return false
  if (!since) return true
  const changed = execFileSync('git', ['diff', '--name-only', since], { encoding: 'utf8' })
  return /^src\/(interface|bridge|shared)\//m.test(changed)
}
