/*
 * Takes the terminal away from a running child process and checks that it survives and counts no
 * errors while it goes on writing.
 */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { test } from 'node:test'

test('a process whose terminal was closed works on, and its notes raise no errors', async () => {
  const program = spawn(process.execPath, [join(import.meta.dirname, 'lonely-program.ts')], {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  // The first output shows that the child has set up its handlers.
  await once(program.stdout!, 'data')
  program.stdout?.destroy()
  program.stderr?.destroy()
  program.kill('SIGHUP')
  program.send('go on')
  const [errors] = await once(program, 'message')
  assert.equal(errors, 0)
})
