/*
 * Builds the user message that one desk receives, and a few facts about the brand that go with it.
 * `departmentUser` reads the run and lays out the platform, the medium's extras, the brand facts,
 * the products, the desk's slots, the slots of other desks and the pictures already there, then
 * closes with the request and any extra text. Sections without content become an empty string or
 * `false` and are handed to `joinBlocks` that way. The headings and labels written here are quoted
 * in the system prompt's rules, so a change of wording on one side has to be made on the other.
 */
import { fallbackClassification } from '#shared/brands/board/board-plan.ts'
import { DEPARTMENTS } from '#shared/brands/brand-departments.ts'
import { ageRangeText } from '#shared/brands/brand-fields.ts'
import { selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import type { BoardSlot, DepartmentCode } from '#shared/brands/brand-plan.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import { acceptedInspiration, type Brand, type MoodImage } from '#shared/brands/brands.ts'
import { textStart } from '#shared/records.ts'
import type { DirectionRun } from './direction-run.ts'
import { joinBlocks } from './prompt-clauses.ts'

const BRAND_FACT_MAX_CHARS = 6000
const BOARD_SCENE_LIMIT = 16
const BOARD_TYPE_LIMIT = 40
const SCENE_SUMMARY_CHARS = 180

/** Everything that one desk gets to know about the brand, the board and its own slots. */
export function departmentUser(
  run: DirectionRun,
  desk: DepartmentCode,
  slots: readonly BoardSlot[],
  extra = '',
): string {
  const { creativePlatform, illustrationSystem, medium, styleLayer, request } = run
  const board = existingBoard(run)
  // Scenes come from the first 16 images, while `otherSlots` gathers types from the whole board.
  // With 30 images the desk reads 16 scene lines, yet still learns the types of the other 14.
  const scenes = board.slice(0, BOARD_SCENE_LIMIT).map((image) => `- ${sceneSummary(image)}`)
  return joinBlocks([
    `LOCKED PLATFORM: ${JSON.stringify(creativePlatform)}`,
    medium.mode !== 'photographic' &&
      illustrationSystem &&
      `ILLUSTRATION SYSTEM: ${JSON.stringify(illustrationSystem)}`,
    styleLayer && `BRAND STYLE LAYER:\n${styleLayer}`,
    `BRAND FACTS:\n${brandFacts(run)}`,
    productList(run, slots),
    `YOUR SLOTS:\n${slots.map((slot) => `- ${slotLine(slot)}`).join('\n')}`,
    otherSlots(run, slots, board),
    scenes.length > 0 && `SCENES ALREADY ON THE BOARD:\n${scenes.join('\n')}`,
    request && `USER REQUEST (highest priority, outranks the type list and the medium): "${request}"`,
    extra,
  ])
}

/** A whole build replaces the board, so its desks need not mind what is there. */
export function existingBoard({ brand, plan }: DirectionRun): MoodImage[] {
  // Failed images count as absent, so their scenes are not listed and their types become free
  // again for `freeTypes`.
  return plan.purpose === 'build' ? [] : (brand.moodImages ?? []).filter(({ status }) => status !== 'failed')
}

function sceneSummary({ title, prompt }: MoodImage): string {
  // Takes the shortest start that ends in a full stop, exclamation or question mark followed by
  // white space; the `s` flag lets it run across line breaks. "A 2.5 m door opens. Rain falls."
  // gives "A 2.5 m door opens.", because the dot in 2.5 has no space after it. A prompt without
  // such an end is used whole.
  const sentence = (/^.*?[.!?](?=\s)/s.exec(prompt)?.[0] ?? prompt).trim()
  const scene =
    sentence.length > SCENE_SUMMARY_CHARS ? `${textStart(sentence, SCENE_SUMMARY_CHARS)}…` : sentence
  return title ? `${title}: ${scene}` : scene
}

function productList({ shots, request }: DirectionRun, slots: readonly BoardSlot[]): string {
  const planned = new Set(slots.map(({ product }) => product).filter((product) => product > 0))
  // Product numbers count from 1 and 0 means no product, hence `number - 1` below. Without a
  // request only the numbers planned for these slots are listed, once each: slots with 2, 0 and 2
  // give just product 2. With a request all shots are listed, because the desk then chooses the
  // product itself.
  const numbers = request === null ? [...planned] : shots.map((_shot, index) => index + 1)
  const lines = numbers.map((number) => {
    const { name, description } = shots[number - 1] ?? {}
    return description
      ? `- product ${number}: ${name ? `${name}. ` : ''}${description}`
      : `- product ${number}: no written description; rely on the reference image alone.`
  })
  return lines.length > 0 ? `PRODUCTS:\n${lines.join('\n')}` : ''
}

export function slotLine(slot: BoardSlot): string {
  // Kind `product` is shown as a form of `applied`, so that the rules for applied images cover it.
  // `filter(Boolean)` drops the hero and flags entries when they are `false`, but "product: 0"
  // stays, being a non-empty string, and the product rules refer to it by that wording.
  return [
    `slot ${slot.slot}`,
    `kind ${slot.kind === 'product' ? 'applied (product)' : slot.kind}`,
    `aspect ${slot.aspect}`,
    slot.hero && 'board hero',
    `logo allowed: ${slot.useLogoAllowed ? 'yes' : 'no'}`,
    `product: ${slot.product}`,
    `people: ${slot.people}`,
    slot.flags.length > 0 && `flags: ${slot.flags.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

function otherSlots(
  { plan }: DirectionRun,
  slots: readonly BoardSlot[],
  board: readonly MoodImage[],
): string {
  // Slots are compared by identity, so `slots` must hold the very objects of the plan. A copy
  // would be listed as belonging to another desk.
  const others = plan.slots
    .filter((slot) => !slots.includes(slot))
    .map(
      ({ slot, department, hero }) =>
        `slot ${slot} · ${DEPARTMENTS[department].name}${hero ? ' · hero' : ''}`,
    )
  // Images without a type add nothing, and duplicates go before the cut, so the limit counts 40
  // different types.
  const types = [...new Set(board.flatMap(({ type }) => type || []))].slice(0, BOARD_TYPE_LIMIT)
  if (others.length === 0 && types.length === 0) return ''
  return [
    `OTHER SLOTS ON THIS BOARD: ${others.join('; ') || 'none'}`,
    ...(types.length > 0 ? [`TYPES ALREADY ON THE BOARD: ${types.join(', ')}`] : []),
  ].join('\n')
}

export function brandFacts({ brand, plan }: DirectionRun): string {
  const { realism, localFlavour } = plan.classification ?? fallbackClassification()
  const fonts = selectedFontSet(brand.fonts)
  const look = acceptedInspiration(brand)?.text
  // Labels such as the photographic register and the age range are named in the desk rules, so
  // rename them in both places. The order here is the order in the prompt.
  const facts: [label: string, fact: string | null | undefined][] = [
    ['Name', brand.name],
    ['Language of every readable string', brand.language || 'the language of the brief'],
    ['Business', businessFact(brand)],
    ['Audience', brand.targetAudience],
    ['Age range', ageRangeText(brand.ageRange, ' to ')],
    ['Photographic register', realism],
    [
      'Place',
      localFlavour
        ? 'the brief names a place that should be recognisable; show it on slots flagged local-flavour.'
        : 'could be anywhere.',
    ],
    ['Avoid', brand.avoidList],
    ['Brand fonts (describe, never name)', fonts && fontFact(fonts)],
    ["Approved look from the user's inspiration images (style, not colour)", look],
    ['Logo', brand.logoSummary],
  ]
  // Null, missing and blank facts lose their whole line, so the desk never reads a label with
  // nothing behind it.
  return facts
    .filter(([, fact]) => fact?.trim())
    .map(([label, fact]) => `${label}: ${fact}`)
    .join('\n')
}

/** What the brand does, in the user's own words where there are any. */
export function businessFact({ companyDescription, brandContext }: Brand): string {
  // The limit holds for the description only. When clipping leaves an empty string, `brandContext`
  // takes its place uncut, and null becomes an empty string.
  return clipText(companyDescription, BRAND_FACT_MAX_CHARS) || (brandContext ?? '')
}

function fontFact(fonts: Parameters<typeof setHeading>[0]): string {
  const [heading, body] = [setHeading(fonts), setBody(fonts)]
  return `heading ${heading.family}, ${heading.category}; body ${body.family}, ${body.category}`
}
