// Gives a test file its own display: two windows on one would take the keyboard and the clipboard from each other.
import { beforeEach } from 'node:test'
import { startDisplay } from './private-session.ts'

if (process.platform === 'linux') {
  const display = await startDisplay()
  process.env['DISPLAY'] = display.name
  process.on('exit', () => display.process.kill())
  // Whoever is ended from outside doesn't exit by itself.
  process.on('SIGTERM', () => process.exit(1))
}

// What fails before the first test would end the file without `exit`, and leave display and studio running.
let testing = false
beforeEach(() => {
  testing = true
})
process.on('uncaughtExceptionMonitor', (error) => {
  if (testing) return
  console.error(error)
  process.exit(1)
})
