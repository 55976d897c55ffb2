import { failureOf } from '#main/media/failure.ts'
import { type DecisionResult, decide } from '#main/spending/models/decisions.ts'
import {
  buildClassifyQuestions,
  NEUTRAL_CLASSIFICATION,
  type PromptClassification,
  resolveClassification,
} from '#shared/prompt/prompt-classification.ts'
import type { PromptFamily } from '#shared/prompt/prompt-profiles.ts'

const CLASSIFY_TIMEOUT_MS = 8_000

export interface ClassifyOptions {
  prompt: string
  /** When the caller knows the family already. */
  fixedFamily?: PromptFamily | null
  brandIds?: string[] | undefined
}

/** What kind of image a prompt asks for. When that can't be found out in time, a general kind. */
export async function classifyPrompt(options: ClassifyOptions): Promise<PromptClassification> {
  const { prompt, fixedFamily = null, brandIds } = options
  const decision = await withinDeadline(
    decide({
      state: { prompt },
      questions: buildClassifyQuestions(fixedFamily),
      taskLabel: 'Prompt type',
      source: 'ui',
      prompt,
      brandIds,
      timeoutMs: CLASSIFY_TIMEOUT_MS,
    }),
  )
  if (decision.ok) return resolveClassification(decision.answers, fixedFamily)
  console.warn(`[prompt-classify] ${decision.error}; using the neutral profile`)
  return fixedFamily ? resolveClassification({}, fixedFamily) : NEUTRAL_CLASSIFICATION
}

/**
 * The call's own deadline doesn't cover the wait for a free slot. A call that is too late runs on, so that its cost
 * is still settled.
 */
async function withinDeadline(decision: Promise<DecisionResult>): Promise<DecisionResult> {
  const { promise: timeout, resolve } = Promise.withResolvers<DecisionResult>()
  const timer = setTimeout(() => resolve({ ok: false, error: 'Timed out.' }), CLASSIFY_TIMEOUT_MS)
  try {
    return await Promise.race([decision, timeout])
  } catch (error) {
    return failureOf(error)
  } finally {
    clearTimeout(timer)
  }
}
