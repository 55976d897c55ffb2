/*
 * A fake wake lock records which holds are open while the number of running generations changes.
 * The globals are set before the code under test is imported, and time moves only when the test
 * says so.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope } from 'vue'

let active = 0
const held: EventTarget[] = []
class Hold extends EventTarget {
  readonly type = 'screen'
  release = async () => void held.splice(held.indexOf(this), 1)
}
const navigator = {
  wakeLock: {
    request: async () => {
      const hold = new Hold()
      held.push(hold)
      return hold
    },
  },
}
const document = Object.assign(new EventTarget(), { visibilityState: 'visible' })
const appBridge = { countActiveGenerations: async () => active }
Object.defineProperty(globalThis, 'navigator', { value: navigator })
Object.assign(globalThis, { document, window: { document, navigator, appBridge } })

test('the computer stays awake while images are being made, and no longer', async (t) => {
  const { useAwakeComputer } = await import('#interface/generation/use-awake-computer.ts')
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const screen = effectScope()
  screen.run(() => useAwakeComputer(() => true))
  const holds: number[] = []
  // The loop assigns the shared variable itself, which is what countActiveGenerations answers
  // with.
  for (active of [0, 2, 1, 0]) {
    t.mock.timers.tick(30_000)
    // Only setTimeout is mocked, so this lets the pending promises finish.
    await new Promise(setImmediate)
    holds.push(held.length)
  }
  screen.stop()
  // Two running images need one hold, which is kept for the last of them and released at zero.
  assert.deepEqual(holds, [0, 1, 1, 0])
})
