import type { PromptBarSnapshot } from '#shared/generation/generation-records.ts'
import type { ImageResolution } from '#shared/generation/generation-rules.ts'
import { AUTO_KEY_COLOR } from '#shared/generation/key-colors.ts'
import { referencesCostCents } from '#shared/generation/picture-price.ts'
import { buildStyleLayer, joinLooks, type ReadyStyle } from '#shared/styles/styles.ts'
import type { PromptSubmit } from './prompt-submit.ts'

/** Everything that a click on Generate takes with it: what changes afterwards belongs to the next one. */
export interface PromptInputs {
  /** One text for each batch. */
  prompts: string[]
  /** Images in each batch. */
  generations: number
  enriched: boolean
  brandId: string | null
  style: ReadyStyle | null
  characterId: string | null
  ownReferences: string[]
  modelId: string
  aspectRatio: string
  resolution: ImageResolution | null
  quality: string | null
  think: boolean
  transparent: boolean
  /** For "create similar", which brings the start page's box back to this state. */
  withSnapshot: boolean
}

/** What the main process tells about the brand. */
export interface BrandLook {
  essence: string
  /** Only when it is to be attached. */
  logoFileName: string | null
}

/** One batch for each prompt that isn't blank. */
export function buildPromptSubmits(inputs: PromptInputs, brand: BrandLook | null): PromptSubmit[] {
  const { style, modelId, aspectRatio, characterId, generations, enriched, brandId } = inputs
  const sheet = style?.sheetFileName
  const own = inputs.ownReferences.filter((name) => name !== sheet)
  const looks = joinLooks(brand?.essence, style && buildStyleLayer(style)).join('\n\n')
  const promptBar: PromptBarSnapshot = {
    referenceFileNames: own,
    brandId,
    attachBrandLogo: Boolean(brand?.logoFileName),
    styleId: style?.id ?? null,
  }
  return inputs.prompts.flatMap((text): PromptSubmit[] => {
    const prompt = text.trim()
    if (!prompt) return []
    return [
      {
        prompt,
        enriched,
        ownReferenceCount: inputs.ownReferences.length,
        ...(style && { styleId: style.id }),
        ...(characterId && { characterId }),
        ...(looks && { fullPrompt: `${prompt}\n\n${looks}` }),
        modelId,
        aspectRatio,
        generations,
        ...(inputs.resolution && { resolution: inputs.resolution }),
        ...(inputs.quality && { quality: inputs.quality }),
        ...(inputs.think && { think: true }),
        format: 'jpg',
        referenceFileNames: [...own, brand?.logoFileName, sheet].flatMap((name) => name || []),
        brandIds: brandId ? [brandId] : [],
        ...(inputs.transparent && { transparentBgColor: AUTO_KEY_COLOR }),
        ...(inputs.withSnapshot && { promptBar }),
      },
    ]
  })
}

/** Null when the model has no price. The scene check looks at the references of each permutation. */
export function promptCostCents(request: {
  /** Of one picture, as it is ordered. */
  priceCents: number | null
  runs: number
  hasReferences: boolean
  /** How many prompts the scene check reads; 0 without it. */
  checkedPrompts: number
}): number | null {
  const { priceCents, runs } = request
  if (!priceCents || priceCents < 0) return null
  return priceCents * Math.max(1, runs) + referencesCostCents(request)
}
