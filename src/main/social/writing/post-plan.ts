/*
 * Settles which structures, which kind of post and which visual direction the designer is given.
 * planSocialPost works out a rotation of structures locally, then puts up to three questions to a
 * decision model and ranks its answers ahead of the rotation. A failed decision doesn't fail the
 * post: the rotation stands in, the kind stays as given and there is no direction. Answers are
 * read by the keys that the questions were asked under, so both have to change together.
 */
import { failureOf } from '#main/media/failure.ts'
import { decide, type DecisionResult } from '#main/spending/models/decisions.ts'
import type { ChoiceQuestion, DecisionAnswer, DecisionQuestions } from '#shared/account/decisions.ts'
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialFormat, socialFormatPlacement } from '#shared/social/social-formats.ts'
import { SOCIAL_POST_TYPES, type SocialPostType } from '#shared/social/social-template.ts'
import {
  SOCIAL_COMPOSITIONS,
  type SocialComposition,
  socialCompositionShortlist,
} from '../prompts/compositions.ts'
import type { SocialPoolEntry } from './pool-entries.ts'

/** How many structures the designer can choose from. */
const STRUCTURE_SHORTLIST = 3

/** Ways to look at a post. Each sentence is what the decision model chooses by, and what the designer is told. */
export const SOCIAL_VISUAL_DIRECTIONS = {
  editorial:
    "Disciplined alignment, deliberate whitespace and a strong typographic hierarchy carry the message, in the brand's own voice rather than in luxury clichés.",
  graphic:
    'A bold relation of type, planes of brand colour and one form or motif that only this brand has. One gesture dominates; decoration stays only where it serves the message.',
  photographic:
    'The picture and its setting carry the emotion. The type is restrained and stands around the subject, in the quiet areas.',
  sculptural:
    'A standalone object: its silhouette and scale are in tension with a ground in a brand colour. It is really cut out only where the attached picture supports that.',
  expressive:
    "Controlled asymmetry, rhythm and a playful or handmade language that grows out of the brand's identity and keeps to its avoid list.",
  informational:
    'A crisp hierarchy makes the key fact, date, offer or point readable at once, with one distinctive gesture of the brand.',
} as const

export interface SocialPostPlan {
  /** At most three, the most fitting first. */
  compositions: SocialComposition[]
  /**
   * The kind from the request wins over the model's answer. Null when neither names one.
   */
  postType: SocialPostType | null
  /** The sentence for the designer. */
  visualDirection: string | null
}

export interface PostPlanRequest {
  brand: Brand | null
  brief: string
  postType: SocialPostType | null
  /**
   * Its size decides which structures fit; titles, shapes and what is pending only inform the
   * model.
   */
  pool: readonly SocialPoolEntry[]
  format: string
  /** How many posts the brand has, with this one. */
  sequence: number
}

/** What kind of post it becomes and how it may be built. Without an answer, the brand's posts take turns. */
export async function planSocialPost(request: PostPlanRequest): Promise<SocialPostPlan> {
  const { brand, postType, pool, sequence } = request
  // Both limits are included: a min of 1 and a max of 2 fit one or two pictures. The same list
  // builds the question and filters the answer, so the model's pick can't need another number of
  // pictures.
  const eligible = SOCIAL_COMPOSITIONS.filter(({ min, max }) => min <= pool.length && pool.length <= max)
  // Needed whether or not the model answers: alone after a failure, otherwise to fill the places
  // that the ranking leaves open.
  const rotation = socialCompositionShortlist(pool.length, sequence, STRUCTURE_SHORTLIST)
  const decision = await askForPlan(request, eligible)
  if (!decision.ok) {
    console.warn('[social] plan failed, using the rotation:', decision.error)
    return { compositions: rotation, postType, visualDirection: null }
  }
  const { structure, visualDirection, postType: answered } = decision.answers
  // The order matters, because the set keeps the first of equal structures. A ranking of A, B and
  // a rotation of B, C, D give A, B, C.
  const wanted = [...rankedStructures(structure, eligible), ...rotation]
  return {
    compositions: [...new Set(wanted)].slice(0, STRUCTURE_SHORTLIST),
    postType: postType ?? readPostType(answered?.choice),
    visualDirection: directionSentence(visualDirection?.choice),
  }

  // A rejected call is turned into a result as well, so the caller has a single failure path to
  // handle.
  function askForPlan(asked: PostPlanRequest, structures: SocialComposition[]): Promise<DecisionResult> {
    const name = brand?.name || 'no brand'
    return decide({
      state: planState(asked),
      questions: planQuestions(asked, structures),
      taskLabel: 'Social post plan',
      source: 'ui',
      prompt: `Social post plan: ${name}`,
      brandIds: brand ? [brand.id] : [],
    }).catch(failureOf)
  }
}

/**
 * Only a value from SOCIAL_POST_TYPES gets through; anything else, undefined included, becomes
 * null.
 */
export function readPostType(value: unknown): SocialPostType | null {
  return SOCIAL_POST_TYPES.find((type) => type.value === value)?.value ?? null
}

/**
 * Searches the listed entries instead of indexing the object, so an unknown key, even one like
 * "toString", gives null.
 */
function directionSentence(key: string | undefined): string | null {
  const found = Object.entries(SOCIAL_VISUAL_DIRECTIONS).find(([direction]) => direction === key)
  return found?.[1] ?? null
}

function rankedStructures(
  answer: DecisionAnswer | undefined,
  eligible: readonly SocialComposition[],
): SocialComposition[] {
  // Probabilities of 0.2 for A and 0.7 for B give B, A. The plain choice goes last and so counts
  // only when the probabilities don't name it. Keys that aren't eligible drop out, and the caller
  // removes duplicates. If the structure was never asked about, the list is empty.
  const ranked = Object.entries(answer?.probabilities ?? {}).toSorted(([, a], [, b]) => b - a)
  return [...ranked.map(([key]) => key), answer?.choice].flatMap(
    (key) => eligible.find((structure) => structure.key === key) ?? [],
  )
}

/**
 * The questions refer to these fields by path, such as post.brief and brand.facts, so renaming one
 * means changing their texts too. A picture of 1200 by 1500 gets an aspect of 0.8, one of unknown
 * size null.
 */
function planState({ brand, brief, postType, pool, format }: PostPlanRequest): Record<string, unknown> {
  const canvas = socialFormat(format)
  return {
    brand: { facts: brand ? buildBrandFacts(brand) : '', language: brand?.language ?? '' },
    post: {
      brief: brief.trim() || 'No brief: the brand posts something it would genuinely post.',
      kind: postType ?? '',
      pictures: pool.length,
      assets: pool.map(({ title, pending = false, width, height }, slot) => ({
        slot,
        subject: title,
        pending,
        aspect: width && height ? width / height : null,
      })),
      format: `${canvas.ratioLabel} (${socialFormatPlacement(canvas)})`,
    },
  }
}

/**
 * Asks only what is still open. Structure needs at least two candidates, and the kind is asked for
 * only when none was given and the brief has text to judge by. The visual direction is asked for
 * every time.
 */
function planQuestions(
  { postType, brief }: PostPlanRequest,
  structures: readonly SocialComposition[],
): DecisionQuestions {
  return {
    visualDirection: choice(
      `Which visual direction serves the purpose of this post, its audience and the brand as a whole? Read post.brief, post.kind and post.assets together with brand.facts. The assets are described, not shown: whether a picture suits and whether its background should go is for the designer to decide. Explicit art direction in post.brief and the brand's avoid list outrank every convention. The kind sets what leads: a product celebrates its form, an offer leads with the offer, a story keeps its context. Premium does not mean beige, and playful does not mean random decoration. Choose one direction, not a mixture.`,
      SOCIAL_VISUAL_DIRECTIONS,
    ),
    ...(structures.length > 1 && {
      structure: choice(
        'Which arrangement would a good art director pick for exactly this message, on this canvas, with this many pictures? Not the safest one.',
        Object.fromEntries(structures.map(({ key, brief: description }) => [key, description])),
      ),
    }),
    ...(!postType &&
      brief.trim() && {
        postType: choice(
          'What kind of social post does `post.brief` describe?',
          Object.fromEntries(SOCIAL_POST_TYPES.map(({ value, hint }) => [value, hint])),
        ),
      }),
  }
}

/**
 * The keys of the criteria are the possible answers; their texts tell the model what each one
 * means.
 */
function choice(instructions: string, criteria: Record<string, string>): ChoiceQuestion {
  return { type: 'choice', instructions, criteria }
}
