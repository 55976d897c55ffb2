/*
 * Turns raw answers, looked up by question id, into a checked classification of a brand or into a
 * request for pictures. Choices are matched against known words, `noul` values are cut at a
 * threshold and scores become whole levels. `classificationFromAnswers` also notes the id of each
 * reading that gave nothing usable, while `requestFromAnswers` keeps no such list.
 */
import { SCORED_DEPARTMENTS } from './brand-departments.ts'
import {
  AXIS_DEFAULTS,
  type BoardRequest,
  BRAND_WORLD_KEYS,
  type BrandClassification,
  type BrandWorldKey,
  HOW_USED,
  IDENTITY_CARRIER,
  PEOPLE_LEVEL,
  REALISM,
  VISUAL_WORLD,
} from './brand-plan.ts'
import { departmentQuestionId, productQuestionId } from './brand-questions.ts'
import type { DecisionAnswer, DecisionAnswers } from '#shared/account/decisions.ts'
import { patternObject } from './patterns/pattern-objects.ts'

/** A runner-up at least this likely blends into the brand's world. */
export const WORLD_BLEND_THRESHOLD = 0.3
/** Below this the chosen world is a guess, and the runner-up has a say too. */
export const WORLD_LOW_CONFIDENCE = 0.4
/** Below this nobody should be left out of the pictures. */
export const PEOPLE_LOW_CONFIDENCE = 0.5
/**
 * Inclusive: exactly 0.5 is a yes.
 */
const YES = 0.5
const PATTERN_OBJECTS_MAX = 2
const HIGHEST_SCORE = 3

/** What is missing or unusable takes a default and is listed; without any answers there is no classification. */
export function classificationFromAnswers(
  answers: DecisionAnswers,
  products: readonly { id: number; fileName: string }[],
): BrandClassification | null {
  if (Object.keys(answers).length === 0) return null
  const defaulted: string[] = []
  // Passes the value through and notes a missing one as a side effect, so a question should go
  // through here once or its id is listed twice.
  const usable = <T>(id: string, value: T | undefined): T | undefined => {
    if (value === undefined) defaulted.push(id)
    return value
  }
  const word = <T extends string>(id: string, words: readonly T[]): T | undefined =>
    usable(
      id,
      words.find((known) => known === answers[id]?.choice),
    )
  // A missing answer counts as 0, so as a no, and is listed.
  const fact = (id: string) => (usable(id, answers[id]?.noul) ?? 0) >= YES

  // The defaults are listed in the order of these readings.
  const world = word('world', BRAND_WORLD_KEYS) ?? AXIS_DEFAULTS.world
  const worldProbabilities = readWorldProbabilities(answers['world'])
  const peopleLevel = word('peopleLevel', PEOPLE_LEVEL) ?? AXIS_DEFAULTS.peopleLevel
  const peopleConfidence = answers['peopleLevel']?.confidence ?? 0
  // A level of none with confidence 0.4, or with no confidence given, becomes supporting; at 0.5
  // it stays. This change isn't listed in `defaulted`.
  const unsure =
    peopleConfidence < PEOPLE_LOW_CONFIDENCE && (peopleLevel === 'none' || peopleLevel === 'hands')
  return {
    world,
    secondaryWorld: findSecondaryWorld(world, worldProbabilities),
    worldProbabilities,
    peopleLevel: unsure ? 'supporting' : peopleLevel,
    peopleConfidence,
    howUsed: word('howUsed', HOW_USED) ?? AXIS_DEFAULTS.howUsed,
    productUsage: entriesOf(
      products.map(({ id, fileName }) => [fileName, word(productQuestionId(id), HOW_USED)]),
    ),
    departmentScores: entriesOf(
      SCORED_DEPARTMENTS.map((code) => {
        // A missing score is left out and not set to 0, because `weighScores` bans a department
        // that has 0.
        const id = departmentQuestionId(code)
        return [code, usable(id, scorePosition(answers[id], HIGHEST_SCORE))]
      }),
    ),
    ...(answers['patternObject'] && { patternObjects: readPatternObjects(answers['patternObject']) }),
    identityCarrier: word('identityCarrier', IDENTITY_CARRIER) ?? AXIS_DEFAULTS.identityCarrier,
    realism: word('realism', REALISM) ?? AXIS_DEFAULTS.realism,
    visualWorld: word('visualWorld', VISUAL_WORLD) ?? AXIS_DEFAULTS.visualWorld,
    showsChildren: fact('showsChildren'),
    typeHeroAllowed: fact('typeHeroAllowed'),
    isPersonalBrand: fact('isPersonalBrand'),
    localFlavour: fact('localFlavour'),
    hasDigitalTouchpoint: fact('hasDigitalTouchpoint'),
    showsAnimals: fact('showsAnimals'),
    productIsPackaging: fact('productIsPackaging'),
    defaulted,
  }
}

/** A user's wish, and how many pictures it asks for when it says so. */
export function requestFromAnswers(
  text: string,
  answers: DecisionAnswers,
): { request: BoardRequest; count: number | null } {
  const scores = entriesOf(
    SCORED_DEPARTMENTS.map((code) => [
      code,
      scorePosition(answers[departmentQuestionId(code)], HIGHEST_SCORE),
    ]),
  )
  // The levels 0 to 3 stand for one to four pictures: 1.6 rounds to level 2, which means 3.
  const count = scorePosition(answers['count'], HIGHEST_SCORE)
  const wantsLogo = (answers['wantsLogo']?.noul ?? 0) >= YES
  return { request: { text, scores, wantsLogo }, count: count === undefined ? null : count + 1 }
}

/** The chosen object first, then the others from the most likely on. */
export function readPatternObjects({ choice, probabilities = {} }: DecisionAnswer): string[] {
  const likely = Object.entries(probabilities).toSorted(([, a], [, b]) => b - a)
  const ids = [choice, ...likely.map(([id]) => id)].filter((id) => id !== undefined)
  // Unknown ids go before the cut, so they take up no place. If choice is b and the likelihoods
  // are a 0.5, b 0.4 and c 0.1, all known, the result is b, a.
  return [...new Set(ids)].filter((id) => patternObject(id)).slice(0, PATTERN_OBJECTS_MAX)
}

function readWorldProbabilities(
  answer: DecisionAnswer | undefined,
): BrandClassification['worldProbabilities'] {
  const { probabilities = {} } = answer ?? {}
  return Object.fromEntries(Object.entries(probabilities).filter(([key]) => isWorld(key)))
}

function isWorld(key: string): key is BrandWorldKey {
  return BRAND_WORLD_KEYS.some((world) => world === key)
}

function findSecondaryWorld(
  world: BrandWorldKey,
  probabilities: BrandClassification['worldProbabilities'],
): BrandWorldKey | null {
  const [runnerUp] = Object.entries(probabilities)
    .filter(([key]) => key !== world)
    .toSorted(([, a], [, b]) => b - a)
  // There is no runner-up when no other world has a likelihood. The key is checked again because
  // `Object.entries` types it as a plain string.
  if (!runnerUp || !isWorld(runnerUp[0])) return null
  // A runner-up of 0.3 beside 0.6 blends and 0.2 beside 0.6 doesn't, but 0.2 beside 0.35 does, as
  // the chosen world is below 0.4. If the chosen world has no likelihood it counts as 1, so only
  // the first test can blend.
  const blends = runnerUp[1] >= WORLD_BLEND_THRESHOLD || (probabilities[world] ?? 1) < WORLD_LOW_CONFIDENCE
  return blends ? runnerUp[0] : null
}

/** The nearest level of a scale, 0 for the first. */
function scorePosition(answer: DecisionAnswer | undefined, highest: number): number | undefined {
  const score = answer?.score
  if (score === undefined || !Number.isFinite(score)) return undefined
  // Rounded, then held to the scale: with a highest level of 3, 2.5 and 3.7 both give 3, and -1
  // gives 0.
  return Math.min(highest, Math.max(0, Math.round(score)))
}

/** Without those that have no value. */
function entriesOf<Key extends string, T>(
  entries: readonly (readonly [Key, T | undefined])[],
): Partial<Record<Key, T>> {
  // Tests for undefined and not for falsy values, since a score of 0 has to survive.
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as Partial<Record<Key, T>>
}
