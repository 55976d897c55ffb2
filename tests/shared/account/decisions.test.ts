/*
 * Checks that raw answers are cut down to fields of the right type, with two fields also accepted
 * under another name.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseTobrinAnswers } from '#shared/account/decisions.ts'

test('answers of the decision model keep only what has the right type, under either name', () => {
  const received = {
    medium: { choice: 'photo', confidence: 0.8, probabilities: { photo: 0.8, drawing: '0.2' } },
    text: { probability: 0.4 },
    amount: { position: 2.6, confidence: 'high' },
    empty: {},
    broken: 'photo',
  }
  // The texts '0.2' and 'high' are dropped, not converted; probability becomes noul, position
  // becomes score. An entry that is no object disappears, while an empty one stays.
  assert.deepEqual(parseTobrinAnswers(received), {
    medium: { choice: 'photo', confidence: 0.8, probabilities: { photo: 0.8 } },
    text: { noul: 0.4 },
    amount: { score: 2.6 },
    empty: {},
  })
  assert.deepEqual(parseTobrinAnswers(['photo']), {})
})
