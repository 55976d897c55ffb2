/*
 * Gets a text from a language model by walking a planned list of attempts, each a model with web
 * search on or off, until one brings text. The attempts run one after the other as separate paid
 * calls that share an order id and are numbered from 1. A failed call or an empty reply leads to
 * the next attempt, unless the failure is of a kind that ends the walk. When no attempt is left,
 * the last failure is thrown.
 */
import { randomUUID } from 'node:crypto'
import { type ChatTier, listTierModelIds } from '#main/core/maker/model-tiers.ts'
import { PaidCallError } from '#main/core/paid-call-error.ts'
import { type PaidCallResult, runPaidCall, settleAnsweredCall } from '#main/spending/account/paid-call.ts'
import {
  type ChatCompletionOptions,
  type ChatCompletionResult,
  runChatCompletion,
} from '#main/spending/openrouter/chat-completion.ts'
import { isAccountFailure } from '#shared/account/openrouter-errors.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import type { GenerationSource } from '#shared/generation/generation-records.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'

export interface BrandTextOptions extends Omit<ChatCompletionOptions, 'apiKey' | 'modelId' | 'web'> {
  /** The chain of models to walk. */
  tier?: ChatTier | undefined
  /** Only this model, once and without web search. */
  modelId?: string | undefined
  /**
   * Has no effect on a pinned `modelId`, and is set aside for the tier's own chain when it would
   * leave none of its models.
   */
  excludeModelIds?: readonly string[] | undefined
  /** Each model first gets the chance to search the web. */
  preferWeb?: boolean | undefined
  source?: GenerationSource | undefined
  /** Shown in the cost log instead of the user text. */
  logPrompt?: string | undefined
  recipeTitle?: string | null | undefined
  taskKey?: string | null | undefined
  taskLabel?: string | null | undefined
  /** As in `PaidCallRequest`. */
  forImage?: boolean | undefined
}

export interface BrandTextResult extends ChatCompletionResult {
  content: string
  /** The model that answered. */
  modelId: string
  logRowId: string
  orderId: string
}

interface Attempt {
  modelId: string
  web: boolean
}

/** Asks one model after the other until one answers. Each attempt is a paid call of the same order. */
export async function runBrandTextCompletion(options: BrandTextOptions): Promise<BrandTextResult> {
  const orderId = randomUUID()
  // Thrown as it is only when the plan holds no attempt; otherwise a later failure takes its
  // place.
  let lastFailure: Error = failure('errors.brand.textFailed')
  for (const [index, attempt] of planAttempts(options).entries()) {
    const { call, completion } = await runAttempt(options, attempt, { orderId, attempt: index + 1 })
    if (!call.ok) {
      lastFailure = new PaidCallError(call)
      if (endsTheWalk(call)) throw lastFailure
      console.warn(
        '[brand-text]',
        attempt.modelId,
        attempt.web ? 'with web search' : 'without web search',
        call.error,
      )
      continue
    }
    const { logRowId } = call
    // The call itself went through, so its log row is settled in either case: as a success with
    // text, as a failure without. Leaving the loop before that would leave the row open.
    if (completion?.content != null) {
      settleAnsweredCall(logRowId, { ok: true })
      return { ...completion, content: completion.content, modelId: attempt.modelId, logRowId, orderId }
    }
    lastFailure = new Error(emptyAnswerError(completion))
    settleAnsweredCall(logRowId, { ok: false, error: lastFailure.message })
  }
  throw lastFailure
}

/** Every model with and without web search, at last the first fast model. */
export function planAttempts(options: BrandTextOptions): Attempt[] {
  // An id of blanks only counts as none, and the tier is walked instead.
  const pinned = options.modelId?.trim()
  if (pinned) return [{ modelId: pinned, web: false }]
  const { tier = 'tier_concept', excludeModelIds = [], preferWeb = true } = options
  const chain = listTierModelIds(tier)
  const allowed = chain.filter((id) => !excludeModelIds.includes(id))
  const models = allowed.length > 0 ? allowed : chain
  // The fast tier needs no last resort from itself, as its chain already holds that model.
  const [lastResort] = tier === 'tier_fast' ? [] : listTierModelIds('tier_fast')
  if (lastResort && !excludeModelIds.includes(lastResort)) models.push(lastResort)
  // The set keeps the first place of a model that comes up twice, so a last resort that is already
  // in the chain isn't asked again. Models A and B with last resort C give six attempts: A with
  // search, A without, then B and C likewise. Without `preferWeb` there are three.
  return [...new Set(models)].flatMap((modelId) =>
    (preferWeb ? [true, false] : [false]).map((web) => ({ modelId, web })),
  )
}

async function runAttempt(
  options: BrandTextOptions,
  { modelId, web }: Attempt,
  order: { orderId: string; attempt: number },
): Promise<{ call: PaidCallResult; completion: ChatCompletionResult | null }> {
  // Filled from inside the callback, because `runPaidCall` hands back only its own result. It
  // stays null when the callback never runs or the completion throws.
  let completion: ChatCompletionResult | null = null
  const { recipeTitle, taskKey, taskLabel, forImage } = options
  const call = await runPaidCall(
    {
      kind: 'analysis',
      modelId,
      source: options.source ?? 'brand',
      prompt: options.logPrompt ?? options.user,
      ...order,
      recipeTitle,
      taskKey,
      taskLabel,
      forImage,
    },
    async (apiKey) => {
      // The attempt's `modelId` and `web` must come after the spread, so that they win over fields
      // of the same name in the options.
      completion = await runChatCompletion({ ...options, apiKey, modelId, web })
      return completion.raw
    },
  )
  return { call, completion }
}

/** Another model wouldn't help, or the money for this one may already be spent. */
function endsTheWalk(call: Extract<PaidCallResult, { ok: false }>): boolean {
  // A denial or an account failure would meet the next model too; after a timeout the answer may
  // still be billed, and another attempt could cost twice.
  return Boolean(call.denial) || isAccountFailure(call.errorCategory) || call.errorCategory === 'timeout'
}

function emptyAnswerError(completion: ChatCompletionResult | null): string {
  // `length` means that the token limit cut the reply off, here before any text came, so the user
  // is told about the budget.
  return completion?.finishReason === 'length'
    ? failureSentence('errors.tokenBudget')
    : OPENROUTER_EMPTY_RESPONSE
}
