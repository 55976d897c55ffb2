// The quick checks while building: format, lint with types, the interface's types, unit tests.
//   node scripts/check.mjs            everything but the end-to-end tests
//   node scripts/check.mjs --fast     without the interface's types
//   node scripts/check.mjs --changed REV   the interface's types only when something changed that they read
import { execFileSync, spawn } from 'node:child_process'
import { globSync } from 'node:fs'

const options = process.argv.slice(2)
const node = process.execPath

const steps = [
  ['format', 'node_modules/oxfmt/bin/oxfmt', ['--check', '.']],
  ['lint', 'node_modules/oxlint/bin/oxlint', ['--type-aware', '--type-check', '--quiet']],
]
if (interfaceTypesWanted()) {
  steps.push([
    'interface types',
    'node_modules/vue-tsc/bin/vue-tsc.js',
    [
      '-p',
      'src/interface/tsconfig.json',
      '--incremental',
      '--tsBuildInfoFile',
      'build/interface.tsbuildinfo',
    ],
  ])
}
if (
  globSync('tests/{shared,main,worker,desktop,bridge,interface,stand-ins,scripts}/**/*.test.ts').length > 0
) {
  steps.push(['unit tests', 'scripts/unit-tests.mjs', []])
}

const results = await Promise.all(steps.map(runStep))
process.exitCode = results.every(Boolean) ? 0 : 1

function interfaceTypesWanted() {
  if (options.includes('--fast') || globSync('src/interface/**/*.vue').length === 0) return false
  const since = options[options.indexOf('--changed') + 1]
  if (!options.includes('--changed') || !since) return true
  const changed = execFileSync('git', ['diff', '--name-only', since], { encoding: 'utf8' })
  return /^src\/(interface|bridge|shared)\//m.test(changed)
}

function runStep([name, script, args]) {
  return new Promise((resolve) => {
    const child = spawn(node, [script, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    child.stderr.on('data', (text) => (output += text))
    child.on('close', (code) => {
      if (code === 0) console.log(`ok  ${name}`)
      else console.log(`RED ${name}\n${output}`)
      resolve(code === 0)
    })
  })
}
