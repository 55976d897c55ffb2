/*
 * Sends three variants of one typed prompt and checks what comes back once some starts are
 * refused: the typed text, a choice of the remaining variants, or nothing.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import { promptOrders } from '#interface/prompt/prompt-orders.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'

test('a prompt that was refused comes back, but nothing of it that is already being made', async () => {
  const prompts = ['a red car', 'a blue car', 'a green car']
  const cases: [accepted: string[], returned: string | null][] = [
    [prompts, null],
    [[], 'a {{red|blue|green}} car'],
    [['a red car'], '{{a blue car|a green car}}'],
    [['a red car', 'a blue car'], 'a green car'],
  ]
  for (const [accepted, expected] of cases) {
    let text = 'a {{red|blue|green}} car'
    let returned: string | null = null
    const order = promptOrders({
      typed: () => text,
      start: async ({ prompt }) => accepted.includes(prompt),
      giveBack: (prompt) => (returned = prompt),
    })
    for (const prompt of prompts) order({ prompt } as PromptSubmit)
    // The box is emptied before any refusal is known, so the typed text that comes back in the
    // second case must have been noted when the orders were placed.
    text = ''
    await setImmediate()
    assert.equal(returned, expected)
  }
})
