/*
 * Holds the prompts for two kinds of planning that happen before a layout exists: directing the
 * pictures of a post, and thinking up the first posts of a brand. The system prompts fix the role
 * and the JSON that has to come back; the builders add the brand, the canvas, the pictures at hand
 * and the brief as a user prompt. Both sides have to agree on words, because the answers must use
 * ratios and post type keys exactly as the builders list them. The builders leave out a section
 * that has nothing to say, heading included.
 */
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { SOCIAL_POST_TYPES, socialPostTypeHint } from '#shared/social/social-template.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'
import { socialCanvasFor } from './art-direction.ts'
import { buildSocialBrandBlock } from './brand-block.ts'
import { describePool } from './picture-lines.ts'
import { joinBlocks } from '#main/brands/generation/prompt-clauses.ts'

/**
 * Shared by the prompts for one picture and for a set, so a change here alters both. The ban on
 * typography leaves the words to the text layers of the post, and the margin around a cutout keeps
 * its outline whole when the background is removed.
 */
const HARD_RULES = `HARD RULES
- No typography in a picture: no words, captions, labels, text on packaging, interface, watermark or logo.
- No invented product and no invented fact.
- A scene has a quiet region. A cutout is a complete object with a clear margin around it.
- A person is one complete, connected body, cropped at a natural line. No limbs come out of walls or out of the edges of the frame.`

/**
 * For a single picture: the answer is one flat object. The designer works in parallel and never
 * sees the picture, so "subject" and "aspect" are what the layout can be built on, while "prompt"
 * is the direction for drawing it. The treatment is to be chosen before the direction is written,
 * because a cutout must be described without a room, a floor or a shadow.
 */
export const SOCIAL_IMAGE_PLAN_SYSTEM_PROMPT = joinBlocks([
  'You are an art director. Neither the post nor its picture exists yet. You decide roughly how the post will be built, and therefore what its picture must be.',
  'Somebody else designs the post at the same time, from the same brief. They never see the picture before they are done: they rely on the shape and the subject that you name.',
  `SHAPE
Pick a ratio from the list by how the picture will be used. From edge to edge it takes the proportions of the post. A band takes a landscape ratio, a panel beside the copy usually a portrait one, a cell of a grid usually a square.`,
  `WHAT IT SHOWS
One subject, written as a direction to a photographer or an illustrator: the framing, the light, how it is shot or drawn, and where the quiet area for the copy lies. Follow the imagery of the brand. Find the picture that only this business could have taken, not the one that its whole trade uses.`,
  `BACKGROUND TREATMENT
Choose it before you write the direction.
- "cutout": required when the brief asks for no background, an isolated object or a cut-out. Consider it as well for a packshot, a product, a sculpture or an artwork. The app has the picture drawn on a keyed backdrop and then really removes that. Direct one complete subject with a clear margin: no room, pedestal, floor or props, no finished poster, no baked-in shadow.
- "scene": when the setting, an interaction, a process or the atmosphere carries the message.
An artwork keeps the background that is inside it.`,
  HARD_RULES,
  `OUTPUT
A JSON object and nothing else:
{
  "arrangement": one line on how the post will probably be built
  "backgroundTreatment": "cutout" | "scene"
  "aspect": one of the allowed ratios, exactly as written
  "subject": one short line for the designer of the layout, who never sees the picture
  "prompt": the full direction: subject, framing, light, medium, quiet area
}`,
])

/**
 * For a set: the answer wraps its pictures in an array, unlike the flat object of the single plan,
 * so the two replies can't be read in the same way. The arrangement belongs to the whole post,
 * while ratio, treatment, subject and direction are given per picture, which lets a cutout stand
 * beside a scene.
 */
export const SOCIAL_IMAGES_PLAN_SYSTEM_PROMPT = joinBlocks([
  'You are an art director. Neither the post nor its pictures exist yet. You decide roughly how the post will be built, and therefore what each of its pictures must be.',
  'Somebody else designs the post at the same time, from the same brief. They never see the pictures before they are done: they rely on the shapes and the subjects that you name.',
  `THE SET
The pictures are laid out together: one as a full background with the others inset, a gallery, or a bento of unequal cells. They share one light, one palette and one way of shooting. They differ in subject, distance or angle.`,
  `SHAPE
Each picture gets its ratio from its place. A background takes the proportions of the post, a band a landscape ratio, a tall cell a portrait one, a cell of a grid usually a square.`,
  `WHAT EACH SHOWS
One subject per picture, written as a direction to a photographer or an illustrator: the framing, the light, how it is shot or drawn. A picture that carries copy has a quiet area. Follow the imagery of the brand. Together they tell one thing: the whole and its detail, before and after, the hand and what it makes.`,
  `BACKGROUND TREATMENT
Choose it for each picture before you write its direction. "cutout" is required when the brief asks for no background, an isolated object or a cut-out, and it suits the one object that is the hero. The app has such a picture drawn on a keyed backdrop and then really removes that, so direct one complete subject with a clear margin, without a room, floor, props or a shadow. "scene" is for everything whose setting tells something. A hero that is cut out may stand beside a detail in its context; not every picture becomes a cutout.`,
  HARD_RULES,
  `OUTPUT
A JSON object and nothing else:
{
  "arrangement": one line on how the post will probably be built
  "pictures": [{
    "aspect": one of the allowed ratios, exactly as written
    "backgroundTreatment": "cutout" | "scene"
    "subject": one short line for the designer of the layout, who never sees the picture
    "prompt": the full direction: subject, framing, light, medium, quiet area
  }]
}`,
])

export interface SocialImagePlanRequest {
  brand: Brand | null
  /**
   * May be empty or blank, which means that the user wants to be surprised.
   */
  brief: string
  /**
   * Null leaves the kind of post out of the prompt, provided that socialPostTypeHint has no hint
   * for it.
   */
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

/**
 * Builds the user prompt in a fixed order, with the brand first and the user's wish last. The
 * count decides the wording: a single picture gets no paragraph on how a set is laid out, while a
 * larger number adds setLine.
 */
export function buildSocialImagePlanPrompt(request: SocialImagePlanRequest): string {
  const { brand, format, aspects, count, pool, postType, plannerLines = [] } = request
  // Trimmed before it is tested, so a brief of nothing but spaces takes the "surprised" branch and
  // doesn't leave an empty heading.
  const brief = request.brief.trim()
  const hint = socialPostTypeHint(postType)
  // Optional parts are spread from arrays, and an empty array adds no line at all. Their blank
  // separator lines sit inside those arrays for the same reason. An undefined or null entry would
  // not do, since join would turn it into an empty line.
  return [
    brand
      ? buildBrandFacts(brand)
      : 'NO BRAND — read the audience, the subject and the mood from the brief alone.',
    '',
    `The post canvas is ${socialCanvasFor(format).label}.`,
    `ALLOWED RATIOS for the picture — pick exactly one: ${aspects.join(', ')}`,
    'BACKGROUND REMOVAL: it is available for newly generated pictures. Choose backgroundTreatment "cutout" when it is asked for or when the isolated object makes the post stronger, and "scene" when the setting matters.',
    '',
    ...companyLines(pool, count),
    ...(count > 1 ? ['', setLine(count)] : []),
    ...(hint ? [`Kind of post: ${postType} — ${hint}.`] : []),
    ...(plannerLines.length > 0 ? ['', ...plannerLines] : []),
    '',
    ...(brief
      ? ['WHAT THE USER WANTS THE POST TO BE ABOUT:', brief]
      : [
          'The user asked to be surprised. Decide what this brand would really post, and direct the picture for that.',
        ]),
  ].join('\n')
}

/**
 * Tells the planner what its pictures will stand beside, so that it doesn't direct the same
 * subject twice.
 */
function companyLines(pool: readonly SocialPoolEntry[], count: number): string[] {
  if (pool.length === 0) {
    // With an empty pool there is nothing to repeat, and the list of existing pictures is left out
    // altogether.
    return [
      count === 1
        ? 'This picture is the only one in the post.'
        : `These ${count} pictures are the only ones in the post.`,
    ]
  }
  // New pictures go behind the existing ones. With two in the pool (slots 0 and 1) and three to be
  // drawn, the new ones are slots 2, 3 and 4, and the numbers that describePool prints for the old
  // ones stay valid.
  const joining =
    count === 1
      ? 'The one that you direct joins them as the last slot'
      : `The ${count} that you direct join them as the last slots`
  // describePool returns one string with its own line breaks. It counts as a single entry here and
  // still comes out as one line per picture.
  return [
    `PICTURES ALREADY IN THE POST — ${pool.length}. ${joining}. Do not show again what these show:`,
    describePool(pool),
  ]
}

function setLine(count: number): string {
  // Repeats the idea of the set from the system prompt, now with the actual number. The
  // arrangement is asked for first because the ratio of a picture depends on the cell that it
  // fills.
  return `${count} PICTURES, ONE POST. They are laid out together: one as a full background with the others inset, a gallery, or a bento of unequal cells. So decide on the arrangement first, and give each picture the shape of its cell. They show different subjects, distances or angles under one light and in one palette. Each has a quiet area of its own, or sits in a cell with the copy beside it.`
}

/**
 * Asks for briefs and not for finished posts: the answer holds a post type and a short text that
 * opens with the headline in quotation marks. There is no user brief at this stage, so the brand's
 * description decides, and it outranks the list of trades. Invented details are allowed as long as
 * they are plausible and don't contradict that description.
 */
export const SOCIAL_OPENING_SYSTEM_PROMPT = joinBlocks([
  'You are the social media director who writes the first posts that the feed of a brand will carry. Nobody has briefed you: the brand itself is the brief.',
  'These posts show the owner what their feed looks like. So they are the posts that this business would obviously make. They are no greetings, no welcomes and no mood shots.',
  `START FROM WHAT THE BUSINESS ACTUALLY DOES
- Somebody who sells things: one product, by its name, with a price if such a business shows prices.
- A hotel, a restaurant or a venue: the room, the table, the dish or the space.
- A service or a studio: one piece of work, or its result.
- A practice: the appointment, or the problem that is solved there.
The brand's own description wins over this list.`,
  `CONCRETE DETAIL
One specific detail in each post: the name of a product, a price, an opening time, a date. It is plausible and round, and it never contradicts the description. No real shop, chain or company other than the brand.`,
  `THE SET
Each post is of another kind and has another message, and each stands alone.`,
  `LANGUAGE
Write the briefs in the language of the brand: the headline that you quote goes on the post.`,
  `OUTPUT
A JSON object and nothing else:
{"posts": [{"postType": one of the allowed keys, "brief": at most 450 characters, opening with the one headline in quotation marks, of at most 7 words}]}`,
])

/** The titles are those of the brand's pictures. */
export function buildSocialOpeningPrompt(
  brand: Brand,
  count: number,
  pictureTitles: readonly string[],
): string {
  // The null stands where the refine prompt passes the aspect of the logo; no layout is drawn at
  // this stage, so none is given. The keys are printed from the shared list of post types, which
  // is what "one of the allowed keys" in the system prompt refers to. Without picture titles the
  // heading goes too, so the model isn't told of pictures that don't exist.
  return [
    ...buildSocialBrandBlock(brand, null),
    '',
    count === 1 ? 'Write 1 opening post.' : `Write ${count} opening posts.`,
    'ALLOWED postType KEYS — pick the one that fits each post:',
    ...SOCIAL_POST_TYPES.map(({ value, hint }) => `  ${value} — ${hint}`),
    ...(pictureTitles.length > 0
      ? [
          '',
          'PICTURES THE BRAND HAS — plan posts that its imagery can carry:',
          ...pictureTitles.map((title) => `  ${title}`),
        ]
      : []),
  ].join('\n')
}
