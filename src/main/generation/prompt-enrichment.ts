/*
 * Turns a short request into a full brief with two model calls, one after the other. The ids that
 * came with the request are first resolved into a context, because the type of the style can
 * settle the picture's family before the prompt is classified. Classification and context together
 * shape the system text of the second call, and the context is used again to assemble the final
 * text from the reply. A failed classification only makes the brief more general, while a failed
 * second call rejects the whole request.
 */
import type { EnrichPromptOptions } from '#bridge/openrouter.ts'
import { firstTierModelId } from '#main/core/maker/model-tiers.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import {
  assembleEnrichedPrompt,
  buildEnrichSystem,
  ENRICH_RESPONSE_SCHEMA,
  type EnrichContext,
  styleFamily,
} from '#shared/prompt/prompt-enrich.ts'
import { type BrandForPrompts, creativeStores, joinSentences, joinTexts } from './creative-stores.ts'
import { classifyPrompt } from './prompt-classification.ts'

const ENRICH_TIMEOUT_MS = 60_000
const ENRICH_MAX_TOKENS = 5_000

export interface EnrichRequest {
  prompt: string
  attachments?: ChatAttachment[]
  /**
   * Holds ids and flags, not records: the records are looked up when the request runs. Left out,
   * it counts as an empty object.
   */
  blocks?: EnrichPromptOptions
}

/** Rewrites a short request into a brief for the image model. Fails with the sentence to show. */
export async function enrichPrompt(
  request: EnrichRequest,
): Promise<{ enrichedPrompt: string; modelId: string }> {
  const { prompt, attachments = [], blocks = {} } = request
  // Read once, so that the id handed back is the one that was asked.
  const modelId = getEnrichModelId()
  const context = resolveEnrichContext(blocks)
  const brandIds = blocks.brandId ? [blocks.brandId] : undefined
  const fixedFamily = styleFamily(context.style?.type)
  // Gives up after eight seconds and then answers with a general kind, before the 60 seconds of
  // the next call begin.
  const classification = await classifyPrompt({ prompt, fixedFamily, brandIds })
  const enrichedPrompt = await askLanguageModel(
    { kind: 'enrichment', modelId, source: 'ui', prompt, taskLabel: 'Prompt enrichment', brandIds },
    {
      system: buildEnrichSystem(classification, context),
      user: prompt,
      attachments,
      responseFormat: {
        type: 'json_schema',
        jsonSchema: { name: 'enriched_prompt', strict: true, schema: ENRICH_RESPONSE_SCHEMA },
      },
      maxTokens: ENRICH_MAX_TOKENS,
      timeoutMs: ENRICH_TIMEOUT_MS,
    },
    (reply) => {
      // An empty reply skips the assembly and ends in the same error as an empty result.
      const text = reply && assembleEnrichedPrompt(reply, context)
      // The text replaces what the user wrote, so an empty one must never come back.
      if (!text) throw new Error(OPENROUTER_EMPTY_RESPONSE)
      return text
    },
  )
  return { enrichedPrompt, modelId }
}

export function getEnrichModelId(): string {
  return firstTierModelId('tier_fast')
}

/** Looks up what is attached to the prompt. Whatever no longer exists adds nothing. */
export function resolveEnrichContext(blocks: EnrichPromptOptions): EnrichContext {
  const { getCharacter, getStyle, getBrand } = creativeStores()
  const character = blocks.characterId ? getCharacter(blocks.characterId) : null
  const style = blocks.styleId ? getStyle(blocks.styleId) : null
  const brand = blocks.brandId ? getBrand(blocks.brandId) : null
  // Spreading null, undefined or false adds no key, so a missing record leaves its key out. A
  // style without `dna` sets `styled` to true but adds no `style`, and so fixes no family either.
  return {
    transparentBg: blocks.transparentBg === true,
    styled: blocks.styled === true || (style !== null && !style.dna),
    modelId: blocks.modelId ?? null,
    ...(character?.current && {
      character: { name: character.name, outfit: outfitOf(character.current.fields) },
    }),
    ...(style?.dna && {
      style: { type: style.dna.type, directive: style.directive, compositionHint: style.compositionHint },
    }),
    ...(brand &&
      blocks.brandId && {
        brand: { name: brand.name, vibe: brandVibe(blocks.brandId, brand), avoid: brand.avoidList.trim() },
      }),
  }
}

function outfitOf(fields: { top: string; bottom: string; shoes: string; accessories: string }): string {
  return joinTexts([fields.top, fields.bottom, fields.shoes, fields.accessories], '; ')
}

function brandVibe(brandId: string, brand: BrandForPrompts): string {
  const { industry, companyDescription, imageryNote } = brand
  // With `||`, an empty essence falls back to the brand's own fields just as a missing one does.
  return (
    creativeStores().getBrandEssence(brandId) || joinSentences([industry, companyDescription, imageryNote])
  )
}
