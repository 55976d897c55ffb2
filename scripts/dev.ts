import { spawn } from 'node:child_process'
import { buildAssistantExtension } from './build.ts'
import { ensureSystemPackages } from './system-packages.ts'

ensureSystemPackages('toRun')
buildAssistantExtension('dev')

// The studio's own server listens on port 3220 and passes on to Vite what it doesn't serve itself.
const running = [
  spawn(process.execPath, ['node_modules/vite/bin/vite.js'], { stdio: 'inherit' }),
  spawn(process.execPath, ['--watch', '--watch-preserve-output', 'src/main/main.ts'], { stdio: 'inherit' }),
]

function endAll(): void {
  for (const child of running) child.kill()
}
for (const child of running) child.on('exit', endAll)
process.on('SIGINT', endAll).on('SIGTERM', endAll)
