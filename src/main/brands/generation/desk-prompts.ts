/*
 * Assembles the system prompt of a desk from fixed rule blocks and from blocks that depend on the
 * `DeskContext`. `departmentSystemPrompt` looks up the desk, picks the blocks that its slots,
 * medium, logo and audience call for, and closes with the type list, the common rules and the
 * answer format. The rules point to headings and slot wording of the user message, such as BRAND
 * FACTS, YOUR SLOTS or "logo allowed: yes", and to the keys of the JSON answer. These names form a
 * contract: text changed here can lose its counterpart there.
 */
import { DEPARTMENTS } from '#shared/brands/brand-departments.ts'
import type { BrandMedium } from '#shared/brands/brand-medium.ts'
import type { DepartmentCode } from '#shared/brands/brand-plan.ts'
import type { DepartmentType } from '#shared/brands/department-types.ts'
import { CASE_STUDY_TAIL, CLEAN_TAIL } from './desk-answers.ts'
import { DEPARTMENT_RULES } from './desk-rules.ts'
import { DATA_BOUNDARY, EXAMPLES_CLAUSE, joinBlocks, ruleBlock } from './prompt-clauses.ts'

/** What decides which rules a desk is given. */
export interface DeskContext {
  medium: BrandMedium
  /**
   * Wins over `logoIdea`: with a file the idea is not used.
   */
  hasLogo: boolean
  /** How the mark looks, while there is no file of it. */
  logoIdea: string | null
  /**
   * The types put before the desk, already narrowed by what the board shows where enough remain.
   * The answer is validated against the same keys.
   */
  types: readonly DepartmentType[]
  /** Of all slots of the desk. */
  flags: ReadonlySet<string>
  /** A slot of the desk shows a product. */
  hasProducts: boolean
  /** There are photos of the brand's real products. */
  brandHasProducts: boolean
  /** The user has said how old the customers are. */
  hasAgeRange: boolean
  /**
   * True only for a chosen age range that starts low; a default range does not count, however
   * young it is.
   */
  youngAudience: boolean
  hasRequest: boolean
  /** The brand has decided about patterns itself. */
  ownPatterns: boolean
}

/**
 * The order of the blocks carries meaning. The medium comes first because it speaks of "a type or
 * a rule below", and the packaging rules ask whether a REAL PRODUCTS ONLY rule "stands below", so
 * that block has to follow the desk's own rules. Blocks whose condition fails are passed to
 * `joinBlocks` as `false`.
 */
export function departmentSystemPrompt(desk: DepartmentCode, context: DeskContext): string {
  const { name, description, people } = DEPARTMENTS[desk]
  const { flags, types } = context
  // Desks that never show people skip the general casting rules and the youth rules. The blocks
  // for children and for owners hang on slot flags alone.
  const showsPeople = people !== 'none'
  return joinBlocks([
    `You are the ${name} desk of a brand studio. ${description} You write image prompts for exactly the slots you are given, nothing else.`,
    DATA_BOUNDARY,
    mediumRules(context.medium, desk),
    ruleBlock(`${name.toUpperCase()} RULES:`, DEPARTMENT_RULES[desk]),
    showsPeople && peopleRules(context.hasAgeRange),
    flags.has('kids') && KIDS_RULES,
    flags.has('owner-safeguard') && OWNER_RULES,
    context.youngAudience && !flags.has('kids') && showsPeople && YOUTH_RULES,
    context.hasProducts && productRules(context),
    context.brandHasProducts && noInventedProducts(context.hasRequest),
    COPY_RULES,
    COLOUR_RULES,
    logoRules(context.hasLogo, context.logoIdea),
    context.ownPatterns && PATTERN_RULES,
    context.hasRequest && REQUEST_RULES,
    ruleBlock(
      'TYPES (choose one per slot):',
      types.map((type) => `${type.key}: ${type.description}`),
    ),
    commonRules(),
    EXAMPLES_CLAUSE,
    OUTPUT_CONTRACT,
  ])
}

/** These think in photographs, or borrow from those who do, and have to be told how to draw one. */
const PHOTOGRAPHIC_DESKS: readonly DepartmentCode[] = ['I', 'J', 'K', 'L', 'M', 'N', 'O', 'Q']

/**
 * Each mode also brings the user's note exactly once: through `illustrationRules` in the two modes
 * that draw, and directly in the photographic one. The switch has no default, so under strict null
 * checks a new mode fails to compile until it has a case.
 */
export function mediumRules(medium: BrandMedium, desk: DepartmentCode): string {
  const { mode, level, note } = medium
  switch (mode) {
    case 'illustration-led':
      // `PHOTO_RULES` are left out on purpose here, as they ask for camera distance and the
      // photographic signature. The desks whose own rules speak of light and focus get an extra
      // line that turns those into drawing.
      return joinBlocks([
        ruleBlock(`MEDIUM: ILLUSTRATION-LED (${level}/100). Illustration owns the world of this brand.`, [
          'Set `renderMode` to `illustration`.',
          PHOTOGRAPHIC_DESKS.includes(desk) &&
            'Take subject and composition from your types and render them drawn, also where a type or a rule below speaks of light, focus or a camera.',
          '`hybrid` is only for a view of the artwork in use that proves it on a real surface.',
        ]),
        illustrationRules(medium),
      ])
    case 'hybrid': {
      // Turns the level into the drawn share, held between 15 and 50 % so that the photograph
      // never becomes the smaller part and the drawing never vanishes. Level 40 gives 10 + 22 = 32
      // % drawn and 68 % photographed; level 0 gives 10, raised to 15; level 100 gives 65, lowered
      // to 50. The heading still shows the level itself.
      const drawn = Math.min(50, Math.max(15, Math.round(10 + level * 0.55)))
      // A hybrid needs both rule sets, one for each layer of the frame.
      return joinBlocks([
        ruleBlock(`MEDIUM: PHOTO-LED HYBRID (${level}/100).`, [
          `About ${100 - drawn} % of a frame is photographed and ${drawn} % is drawn, and the two meet inside the frame.`,
          'Set `renderMode` to `hybrid` on most slots, and say where the drawn layer touches the photographed one. `photo` is allowed for a clean base.',
          'No scattered doodles.',
        ]),
        PHOTO_RULES,
        illustrationRules(medium),
      ])
    }
    case 'photographic':
      // An empty note yields `false` instead of a line, so the desk isn't told to apply an empty
      // quotation.
      return joinBlocks([
        ruleBlock('MEDIUM: PHOTOGRAPHIC.', [
          'Set `renderMode` to `photo`.',
          note !== '' && `Apply the user's own words about the imagery to every prompt: "${note}"`,
        ]),
        PHOTO_RULES,
      ])
  }
}

/**
 * Explains the three registers documentary, editorial and studio, which reach the desk as a bare
 * word in the BRAND FACTS. A further register would need its meaning added here.
 */
export const PHOTO_RULES = ruleBlock('PHOTOGRAPHED IMAGES:', [
  'Name the subject, the action, the setting, the composition, the camera distance, the direction of the light and the emotional temperature.',
  "Repeat the platform's photographic signature in every prompt: it is what makes the pictures one series.",
  'Keep to the photographic register in BRAND FACTS: documentary is found, editorial is arranged and still believable, studio is controlled throughout.',
  'Every frame carries a feeling that you could name. Never a vacant office, a posed handshake or an anonymous room.',
])

/**
 * Relies on the ILLUSTRATION SYSTEM section of the briefing, which is written only when the medium
 * is not photographic. That matches the modes in which `mediumRules` calls this.
 */
export function illustrationRules({ note }: BrandMedium): string {
  return ruleBlock('DRAWN IMAGES:', [
    'Describe subject and action, composition, silhouette and proportion, line, fill, depth and degree of stylisation, and name the construction language of the ILLUSTRATION SYSTEM.',
    'For artwork that stands alone never write "photograph", and name no camera, lens or film stock.',
    'No riso print, grain, wobble, stickers or handmade texture, unless the system calls for it.',
    note !== '' && `The user's own words about the artwork outrank these pointers: "${note}"`,
  ])
}

/**
 * The briefing can carry an age range that nobody chose, so the second wording tells the desk to
 * disregard it. With a chosen range of 20 to 40 most people are about 30, nobody is over 40, and
 * grey hair is ruled out because the top end lies below 55. An age told in the written audience
 * overrides the range.
 */
function peopleRules(hasAgeRange: boolean): string {
  return ruleBlock('PEOPLE:', [
    ...BODY_RULES,
    hasAgeRange
      ? 'Cast from the audience, age range and language in BRAND FACTS. Where the written audience tells an age, it decides. Otherwise most people are in the middle of the age range and nobody is older than its top end: no grey hair and no deep lines, unless the range reaches 55.'
      : 'Cast from the audience and the language in BRAND FACTS: people are as old as that audience is. The age range there is a default that nobody has chosen.',
    'Vary looks, builds and dress.',
    ...CUSTOMER_RULES,
  ])
}

/**
 * Plain lines rather than a block of their own, because they are spread into PEOPLE. The desk for
 * worn products widens the crop rule for its close-ups.
 */
const BODY_RULES = [
  'Bodies are complete and connected. Crop them at natural lines such as waist or chest, never at a joint. No hand or arm comes out of a wall or of the edge of the frame, and nobody has more than two hands.',
  'Prefer a person who can be read to a fragment of one.',
]

/**
 * The quoted "people: hands" and "people: none" are what `slotLine` prints, and have to stay
 * identical to it.
 */
const CUSTOMER_RULES = [
  'People look like customers who use the product, or like those who really do the work, never like models who present it.',
  '"people: hands" in a slot means hands and forearms with the body behind them, and no faces. "people: none" means no person and no part of a body.',
]

/**
 * Corrects the casting rule above it: the age range describes who buys, not the children in the
 * picture. Without this a range of 30 to 45 would turn the children into adults.
 */
const KIDS_RULES = ruleBlock('CHILDREN (slots flagged `kids`):', [
  'Take their age from the brief: the age range in BRAND FACTS is that of the buyers.',
  'Children look and behave their age, absorbed in play, a task or a discovery, and are fully dressed for it.',
  'No adult poses, make-up, glamour or slogans, and nothing dangerous within reach.',
  'See the world from their eye level. Grown-ups are near where a parent would be, and stay at the side of the picture.',
])

/**
 * Forbids inventing the founder's face but leaves the audience free, so the PEOPLE rules still
 * hold for everyone else in the picture.
 */
const OWNER_RULES = ruleBlock('PERSONAL BRAND (slots flagged `owner-safeguard`):', [
  'The owner is a real person whom no image may invent: never cast the founder and never describe a face for them.',
  'Show the owner only from behind, over the shoulder, as a silhouette, or through hands, work, tools or place.',
  'People of the audience may appear fully.',
])

/**
 * Left out as soon as a slot of the desk is flagged `kids`: there grown-ups should be near, here
 * nobody looks after the people shown, and one desk can't follow both.
 */
const YOUTH_RULES = ruleBlock('YOUNG AUDIENCE:', [
  'The age range begins young. Unless the written audience is older, show its younger people as independent: busy with their own plans, in places they would choose, with nobody looking after them.',
  'Nobody performs youth for the camera, and no props stand for it.',
  'Whoever could be under 18 is dressed and shown as in everyday life.',
])

/**
 * With a request the planned product numbers no longer bind, so the heading speaks of the pictures
 * themselves and the choice of product is explained first. In an illustration-led brand the last
 * line settles what the photo still decides once the product is drawn.
 */
function productRules({ hasRequest, medium }: DeskContext): string {
  const slots = hasRequest ? 'pictures that show one' : 'slots with a product number'
  return ruleBlock(`PRODUCTS (${slots}):`, [
    hasRequest && PRODUCT_CHOICE,
    ...PRODUCT_RULES,
    medium.mode === 'illustration-led' &&
      'The medium decides how the product is drawn, its photo what is seen: shape, proportions, colours and label.',
  ])
}

/**
 * Works because `productList` lists all shots when there is a request. The number answered is the
 * position in that list, counted from 1, and 0 stands for none.
 */
const PRODUCT_CHOICE =
  'The USER REQUEST decides which product a picture shows, not the number in its slot. Answer the number from the list PRODUCTS in `product`, so that its photo goes along, and 0 where the picture shows none of them.'

/**
 * Setting `useLogo` to false keeps a second mark from appearing beside the one on the product
 * itself.
 */
const PRODUCT_RULES = [
  'The photo of the product goes to the image model together with your prompt, and the product is reproduced exactly as it is there.',
  'Call it "the product from the reference image" and add its type and main colour. Never redesign it and never add details to it.',
  'It is the sharpest subject, at a believable size, and its label, if it has one, faces the camera.',
  'The world of the brand lives around it: surface, light, place and gesture.',
  'Set `useLogo` to false: the product brings its own branding.',
]

/**
 * Applies whenever the brand has product photos, also to a desk without a product slot. Without a
 * request the planned "product: 0" marks the pictures concerned; with one it is the number that
 * the desk itself answers.
 */
function noInventedProducts(hasRequest: boolean): string {
  const slots = hasRequest
    ? 'a picture for which you answer `product` 0 never shows'
    : 'slots with "product: 0" never show'
  return `REAL PRODUCTS ONLY: ${slots} the product, its packaging, a look-alike or anything that the brand does not sell. Build it from people, places, materials, tools and traces of use.`
}

/**
 * The heading font comes from the briefing, which gives family and category, and is to be turned
 * into a description of letter shapes. Since desks write in parallel, none can know whether
 * another has used the one printed detail, hence the advice to do without.
 */
const COPY_RULES = ruleBlock('READABLE TEXT:', [
  'An image holds at most the brand name, one short line of five words or fewer, and one small label that only this brand could have.',
  'Spell every string exactly, in quotes, in the language that BRAND FACTS names.',
  "Describe the wordmark's letterforms as those of the heading font in BRAND FACTS: weight, width, contrast, the shape of the ends. Never name a font.",
  'The whole board bears one invented printed detail at most, such as a date or a number. You do not see the other desks, so do without one unless your picture lives by it.',
  'Slots flagged `no-readable-text` show no words beyond the wordmark.',
  'Never ask for placeholder, dummy, lorem ipsum, sample or filler text, and don\'t use these words in a prompt at all. Where print has to look busy, ask for "a soft tone block with no letterforms".',
])

/**
 * Draws a line by kind of picture: designed pieces may use the whole palette, while scenes get two
 * colours at most, each tied to something in the frame, so that skin and food aren't tinted.
 */
const COLOUR_RULES = ruleBlock('COLOUR:', [
  'Identity images may use the full palette, as long as one colour clearly leads.',
  'Photographed and hybrid scenes stay materially believable: skin, wood, food and sky keep their own colours. They use at most two colours of the palette, and the prompt says where the dominant one lives: in which wall, cloth or object.',
  'Write no six-digit hex colour that is not in the palette.',
])

/**
 * Three cases, in this order: a logo file, a mark that exists only in words, and no mark at all.
 * Only the first lets `useLogo` be true. A null or empty idea falls through to the wordmark.
 */
export function logoRules(hasLogo: boolean, logoIdea: string | null): string {
  if (hasLogo) {
    return ruleBlock('LOGO:', [
      'The brand has a logo file. It goes to the image model where `useLogo` is true. That is allowed only where the slot says "logo allowed: yes"; everywhere else the prompt mentions no logo.',
      'Where you use it, say on which real surface or where in the layout it sits, and how large it is there. Never floating, never huge, never redrawn, and recoloured only as a flat one-colour version in a colour of the palette.',
      'The white or charcoal canvas of the reference is not part of the logo.',
      'The logo takes the place of a typeset name: never show both.',
    ])
  }
  if (logoIdea) {
    // With no file to attach, the words are all that ties the pictures together, so the idea is
    // quoted in full to every desk.
    return ruleBlock('LOGO:', [
      `The brand's mark is designed, but there is no file of it yet. Wherever a mark appears, depict exactly this one, identically every time: "${logoIdea}"`,
      'Set `useLogo` to false everywhere.',
    ])
  }
  return ruleBlock('LOGO:', [
    'The brand has no logo. Where it signs, typeset its name as a wordmark and invent no symbol.',
    'Set `useLogo` to false everywhere.',
  ])
}

/**
 * Added when the brand's pattern mode is set. It keeps desks from inventing a second pattern
 * beside the brand's own.
 */
const PATTERN_RULES = ruleBlock('BRAND PATTERN:', [
  "Patterns come only from the brand's own pattern system, which is applied elsewhere. Never invent a pattern, a monogram print or an all-over repeat.",
  'Surfaces stay plain or carry only the logo.',
])

/**
 * Lifts limits set by earlier blocks: `renderMode` follows the request even against the MEDIUM
 * block. The logo permission of a slot is the exception and holds in any case.
 */
const REQUEST_RULES = ruleBlock('USER REQUEST:', [
  'The user has asked for these images. Every slot delivers on the request, which outranks the type list, the medium and what a slot says about people. Logo permissions stay as they are.',
  'An exact subject or phrase is reproduced faithfully, and `renderMode` follows the medium that the request asks for.',
  'When the request asks for the logo, set `useLogo` to true on every slot that allows it, and say where the logo is applied.',
])

/**
 * The closing sentences are inserted from shared constants, so the wording has one source.
 * Identity, applied and clean are the kinds that a slot line shows, with product slots printed as
 * applied. Avoiding types already on the board matters most when too few unused ones were left and
 * the whole list was offered.
 */
export function commonRules(): string {
  return ruleBlock('EVERY PROMPT:', [
    'Write one prompt for each of YOUR SLOTS and honour its whole line: kind, aspect, logo permission, product, people and flags.',
    'An identity image is a designed piece in which the brand leads. An applied image shows the brand at work in a real scene. A clean image shows its world without any readable brand.',
    'Compose for the aspect: 1:1 is square, 2:3 portrait, 3:2 landscape.',
    'The board hero carries the central idea.',
    'Choose a different type for each slot, and avoid the types already on the board. The type of a product slot must suit the product: rather than use an unsuitable one, repeat a type with another action, place and framing.',
    'Every slot is a different scene, also from the scenes already on the board. The desks under OTHER SLOTS write at the same time as you: leave them their own kind of picture.',
    'The platform sets the tone, not the scene. Work its signature device into how the picture is built, and find the subject yourself, in what this brand really does.',
    'The image model sees nothing but your prompt, the style layer and the references attached to it. Describe one finished picture in concrete words, in English, in 90 to 170 words. Open with a sentence that says what the picture shows.',
    "The title is short and evocative, in the brand's language.",
    `Identity and applied prompts end with: "${CASE_STUDY_TAIL}"`,
    `Clean prompts show no readable brand and end with: "${CLEAN_TAIL}"`,
    'Nothing contradicts the locked platform or the style layer. What the brand avoids does not come up in a prompt at all, not even to rule it out.',
  ])
}

/**
 * The keys `renderMode`, `useLogo` and `product` are used by name in the rules above, so renaming
 * one means changing those too. The values only show the expected form: `type` has to be a key
 * from the TYPES list, and `slot` the number from the slot line.
 */
const OUTPUT_CONTRACT = `ANSWER with valid minified JSON only, no markdown, one object per slot:
{"prompts":[{"slot":1,"type":"a key from the list","title":"","prompt":"in English","renderMode":"photo, hybrid or illustration","useLogo":false,"product":0}]}`
