import type { Brand } from '#shared/brands/brands.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'

export const SOCIAL_IMAGE_PLAN_SYSTEM_PROMPT = 'You are an art director deciding on the picture of a post.'
export const SOCIAL_IMAGES_PLAN_SYSTEM_PROMPT = 'You are an art director deciding on the pictures of a post.'

export interface SocialImagePlanRequest {
  brand: Brand | null
  brief: string
  postType: string | null
  format: string
  /** The shapes that the pictures can have. */
  aspects: readonly string[]
  /** How many pictures are to be drawn. */
  count: number
  /** Those that the post has already. */
  pool: readonly SocialPoolEntry[]
  /** What a saved style or character brings along. */
  plannerLines?: readonly string[]
}

export function buildSocialImagePlanPrompt({ brief }: SocialImagePlanRequest): string {
  return `WHAT THE USER WANTS THE POST TO BE ABOUT:\n${brief}`
}

export const SOCIAL_OPENING_SYSTEM_PROMPT = 'You are the social media director writing the first posts.'

/** The titles are those of the brand's pictures. */
export function buildSocialOpeningPrompt(
  brand: Brand,
  count: number,
  _pictureTitles: readonly string[],
): string {
  return `${brand.name}\nWrite ${count} opening posts.`
}
