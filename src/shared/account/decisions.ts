import decisionModel from '../maker/decision-model.json' with { type: 'json' }
import { isRecord } from '../records.ts'

/** The maker's own model for choices, scales and yes/no questions. It isn't in the catalogue. */
export const TOBRIN_MODEL_ID = decisionModel.id
export const TOBRIN_TIMEOUT_MS = 8_000

/** A yes/no check counts as failed from this probability of yes on. */
export const GATE_FAIL_PROBABILITY = 0.7

/** One question to the decision model. Its instructions name the fields of the state that they are about. */
export type DecisionQuestion = ChoiceQuestion | ScoreQuestion | YesNoQuestion

export interface ChoiceQuestion {
  type: 'choice'
  instructions: string
  /** Each option with a description of when it applies. */
  criteria: Record<string, string>
}

export interface ScoreQuestion {
  type: 'score'
  instructions: string
  /** The levels of the scale, lowest first. */
  criteria: readonly string[]
}

/** Asked as the probability of `true`. */
export interface YesNoQuestion {
  type: 'noul'
  instructions: string
  criteria: { true: string; false: string }
}

export function yesOrNo(instructions: string, yes: string, no: string): YesNoQuestion {
  return { type: 'noul', instructions, criteria: { true: yes, false: no } }
}

/** Each field is there only when the model gave it. */
export interface DecisionAnswer {
  choice?: string
  confidence?: number
  probabilities?: Record<string, number>
  /** The probability of `true`. */
  noul?: number
  /** The level on the scale, 0 for the first; it may lie between two. */
  score?: number
}

export type DecisionQuestions = Record<string, DecisionQuestion>
export type DecisionAnswers = Record<string, DecisionAnswer>

export function parseTobrinAnswers(received: unknown): DecisionAnswers {
  if (!isRecord(received)) return {}
  const entries = Object.entries(received).flatMap(([id, answer]) =>
    isRecord(answer) ? [[id, readAnswer(answer)] as const] : [],
  )
  return Object.fromEntries(entries)
}

function readAnswer(received: Record<string, unknown>): DecisionAnswer {
  const { choice, confidence, probabilities } = received
  const noul = firstNumber(received['noul'], received['probability'])
  const score = firstNumber(received['score'], received['position'])
  return {
    ...(typeof choice === 'string' && { choice }),
    ...(typeof confidence === 'number' && { confidence }),
    ...(isRecord(probabilities) && { probabilities: onlyNumbers(probabilities) }),
    ...(noul !== undefined && { noul }),
    ...(score !== undefined && { score }),
  }
}

function firstNumber(...values: unknown[]): number | undefined {
  return values.find((value) => typeof value === 'number')
}

function onlyNumbers(values: Record<string, unknown>): Record<string, number> {
  const numbers = Object.entries(values).filter(
    (entry): entry is [string, number] => typeof entry[1] === 'number',
  )
  return Object.fromEntries(numbers)
}
