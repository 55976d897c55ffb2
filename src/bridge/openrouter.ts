/*
 * Declares what the page can ask about OpenRouter: the credits, an enriched prompt and a chat
 * completion. `enrichPrompt` gathers its arguments into one object and fills in the options, while
 * `chatCompletion` hands its request on unchanged.
 */
import type { CreditsResult } from './credits.ts'
import type { IpcFailure, IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

export interface ImageAttachment {
  fileName: string
  maxDimension?: number
}

/**
 * `enrichPrompt` copies these field by field, so a new option must be added there too or it never
 * reaches the channel. A flag counts only when it is exactly true, and a missing id becomes null:
 * `{ styled: true }` is sent with `transparentBg` false and null for all four ids.
 */
export interface EnrichPromptOptions {
  transparentBg?: boolean
  styled?: boolean
  characterId?: string | null
  styleId?: string | null
  brandId?: string | null
  modelId?: string | null
}

export interface ChatCompletionRequest {
  modelId: string
  user: string
  system?: string
  /** Text, a JSON object, or a named JSON schema. */
  responseFormat?: unknown
  maxTokens?: number
  timeoutMs?: number
  attachments?: ImageAttachment[]
  /** What the paid call is listed under in the log. */
  log?: {
    recipeId?: string | null
    recipeTitle?: string | null
    taskKey?: string | null
    taskLabel?: string | null
  }
}

export const openrouterMembers = {
  getOpenRouterCredits: request<[], CreditsResult | IpcFailure>('openrouter:get-credits', nothing),
  enrichPrompt: request<
    [prompt: string, attachments: ImageAttachment[], options?: EnrichPromptOptions],
    IpcResult<{ enrichedPrompt: string }>
  >('openrouter:enrich-prompt', (prompt, attachments, options) => [
    {
      prompt,
      attachments,
      transparentBg: options?.transparentBg === true,
      styled: options?.styled === true,
      characterId: options?.characterId ?? null,
      styleId: options?.styleId ?? null,
      brandId: options?.brandId ?? null,
      modelId: options?.modelId ?? null,
    },
  ]),
  chatCompletion: request<[request: ChatCompletionRequest], IpcResult<{ content: string }>>(
    'openrouter:chat-complete',
    asIs,
  ),
}
