import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'
import { buildStudio } from './build.ts'
import { runInPrivateSession } from './private-session.ts'
import { ensureSystemPackages } from './system-packages.ts'

// Each file prints its ratios against their limits and fails past one: node scripts/run.mjs bench [NAME]
const wanted = process.argv[2] ?? ''

if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  buildStudio()
  // One after the other: a measurement must not share the machine with the next.
  const files = globSync('tests/bench/**/*.bench.ts').filter((file) => file.includes(wanted))
  const slow = files.toSorted().filter((file) => {
    console.log(`\n${file}`)
    return spawnSync(process.execPath, [file], { stdio: 'inherit' }).status !== 0
  })
  console.log(slow.length === 0 ? '\nWithin all limits.' : `\nPast a limit: ${slow.join(', ')}`)
  process.exitCode = slow.length === 0 ? 0 : 1
} else {
  ensureSystemPackages('toTry')
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}
