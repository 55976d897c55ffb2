/*
 * Takes the pages' requests for the account balance, for prompt enrichment and for a free question
 * to a language model. Payloads arrive as unknown, so each is first reduced to a record and its
 * fields are read one by one: wrong types become missing values, and only a missing prompt, model
 * or user message is refused. What remains goes to the spending and generation code, and an error
 * thrown on the way comes back to the page as a failed answer.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { openrouterMembers } from '#bridge/openrouter.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { enrichPrompt } from '#main/generation/prompt-enrichment.ts'
import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { loadUnreadKey } from '#main/spending/account/openrouter-keys.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import type {
  ChatAttachment,
  ChatCompletionOptions,
  ChatResponseFormat,
} from '#main/spending/openrouter/chat-completion.ts'
import { failure } from '#shared/failures.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import { isRecord, trimmedText } from '#shared/records.ts'

/**
 * Counts usable images in a chat request. Those beyond it are dropped without an error.
 */
const MAX_CHAT_ATTACHMENTS = 10

/** The account's balance, and the two paid calls that pages make by themselves. */
export function registerOpenRouterIpc(handle: Handle): void {
  registerHandlers(handle, openrouterMembers, {
    getOpenRouterCredits: () =>
      passAnswer('Failed to load credits.', async () => {
        // Awaited before the refresh, so that a key not read so far is there when the balance is
        // asked for.
        await loadUnreadKey()
        return refreshAccountCredits()
      }),
    enrichPrompt: (payload) =>
      tryAnswer('Failed to enrich prompt.', async () => {
        // Something other than a record counts as an empty request, which then fails on the
        // missing prompt instead of on a property access.
        const request = isRecord(payload) ? payload : {}
        const prompt = trimmedText(request['prompt'])
        if (!prompt) throw failure('errors.promptRequired')
        const { enrichedPrompt } = await enrichPrompt({
          prompt,
          attachments: imageAttachments(request['attachments']),
          blocks: {
            transparentBg: request['transparentBg'] === true,
            styled: request['styled'] === true,
            characterId: trimmedText(request['characterId']),
            styleId: trimmedText(request['styleId']),
            brandId: trimmedText(request['brandId']),
            modelId: trimmedText(request['modelId']),
          },
        })
        // Reached only when the enrichment has succeeded, so failed attempts aren't counted.
        trackTelemetry('enrich')
        return { enrichedPrompt }
      }),
    chatCompletion: completeChat,
  })
}

/**
 * Splits the request in two: `call` says what is asked of which model and carries the log labels,
 * `question` holds what the model gets to see. Both required fields are checked before anything is
 * sent.
 */
function completeChat(payload: unknown): Promise<IpcResult<{ content: string }>> {
  return tryAnswer('Failed to ask the model.', async () => {
    const request = isRecord(payload) ? payload : {}
    const modelId = trimmedText(request['modelId'])
    if (!modelId) throw new Error('modelId is required.')
    const user = trimmedText(request['user'])
    if (!user) throw new Error('user message is required.')
    // The labels are spread last but share no key with the fields above, so a page can't replace
    // `kind` or `source` through its log. `as const` keeps those two as literal types.
    const call = {
      kind: 'analysis',
      modelId,
      source: 'ui',
      prompt: user,
      ...logLabels(request['log']),
    } as const
    const question = {
      user,
      system: trimmedText(request['system']) ?? undefined,
      responseFormat: readResponseFormat(request['responseFormat']),
      ...clampChatCompletionOptions(request),
    }
    // Throwing inside the callback turns an empty reply into a failure, so a page never receives
    // empty content as a success.
    const content = await askLanguageModel(call, question, (reply) => {
      if (!reply) throw new Error(OPENROUTER_EMPTY_RESPONSE)
      return reply
    })
    return { content }
  })
}

export function clampChatCompletionOptions(
  request: Record<string, unknown>,
): Pick<ChatCompletionOptions, 'maxTokens' | 'timeoutMs' | 'attachments'> {
  // Unusable attachments are filtered out before the cut, so they don't use up places: with 3 bad
  // entries followed by 10 good ones, all 10 good ones stay.
  return {
    maxTokens: clampChatNumber(request['maxTokens'], 1, 32_000),
    timeoutMs: clampChatNumber(request['timeoutMs'], 5_000, 300_000),
    attachments: imageAttachments(request['attachments']).slice(0, MAX_CHAT_ATTACHMENTS),
  }
}

/** Without a number the call's own default applies. */
export function clampChatNumber(value: unknown, min: number, max: number): number | undefined {
  // NaN is a number to `typeof` and would pass through the rounding and both limits unchanged.
  if (typeof value !== 'number' || Number.isNaN(value)) return undefined
  // Rounded down first, then limited: for 1 to 32,000, 0.5 becomes 0 and then 1, while 50,000 and
  // Infinity both become 32,000.
  return Math.min(Math.max(Math.floor(value), min), max)
}

/** Pages can only show library images to a model. */
function imageAttachments(value: unknown): ChatAttachment[] {
  // Entries that aren't records, or that have no string as file name, are left out without an
  // error. A `maxDimension` that isn't a number leaves its key out altogether.
  const entries = Array.isArray(value) ? value.filter(isRecord) : []
  return entries.flatMap(({ fileName, maxDimension }) => {
    if (typeof fileName !== 'string') return []
    return { kind: 'image', fileName, ...(typeof maxDimension === 'number' && { maxDimension }) }
  })
}

/**
 * A format that can't be used gives undefined, so the question is still asked, just without a
 * format. This includes `json_schema` without a schema record.
 */
function readResponseFormat(value: unknown): ChatResponseFormat | undefined {
  const { type, jsonSchema } = isRecord(value) ? value : {}
  if (type === 'text' || type === 'json_object') return { type }
  if (type !== 'json_schema' || !isRecord(jsonSchema) || !isRecord(jsonSchema['schema'])) return undefined
  // Only a literal true makes the schema strict, and a missing name becomes 'answer'. The schema
  // itself is passed on as it came.
  const { name, strict, schema } = jsonSchema
  return {
    type,
    jsonSchema: { name: trimmedText(name) ?? 'answer', strict: strict === true, schema },
  }
}

/**
 * All four keys are present even when the log isn't a record, so the call has the same shape
 * whatever a page sends.
 */
function logLabels(log: unknown) {
  const labels = isRecord(log) ? log : {}
  return {
    recipeId: trimmedText(labels['recipeId']),
    recipeTitle: trimmedText(labels['recipeTitle']),
    taskKey: trimmedText(labels['taskKey']),
    taskLabel: trimmedText(labels['taskLabel']),
  }
}
