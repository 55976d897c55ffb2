/*
 * Two helpers of the creator are tested under full control of time. For recent images the bridge
 * keeps every question open until the test answers it, so answers can arrive in the wrong order.
 * For the typewriter the interval is mocked and moved on by steps of 18 ms. Both run in an effect
 * scope, as they would in a component, and stopping it ends them.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope, nextTick, reactive } from 'vue'
import { useTypewriter } from '#interface/creator/use-typewriter.ts'

const questions = new Map<string, (answer: unknown) => void>()
const ask = (id: string) => new Promise((resolve) => questions.set(id, resolve))
Object.defineProperty(globalThis, 'window', {
  value: { appBridge: { characterRecentImages: ask, styleRecentImages: ask } },
})

async function answer(id: string, value: unknown): Promise<void> {
  questions.get(id)?.(value)
  // Gives the code that awaits the answer time to run before the test goes on.
  await new Promise((resolve) => {
    setImmediate(resolve)
  })
}

test('the images of one character never show under another', async () => {
  const { useRecentImages } = await import('#interface/creator/use-recent-images.ts')
  const scope = effectScope()
  const made = reactive({ source: 'character' as const, id: 'anna' })
  const fileNames = scope.run(() => useRecentImages(made))
  made.id = 'ben'
  // Vue tells watchers of the new id only on the next tick. Before that, nobody would have asked
  // for ben and the answer would be lost.
  await nextTick()
  await answer('ben', { ok: true, fileNames: ['ben.png'] })
  await answer('anna', { ok: true, fileNames: ['anna.png'] })
  assert.deepEqual(fileNames?.value, ['ben.png'])

  made.id = 'cleo'
  await nextTick()
  assert.deepEqual(fileNames?.value, [], 'nor while the next answer is on its way')
  await answer('cleo', { ok: false, error: 'Character not found.' })
  assert.deepEqual(fileNames?.value, [])
  scope.stop()
})

test('a name is typed before its summary, from the start each time, and never half an emoji', (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] })
  const scope = effectScope()
  const typewriter = scope.run(useTypewriter)
  assert.ok(typewriter)
  const { typedName, typedSummary, typing, typeOut } = typewriter
  const summary = 'x'.repeat(41)

  // Left unfinished on purpose: the next call has to start from an empty name.
  typeOut('Someone else', summary)
  t.mock.timers.tick(18 * 5)
  typeOut('A🦊', summary)
  assert.deepEqual([typedName.value, typing.value], ['', true])
  // The fox takes two UTF-16 units. After two steps only its first half would be there, so the
  // name stays at A.
  t.mock.timers.tick(18 * 2)
  assert.equal(typedName.value, 'A')
  // The name is 3 units long and takes 3 steps. The other 20 of these 23 steps type two characters
  // of the summary each, which makes 40.
  t.mock.timers.tick(18 * 21)
  assert.equal(typedSummary.value.length, 40)
  t.mock.timers.tick(18)
  assert.deepEqual([typedName.value, typedSummary.value, typing.value], ['A🦊', summary, true])
  // The end is noticed one step after the last character.
  t.mock.timers.tick(18)
  assert.equal(typing.value, false)

  typeOut('Gone', summary)
  scope.stop()
  t.mock.timers.tick(18 * 9)
  assert.equal(typedName.value, '')
})
