// Notes every error, as the studio does, and tells how many there were once nobody reads its output any more.
import { setTimeout as wait } from 'node:timers/promises'
import { dropUnheardOutput } from '#desktop/unheard-output.ts'

let errors = 0
process.on('uncaughtException', (error) => {
  errors += 1
  console.error(error)
})
dropUnheardOutput()
console.log('ready')
process.once('message', async () => {
  for (let line = 0; line < 20; line += 1) {
    console.log(line)
    console.error(line)
    await wait(5)
  }
  process.send?.(errors, () => process.exit())
})
