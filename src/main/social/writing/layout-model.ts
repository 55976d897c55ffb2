import { brandRecipeTitle } from '#main/brands/recipe-title.ts'
import { listTierModelIds } from '#main/core/maker/model-tiers.ts'
import {
  type BrandTextOptions,
  type BrandTextResult,
  runBrandTextCompletion,
} from '#main/spending/models/brand-text-completion.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { SOCIAL_TEMPLATE_TASK_KEY } from '#shared/social/social-template.ts'
import { requirePost } from '../social-requests.ts'

/** Reasoning counts as well. */
export const SOCIAL_MAX_TOKENS = 30_000
export const SOCIAL_TIMEOUT_MS = 820_000
const LAYOUT_TIER = 'tier_html'

export interface LayoutCall extends Pick<
  BrandTextOptions,
  'system' | 'attachments' | 'modelId' | 'excludeModelIds' | 'source'
> {
  user: string
  /** Begins the line in the cost log. */
  subject: string
  taskLabel: string
}

/** Has a layout written or changed. Nothing is bought for a post that was deleted meanwhile. */
export function askLayoutModel(
  post: Pick<SocialCreation, 'id'>,
  brand: Pick<Brand, 'name'> | null,
  { subject, ...call }: LayoutCall,
): Promise<BrandTextResult> {
  const { name } = requirePost(post.id)
  return runBrandTextCompletion({
    tier: LAYOUT_TIER,
    responseFormat: { type: 'json_object' },
    maxTokens: SOCIAL_MAX_TOKENS,
    timeoutMs: SOCIAL_TIMEOUT_MS,
    preferWeb: false,
    taskKey: SOCIAL_TEMPLATE_TASK_KEY,
    source: 'ui',
    logPrompt: `${subject}: ${brand?.name || name || 'no brand'}`,
    recipeTitle: brandRecipeTitle({ name: brand?.name ?? '' }, 'Social post'),
    ...call,
  })
}

/** The models that can be chosen to design a post, best first. */
export function listSocialModelIds(): string[] {
  return listTierModelIds(LAYOUT_TIER)
}

/** Those of the wanted models that can design posts, each once. */
export function resolvePickedModels(wanted: readonly unknown[]): string[] {
  const offered = listSocialModelIds()
  return [...new Set(wanted)].filter((id): id is string => typeof id === 'string' && offered.includes(id))
}
