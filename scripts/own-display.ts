// Gives a test file its own display: two windows on one would take the keyboard and the clipboard from each other.
import { beforeEach } from 'node:test'
import { startDisplay } from './private-session.ts'

/** Tells the processes and threads that a file starts. They are prepared like the file, and end without a word. */
const HAS_DISPLAY = 'LUNET_TEST_DISPLAY'

if (process.platform === 'linux' && !process.env[HAS_DISPLAY]) {
  const display = await startDisplay()
  Object.assign(process.env, { DISPLAY: display.name, [HAS_DISPLAY]: '1' })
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
