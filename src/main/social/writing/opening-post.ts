import { markBrandSocialFreeUsed } from '#main/brands/brand-writers.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { runConceptCall } from '#main/brands/generation/concept-call.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isRecord, parseRecordOrNull, trimmedText } from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import { usableBrandImages } from '#shared/social/social-pictures.ts'
import { clipSocialBrief } from '#shared/social/social-sanitizer.ts'
import { SOCIAL_TEMPLATE_TASK_KEY, type SocialPostType } from '#shared/social/social-template.ts'
import { plannedOpenings } from '../brand-preview.ts'
import { announcePost } from '../creation-runs.ts'
import { buildSocialOpeningPrompt, SOCIAL_OPENING_SYSTEM_PROMPT } from '../prompts/picture-plan.ts'
import { listSocialCreations } from '../social-creations.ts'
import { createSocialCreation } from './create-post.ts'
import { readPostType } from './post-plan.ts'

const SOCIAL_OPENING_MAX_TOKENS = 6000
const SOCIAL_OPENING_TIMEOUT_MS = 240_000
const PICTURE_TITLES_MAX = 8

/**
 * Every brand gets one post by itself, as soon as its board has a picture that can carry one. Called with each picture
 * that lands.
 */
export async function maybeStartBrandDemoPost(brandId: string): Promise<void> {
  const brand = getBrand(brandId)
  if (!brand || brand.socialFreeUsed || plannedOpenings.has(brandId)) return
  if (!brand.colors?.length || !isBoardReady(brand)) return
  if (listSocialCreations().some((post) => post.brandId === brandId)) return markBrandSocialFreeUsed(brandId)
  plannedOpenings.add(brandId)
  try {
    const plan = await planBrandOpeningPosts(brandId, 1).catch((error: unknown) => {
      console.warn('[social] demo plan failed for', brandId, error)
      return []
    })
    if (getBrand(brandId)?.socialFreeUsed === false) startOpeningPost(brandId, plan[0])
  } catch (error) {
    console.warn('[social] demo post failed for', brandId, error)
  } finally {
    plannedOpenings.delete(brandId)
    announcePost(brandId)
  }
}

/** A clean picture is all that a post needs; without one, the board is awaited. */
function isBoardReady(brand: Brand): boolean {
  const usable = usableBrandImages(brand)
  const isSettled = (brand.moodImages ?? []).every(({ status }) => status !== 'processing')
  return usable.length > 0 && (isSettled || usable.some(({ kind }) => kind === 'clean'))
}

function startOpeningPost(brandId: string, plan: OpeningPost | undefined): void {
  // Before anything else: whatever becomes of the post, there won't be a second one.
  markBrandSocialFreeUsed(brandId)
  createSocialCreation({
    brandId,
    folderId: null,
    formats: [DEFAULT_SOCIAL_FORMAT],
    brief: plan?.brief ?? '',
    postType: plan?.postType ?? null,
    fileNames: [],
    generateImage: false,
    imageCount: 1,
    imageModelId: null,
    modelId: null,
  })
}

export interface OpeningPost {
  brief: string
  postType: SocialPostType | null
}

/** What the brand's first posts are about, when nobody has said it. An unusable answer gives none. */
export async function planBrandOpeningPosts(brandId: string, count: number): Promise<OpeningPost[]> {
  const brand = getBrand(brandId)
  if (!brand) return []
  const titles = usableBrandImages(brand).flatMap(({ title }) => trimmedText(title) ?? [])
  const { content } = await runConceptCall(brand, {
    system: SOCIAL_OPENING_SYSTEM_PROMPT,
    user: buildSocialOpeningPrompt(brand, count, titles.slice(0, PICTURE_TITLES_MAX)),
    maxTokens: SOCIAL_OPENING_MAX_TOKENS,
    timeoutMs: SOCIAL_OPENING_TIMEOUT_MS,
    taskKey: SOCIAL_TEMPLATE_TASK_KEY,
    taskLabel: 'Social opening posts',
    untitled: 'Brand social post',
    // It takes its picture from the board.
    forImage: false,
  })
  const posts = parseRecordOrNull(content)?.['posts']
  return (Array.isArray(posts) ? posts : []).slice(0, count).flatMap((post) => {
    const brief = isRecord(post) && trimmedText(post['brief'])
    return brief
      ? { brief: clipSocialBrief(brief), postType: readPostType(trimmedText(post['postType'])) }
      : []
  })
}
