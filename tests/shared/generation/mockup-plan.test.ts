/*
 * Follows a mockup from a classifier's answers to the shots and the wording of their prompts.
 * Facts about the image give a fallback decision, resolveMockupDecision lays usable answers over
 * it, and planMockup turns the result into three shots. mockupFidelity then words what a scene may
 * do to the image, depending on the source and the kind of shot. Unknown names and odd numbers
 * must not get past the decision, since the later steps build on it.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { CARRIERS } from '#shared/generation/mockup-carriers.ts'
import {
  fallbackDecision,
  MOCKUP_SOURCES,
  mockupFidelity,
  planMockup,
  resolveMockupDecision,
} from '#shared/generation/mockup-plan.ts'

/**
 * Facts for an image with nothing special about it; tests spread it and change only what they are
 * about.
 */
const FLAT = { sourceGuess: 'artwork', physical: false, textAmount: 'none' }

/**
 * Flattens each shot into one string, so that a whole plan compares as a short list. Without
 * carrier probabilities, the plan rests on the source alone.
 */
function plan(source: string, carriers: Record<string, number> = {}): string[] {
  const answers = { source: { choice: source }, carrier: { probabilities: carriers } }
  return planMockup(resolveMockupDecision(answers, FLAT)).map(
    ({ slot, carrier, kind, aspectRatio }) => `${slot} ${carrier} ${kind} ${aspectRatio}`,
  )
}

test('every kind of image gets three different shots', () => {
  // The set has size 3 only if planMockup returns three entries that differ.
  for (const source of MOCKUP_SOURCES) assert.equal(new Set(plan(source)).size, 3, source)
  // Probable carriers take the early slots and the source's own carriers fill the rest. With
  // textile at 0.9, an artwork opens on textile and goes on with wall_print and street_poster. The
  // aspect ratio depends on the carrier too: a hero is 3:2 on a shop_sign but 4:5 on a book.
  const cases: [source: string, carriers: Record<string, number>, slots: string[]][] = [
    [
      'logo',
      { cup: 0.5, shop_sign: 0.5 },
      ['1 shop_sign hero 3:2', '2 cup in_use 4:5', '3 card_paper in_place 3:2'],
    ],
    ['cover', {}, ['1 book hero 4:5', '2 book in_use 4:5', '3 book in_place 3:2']],
    ['object', {}, ['1 product hero 4:5', '2 product in_use 4:5', '3 product in_place 3:2']],
    [
      'artwork',
      { textile: 0.9 },
      ['1 textile hero 4:5', '2 wall_print in_use 4:5', '3 street_poster in_place 3:2'],
    ],
  ]
  for (const [source, carriers, slots] of cases) assert.deepEqual(plan(source, carriers), slots)
})

test('answers that make no sense leave the facts standing', () => {
  // A known guess stands even for a physical thing. Only an unknown one, such as poster, is
  // settled by the physical flag.
  const sources: [guess: string, physical: boolean, source: string][] = [
    ['poster', false, 'artwork'],
    ['poster', true, 'object'],
    ['logo', true, 'logo'],
  ]
  for (const [sourceGuess, physical, source] of sources) {
    assert.equal(fallbackDecision({ ...FLAT, sourceGuess, physical }).source, source)
  }
  const facts = { ...FLAT, textAmount: 'lines' }
  // Scores are rounded and then held between 0 and 3: 2.6 becomes 3, -1 becomes 0 and 9 becomes 3.
  // Without a score, the text amount decides, and lines stands for 2.
  const risks: [score: number | undefined, risk: number][] = [
    [2.6, 3],
    [-1, 0],
    [9, 3],
    [undefined, 2],
  ]
  for (const [score, risk] of risks) {
    const answers = { textRisk: score === undefined ? {} : { score }, source: { choice: 'billboard' } }
    const decision = resolveMockupDecision(answers, facts)
    assert.deepEqual([decision.textRisk, decision.source, decision.register], [risk, 'artwork', 'calm'])
  }
  // An unknown text amount counts as no risk.
  assert.equal(fallbackDecision({ ...FLAT, textAmount: 'plenty' }).textRisk, 0)
})

test('a carrier that was chosen without a probability comes first', () => {
  const { carrierProbabilities } = resolveMockupDecision(
    { carrier: { choice: 'tote', probabilities: { product: 0.2, moon: 0.9 } } },
    FLAT,
  )
  // The bare choice gets probability 1, which puts it ahead of product at 0.2. The unknown moon is
  // dropped despite its 0.9.
  assert.deepEqual(carrierProbabilities, { tote: 1, product: 0.2 })
})

test('a scene is told what may happen to the image', () => {
  const decision = (source: string, textAmount = 'none') =>
    fallbackDecision({ sourceGuess: source, physical: false, textAmount })
  const screen = mockupFidelity(decision('screen'), 'hero')
  // The patterns also fix the order of the sentences. A dot doesn't match a line break, so the
  // parts joined by .* have to stay on one line.
  assert.match(screen, /^REFERENCE FIDELITY: the attached image is the artwork to apply\./)
  assert.match(screen, /it looks\. The applied artwork itself is never cropped\. Add no other text/)
  assert.match(
    mockupFidelity(decision('pattern')),
    /extending it\. It may repeat .* scale\. Only perspective/,
  )
  assert.match(mockupFidelity(decision('flat_pack', 'dense')), /bleed lines\. The applied .* Every letter/)
  const closeUp = mockupFidelity(decision('object'), 'detail')
  assert.match(closeUp, /shows the exact product\..* The camera may frame only part of it/)
  // The permission to frame only a part belongs to the detail shot and must not leak into the
  // hero.
  assert.doesNotMatch(mockupFidelity(decision('object'), 'hero'), /cropped|only part/)
})

test('every shot has a brief of its own', () => {
  const briefs = Object.values(CARRIERS).flatMap(({ shots }) =>
    Object.values(shots).map(({ brief }) => brief),
  )
  // Two shots sharing a brief would lower this count. Adding or removing a shot changes it as
  // well, so the number has to move along with CARRIERS.
  assert.equal(new Set(briefs).size, 59)
})
