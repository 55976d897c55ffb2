import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { openrouterMembers } from '#bridge/openrouter.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { enrichPrompt } from '#main/generation/prompt-enrichment.ts'
import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { runPaidCall, settlePaidCall } from '#main/spending/account/paid-call.ts'
import {
  runChatCompletion,
  type ChatAttachment,
  type ChatCompletionOptions,
  type ChatResponseFormat,
} from '#main/spending/openrouter/chat-completion.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import { isRecord, trimmedText } from '#shared/records.ts'

const MAX_CHAT_ATTACHMENTS = 10

/** The account's balance, and the two paid calls that pages make by themselves. */
export function registerOpenRouterIpc(handle: Handle): void {
  registerHandlers(handle, openrouterMembers, {
    getOpenRouterCredits: () => passAnswer('Failed to load credits.', refreshAccountCredits),
    enrichPrompt: (payload) =>
      tryAnswer('Failed to enrich prompt.', async () => {
        const request = isRecord(payload) ? payload : {}
        const prompt = trimmedText(request['prompt'])
        if (!prompt) throw new Error('Prompt is required.')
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
        trackTelemetry('enrich')
        return { enrichedPrompt }
      }),
    chatCompletion: completeChat,
  })
}

async function completeChat(payload: unknown): Promise<IpcResult<{ content: string }>> {
  const request = isRecord(payload) ? payload : {}
  const modelId = trimmedText(request['modelId'])
  if (!modelId) return { ok: false, error: 'modelId is required.' }
  const user = trimmedText(request['user'])
  if (!user) return { ok: false, error: 'user message is required.' }

  let content: string | null = null
  const call = {
    kind: 'analysis',
    modelId,
    source: 'ui',
    prompt: user,
    ...logLabels(request['log']),
  } as const
  const result = await runPaidCall(call, async (apiKey) => {
    const completion = await runChatCompletion({
      apiKey,
      modelId,
      user,
      system: trimmedText(request['system']) ?? undefined,
      responseFormat: readResponseFormat(request['responseFormat']),
      ...clampChatCompletionOptions(request),
    })
    content = completion.content
    return completion.raw
  })
  if (!result.ok) {
    const { error, errorCategory } = result
    return { ok: false, error, ...(errorCategory && { errorCategory }) }
  }
  if (!content) {
    const failure = { ok: false, error: OPENROUTER_EMPTY_RESPONSE } as const
    settlePaidCall(result.logRowId, failure)
    return failure
  }
  settlePaidCall(result.logRowId, { ok: true })
  return { ok: true, content }
}

export function clampChatCompletionOptions(
  request: Record<string, unknown>,
): Pick<ChatCompletionOptions, 'maxTokens' | 'timeoutMs' | 'attachments'> {
  return {
    maxTokens: clampChatNumber(request['maxTokens'], 1, 32_000),
    timeoutMs: clampChatNumber(request['timeoutMs'], 5_000, 300_000),
    attachments: imageAttachments(request['attachments']).slice(0, MAX_CHAT_ATTACHMENTS),
  }
}

/** Without a number the call's own default applies. */
export function clampChatNumber(value: unknown, min: number, max: number): number | undefined {
  if (typeof value !== 'number' || Number.isNaN(value)) return undefined
  return Math.min(Math.max(Math.floor(value), min), max)
}

/** Pages can only show library images to a model. */
function imageAttachments(value: unknown): ChatAttachment[] {
  const entries = Array.isArray(value) ? value.filter(isRecord) : []
  return entries.flatMap(({ fileName, maxDimension }) => {
    if (typeof fileName !== 'string') return []
    return { kind: 'image', fileName, ...(typeof maxDimension === 'number' && { maxDimension }) }
  })
}

function readResponseFormat(value: unknown): ChatResponseFormat | undefined {
  const { type, jsonSchema } = isRecord(value) ? value : {}
  if (type === 'text' || type === 'json_object') return { type }
  if (type !== 'json_schema' || !isRecord(jsonSchema) || !isRecord(jsonSchema['schema'])) return undefined
  const { name, strict, schema } = jsonSchema
  return {
    type,
    jsonSchema: { name: trimmedText(name) ?? 'answer', strict: strict === true, schema },
  }
}

function logLabels(log: unknown) {
  const labels = isRecord(log) ? log : {}
  return {
    recipeId: trimmedText(labels['recipeId']),
    recipeTitle: trimmedText(labels['recipeTitle']),
    taskKey: trimmedText(labels['taskKey']),
    taskLabel: trimmedText(labels['taskLabel']),
  }
}
