/*
 * Checks the system, builds the studio and runs it as a child process, whose exit code becomes its
 * own.
 */
import { spawn } from 'node:child_process'
import { buildStudio } from './build.ts'
import { ensureSystemPackages } from './system-packages.ts'

ensureSystemPackages('toRun')
buildStudio()

console.log('Lunet opens in a window of its own. To end it, close the window or press Ctrl+C here.')
const studio = spawn(process.execPath, ['--enable-source-maps', 'build/app/main.js'], { stdio: 'inherit' })
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => studio.kill(signal))
// A child that a signal ended has no code, which counts as 1.
studio.on('exit', (code) => process.exit(code ?? 1))
