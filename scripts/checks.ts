/*
 * Runs command-line tools with the Node that runs this process and turns their exit codes into
 * answers. runChecks starts its list at once through runCheck, which also serves callers with a
 * script of their own. A red check is an answer, not an exception.
 */
import { spawn } from 'node:child_process'

interface Check {
  name: string
  script: string
  args: string[]
}

const FORMAT: Check = { name: 'format', script: 'node_modules/oxfmt/bin/oxfmt', args: ['--check', '.'] }
const LINT: Check = {
  name: 'lint and types',
  script: 'node_modules/oxlint/bin/oxlint',
  args: ['--type-aware', '--type-check', '--quiet'],
}
const INTERFACE_TYPES: Check = {
  name: 'interface types',
  script: 'node_modules/vue-tsc/bin/vue-tsc.js',
  args: [
    '-p',
    'src/interface/tsconfig.json',
    '--incremental',
    '--tsBuildInfoFile',
    'build/interface.tsbuildinfo',
  ],
}

/** Runs the checks side by side, prints what they found, and answers how many were red. */
export async function runChecks({ interfaceTypes }: { interfaceTypes: boolean }): Promise<number> {
  const checks = interfaceTypes ? [FORMAT, LINT, INTERFACE_TYPES] : [FORMAT, LINT]
  // A red check resolves to false, so one failure doesn't cut short the wait for the others.
  const passed = await Promise.all(checks.map(runCheck))
  return passed.filter((green) => !green).length
}

export function runCheck({ name, script, args }: Check): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [script, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
    // Held back until the end, so that checks running side by side don't mix their lines.
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    child.stderr.on('data', (text) => (output += text))
    // Unlike `exit`, `close` waits for both streams to end, so no output is lost. A check killed
    // by a signal has the code null and counts as red.
    child.on('close', (code) => {
      console.log(code === 0 ? `ok  ${name}` : `RED ${name}\n${output}`)
      resolve(code === 0)
    })
  })
}
