import { spawn } from 'node:child_process'
import { buildStudio } from './build.ts'
import { ensureSystemPackages } from './system-packages.ts'

ensureSystemPackages('toRun')
buildStudio()

const studio = spawn(process.execPath, ['--enable-source-maps', 'build/app/main.js'], { stdio: 'inherit' })
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => studio.kill(signal))
studio.on('exit', (code) => process.exit(code ?? 1))
