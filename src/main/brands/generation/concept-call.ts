import {
  type BrandTextOptions,
  type BrandTextResult,
  runBrandTextCompletion,
} from '#main/spending/models/brand-text-completion.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { brandRecipeTitle } from '../recipe-title.ts'

/** Reasoning counts as well: with less, the answer could come back empty, and billed. */
const BRAND_MAX_TOKENS = 12_000
const BRAND_TIMEOUT_MS = 300_000

export interface ConceptCall extends BrandTextOptions {
  /** Names the call in the cost log. */
  taskLabel: string
  /** Stands in the cost log for a brand without a name. */
  untitled: string
}

/** Asks the models for concepts about a brand. Answers what they wrote, which should be JSON. */
export async function askConceptModel(brand: Pick<Brand, 'name'>, call: ConceptCall): Promise<string> {
  const { content } = await runConceptCall(brand, call)
  return content
}

/** The same, with the model that answered. */
export function runConceptCall(
  brand: Pick<Brand, 'name'>,
  { untitled, ...options }: ConceptCall,
): Promise<BrandTextResult> {
  return runBrandTextCompletion({
    tier: 'tier_concept',
    responseFormat: { type: 'json_object' },
    maxTokens: BRAND_MAX_TOKENS,
    timeoutMs: BRAND_TIMEOUT_MS,
    preferWeb: false,
    logPrompt: `${options.taskLabel}: ${brand.name || 'untitled'}`,
    recipeTitle: brandRecipeTitle(brand, untitled),
    // Most of what is thought out for a brand is drawn next.
    forImage: true,
    ...options,
  })
}
