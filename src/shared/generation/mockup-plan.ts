/*
 * Turns the facts read from an image, plus a model's answers about it, into a small plan of mockup
 * scenes and the fixed text that goes with their prompts. `buildMockupQuestions` sets the
 * questions, and `resolveMockupDecision` merges the answers with the facts into one
 * `MockupDecision`. `planMockup` ranks the carriers of the decided source and turns them into
 * slots. The same decision feeds `mockupFidelity`, whose sentences `assembleMockupPrompt` puts
 * after a scene. The functions share only constant tables and change none of their input, so each
 * can be called again with the same result.
 */
import type { DecisionAnswers, DecisionQuestions } from '#shared/account/decisions.ts'
import {
  CARRIER_CRITERIA,
  CARRIERS,
  MOCKUP_CARRIERS,
  type MockupCarrier,
  type MockupShotKind,
} from './mockup-carriers.ts'

/** What the vision model saw in the image. Texts are empty where it had nothing to say. */
export interface MockupFacts {
  subject: string
  /**
   * The text risk question points the model at this field by name, as `image.visibleText`;
   * renaming it means changing that instruction too.
   */
  visibleText: string
  style: string
  palette: string
  background: string
  orientation: string
  /**
   * Named in the carrier question as `image.intendedUse`, so the wording there depends on this
   * name.
   */
  intendedUse: string
  /** A three-dimensional thing, photographed or rendered, not flat artwork. */
  physical: boolean
  /**
   * Counts only when it equals a key of `SOURCE_CRITERIA` exactly; with any other text `physical`
   * decides the source.
   */
  sourceGuess: string
  /**
   * Expected to be one of `MOCKUP_TEXT_AMOUNTS`; anything else is read as risk 0.
   */
  textAmount: string
}

export interface MockupDecision {
  source: MockupSource
  register: MockupRegister
  /** How easily a model would garble the text in the image: 0 for none, 3 for dense small print. */
  textRisk: number
  /**
   * A carrier that is missing here ranks as 0. Empty means no preference, and then the order in
   * `SOURCE_CARRIERS` decides.
   */
  carrierProbabilities: Partial<Record<MockupCarrier, number>>
}

/** One of the scenes to write. */
export interface MockupSlot {
  /**
   * Counts from 1, not from 0.
   */
  slot: number
  kind: MockupShotKind
  carrier: MockupCarrier
  aspectRatio: string
  brief: string
  /**
   * Comes from the carrier, not from the shot, so slots with the same carrier share one list.
   */
  never: readonly string[]
}

/**
 * An upper limit for both kinds of plan. `SPREAD_ORDER` has one row for each of these slots; with
 * a higher count the further slots would fall back to `LADDER`.
 */
export const MOCKUP_SLOT_COUNT = 3

/**
 * The keys are the possible answers to the source question and also form the `MockupSource` type.
 * A new key therefore needs an entry in `SOURCE_CARRIERS` before the code compiles.
 */
export const SOURCE_CRITERIA = {
  artwork:
    'Artwork made to be printed and looked at: an illustration, painting, photograph, poster design or art print.',
  cover: 'A flat cover design for a book, magazine, album or game.',
  flat_pack:
    'Flat packaging or label artwork that is not yet on a physical pack: a label, wrapper, box net, can or bottle label design.',
  pack_product:
    'A photo or render of a physical packaged product: a bottle, jar, box, can, tube, pouch or bag of coffee as a real object.',
  object:
    'A photo or render of a physical object without packaging: a device, piece of furniture, shoe, cup, piece of jewellery, tool or toy.',
  garment:
    'A photo of a clothing item or worn accessory as a physical piece: shirt, jacket, dress, cap, scarf, bag.',
  apparel_graphic:
    'A graphic or slogan made to be printed on clothing or merchandise: a single motif or lettering on a plain or transparent background.',
  logo: 'A logo, wordmark, monogram or emblem on a plain background.',
  screen: 'A screen design: an app screen, website, dashboard or other interface.',
  social: 'A social media post, digital ad or banner graphic.',
  print_small:
    'Small printed matter: a business card, flyer, invitation, menu, letterhead, ticket or label sheet.',
  pattern: 'A repeating pattern, texture or surface design.',
}

/**
 * Which carriers suit a source, and whether the plan spreads over several of them. The order
 * matters: it settles ties in `rankCarriers`, so the first entry wins when no probabilities are
 * known. A carrier outside the list is not planned for that source, however probable the answers
 * make it. Each source with `spread: true` lists at least four carriers, enough to give every slot
 * its own.
 */
export const SOURCE_CARRIERS: Record<MockupSource, { carriers: readonly MockupCarrier[]; spread: boolean }> =
  {
    artwork: { carriers: ['wall_print', 'street_poster', 'tote', 'textile', 'book'], spread: true },
    cover: { carriers: ['book', 'record'], spread: false },
    flat_pack: { carriers: ['box', 'bottle_jar', 'pouch_bag'], spread: false },
    pack_product: { carriers: ['product'], spread: false },
    object: { carriers: ['product'], spread: false },
    garment: { carriers: ['worn'], spread: false },
    apparel_graphic: { carriers: ['tshirt', 'tote', 'cup', 'sticker'], spread: true },
    logo: { carriers: ['shop_sign', 'card_paper', 'tote', 'cup', 'box', 'sticker', 'tshirt'], spread: true },
    screen: { carriers: ['phone', 'laptop'], spread: false },
    social: { carriers: ['phone'], spread: false },
    print_small: { carriers: ['card_paper'], spread: false },
    pattern: { carriers: ['textile', 'box', 'pouch_bag', 'cup', 'tote', 'wall_print'], spread: true },
  }

export const REGISTER_CRITERIA = {
  refined: 'Refined and editorial: luxury, fashion, fine art, quiet sophistication.',
  natural: 'Warm and natural: organic, handmade, craft, food, wellness, earthy.',
  playful: 'Playful and bright: kids, fun, cartoon, toys, candy colours.',
  technical: 'Technical and precise: software, engineering, data, tools, industry.',
  street: 'Urban and raw: streetwear, music, skate, nightlife, graffiti.',
  vintage: 'Retro or vintage: nostalgic type, old print, period style.',
  bold: 'Bold and graphic: loud colour, big type, pop.',
  calm: 'Calm and simple: quiet, airy, soft, restrained.',
}

/**
 * Keyed by `MockupRegister`, so a register added to `REGISTER_CRITERIA` must get a world here too.
 */
export const REGISTER_WORLDS: Record<MockupRegister, string> = {
  refined: 'boutiques, hotel rooms, stone and lacquer, a collector apartment, low directional light',
  natural: 'kitchens, wooden tables, markets, gardens, linen and clay, morning or late sun',
  playful: 'kids rooms, sweet shops, playgrounds, coloured walls, bright flat daylight',
  technical: 'workshops, labs, studios with tools, metal and glass, crisp cool light',
  street: 'street walls, record shops, skate spots, night streets, neon and flash',
  vintage: 'second-hand shops, old cafés, wood panelling, film grain, warm tungsten',
  bold: 'coloured backdrops built from the artwork palette, hard sun, strong shadows',
  calm: 'airy rooms, pale wood, paper and plaster, soft window light',
}

export type MockupSource = keyof typeof SOURCE_CRITERIA
export type MockupRegister = keyof typeof REGISTER_CRITERIA
/**
 * `Object.keys` is typed as plain strings, hence the cast. Model answers are looked up in this
 * list, which both rejects unknown names and narrows the type.
 */
export const MOCKUP_SOURCES = Object.keys(SOURCE_CRITERIA) as MockupSource[]
export const MOCKUP_REGISTERS = Object.keys(REGISTER_CRITERIA) as MockupRegister[]

/** Photographed things: the scene is built around the thing itself, nothing is printed on anything. */
const PHYSICAL_SOURCES: readonly MockupSource[] = ['pack_product', 'object', 'garment']

/** The place in the list is the text risk. */
export const MOCKUP_TEXT_AMOUNTS = ['none', 'headline', 'lines', 'dense'] as const
/**
 * Must stay in step with `MOCKUP_TEXT_AMOUNTS`, entry for entry: the third description here,
 * several lines, belongs to 'lines', which is risk 2.
 */
const TEXT_RISK_CRITERIA = [
  'No readable text in the image.',
  'Only a big word, logo lettering or a short headline, readable from across a room.',
  "Several lines of text readable at arm's length.",
  'Small or dense text: body copy, ingredient lists, interface labels, fine print.',
]

/**
 * The order of shots when one carrier fills the whole plan. As only the first three available
 * kinds are taken, 'detail' comes in only when the carrier lacks one of the others.
 */
const LADDER: readonly MockupShotKind[] = ['hero', 'in_use', 'in_place', 'detail']

/** The preferred kinds of each slot when every slot has a carrier of its own. */
const SPREAD_ORDER: readonly (readonly MockupShotKind[])[] = [
  ['hero', 'in_place', 'in_use', 'detail'],
  ['in_use', 'in_place', 'hero', 'detail'],
  ['in_place', 'in_use', 'detail', 'hero'],
]

export function isPhysicalSource(source: MockupSource): boolean {
  return PHYSICAL_SOURCES.includes(source)
}

/**
 * The four keys must match the names that `resolveMockupDecision` takes out of the answers; a key
 * that differs would silently leave its field to the fallback.
 */
export function buildMockupQuestions(): DecisionQuestions {
  return {
    source: {
      type: 'choice',
      instructions: 'What is the image described in `image`?',
      criteria: SOURCE_CRITERIA,
    },
    carrier: {
      type: 'choice',
      instructions:
        'On which physical thing would this image be shown best in a realistic mockup? Judge from what the image is, its shape and `image.intendedUse`.',
      criteria: CARRIER_CRITERIA,
    },
    register: {
      type: 'choice',
      instructions: 'Which register fits the look and subject of the image in `image`?',
      criteria: REGISTER_CRITERIA,
    },
    textRisk: {
      type: 'score',
      instructions:
        'How much text that must stay readable does the image in `image` carry? `image.visibleText` is what can be read.',
      criteria: TEXT_RISK_CRITERIA,
    },
  }
}

type DecisionFallback = Pick<MockupFacts, 'sourceGuess' | 'physical' | 'textAmount'>

/** What the answers leave open, the facts fill in. */
export function resolveMockupDecision(
  answers: DecisionAnswers | null,
  fallback: DecisionFallback,
): MockupDecision {
  // Worked out up front because each field falls back on its own: an unknown source does not
  // discard a valid register.
  const otherwise = fallbackDecision(fallback)
  if (!answers) return otherwise
  const { source, register, textRisk, carrier } = answers
  // `??` rather than `||` matters for the text risk, where 0 is a real answer and must not be
  // replaced by the fallback's value.
  return {
    source: MOCKUP_SOURCES.find((key) => key === source?.choice) ?? otherwise.source,
    register: MOCKUP_REGISTERS.find((key) => key === register?.choice) ?? otherwise.register,
    textRisk: nearestTextRisk(textRisk?.score) ?? otherwise.textRisk,
    carrierProbabilities: readCarrierProbabilities(carrier),
  }
}

/**
 * Makes a complete decision without any answers. For example, an unknown guess with `physical`
 * true and 'lines' gives source 'object' and risk 2. An unknown text amount yields -1 from
 * `findIndex`, which `Math.max` lifts to 0.
 */
export function fallbackDecision({ sourceGuess, physical, textAmount }: DecisionFallback): MockupDecision {
  return {
    source: MOCKUP_SOURCES.find((key) => key === sourceGuess) ?? (physical ? 'object' : 'artwork'),
    register: 'calm',
    textRisk: Math.max(
      MOCKUP_TEXT_AMOUNTS.findIndex((amount) => amount === textAmount),
      0,
    ),
    carrierProbabilities: {},
  }
}

/** The source's carriers, the most fitting first. */
export function rankCarriers({ source, carrierProbabilities }: MockupDecision): MockupCarrier[] {
  const probability = (carrier: MockupCarrier) => carrierProbabilities[carrier] ?? 0
  // `toSorted` leaves the shared table untouched and is stable, so equal carriers keep their
  // listed order. A logo with tote at 0.5 and cup at 0.3 gives tote, cup, shop_sign, card_paper
  // and then the rest as listed.
  return SOURCE_CARRIERS[source].carriers.toSorted((a, b) => probability(b) - probability(a))
}

/** Three slots: either three carriers with one kind of shot each, or three kinds of shot of one carrier. */
export function planMockup(decision: MockupDecision): MockupSlot[] {
  const carriers = rankCarriers(decision)
  if (SOURCE_CARRIERS[decision.source].spread) return spreadSlots(carriers.slice(0, MOCKUP_SLOT_COUNT))
  // Only the top carrier is used here: a cover with record at 0.7 and book at 0.2 is shown on
  // records alone. A carrier that offers fewer than three kinds of shot gives fewer slots.
  return carriers.slice(0, 1).flatMap((carrier) =>
    shotKinds(carrier, LADDER)
      .slice(0, MOCKUP_SLOT_COUNT)
      .map((kind, index) => slotFor(index + 1, carrier, kind)),
  )
}

export function slotFor(slot: number, carrier: MockupCarrier, kind: MockupShotKind): MockupSlot {
  const { shots, never } = CARRIERS[carrier]
  // If the carrier lacks the wanted kind, the aspect and brief come from its hero shot, while the
  // slot still carries the kind that was asked for.
  const { aspect, brief } = shots[kind] ?? shots.hero
  return { slot, kind, carrier, aspectRatio: aspect, brief, never }
}

/** The rules that keep the image itself unchanged in a scene. They follow every scene's prompt. */
export function mockupFidelity({ source, textRisk }: MockupDecision, kind?: MockupShotKind): string {
  const physical = isPhysicalSource(source)
  // Conditions that don't hold leave `false` in the list, which the filter below removes. Without
  // a `kind` the scene is treated as not a detail, so flat artwork gets the rule against cropping;
  // a detail shot gets the looser framing rule instead.
  const sentences = [
    physical ? PRODUCT_FIDELITY : artworkFidelity(source),
    kind === 'detail' &&
      'The camera may frame only part of it; whatever part is visible matches the reference exactly.',
    kind !== 'detail' && !physical && 'The applied artwork itself is never cropped.',
    textRisk >= 1 &&
      'Every letter in the reference stays spelled, sized and placed exactly as in the reference, sharp and legible; never invent, rewrite or translate text.',
    'Add no other text, logos, labels or brand marks anywhere in the scene.',
  ]
  return sentences.filter(Boolean).join(' ')
}

/** The prompt for a scene that the user describes. */
export function mockupCustomBase(slots: readonly MockupSlot[], brandText: string): string {
  // The first slot stands for the whole plan, even when the slots have different carriers. With no
  // slots the wording falls back to a wall print.
  const { name } = CARRIERS[slots[0]?.carrier ?? 'wall_print']
  const base = `A realistic photographed mockup of the reference image as ${name}, the reference the clear subject of the frame, physically integrated with contact shadows and the scene's light.`
  if (!brandText) return base
  return `${base} Unless the direction below says otherwise, set it in this brand world (place, light and materials only, never the reference): ${brandText}`
}

export function assembleMockupPrompt(scene: string, fidelity: string): string {
  return `${scene.trim()}\n\n${fidelity}`
}

const PRODUCT_FIDELITY =
  'REFERENCE FIDELITY: the attached image shows the exact product. Keep its shape, proportions, colours, materials, labels and printed details exactly as in the reference. Its original background is not part of the product and is replaced by the scene; light and shadow on the product match the scene.'

function artworkFidelity(source: MockupSource): string {
  const sentences = [
    'REFERENCE FIDELITY: the attached image is the artwork to apply. Reproduce its content, layout, proportions and colours exactly, without redrawing, recolouring or extending it.',
    source === 'pattern' && 'It may repeat across the surface at its own scale.',
    "Only perspective, surface curvature, folds, material texture and the scene's light may change how it looks.",
    source === 'flat_pack' &&
      'If the reference is a flat net or dieline, map each panel to its own face of the pack, front panel facing the camera, and leave out cut, fold and bleed lines.',
  ]
  return sentences.filter(Boolean).join(' ')
}

/** No kind of shot comes twice while a carrier offers another. */
function spreadSlots(carriers: readonly MockupCarrier[]): MockupSlot[] {
  // Kinds already taken by earlier slots, so the order of the carriers affects the result.
  const used = new Set<MockupShotKind>()
  return carriers.map((carrier, index) => {
    const kinds = shotKinds(carrier, SPREAD_ORDER[index] ?? LADDER)
    // If the first slot took 'hero', a second carrier with only 'hero' and 'detail' gets 'detail'.
    // When all its kinds are taken, its most preferred one is repeated.
    const kind = kinds.find((candidate) => !used.has(candidate)) ?? kinds[0] ?? 'hero'
    used.add(kind)
    return slotFor(index + 1, carrier, kind)
  })
}

/**
 * Keeps the sequence of `order`, so the caller's preference survives the filter.
 */
function shotKinds(carrier: MockupCarrier, order: readonly MockupShotKind[]): MockupShotKind[] {
  return order.filter((kind) => CARRIERS[carrier].shots[kind])
}

function nearestTextRisk(score: number | undefined): number | null {
  if (score === undefined || !Number.isFinite(score)) return null
  // Rounds to a whole step and keeps it within the list: 1.6 becomes 2 and 7 becomes 3.
  return Math.min(Math.max(Math.round(score), 0), MOCKUP_TEXT_AMOUNTS.length - 1)
}

function readCarrierProbabilities(
  answer: DecisionAnswers[string] | undefined,
): MockupDecision['carrierProbabilities'] {
  const { choice, probabilities = {} } = answer ?? {}
  const known = MOCKUP_CARRIERS.flatMap((carrier) => {
    // A choice without a probability of its own counts as certain: 'cup' with no probabilities
    // gives `{ cup: 1 }`. A stated probability takes precedence over that. Walking the known
    // carriers drops any other names in the answer.
    const value = probabilities[carrier] ?? (carrier === choice ? 1 : undefined)
    return value !== undefined && Number.isFinite(value) ? [[carrier, value] as const] : []
  })
  return Object.fromEntries(known)
}
