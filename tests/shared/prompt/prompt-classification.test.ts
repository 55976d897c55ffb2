/*
 * Turns a decision model's answers into a prompt profile, and checks where an answer is too weak
 * to count. The family is settled first, and a type matters just within an accepted family.
 * Failing that, the result falls back to the family's general profile or to the neutral one.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DecisionAnswer } from '#shared/account/decisions.ts'
import { buildClassifyQuestions, resolveClassification } from '#shared/prompt/prompt-classification.ts'

const PHOTO: DecisionAnswer = { choice: 'photo', confidence: 0.9 }

test('a type counts only when the answer is sure of it and it belongs to the family', () => {
  const food = (probabilities: Record<string, number>) => ({ choice: 'food', confidence: 0.8, probabilities })
  // Probabilities, where given, outweigh the confidence: the leader needs a margin of about 0.15.
  // 0.5 against 0.36 leaves 0.14 and fails, while 0.6 against 0.45 passes, although floating point
  // makes that difference slightly less than 0.15. Neither logo, from another family, nor an
  // impossible 1.2 competes with food.
  const cases: [type: DecisionAnswer | undefined, profile: string][] = [
    [food({ food: 0.8, interior: 0.1 }), 'food'],
    [food({ food: 0.5, interior: 0.36 }), 'photo_general'],
    [food({ food: 0.6, interior: 0.45 }), 'food'],
    [food({ food: 0.4, interior: 0.4 }), 'photo_general'],
    [food({ interior: 0.4, food: 0.4 }), 'photo_general'],
    [food({ food: 0.3, interior: 0.6 }), 'photo_general'],
    [food({ food: 0.5, logo: 0.5, macro: 1.2 }), 'food'],
    [{ choice: 'food', confidence: 0.8 }, 'food'],
    [{ choice: 'food', probabilities: { food: 0.7 } }, 'food'],
    [{ choice: 'food', confidence: 0.64 }, 'photo_general'],
    [{ choice: 'food' }, 'photo_general'],
    [{ choice: 'logo', confidence: 0.9 }, 'photo_general'],
    [{ choice: 'unspecified', confidence: 0.9 }, 'photo_general'],
    [undefined, 'photo_general'],
  ]
  for (const [type, profile] of cases) {
    // The spread leaves the key out when there is no type answer, instead of setting it to
    // undefined.
    const answers = { family: PHOTO, ...(type && { type_photo: type }) }
    assert.equal(resolveClassification(answers).profile.id, profile, JSON.stringify(type))
  }
})

test('without a sure family the prompt stays neutral, with its flags', () => {
  // The limit for the family is 0.65, inclusive. A refused family still reports its confidence.
  const cases: [family: DecisionAnswer, accepted: string | null, confidence: number][] = [
    [{ choice: 'photo', confidence: 0.65 }, 'photo', 0.65],
    [{ choice: 'photo', confidence: 0.64 }, null, 0.64],
    [{ choice: 'unspecified', confidence: 0.95 }, null, 0.95],
  ]
  const rest = {
    type_photo: { choice: 'food', confidence: 0.8 },
    hasText: { noul: 0.5 },
    hasPeople: { noul: 0.49 },
  }
  for (const [family, accepted, confidence] of cases) {
    const result = resolveClassification({ family, ...rest })
    assert.equal(result.family, accepted)
    assert.equal(result.profile.id, accepted ? 'food' : 'general')
    assert.equal(result.confidence, confidence)
    // 0.5 sets a flag, 0.49 does not, and a question without an answer counts as false.
    assert.deepEqual(result.flags, { hasText: true, hasPeople: false, hasProduct: false })
  }
})

test('a family that a style fixes is not asked for', () => {
  assert.deepEqual(Object.keys(buildClassifyQuestions()), [
    'family',
    'type_photo',
    'type_illustration',
    'type_render',
    'type_graphic',
    'hasText',
    'hasPeople',
    'hasProduct',
  ])
  const fixed = buildClassifyQuestions('render')
  assert.deepEqual(Object.keys(fixed), ['type_render', 'hasText', 'hasPeople', 'hasProduct'])
  assert.match(
    fixed['type_render']?.instructions ?? '',
    /within the render family\. The style fixes this family/,
  )
  // With the family given as an argument, no family answer is needed and the confidence is that of
  // the type.
  const result = resolveClassification({ type_render: { choice: 'isometric', confidence: 0.7 } }, 'render')
  assert.deepEqual([result.profile.id, result.confidence], ['isometric', 0.7])
})
