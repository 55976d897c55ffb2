/*
 * Asks a text model what the pictures of a post should show and turns its JSON reply into plans
 * for drawing. planSocialImages first brings the request within its limits, then sends the same
 * count and aspects that it later reads the reply against. parseSocialImagePlan checks one entry
 * at a time. An entry without a prompt drops out, while an unreadable reply, an unknown background
 * treatment or an empty result throws.
 */
import { runConceptCall } from '#main/brands/generation/concept-call.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, parseJsonOrNull, trimmedText } from '#shared/records.ts'
import { SOCIAL_POOL_MAX, SOCIAL_TEMPLATE_TASK_KEY } from '#shared/social/social-template.ts'
import { socialCanvasFor } from '../prompts/art-direction.ts'
import {
  buildSocialImagePlanPrompt,
  SOCIAL_IMAGE_PLAN_SYSTEM_PROMPT,
  SOCIAL_IMAGES_PLAN_SYSTEM_PROMPT,
  type SocialImagePlanRequest,
} from '../prompts/picture-plan.ts'

const SOCIAL_IMAGE_PLAN_MAX_TOKENS = 4000
const SOCIAL_IMAGE_PLAN_TIMEOUT_MS = 180_000
export const SOCIAL_IMAGES_MAX = 4
const SUBJECT_MAX = 2400

/** A picture that is still to be drawn. */
export interface SocialImagePlan {
  /** For the model that draws it. */
  prompt: string
  /** For the designer, who never sees the picture. */
  subject: string
  aspect: string
  /** The same as a number. */
  aspectRatio: number
  transparent: boolean
}

/** At least one, and at most as many as asked for. */
export async function planSocialImages(request: SocialImagePlanRequest): Promise<SocialImagePlan[]> {
  const { brand, format } = request
  // A count of 0 becomes 1, 2.5 becomes 3 and 9 becomes 4.
  const count = Math.min(SOCIAL_IMAGES_MAX, Math.max(1, Math.round(request.count)))
  const aspects = request.aspects.length > 0 ? request.aspects : ['1:1']
  // Keeps places free for the pictures to be drawn, so that both together stay within
  // SOCIAL_POOL_MAX. Entries at the end of the pool give way.
  const pool = request.pool.slice(0, SOCIAL_POOL_MAX - count)
  const { content } = await runConceptCall(brand ?? { name: '' }, {
    system: count === 1 ? SOCIAL_IMAGE_PLAN_SYSTEM_PROMPT : SOCIAL_IMAGES_PLAN_SYSTEM_PROMPT,
    user: buildSocialImagePlanPrompt({ ...request, count, aspects, pool }),
    maxTokens: SOCIAL_IMAGE_PLAN_MAX_TOKENS,
    timeoutMs: SOCIAL_IMAGE_PLAN_TIMEOUT_MS,
    taskKey: SOCIAL_TEMPLATE_TASK_KEY,
    taskLabel: 'Social post image plan',
    untitled: brand ? 'Brand social post' : 'Social post',
  })
  const reply = parseJsonOrNull(content)
  if (reply === null) throw failure('errors.post.imagePlan')
  // Without an array under "pictures", the whole reply is tried as a single entry.
  const pictures = count > 1 && isRecord(reply) ? reply['pictures'] : null
  const plans = (Array.isArray(pictures) ? pictures : [reply])
    .slice(0, count)
    .flatMap((entry) => (isRecord(entry) ? (parseSocialImagePlan(entry, aspects, format) ?? []) : []))
  if (plans.length === 0) throw failure('errors.post.noPictureIdea')
  return plans
}

/** Null for an entry that describes nothing. */
export function parseSocialImagePlan(
  entry: Record<string, unknown>,
  aspects: readonly string[],
  format: string,
): SocialImagePlan | null {
  const prompt = trimmedText(entry['prompt'])
  if (!prompt) return null
  const treatment = entry['backgroundTreatment']
  // One such entry fails the whole plan, since the caller doesn't catch this.
  if (treatment !== 'cutout' && treatment !== 'scene') {
    throw failure('errors.post.noBackground')
  }
  const wanted = trimmedText(entry['aspect'])
  // A shape that wasn't offered gives way to the first allowed one: with 4:5 and 1:1 on offer,
  // 16:9 becomes 4:5.
  const aspect = aspects.find((allowed) => allowed === wanted) ?? aspects[0] ?? '1:1'
  return {
    prompt,
    subject: clipText(trimmedText(entry['subject']) ?? prompt, SUBJECT_MAX),
    aspect,
    aspectRatio: parseAspect(aspect, format),
    transparent: treatment === 'cutout',
  }
}

/** Width by height; that of the canvas when the text names no shape. */
export function parseAspect(aspect: string, format: string): number {
  // "4:5" gives 0.8. "auto" gives NaN and a height of 0, so the canvas decides; its ratio is
  // height by width and has to be inverted.
  const [width = 0, height = 0] = aspect.split(':').map(Number)
  return width > 0 && height > 0 && Number.isFinite(width / height)
    ? width / height
    : 1 / socialCanvasFor(format).ratio
}
