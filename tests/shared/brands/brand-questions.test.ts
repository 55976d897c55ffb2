/*
 * Follows a brand through its questions to the decision model and back: which questions are asked
 * and in what order, then how answers become a classification or a request. The ids tie both
 * halves together: product_1_howUsed finds its file through the number, dept_A its score through
 * the letter. Missing or unknown answers must still end in usable values, and the classification
 * lists what was defaulted.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { classificationFromAnswers, requestFromAnswers } from '#shared/brands/brand-answers.ts'
import { gateQuestions } from '#shared/brands/brand-gate.ts'
import { brandPlanQuestions, requestQuestions } from '#shared/brands/brand-questions.ts'
import type { DecisionAnswers } from '#shared/account/decisions.ts'

test('a brand is asked about by axes, facts, products and departments', () => {
  const questions = brandPlanQuestions([{ id: 1 }, { id: 2 }], { patternObjects: true })
  const ids = Object.keys(questions)
  assert.deepEqual(
    [ids.length, ids.indexOf('product_1_howUsed'), ids.indexOf('patternObject'), ids.at(-1)],
    [33, 13, 15, 'dept_R'],
  )
  const { product_2_howUsed: product, patternObject: object, dept_A: department } = questions
  assert.equal(Object.keys(product?.criteria ?? {}).join(), 'worn,held,consumed,used_in_space,on_screen')
  assert.ok(JSON.stringify(object).includes('"can":"Drink can: drinks, breweries, functional beverages."'))
  assert.match(department?.instructions ?? '', /`brand\.avoid`\? Designed images where/)
  assert.equal(Object.keys(requestQuestions()).length, 19)
  // Each number gets its own three questions, so the answers for 2 and 5 stay apart.
  assert.deepEqual(Object.keys(gateQuestions([2, 5])), [
    'placeholder_2',
    'avoid_2',
    'generic_2',
    'placeholder_5',
    'avoid_5',
    'generic_5',
  ])
})

/**
 * Product 1 is a.png in these tests; the assertion rules out null, so they can read fields
 * directly.
 */
const read = (answers: DecisionAnswers) => {
  const classification = classificationFromAnswers(answers, [{ id: 1, fileName: 'a.png' }])
  assert.ok(classification)
  return classification
}

test('a second world blends in when it is likely, or when the first is a guess', () => {
  // Beside a first world at 0.55, 0.3 is enough and 0.29 is not. With the first at 0.35 even 0.1
  // will do, and moon is passed over despite its 0.5, as it is no known world. Without a
  // probability for the chosen world nothing blends in.
  const cases: [probabilities: Record<string, number>, secondary: string | null][] = [
    [{ place: 0.55, people_service: 0.3 }, 'people_service'],
    [{ place: 0.55, people_service: 0.29 }, null],
    [{ place: 0.35, culture_community: 0.1, moon: 0.5 }, 'culture_community'],
    [{ culture_community: 0.1 }, null],
    [{}, null],
  ]
  for (const [probabilities, secondary] of cases) {
    assert.equal(read({ world: { choice: 'place', probabilities } }).secondaryWorld, secondary)
  }
})

test('people are left out only when the answer is sure', () => {
  // 0.5 is sure enough to cut people down to hands, 0.4 is not, and a missing confidence counts as
  // unsure. hero takes nobody away, so 0.1 will do.
  const cases: [choice: string, confidence: number | undefined, level: string][] = [
    ['hands', 0.4, 'supporting'],
    ['hands', 0.5, 'hands'],
    ['hero', 0.1, 'hero'],
    ['none', undefined, 'supporting'],
  ]
  for (const [choice, confidence, level] of cases) {
    const answer = { choice, ...(confidence !== undefined && { confidence }) }
    assert.equal(read({ peopleLevel: answer }).peopleLevel, level)
  }
})

test('missing and unusable answers take defaults and are listed', () => {
  // No answers at all give null, not a brand made of defaults.
  assert.equal(classificationFromAnswers({}, []), null)
  const reading = read({
    world: { choice: 'moon' },
    product_1_howUsed: { choice: 'experienced_in_place' },
    showsChildren: { noul: 0.5 },
    showsAnimals: { noul: 0.49 },
    dept_A: { score: 2.5 },
    dept_B: { score: -1 },
    dept_C: { score: 7 },
    patternObject: { choice: 'tote_bag', probabilities: { apron: 0.2, mug: 0.5, tote_bag: 0.9 } },
  })
  assert.deepEqual(
    [
      reading.world,
      reading.showsChildren,
      reading.showsAnimals,
      reading.productUsage,
      reading.patternObjects,
    ],
    ['people_service', true, false, { 'a.png': 'experienced_in_place' }, ['tote_bag', 'apron']],
  )
  // Scores are rounded and held between 0 and 3: 2.5 gives 3, -1 gives 0 and 7 gives 3.
  assert.deepEqual(reading.departmentScores, { A: 3, B: 0, C: 3 })
  assert.equal(
    reading.defaulted.join(' '),
    'world peopleLevel howUsed dept_D dept_E dept_F dept_G dept_H dept_I dept_J dept_K dept_L dept_M dept_N dept_O dept_P dept_R identityCarrier realism visualWorld typeHeroAllowed isPersonalBrand localFlavour hasDigitalTouchpoint productIsPackaging',
  )
})

test('a wish for pictures is mapped to departments and a number', () => {
  const { request, count } = requestFromAnswers('Two screens', {
    count: { score: 3 },
    dept_F: { score: 3 },
    wantsLogo: { noul: 0.5 },
  })
  // The score for count starts at 0, so 3 means four pictures. Departments without an answer are
  // left out of scores, not set to 0.
  assert.deepEqual([request, count], [{ text: 'Two screens', scores: { F: 3 }, wantsLogo: true }, 4])
  assert.equal(requestFromAnswers('x', {}).count, null)
})
