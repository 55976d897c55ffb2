import { asIs, nothing, request } from './members.ts'

export interface EnrichPromptOptions {
  transparentBg?: boolean
  styled?: boolean
  characterId?: string | null
  styleId?: string | null
  brandId?: string | null
  modelId?: string | null
}

export const openrouterMembers = {
  getOpenRouterCredits: request<[], unknown>('openrouter:get-credits', nothing),
  enrichPrompt: request<[prompt: string, attachments: unknown[], options?: EnrichPromptOptions], unknown>(
    'openrouter:enrich-prompt',
    (prompt, attachments, options) => [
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
    ],
  ),
  chatCompletion: request<[request: unknown], unknown>('openrouter:chat-complete', asIs),
}
