/*
 * Checks that a wish is kept when the answer is a refusal, and that an answer clears the wish of
 * the photo it was asked for. The composable reaches its service through the global window, so the
 * fake one has to exist before the dynamic import runs; a static import would be evaluated first.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { shallowReactive } from 'vue'

const refused = { ok: false, error: 'This request can only afford 742 tokens', errorCategory: 'no_credits' }
const window = {
  appBridge: { suggestGrade: async (): Promise<object> => refused },
  addEventListener: () => {},
}
Object.defineProperties(globalThis, { window: { value: window } })
// Without a catalog every text is its key.
const { useGradeAssistant } = await import('#interface/photo-edit/effects/use-grade-assistant.ts')

test('a wish that the account does not cover stays, and says so in the words of the studio', async () => {
  const settings = { read: () => ({}), merge: () => assert.fail('There is nothing to set.') }
  const { talk, wish, ask } = useGradeAssistant({ place: 'photo', fileName: 'photo.png', settings })
  wish.value = 'Like an old film'
  await ask()
  assert.deepEqual(
    [wish.value, talk.value.failure, talk.value.asking],
    ['Like an old film', 'generation.failure.no_credits', false],
  )
})

test('an answered wish is gone from where it was made, and what waits on another photo stays', async () => {
  const settings = { read: () => ({}), merge: () => {} }
  const grade = shallowReactive({ place: 'other', fileName: 'photo.png', settings })
  window.appBridge.suggestGrade = async () => ({ ok: true, params: {}, note: '' })
  const { wish, ask } = useGradeAssistant(grade)
  wish.value = 'Like a dream'
  grade.place = 'photo'
  wish.value = 'Like an old film'
  const asked = ask()
  // The photo changes while the answer is on its way. The wish to clear is the one of 'photo',
  // where it was asked, so 'Like a dream' has to survive.
  grade.place = 'other'
  await asked
  assert.equal(wish.value, 'Like a dream')
  grade.place = 'photo'
  assert.equal(wish.value, '')
})
