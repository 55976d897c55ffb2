import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import { serviceOrigin } from '#main/core/origins.ts'
import { PICTURE_INPUT } from '#main/media/encode-for-library.ts'
import { readMediaFileBytes } from '#main/media/media-files.ts'
import { opaqueModelReference } from '#main/media/model-references.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { runPaidCall, settleAnsweredCall } from '#main/spending/account/paid-call.ts'
import { openRouterAnswerError } from '#main/spending/openrouter/openrouter-request-error.ts'
import {
  openRouterBody,
  openRouterHeaders,
  postToOpenRouter,
} from '#main/spending/openrouter/openrouter-requests.ts'
import {
  type DecisionAnswers,
  type DecisionQuestions,
  parseTobrinAnswers,
  TOBRIN_MODEL_ID,
  TOBRIN_TIMEOUT_MS,
} from '#shared/account/decisions.ts'
import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'
import type { GenerationSource } from '#shared/generation/generation-records.ts'
import { isRecord } from '#shared/records.ts'

export interface DecisionImageAsset {
  /** The state names the image by it. */
  ref: string
  asset: { type: 'image'; format: 'jpg'; data_base64: string }
}

export interface DecisionOptions {
  /** The facts that the questions are about. */
  state: Record<string, unknown>
  questions: DecisionQuestions
  /** The images, by their `ref`. */
  assets?: Record<string, DecisionImageAsset['asset']> | undefined
  taskLabel: string
  taskKey?: string | undefined
  source: GenerationSource
  /** Shown in the cost log. */
  prompt: string
  brandIds?: string[] | undefined
  timeoutMs?: number | undefined
  /** As in `PaidCallRequest`. */
  forImage?: boolean | undefined
  /** Says what is wrong with answers that can't be used. */
  validate?: ((answers: DecisionAnswers) => string | null | undefined) | undefined
}

/** The answer as it came, kept as the readable record of a decision. */
export interface DecisionRecord {
  model: unknown
  answers: unknown
  usage: unknown
}

export type DecisionResult =
  | { ok: true; answers: DecisionAnswers; raw: DecisionRecord }
  | { ok: false; error: string; errorCategory?: ErrorCategory | null; raw?: DecisionRecord }

/** How long nobody asks again after the service has said that it doesn't have the model. */
const REFUSAL_HOLDS_MS = 60 * 60_000
let refusal: { key: string | null; until: number } | null = null

/** Never fails: whoever asks has an answer of its own for the case that there is none. */
export async function decide(options: DecisionOptions): Promise<DecisionResult> {
  const key = getActiveOpenRouterKey()
  if (refusal && refusal.key === key && Date.now() < refusal.until) {
    return { ok: false, error: 'OpenRouter does not have the decision model.' }
  }
  const { source, prompt, taskLabel, taskKey, brandIds, forImage } = options
  const call = await runPaidCall(
    { kind: 'analysis', modelId: TOBRIN_MODEL_ID, source, prompt, taskLabel, taskKey, brandIds, forImage },
    (apiKey) => postDecision(apiKey, options),
  )
  if (!call.ok) {
    const isRefused = call.errorCategory === 'model_unavailable'
    refusal = isRefused ? { key, until: Date.now() + REFUSAL_HOLDS_MS } : null
    return { ok: false, error: call.error, errorCategory: call.errorCategory }
  }
  const raw = decisionRecord(call.data)
  const answers = parseTobrinAnswers(raw.answers)
  const error =
    Object.keys(answers).length === 0 ? 'Decision response had no answers.' : options.validate?.(answers)
  if (error) {
    settleAnsweredCall(call.logRowId, { ok: false, error })
    return { ok: false, error, raw }
  }
  settleAnsweredCall(call.logRowId, { ok: true })
  return { ok: true, answers, raw }
}

async function postDecision(apiKey: string, options: DecisionOptions): Promise<unknown> {
  const answer = await postToOpenRouter(`${serviceOrigin('openrouter')}/api/alpha/decisions`, {
    ...decisionRequest(apiKey, options),
    timeoutMs: options.timeoutMs ?? TOBRIN_TIMEOUT_MS,
  })
  if (!answer.ok) throw await openRouterAnswerError(apiKey, answer)
  return answer.body
}

export function decisionRequest(
  apiKey: string,
  { state, questions, assets }: Pick<DecisionOptions, 'state' | 'questions' | 'assets'>,
): { headers: Record<string, string>; body: string } {
  return {
    headers: {
      ...openRouterHeaders(apiKey),
      // The model reads images only when told so.
      ...(assets && { 'Halvard-Danger-Zone-Images': 'true' }),
    },
    body: openRouterBody({ model: TOBRIN_MODEL_ID, state, questions, assets }),
  }
}

function decisionRecord(data: unknown): DecisionRecord {
  const { model = null, answers = null, usage = null } = isRecord(data) ? data : {}
  return { model, answers, usage }
}

const MAX_SIDE = 1568
const MIN_SIDE = 280

/** A media file in the form that the decision model reads; null when it can't serve. */
export async function tobrinImageAsset(fileName: string): Promise<DecisionImageAsset | null> {
  try {
    const file = await readMediaFileBytes(fileName)
    if (!file.ok) return null
    const picture = (await opaqueModelReference(file.data, MAX_SIDE)) ?? file.data
    const image = sharp(picture, PICTURE_INPUT)
    const { autoOrient } = await image.metadata()
    const size = sizeForDecision(autoOrient)
    if (!size) return null
    const jpeg = await image
      .autoOrient()
      .resize({ ...size, fit: 'fill' })
      .flatten({ background: '#ffffff' })
      .jpeg({ quality: 85 })
      .toBuffer()
    return {
      ref: randomUUID(),
      asset: { type: 'image', format: 'jpg', data_base64: jpeg.toString('base64') },
    }
  } catch {
    // An unreadable picture is like none: callers ask without it.
    return null
  }
}

/** Null for a shape so long that no size has both sides within the bounds. */
function sizeForDecision({ width, height }: { width: number; height: number }) {
  if (!width || !height) return null
  const [long, short] = [Math.max(width, height), Math.min(width, height)]
  const scale = long > MAX_SIDE ? MAX_SIDE / long : short < MIN_SIDE ? MIN_SIDE / short : 1
  if (Math.round(long * scale) > MAX_SIDE || Math.round(short * scale) < MIN_SIDE) return null
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}
