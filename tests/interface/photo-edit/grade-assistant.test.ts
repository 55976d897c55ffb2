import assert from 'node:assert/strict'
import { test } from 'node:test'

const refused = { ok: false, error: 'This request can only afford 742 tokens', errorCategory: 'no_credits' }
const window = { appBridge: { suggestGrade: async () => refused } }
Object.defineProperties(globalThis, { window: { value: window } })
// Without a catalog every text is its key.
const { useGradeAssistant } = await import('#interface/photo-edit/effects/use-grade-assistant.ts')

test('a wish that the account does not cover stays, and says so in the words of the studio', async () => {
  const settings = { read: () => ({}), merge: () => assert.fail('There is nothing to set.') }
  const { talk, ask } = useGradeAssistant({ place: 'photo', fileName: 'photo.png', settings })
  talk.value.wish = 'Like an old film'
  await ask()
  assert.deepEqual(
    [talk.value.wish, talk.value.failure, talk.value.asking],
    ['Like an old film', 'generation.failure.no_credits', false],
  )
})
