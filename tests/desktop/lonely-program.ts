// Notes every error, as the studio does, and tells how many there were once nobody reads its output any more.
import { setTimeout as wait } from 'node:timers/promises'
import { outliveTerminal } from '#desktop/outlive-terminal.ts'

let errors = 0
process.on('uncaughtException', (error) => {
  errors += 1
  console.error(error)
})
outliveTerminal()
console.log('ready')
process.once('message', async () => {
  for (let line = 0; line < 20; line += 1) {
    console.log(line)
    console.error(line)
    await wait(5)
  }
  process.send?.(errors, () => process.exit())
})
