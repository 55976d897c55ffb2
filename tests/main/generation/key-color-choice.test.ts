import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { chooseKeyColor, keyColorForOrder } from '#main/generation/key-color-choice.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { DECISIONS_ROUTE, decisionAnswer, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
before(() => addOpenRouterKey(STAND_IN_KEY))
after(close)

test('the model chooses the colour, and whatever goes wrong ends in magenta', async () => {
  const ask = (prompt: string) => chooseKeyColor({ prompt, source: 'ui' })
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'blue', confidence: 0.9 } }))
  const chosen = await ask('A pink orchid in a green pot')
  assert.equal(chosen.color, 'blue')
  assert.deepEqual(JSON.parse(chosen.decision), {
    model: 'scripted',
    answer: { choice: 'blue', confidence: 0.9 },
    usage: { cost: 0.001 },
    used: 'blue',
  })
  // Red is not a colour the chooser accepts, so a well-formed answer still ends in the fallback.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'red' } }))
  const unusable = await ask('A fox')
  assert.equal(unusable.color, 'magenta')
  assert.match(unusable.decision, /no usable choice\.",\n {2}"used": "magenta"\n}$/)
  openRouter.answerOnce(DECISIONS_ROUTE, { status: 500 })
  assert.equal((await ask('A hen')).color, 'magenta')
  const calls = openRouter.requests.length
  // A prompt of blanks is turned down before any call, which the unchanged request count confirms.
  assert.match((await ask('  ')).decision, /"error": "Empty prompt\."/)
  assert.equal(openRouter.requests.length, calls)
})

test('a second click gets the colour of the first, also when the model would now choose another', async () => {
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'green' } }))
  // A second decision lies ready, so any further request would come back as yellow and show up
  // below.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'yellow' } }))
  const click = () => keyColorForOrder({ prompt: 'A violet', source: 'ui' })
  // Two clicks run at the same time and a third follows once they are done, so both sharing a
  // pending answer and reusing a finished one are covered.
  const colors = [...(await Promise.all([click(), click()])), await click()].map(({ color }) => color)
  assert.deepEqual(colors, ['green', 'green', 'green'])
})
