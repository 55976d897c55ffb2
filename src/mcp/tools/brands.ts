/*
 * Defines the tools with which an assistant finds, briefs, equips, shows and builds brands. Each
 * checks its input against a strict schema, sends it to the studio and turns the answer into
 * blocks; those that hand back a brand add what has to happen next. They share the record of texts
 * last seen: reading or starting a brand fills it, saving a part sends it along and then renews
 * only the texts that were saved. A brand's id comes from list_brands or start_brand, so one of
 * them goes first.
 */
import { z } from 'zod'
import {
  BRAND_ARCHETYPES,
  BRAND_AXES,
  type BrandAxisKey,
  IMAGERY_STYLES,
  TYPOGRAPHY_STYLES,
} from '#shared/brands/brand-archetypes.ts'
import { PREFERRED_COLOR_ROLES, PREFERRED_COLORS_MAX } from '#shared/brands/brand-colors.ts'
import { BRAND_FILES_MAX, IMAGERY_NOTE_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import { BRAND_MIN_DESCRIPTION_LEN } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import {
  BRAND_TEXTS,
  BRAND_VIEWS,
  type BrandText,
  type DiscoveryPart,
  MAX_BRAND_REFERENCES,
} from '#shared/control/brand-discovery.ts'
import { BRAND_DISCOVERY_TEXT_MAX_CHARS } from '#shared/control/request-limits.ts'
import { type Block, facts, pictures, text } from '../blocks.ts'
import { describeBrand, isBeingBuilt, nextStep } from '../brand-view.ts'
import { keepSeen, lastSeen } from '../seen.ts'
import { askStudio, type Facts, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { waitFor } from '../wait-for.ts'
import { hexColor } from './color-input.ts'

const brandId = z.string().describe('From list_brands or start_brand.')
/**
 * One limit for the free texts of the brief: a longer one fails the schema, and no request is
 * sent.
 */
const shortText = z.string().max(BRAND_DISCOVERY_TEXT_MAX_CHARS)

export const listBrands = defineTool({
  name: 'list_brands',
  title: 'List brands',
  description:
    "The user's brands, the most recently changed first. Free, immediate. Those with ready true can be used in generate_images and get posts (get_post_brief); for the others get_brand tells what is missing.",
  effect: 'reads',
  input: z.strictObject({ search: z.string().optional().describe('A part of the name.') }),
  // Encoded because a name may hold characters that mean something in a URL: "Salt & Pine" is sent
  // as Salt%20%26%20Pine, where a bare & would end the search after "Salt ".
  run: async ({ search = '' }) => [facts(await askStudio(`/brands?q=${encodeURIComponent(search)}`))],
})

/**
 * Other tools give this name as their `resultIn`, so the two must stay equal. A successful reading
 * then also settles finished orders of build_brand and add_brand_files for the same brandId.
 * Members that an order doesn't have, such as `wait`, don't matter for that.
 */
export const getBrand = defineTool({
  name: 'get_brand',
  title: 'Get a brand',
  description:
    'One brand: its brief, palette, typefaces, logo, board and, while it is being built, the stage and who has to act next. Free, immediate. completeness lists what the brief still misses.',
  effect: 'reads',
  input: z.strictObject({
    brandId,
    wait: z
      .boolean()
      .optional()
      .describe('Waits up to half a minute for what Lunet is making for the brand just now.'),
    showPictures: z.boolean().optional().describe('Shows you its logo and the pictures of its board.'),
  }),
  run: async ({ brandId: id, wait, showPictures }) => {
    // A function and not an answer, so that waiting can ask the studio again and see progress.
    const read = () => askStudio(`/brand/${encodeURIComponent(id)}`)
    // Waiting also ends when the build stops for the user to choose, since the assistant has to
    // tell them.
    const answer = wait ? await waitFor(read, (state) => !isBeingBuilt(readBrand(state))) : await read()
    // This also records the brand's texts as seen, whether or not pictures follow.
    const blocks = describe(answer)
    if (!showPictures) return blocks
    const { logoFileName, moodImages } = readBrand(answer)
    const board = moodImages?.map(({ fileName }) => fileName) ?? []
    // The logo goes first: when the answer is full, the remaining files are only named, and those
    // are then the later ones of the board. Null stands for a logo or board picture without a
    // file.
    const files = [logoFileName, ...board].filter((name) => name !== null)
    // The blocks are passed along as well, because text and pictures share one size limit.
    return [...blocks, ...(await pictures(files, blocks))]
  },
})

export const startBrand = defineTool({
  name: 'start_brand',
  title: 'Start a new brand',
  description: `Begins a brand in Lunet (the user may call it Vellumtide or Corvane) and opens it in the window. Free, immediate. Use it when they say "I want to build a brand". Then talk with them, a few questions at a time, and save each part as soon as you know enough: save_brand_brief, save_brand_personality, save_brand_direction. If they have a logo, product photos or images that they like, add_brand_files. When completeness.ready is true, build_brand makes the brand.`,
  effect: 'changes',
  input: z.strictObject({ name: z.string().optional().describe('Leave it out while there is none yet.') }),
  run: async (input) => {
    const answer = await tellStudio('/brand/start', input)
    // The answer to the assistant leaves these texts out, yet they are recorded. The first save
    // can then tell the studio what the brand began with, and a change the user makes in between
    // stands out.
    keepTextsSeen(readBrand(answer))
    return describeProgress(answer)
  },
})

export const saveBrandBrief = defineTool({
  name: 'save_brand_brief',
  title: "Save a brand's brief",
  description:
    'Saves what the brand is about; fields that you leave out keep their value. Free, immediate. Write what the user has told you, richly and in their language; invent nothing. Next: save_brand_personality.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    name: shortText.optional(),
    companyDescription: shortText
      .optional()
      .describe(
        `At least ${BRAND_MIN_DESCRIPTION_LEN} characters, better 700 to 2000: what they sell, to whom, what problem it solves, what sets them apart, their story and their own words.`,
      ),
    industry: shortText.optional(),
    targetAudience: shortText.optional(),
    language: shortText.optional().describe('The language of your conversation, such as "Polish".'),
    ageRange: z
      .array(z.number())
      .length(2)
      .optional()
      .describe('Youngest and oldest customer in years; 65 stands for 65 and older.'),
    preferredColors: z
      .array(
        z.strictObject({
          hex: hexColor,
          role: z.enum(PREFERRED_COLOR_ROLES.map(({ value }) => value)),
        }),
      )
      .max(PREFERRED_COLORS_MAX)
      .optional()
      .describe('Only colours that the user insists on.'),
    avoidList: shortText.optional().describe('What the brand must never look or sound like.'),
  }),
  // The id is split off, so that `fields` holds just what is to be saved. What the assistant left
  // out isn't in there, and savePart relies on that.
  run: ({ brandId: id, ...fields }) => savePart(id, 'brief', fields),
})

const slider = z.number().min(0).max(100)
/**
 * Made from the list of axes, so an axis added there gets its slider and description here. None is
 * optional: the personality is saved as a whole. The cast brings back the key names that
 * Object.fromEntries loses.
 */
const sliders = Object.fromEntries(
  BRAND_AXES.map(({ key, minLabel, maxLabel, hint }) => [
    key,
    slider.describe(`0 ${minLabel}, 100 ${maxLabel}: ${hint}.`),
  ]),
) as Record<BrandAxisKey, typeof slider>

export const saveBrandPersonality = defineTool({
  name: 'save_brand_personality',
  title: "Save a brand's personality",
  description:
    'Sets the six sliders of character, from 0 to 100. Free, immediate. Derive them from the conversation and tell the user your reading. Commit to positions: values near 50 give the brand no character. Next: save_brand_direction.',
  effect: 'changes',
  input: z.strictObject({ brandId, sliders: z.strictObject(sliders) }),
  run: ({ brandId: id, ...fields }) => savePart(id, 'personality', fields),
})

/**
 * The allowed values and their explanations come from the same lists, so the two can't drift
 * apart. `fields` may hold any selection of these members.
 */
export const saveBrandDirection = defineTool({
  name: 'save_brand_direction',
  title: "Save a brand's direction",
  description:
    'Sets how the brand should look: type, imagery, archetype, patterns. Free, immediate. The personality has already suggested an archetype (get_brand shows it); confirm it with the user. Next, once completeness.ready is true: build_brand.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    typographyStyle: z
      .enum(TYPOGRAPHY_STYLES.map(({ value }) => value))
      .optional()
      .describe(TYPOGRAPHY_STYLES.map(({ value, hint }) => `${value}: ${hint}`).join('; ')),
    imageryStyle: z.enum(IMAGERY_STYLES.map(({ value }) => value)).optional(),
    imageryNote: z
      .string()
      .max(IMAGERY_NOTE_MAX_CHARS)
      .optional()
      .describe('What pictures of the brand should show, and how.'),
    archetype: z
      .enum(BRAND_ARCHETYPES.map(({ key }) => key))
      .optional()
      .describe(BRAND_ARCHETYPES.map(({ key, tagline }) => `${key}: ${tagline}`).join('; ')),
    patternMode: z
      .enum(['none', 'suggest'])
      .optional()
      .describe('suggest gives the brand patterns for packaging and print.'),
  }),
  run: ({ brandId: id, ...fields }) => savePart(id, 'direction', fields),
})

/**
 * The common way of saving for brief, personality and direction. If the studio refuses, tellStudio
 * throws before anything is recorded, and what was seen before still holds for the next attempt.
 */
async function savePart(id: string, part: DiscoveryPart, fields: object): Promise<Block[]> {
  // Covers every text of the brand, not only those being saved; one that was never seen goes along
  // as lastSeen gives it.
  const seen = Object.fromEntries(BRAND_TEXTS.map((key) => [key, lastSeen(textOf(id, key))]))
  const answer = await tellStudio('/brand/part', { brandId: id, part, fields, seen })
  // Asks whether the member is there, not whether it has content: a text that was emptied on
  // purpose has been sent too.
  const sent = BRAND_TEXTS.filter((key) => key in fields)
  // Only what was sent counts as seen. The answer holds the other texts as well, perhaps changed
  // by the user meanwhile, but the assistant isn't shown them. If they were recorded here, its
  // next save would claim to know the user's words and could replace them.
  keepTextsSeen(readBrand(answer), sent)
  return describeProgress(answer)
}

function keepTextsSeen(brand: Brand, keys: readonly BrandText[] = BRAND_TEXTS): void {
  // Takes the studio's wording from the answer, not the one that was sent, so a later comparison
  // is with what is stored. Texts that are null add nothing.
  for (const key of keys) keepSeen(textOf(brand.id, key), brand[key])
}

/**
 * Reading and recording must build the same key, so both go through here. The id in it keeps the
 * texts of different brands apart.
 */
function textOf(id: string, key: BrandText): string {
  return `brand ${id} ${key}`
}

export const addBrandFiles = defineTool({
  name: 'add_brand_files',
  title: 'Add files to a brand',
  description:
    'Gives a brand its logo, photos of its products, or reference images that the user likes. Free, immediate. Reference images are read as a style in the window, and the user has to approve that reading there before the brand can be built. A logo stays as it is; without one, Lunet designs it in the build.',
  effect: 'changes',
  resultIn: 'get_brand',
  input: z.strictObject({
    brandId,
    kind: z.enum(['logo', 'reference', 'product']),
    files: z
      .array(
        z.strictObject({
          path: z.string().optional().describe('An absolute path on this computer.'),
          fileName: z.string().optional().describe("Instead of a path: a file of Lunet's library."),
        }),
      )
      .min(1)
      .max(MAX_BRAND_REFERENCES)
      .describe('PNG, JPEG, WebP or GIF, up to 25 MB each; a logo may be an SVG. One file for a logo.'),
    variant: z
      .enum(['negative', 'mono'])
      .optional()
      .describe('For a further version of the logo: for dark backgrounds, or in one colour.'),
  }),
  run: async (input) => {
    // Brand and completeness are taken out, so that `result` can be passed on whole without the
    // large record in it. They come back in short form at the end.
    const { brand, completeness, ...result } = await tellStudio('/brand/media', input)
    const { dropped } = result
    // `dropped` has no known type, hence the test for an array. An empty one adds no sentence.
    const leftOut = Array.isArray(dropped) && dropped.length > 0 ? [text(leftOutBecause(dropped))] : []
    return [facts(result), ...leftOut, ...describeProgress({ brand, completeness })]
  },
})

/**
 * Two names, a.png and b.png, begin the sentence with "Left out: a.png, b.png."
 */
function leftOutBecause(names: readonly unknown[]): string {
  return `Left out: ${names.join(', ')}. A brand has room for ${BRAND_FILES_MAX} product photos and as many reference images, and it is full. The user can remove some in the window.`
}

/**
 * Counts as a change although it only moves the window: as a reading it would be announced to
 * assistants as read-only.
 */
export const showBrand = defineTool({
  name: 'show_brand',
  title: 'Show a brand in the window',
  description:
    "Opens a brand in Lunet's window at one of its parts, so that the user sees what you talk about or can decide something there. Free, immediate.",
  effect: 'changes',
  input: z.strictObject({
    brandId,
    part: z.enum(BRAND_VIEWS).optional().describe('visual: logo, products and look. brief by default.'),
  }),
  run: async (input) => [facts(await tellStudio('/brand/focus', input))],
})

/**
 * The effect marks it for assistants as something that can't be undone and reaches beyond this
 * computer. It also makes the same call, given again while the first still runs, join that one
 * instead of starting a second paid build.
 */
export const buildBrand = defineTool({
  name: 'build_brand',
  title: 'Build a brand',
  description:
    'Makes the brand from its saved parts: palette and typefaces, logo, patterns if wanted, and a board of about 14 pictures. Paid: usually 1.30 to 1.90 dollars in all, so ask the user first. Answers at once. Lunet stops after each step for the user to choose in the window; tell them so, and follow with get_brand and wait true. The whole takes 5 to 15 minutes and their choices. A build that failed goes on where it stopped. A finished brand is built anew and paid anew: only when the user wants exactly that.',
  effect: 'spends',
  resultIn: 'get_brand',
  input: z.strictObject({ brandId }),
  // While the build runs, the sentence in this answer sends the assistant to get_brand with wait;
  // if the build stops for a choice, it names what the user has to choose.
  run: async (input) => describeProgress(await tellStudio('/brand/build', input)),
})

/**
 * The full account, for reading. It differs from describeProgress in that it shows the brief's
 * texts, and therefore may record them as seen.
 */
function describe(answer: Facts): Block[] {
  // The raw record is dropped here and its short view put in its place; whatever else the studio
  // sent, completeness included, is passed on unchanged.
  const { brand: _brand, ...others } = answer
  const brand = readBrand(answer)
  keepTextsSeen(brand)
  return [facts({ brand: describeBrand(brand), ...others }), text(nextStep(brand, answer['completeness']))]
}

/** After a change: what the assistant has just sent need not come back to it. */
function describeProgress(answer: Facts): Block[] {
  // Records nothing as seen, because the assistant gets only id, name, status and archetype from
  // it. The archetype is among them since saving the personality can suggest one. Without
  // completeness the answer says null, and for a draft the next step is then to go on with the
  // brief.
  const brand = readBrand(answer)
  const { id, name, status, archetype } = brand
  const { completeness = null } = answer
  return [
    facts({ brand: { id, name, status, archetype }, completeness }),
    text(nextStep(brand, completeness)),
  ]
}

/** The studio sends its own records. */
function readBrand({ brand }: Facts): Brand {
  // Changes the type only and tests nothing: it is meant for answers that carry a brand.
  return brand as Brand
}
