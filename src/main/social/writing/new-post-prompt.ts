/*
 * Builds the user prompt for the designer of a new post, as one text joined from lines. Each
 * helper answers a list of lines, and several answer an empty one when they have nothing to say,
 * so their section vanishes without a gap. The brand, the pictures and the earlier posts come
 * first, then the post itself, with the user's brief at the very end.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { socialTextLayers } from '#shared/social/social-pictures.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import {
  socialPostTypeHint,
  type SocialPostType,
  type SocialTemplate,
} from '#shared/social/social-template.ts'
import { buildSocialBrandBlock } from '../prompts/brand-block.ts'
import { describeCompositionShortlist } from '../prompts/compositions.ts'
import { socialCutoutInstructions } from '../prompts/cutout-instructions.ts'
import { socialMediumLines } from '../prompts/medium-lines.ts'
import { describePool, describeTemplateStructure } from '../prompts/picture-lines.ts'
import type { SocialPoolEntry } from './pool-entries.ts'
import type { SocialPostPlan } from './post-plan.ts'

/**
 * Counts layouts, not posts: one without a layout takes no place. As the newest come first, the
 * oldest are left out.
 */
const EARLIER_POSTS_MAX = 8

export interface NewPostBriefing {
  brand: Brand
  /**
   * Null when the brand has no mark that could be read.
   */
  logoAspect: number | null
  format: string
  pool: readonly SocialPoolEntry[]
  plan: SocialPostPlan
  /** Empty when the user wants to be surprised. */
  brief: string
  /** The brand's other posts, the newest first. */
  earlierPosts: readonly SocialCreation[]
}

/** What the designer of a new post is told, whether it is a model or an assistant. */
export function buildNewPostPrompt(briefing: NewPostBriefing): string {
  const { brand, logoAspect, format, pool, plan, brief, earlierPosts } = briefing
  // An empty string becomes a blank line. The sections for pictures and earlier posts bring their
  // own in front, so none is set before them here.
  return [
    ...buildSocialBrandBlock(brand, logoAspect, format),
    '',
    socialCutoutInstructions(),
    ...pictureLines(pool),
    ...existingLines(earlierPosts),
    '',
    'THE POST',
    ...socialMediumLines(format),
    ...describeCompositionShortlist(plan.compositions),
    ...postTypeLines(plan.postType),
    ...directionLines(plan.visualDirection),
    ...briefLines(brief),
  ].join('\n')
}

/**
 * Expects the pending entries at the end of the pool, since the text speaks of the first ones as
 * attached and the last ones as being drawn.
 */
export function pictureLines(pool: readonly SocialPoolEntry[]): string[] {
  if (pool.length === 0) {
    return ['', 'PICTURES — none. This post is type, colour and form only: give it no image layer.']
  }
  const pending = pool.filter((entry) => entry.pending)
  // With 3 in the pool and 1 pending, the designer reads that there are 3 and that the first 2 are
  // attached.
  const attached = pool.length - pending.length
  return [
    '',
    attached > 0
      ? `PICTURES — ${pool.length} of them. The first ${attached} are attached in this order:`
      : `PICTURES — ${pool.length} of them. None is attached yet:`,
    describePool(pool),
    ...pendingLines(pending),
    ...(pool.length > 1
      ? [
          '',
          `EVERY PICTURE IN THE DESIGN. All ${pool.length} appear, one image layer each, and they are composed on purpose: one as a full background with the others inset, a gallery, or a bento of unequal cells with identical gutters. No copy over a busy part of any picture: it gets a cell of its own, a calm area, or a tint or plate behind it.`,
        ]
      : []),
  ]
}

function pendingLines(pending: readonly SocialPoolEntry[]): string[] {
  const [first] = pending
  if (!first) return []
  // A single picture has its direction, the entry's title, written out here. For several, the
  // designer is sent to the slots in the list above.
  const drawn =
    pending.length === 1
      ? `The last picture is being drawn right now, from this direction: ${first.title}`
      : `The last ${pending.length} are being drawn right now as a set. The direction of each stands on its slot.`
  return [
    drawn,
    'Frame what is being drawn exactly as you would frame a picture that you have seen. No hedged crop, no safety margin, no fallback shape behind it.',
  ]
}

export function existingLines(posts: readonly SocialCreation[]): string[] {
  // Only the layout of a post's first format counts, so a post in three formats is told once. One
  // that has no such layout yet drops out.
  const layouts = posts.flatMap(({ formats: [first = ''], layouts: own }) => own[first] ?? [])
  if (layouts.length === 0) return []
  return [
    '',
    'POSTS THIS BRAND ALREADY HAS — do not repeat their message, copy, image treatment or layout:',
    ...layouts.slice(0, EARLIER_POSTS_MAX).flatMap(describeEarlierPost),
  ]
}

function describeEarlierPost(layout: SocialTemplate): string[] {
  // Blank texts go before the cut, so they don't use up one of the three places.
  const copy = socialTextLayers(layout)
    .map(({ text }) => text.trim())
    .filter(Boolean)
    .slice(0, 3)
    .join(' / ')
  // Empty parts fall out together with their dash. The name "Sale", the vibe "bold" and the texts
  // "Half price" and "Today" give: "Sale" — bold — copy: "Half price / Today".
  const parts = [`"${layout.name}"`, layout.vibe, copy && `copy: "${copy}"`].filter(Boolean)
  return [`  ${parts.join(' — ')}`, `    built as: ${describeTemplateStructure(layout)}`]
}

function postTypeLines(postType: SocialPostType | null): string[] {
  const hint = socialPostTypeHint(postType)
  // A kind without a hint gets no line at all, rather than a bare name.
  return hint ? [`Kind of post: ${postType} — ${hint}.`] : []
}

function directionLines(direction: string | null): string[] {
  if (!direction) return []
  // The ranking is spelled out because the direction comes from the plan, and must not overrule
  // the brief or the brand.
  return [
    `VISUAL DIRECTION — ${direction} It guides the seven decisions inside the structure you pick. What the user asks for and what the brand is stay above it.`,
  ]
}

function briefLines(brief: string): string[] {
  // The order's brief was trimmed on the way in, so one of nothing but spaces counts as a wish for
  // a surprise too.
  if (!brief) {
    return [
      'The user asked to be surprised. Invent an occasion that this brand would really post about, not a generic greeting, and design the post that this occasion needs.',
    ]
  }
  // The brief goes in unchanged, on lines of its own, after the rule that tells copy from
  // description.
  return [
    'WHAT THE USER WANTS THE POST TO BE ABOUT, INCLUDING ANY COPY THEY WANT:',
    'This is firm direction. Text in quotation marks, or named as a headline, a CTA, a price or a date, is copy: reproduce it word for word. Everything else describes the message and the art direction.',
    brief,
  ]
}
