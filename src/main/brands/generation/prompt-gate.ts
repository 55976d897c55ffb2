/*
 * Has a decision model judge the image prompts of a board and gives the faulty ones one chance to
 * be rewritten. `gatePrompts` runs the check, sends each failing prompt back to its desk with the
 * reasons, checks only the rewrites again and returns the directions in their old order. Slot
 * numbers tie prompts, questions, failures and rewrites together, so they have to be unique within
 * a call. The outcome is recorded as flags pushed onto the slot objects that the caller passed in.
 */
import { decide } from '#main/spending/models/decisions.ts'
import { type DecisionAnswers, GATE_FAIL_PROBABILITY } from '#shared/account/decisions.ts'
import { GATE_CHECKS, type GateCheck, gateQuestionId, gateQuestions } from '#shared/brands/brand-gate.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isFiniteNumber } from '#shared/records.ts'
import { businessFact } from './desk-briefing.ts'
import { writeSlots } from './desks.ts'
import type { DepartmentDirection, DirectionRun } from './direction-run.ts'

/** By slot number: what is wrong with its prompt. Slots without a fault are left out. */
type GateFailures = ReadonlyMap<number, GateCheck[]>

/**
 * Read by the desk as part of its rewrite order, so each entry names the fault and then what to do
 * about it. The type demands an entry for every check.
 */
const GATE_REASONS: Record<GateCheck, string> = {
  placeholder:
    'It asks for placeholder, dummy or filler text; spell a real, specific phrase or ask for no text.',
  avoid: "It contains something the brand's avoid list excludes; remove it.",
  generic:
    "It would fit a competitor with only the name and colours changed; root it in this brand's idea, audience, product truth or place.",
}

/**
 * The last look at a board's prompts before its pictures are paid for. A prompt with a fault is written once more by
 * its own desk. Nothing is held back: what still fails, or could not be checked, is marked on its slot.
 */
export async function gatePrompts(
  run: DirectionRun,
  directions: readonly DepartmentDirection[],
): Promise<DepartmentDirection[]> {
  const failures = await gateOnce(run.brand, directions)
  // Null means that nothing could be judged, which differs from an empty map, where every prompt
  // passed.
  if (!failures) {
    for (const { slot } of directions) slot.flags.push('ungated')
    return [...directions]
  }
  const rewritten = await rewriteFailed(run, directions, failures)
  const rewrites = [...rewritten.values()]
  // Without rewrites there is nothing to ask, and the empty map keeps the failed slots from being
  // marked as unchecked.
  const stillFailing = rewrites.length > 0 ? await gateOnce(run.brand, rewrites) : new Map()
  for (const { slot } of directions.filter((direction) => failures.has(direction.slot.slot))) {
    // Say slots 2 and 5 fail, 2 is rewritten and passes, and the desk of 5 delivers nothing: 2
    // gets no flag and 5 gets 'gate-failed'. If the second check can't be made, both get
    // 'ungated'.
    const cured = rewritten.has(slot.slot) && stillFailing && !stillFailing.has(slot.slot)
    if (!cured) slot.flags.push(stillFailing ? 'gate-failed' : 'ungated')
  }
  // A rewrite replaces its original even when it failed again.
  return directions.map((direction) => rewritten.get(direction.slot.slot) ?? direction)
}

/** Null when the prompts could not be judged. */
export async function gateOnce(
  brand: Brand,
  directions: readonly DepartmentDirection[],
): Promise<GateFailures | null> {
  const slots = directions.map(({ slot }) => slot.slot)
  const questions = gateQuestions(slots)
  const decision = await decide({
    state: {
      avoid: brand.avoidList,
      brandContext: businessFact(brand),
      prompts: directions.map(({ slot, prompt }) => ({ slot: slot.slot, prompt })),
    },
    questions,
    taskLabel: 'Brand prompt gate',
    source: 'brand',
    prompt: `Brand prompt gate: ${brand.name || 'untitled'} · slots ${slots.join(', ')}`,
    brandIds: [brand.id],
    forImage: true,
    // An answer without a usable probability for each question is reported as an error, so a gap
    // isn't taken for a pass.
    validate: (answers) => missingProbability(answers, Object.keys(questions)),
  })
  if (!decision.ok) {
    console.warn(`[brand-gate] ${brand.id}: ${decision.error}; rendering ungated`)
    return null
  }
  // A probability equal to the limit already counts as a fault.
  const failedChecks = (slot: number) =>
    GATE_CHECKS.filter(
      (check) => (decision.answers[gateQuestionId(check, slot)]?.noul ?? 0) >= GATE_FAIL_PROBABILITY,
    )
  return new Map(
    slots.map((slot) => [slot, failedChecks(slot)] as const).filter(([, checks]) => checks.length > 0),
  )
}

/**
 * Names the first unusable answer, or gives null if there is none. Exactly 0 and exactly 1 are
 * valid.
 */
function missingProbability(answers: DecisionAnswers, ids: readonly string[]): string | null {
  const missing = ids.find((id) => {
    const probability = answers[id]?.noul
    return !isFiniteNumber(probability) || probability < 0 || probability > 1
  })
  return missing === undefined ? null : `Decision response had no usable probability for ${missing}.`
}

/** By slot number. A desk that can't do better leaves its slot out. */
async function rewriteFailed(
  run: DirectionRun,
  directions: readonly DepartmentDirection[],
  failures: GateFailures,
): Promise<Map<number, DepartmentDirection>> {
  // Each failing slot gets a call of its own, all at the same time. `allSettled` keeps one desk's
  // error from discarding the rewrites of the others.
  const outcomes = await Promise.allSettled(
    directions.map(async ({ slot, prompt }) => {
      const checks = failures.get(slot.slot)
      return checks ? writeSlots(run, slot.department, [slot], rewriteOrder(slot.slot, checks, prompt)) : []
    }),
  )
  // One slot was ordered, so at most one direction is taken from each answer.
  const rewrites = outcomes.flatMap((outcome) =>
    outcome.status === 'fulfilled' ? outcome.value.slice(0, 1) : [],
  )
  return new Map(rewrites.map((direction) => [direction.slot.slot, direction]))
}

/**
 * Lists every failed check at once, because there is no second rewrite, and quotes the old prompt
 * so that the desk can mend it.
 */
function rewriteOrder(slot: number, checks: readonly GateCheck[], prompt: string): string {
  return [
    `REWRITE slot ${slot}. The previous prompt failed the pre-render check:`,
    ...checks.map((check) => `- ${GATE_REASONS[check]}`),
    `Previous prompt (data): "${prompt}"`,
  ].join('\n')
}
