import { failureSentence } from '../failures.ts'
import { isRecord, trimmedText } from '../records.ts'
import type { SocialLook } from './social-look.ts'
import { sanitizeSocialTemplate } from './social-sanitizer.ts'
import { SOCIAL_POOL_MAX, type SocialTemplate } from './social-template.ts'

export const FOLDER_NAME_MAX = 80
export const POST_NAME_MAX = 60
/** What a run's error says after an exit that cut it off. */
export const SOCIAL_RUN_INTERRUPTED = failureSentence('social.interrupted')

/** Folders belong to a brand. */
export interface SocialFolder {
  id: string
  name: string
  brandId: string | null
  createdAt: number
  updatedAt: number
}

/** Work on a post: without an error it is under way, with one it has failed. */
export interface SocialCreationRun {
  kind: 'generate' | 'refine' | 'formats'
  /** Null for work on several formats at once. */
  format: string | null
  startedAt: number
  error: string | null
  /** Only the review that nobody asked for is still under way. */
  unasked?: true
  /** What was to be changed, for whoever has to try again. */
  wish?: SocialWish
  /** The formats that have this change by now. */
  changed?: string[]
}

export interface SocialWish {
  instruction: string
  allFormats: boolean
}

/** A post: one message, laid out anew for each of its formats. */
export interface SocialCreation {
  id: string
  /** Null directly under the brand. */
  folderId: string | null
  brandId: string | null
  name: string
  /** The first is the one that the others are adapted from. */
  formats: string[]
  /** By format. One that is still to be laid out has none. */
  layouts: Record<string, SocialTemplate>
  approved: boolean
  look: SocialLook | null
  /** Null while nothing happens to the post. */
  run: SocialCreationRun | null
  /** What the model said last. */
  reply: string | null
  /** Those that could not be drawn and can be ordered again, with the models that draw them. */
  missingPictures?: { slot: number; modelId: string }[]
  /** The post of an earlier version that this one was copied from. */
  sourcePostId: string | null
  createdAt: number
  updatedAt: number
}

export function isSocialPostBusy({ run }: Pick<SocialCreation, 'run'>): boolean {
  return run !== null && !run.error
}

/** Whether pictures of the layout are still being drawn. Those that failed won't come any more. */
export function isWaitingForPictures({ pendingSlots, pendingError }: SocialTemplate): boolean {
  return Boolean(pendingSlots?.length) && !pendingError
}

/** Those that are laid out, in the post's order. */
export function socialCreationFormats({
  formats,
  layouts,
}: Pick<SocialCreation, 'formats' | 'layouts'>): string[] {
  return formats.filter((format) => layouts[format])
}

/** The given one first, then all others that can be worked on. */
export function finishedFormats(
  { formats, layouts }: Pick<SocialCreation, 'formats' | 'layouts'>,
  first: string,
): string[] {
  const others = formats.filter((format) => {
    const layout = layouts[format]
    return format !== first && layout && !isWaitingForPictures(layout)
  })
  return [first, ...others]
}

/** Another try of what has failed in part: these formats are paid for, and would be changed twice. */
export function changedBefore({ run }: Pick<SocialCreation, 'run'>, instruction: string): string[] {
  const isRepeated = run?.error && run.wish?.allFormats && run.wish.instruction === instruction
  return (isRepeated && run.changed) || []
}

/** Whether one of its formats is still without pictures that are on their way. */
export function hasPicturesUnderway({ layouts }: Pick<SocialCreation, 'layouts'>): boolean {
  return Object.values(layouts).some(isWaitingForPictures)
}

/**
 * A layout as it was stored or sent for a format. Empty places of its pool stay, whether or not a picture is still
 * to come: the slots behind them keep their numbers.
 */
export function sanitizeSocialCreationLayout(raw: unknown, format: string): SocialTemplate {
  const given = isRecord(raw) ? raw : {}
  const layout = sanitizeSocialTemplate({ ...given, format }, '', false)
  const { pool } = given
  if (!Array.isArray(pool) || pool.length === 0) return layout
  return { ...layout, pool: pool.slice(0, SOCIAL_POOL_MAX).map((name) => trimmedText(name) ?? '') }
}

/** Two layouts with the same key are the same design. */
export function socialFormatReferenceKey(layout: unknown): string {
  return JSON.stringify(sanitizeSocialTemplate(layout, '', false))
}
