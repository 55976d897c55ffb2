/*
 * Checks the written scene prompts before they are rendered and has the failing ones rewritten in
 * a single pass. `gateScenes` gets a map from slot number to failed checks, sends just those slots
 * back to `writeScenes` with the reasons and the earlier prompts, and puts the results in place.
 * Questions and answers are tied together by ids made of check and slot number, so the code that
 * builds the questions and the code that reads the answers must agree on them. When the check
 * gives no answer or the rewrite fails, the drafts go on as they were.
 */
import { failureOf } from '#main/media/failure.ts'
import { decide } from '#main/spending/models/decisions.ts'
import { type DecisionQuestions, GATE_FAIL_PROBABILITY } from '#shared/account/decisions.ts'
import type { MockupDecision, MockupFacts, MockupSlot } from '#shared/generation/mockup-plan.ts'
import { brandsOf, type MockupAnalysis } from './mockup-analyzer.ts'
import { type MockupScene, writeScenes } from './mockup-scenes.ts'

const GATE_TIMEOUT_MS = 10_000

/**
 * These names are the first half of the question ids and the keys of the reasons. A new check also
 * needs a question in `slotQuestions`, or it can never fail.
 */
const MOCKUP_GATE_CHECKS = ['alters', 'small', 'stock'] as const
type GateCheck = (typeof MOCKUP_GATE_CHECKS)[number]

/** What the writer is told about a scene that failed. */
const MOCKUP_GATE_REASONS: Record<GateCheck, string> = {
  alters:
    'It asks to change, crop, recolour or redraw the reference, or to add text or logos; leave the reference as it is.',
  small:
    'The reference would end up small, distant, cut off or hidden; bring it forward as the clear subject.',
  stock:
    'It is a generic stock set (gallery wall, plinth, cyclorama, floating object) or leans on mood words; name a concrete place, material and light.',
}

/** Scenes that would waste a paid image are written anew, once. Nothing here stops the analysis. */
export async function gateScenes(
  analysis: MockupAnalysis,
  facts: MockupFacts,
  decision: MockupDecision,
  plan: readonly MockupSlot[],
  brandWorld: string,
  scenes: readonly MockupScene[],
): Promise<readonly MockupScene[]> {
  const failures = await gateMockupScenesOnce(analysis, plan, scenes)
  if (failures.size === 0) return scenes
  const failing = plan.filter(({ slot }) => failures.has(slot))
  try {
    const reasons = rewriteText(failures, scenes)
    const rewritten = await writeScenes(analysis, facts, decision, failing, brandWorld, reasons)
    // Merged by slot number, so the order and the untouched scenes stay. With scenes 1, 2, 3 and
    // only 2 failing, the result is old 1, new 2, old 3. The new text isn't checked again.
    return scenes.map((scene) => rewritten.find(({ slot }) => slot === scene.slot) ?? scene)
  } catch (error) {
    console.warn('[mockup-gate] rewrite failed; keeping the first draft:', failureOf(error).error)
    return scenes
  }
}

/** The failed checks of each slot that has any. */
export async function gateMockupScenesOnce(
  analysis: MockupAnalysis,
  plan: readonly MockupSlot[],
  scenes: readonly MockupScene[],
): Promise<Map<number, GateCheck[]>> {
  // A planned slot without a scene gets no questions, as there is no prompt to judge.
  const slots = plan.filter(({ slot }) => scenes.some((scene) => scene.slot === slot))
  const questions = mockupGateQuestions(slots)
  const decision = await decide({
    state: { prompts: scenes.map(({ slot, prompt }) => ({ slot, prompt })) },
    questions,
    taskLabel: 'Mockup prompt gate',
    source: 'ui',
    prompt: `Mockup prompt gate · slots ${slots.map(({ slot }) => slot).join(', ')}`,
    brandIds: brandsOf(analysis),
    timeoutMs: GATE_TIMEOUT_MS,
  })
  if (!decision.ok) {
    console.warn(`[mockup-gate] ${decision.error}; rendering ungated`)
    return new Map()
  }
  // An id that was never asked, such as `small_3` when slot 3 is a detail, can't fail, and a
  // missing answer counts as 0. A value equal to the threshold already fails.
  const fails = (id: string) =>
    Object.hasOwn(questions, id) && (decision.answers[id]?.noul ?? 0) >= GATE_FAIL_PROBABILITY
  const checked = slots.map(
    ({ slot }) => [slot, MOCKUP_GATE_CHECKS.filter((check) => fails(`${check}_${slot}`))] as const,
  )
  // Slots that passed are left out, so an empty map tells `gateScenes` that nothing needs a
  // rewrite.
  return new Map(checked.filter(([, failed]) => failed.length > 0))
}

export function mockupGateQuestions(slots: readonly MockupSlot[]): DecisionQuestions {
  // The slot number in the ids keeps the merged records from overwriting each other; no slots give
  // `{}`.
  return Object.assign({}, ...slots.map(slotQuestions))
}

function slotQuestions({ slot, kind }: MockupSlot): DecisionQuestions {
  const phrase = `the prompt for slot ${slot} in \`prompts\``
  return {
    [`alters_${slot}`]: {
      type: 'noul',
      instructions: `Does ${phrase} change the reference itself?`,
      criteria: {
        true: `${phrase} asks to recolour, crop, redraw, restyle or extend the reference, or adds text, logos or signage copy to the scene.`,
        false: 'The prompt only builds a scene around the reference and adds no text or logos.',
      },
    },
    // A close crop shows only part of the reference on purpose.
    ...(kind !== 'detail' && {
      [`small_${slot}`]: {
        type: 'noul',
        instructions: `Would the reference be hard to see in ${phrase}?`,
        criteria: {
          true: 'The reference would be small, far away, cut off, hidden behind people or objects, or lost in a busy scene.',
          false: 'The reference is large and clearly the subject of the frame.',
        },
      },
    }),
    [`stock_${slot}`]: {
      type: 'noul',
      instructions: `Is ${phrase} a generic stock mockup?`,
      criteria: {
        true: `${phrase} uses a gallery wall with spotlights, a concrete plinth, a seamless cyclorama or a floating object, or describes the set with words like premium, clean, minimal or elegant instead of a concrete place.`,
        false: 'The prompt names a concrete place, materials and light that fit the reference.',
      },
    },
  }
}

function rewriteText(failures: Map<number, GateCheck[]>, scenes: readonly MockupScene[]): string {
  const entries = [...failures].map(([slot, checks]) => {
    const reasons = checks.map((check) => `  - ${MOCKUP_GATE_REASONS[check]}`).join('\n')
    // The earlier prompt goes along, marked as data, so that the writer sees what it has to
    // change.
    const previous = scenes.find((scene) => scene.slot === slot)?.prompt ?? ''
    return `slot ${slot} failed the pre-render check:\n${reasons}\n  Previous prompt (data): "${previous}"`
  })
  return `REWRITE:\n${entries.join('\n')}`
}
