/*
 * Prepares the questions that sort a user's prompt by image family, by type within the family and
 * by three yes-or-no flags, and judges the answers. `buildClassifyQuestions` makes the questions,
 * and `resolveClassification` turns the answers to them into one classification. Both need the
 * same `fixedFamily`, since it decides which questions exist and which answers are read. Doubt
 * gives a broader result instead of an error: a weak type falls back to its family's general
 * profile, and a weak family to the neutral one.
 */
import type {
  ChoiceQuestion,
  DecisionAnswer,
  DecisionAnswers,
  DecisionQuestions,
} from '#shared/account/decisions.ts'
import {
  FAMILIES,
  generalProfile,
  getPromptProfile,
  NEUTRAL_PROFILE,
  TYPE_CRITERIA,
  type PromptFamily,
  type PromptProfile,
} from './prompt-profiles.ts'
import { numberWithin } from '../records.ts'

/** For accepting a family, and for accepting a type within it. */
export const MIN_CONFIDENCE = 0.65
/** How far the chosen type must lead the next one. */
export const MIN_MARGIN = 0.15

export interface PromptFlags {
  hasText: boolean
  hasPeople: boolean
  hasProduct: boolean
}

/**
 * `family` is null when none was accepted, and `profile` is then the neutral one. `confidence` can
 * still be above 0 in that case: a family answered with 0.5 is refused, but the 0.5 is kept.
 */
export interface PromptClassification {
  profile: PromptProfile
  family: PromptFamily | null
  flags: PromptFlags
  confidence: number
}

export const NEUTRAL_CLASSIFICATION: PromptClassification = {
  profile: NEUTRAL_PROFILE,
  family: null,
  flags: { hasText: false, hasPeople: false, hasProduct: false },
  confidence: 0,
}

const FAMILY_QUESTION: ChoiceQuestion = {
  type: 'choice',
  instructions:
    'Read the original user request in state.prompt and identify its requested image medium or deliverable. Classify the medium rather than assuming it from the subject; leave genuinely unresolved media unspecified.',
  criteria: {
    photo:
      'A photograph or explicitly photographic image, including portrait, product and editorial photography.',
    illustration: 'A drawn, painted, inked, vector-illustrated or pixel-art image.',
    render: 'A three-dimensional render, CGI image, architectural visualisation or isometric scene.',
    graphic: 'A designed layout, poster, logo, typography, infographic, interface or repeat pattern.',
    unspecified: 'No medium is established, or mixed media has no clear dominant family.',
  },
}

/**
 * These keys are the ones `resolveClassification` reads back, so a key renamed here must be
 * renamed there too.
 */
const FLAG_QUESTIONS: DecisionQuestions = {
  hasText: {
    type: 'noul',
    instructions:
      'Read state.prompt and estimate whether visible text is requested inside the image, including signs, labels and numerals. Distinguish literal image text from descriptive quotes or instructions that forbid text.',
    criteria: {
      true: 'Visible lettering, numerals, a sign, label or literal copy is requested.',
      false: 'No visible text is requested, or the user explicitly requests an image without text.',
    },
  },
  hasPeople: {
    type: 'noul',
    instructions:
      'Read state.prompt and estimate whether the image includes people or human body parts, including illustrated people and hands. An audience or customer mentioned as context alone does not establish a visible person.',
    criteria: {
      true: 'One or more people or visible human body parts are included.',
      false: 'No people or human body parts are included.',
    },
  },
  hasProduct: {
    type: 'noul',
    instructions:
      'Read state.prompt and estimate whether a product is a meaningful subject whose identity, geometry, packaging or use matters. Distinguish a featured product from an incidental background prop.',
    criteria: {
      true: 'A recognisable product, its packaging or its use is a meaningful subject.',
      false: 'No featured product is requested; objects are only incidental props or scenery.',
    },
  },
}

/** The types of every family are asked at once, so that one call answers whichever family wins. */
export function buildClassifyQuestions(fixedFamily: PromptFamily | null = null): DecisionQuestions {
  // The key `type_` plus the family is how `resolveClassification` finds the answer again.
  const types = (fixedFamily ? [fixedFamily] : FAMILIES).map(
    (family) => [`type_${family}`, typeQuestion(family, fixedFamily !== null)] as const,
  )
  // A fixed family leaves no family to ask for, so that question is left out. The flags are asked
  // in both cases.
  return {
    ...(!fixedFamily && { family: FAMILY_QUESTION }),
    ...Object.fromEntries(types),
    ...FLAG_QUESTIONS,
  }
}

export function resolveClassification(
  answers: DecisionAnswers,
  fixedFamily: PromptFamily | null = null,
): PromptClassification {
  // Flags are judged before the family, because they are returned even when no family is accepted.
  const flags = {
    hasText: isLikely(answers['hasText']),
    hasPeople: isLikely(answers['hasPeople']),
    hasProduct: isLikely(answers['hasProduct']),
  }
  // A fixed family counts as certain, so the minimum taken below is then simply the confidence in
  // the type.
  const familyConfidence = fixedFamily ? 1 : confidence(answers['family'])
  // A choice that isn't in `FAMILIES` finds nothing and ends in the neutral result, however
  // confident the answer is.
  const family = fixedFamily ?? FAMILIES.find((candidate) => candidate === answers['family']?.choice)
  if (!family || familyConfidence < MIN_CONFIDENCE) {
    return { profile: NEUTRAL_PROFILE, family: null, flags, confidence: familyConfidence }
  }
  const type = answers[`type_${family}`]
  // The weaker of the two steps sets the overall confidence. With 0.9 for the family and 0.6 for
  // the type, the type misses 0.65, so the family's general profile is used and the confidence is
  // 0.6.
  return {
    profile: chosenProfile(type, family) ?? generalProfile(family),
    family,
    flags,
    confidence: Math.min(familyConfidence, confidence(type)),
  }
}

/** Whether the answer's own probabilities leave its choice in doubt. Without any, its confidence alone decides. */
export function ambiguous(answer: DecisionAnswer, criteria: Record<string, string>): boolean {
  // Options that were never offered and values outside 0 to 1 are dropped first, so that they
  // can't pose as the leader or the runner-up.
  const [first, second] = Object.entries(answer.probabilities ?? {})
    .filter(([option, value]) => Object.hasOwn(criteria, option) && value >= 0 && value <= 1)
    .toSorted(([, a], [, b]) => b - a)
  if (!first) return false
  // Probabilities that favour another option contradict the choice, whatever the distance between
  // them.
  if (first[0] !== answer.choice) return true
  // 0.6 - 0.45 comes out a hair below 0.15.
  return second !== undefined && first[1] - second[1] < MIN_MARGIN - Number.EPSILON
}

export function confidence(answer: DecisionAnswer | undefined): number {
  // A stated confidence wins, even one of 0, because `??` passes over only null and undefined.
  // Otherwise the probability of the chosen option stands in for it.
  return probability(answer?.confidence ?? answer?.probabilities?.[answer.choice ?? ''])
}

export function probability(value: unknown): number {
  return numberWithin(value, 0, 0, 1)
}

/**
 * Null means that the type isn't settled, and the caller then takes the family's general profile.
 */
function chosenProfile(answer: DecisionAnswer | undefined, family: PromptFamily): PromptProfile | null {
  if (!answer?.choice || confidence(answer) < MIN_CONFIDENCE) return null
  if (ambiguous(answer, TYPE_CRITERIA[family])) return null
  const profile = getPromptProfile(answer.choice)
  // The profile is looked up by the choice alone, so its family is checked to keep out a type that
  // belongs to another one.
  return profile?.family === family ? profile : null
}

function typeQuestion(family: PromptFamily, fixed: boolean): ChoiceQuestion {
  const scope = fixed
    ? 'The style fixes this family; classify within it even if the requested deliverable or wording suggests another medium.'
    : 'Evaluate only within this family.'
  return {
    type: 'choice',
    instructions: `Read state.prompt and select its most specific supported subtype within the ${family} family. ${scope} Prefer an explicit technique or projection over a generic subject or purpose; choose unspecified when the request does not establish a listed subtype.`,
    criteria: { ...TYPE_CRITERIA[family] },
  }
}

function isLikely(answer: DecisionAnswer | undefined): boolean {
  // A flag needs only even odds, unlike the 0.65 asked of a family or a type.
  return probability(answer?.noul) >= 0.5
}
