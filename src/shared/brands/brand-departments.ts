/*
 * Describes how the work on a brand's image board is divided: which departments matter in each
 * brand world, what each one makes, and how many pictures it starts with. `departmentContext`
 * gathers the brand's facts together with one department's score, and the `requires` rule of that
 * department decides from this context alone. The recipes don't consult those rules, so a recipe
 * can name a department whose rule refuses the brand, and whoever combines them has to apply both.
 * The rules are pure functions, and the tables are built once, while the module loads.
 */
import {
  type BoardSlotKind,
  type BrandClassification,
  type BrandWorldKey,
  DEPARTMENT_CODES,
  type DepartmentCode,
  PEOPLE_LEVEL,
  type PeopleLevel,
  type PlanFacts,
} from './brand-plan.ts'

/** Pictures in a full board. */
export const BOARD_SLOT_COUNT = 12
/** Pictures in a later batch. */
export const MORE_SLOT_COUNT = 4
/** Most pictures that one request may ask for, and most product photos read for it. */
export const CUSTOM_SLOT_MAX = 4
/** Most product photos read for a board, and for a later batch. */
export const PRODUCT_SLOTS_MAX = 6
export const MORE_PRODUCT_SLOTS_MAX = 2
/** Most pictures that show a product on a board, and in a later batch. */
export const BOARD_PRODUCT_SLOTS_MAX = 8
export const MORE_BOARD_PRODUCT_SLOTS_MAX = 3
export const PRINT_COLLATERAL_MAX = 1
/** From the next one on, pictures must do without readable text. */
export const TEXT_RISK_MAX = 3
/** Most departments that write the prompts of one board; the rest of the work goes to the wild card. */
export const MAX_DEPARTMENT_REQUESTS = 8
export const DEPARTMENT_ATTEMPTS = 2

export interface BrandWorld {
  /**
   * Tells the worlds apart by what the customer meets, with examples after the colon in most of
   * them.
   */
  description: string
  /** The departments that matter to it, the most important first. */
  priority: readonly DepartmentCode[]
}

/**
 * Each priority is written as a string of codes that `departments` splits at load. H, P and Q
 * stand in none of these lists, so their absence from a priority says nothing about whether their
 * rule would accept the brand.
 */
export const BRAND_WORLDS: Readonly<Record<BrandWorldKey, BrandWorld>> = {
  packaged_product: {
    description: 'packaging is the hero: supplements, cosmetics, coffee beans, oil, drinks',
    priority: departments('B I K A O C L M D E G F'),
  },
  worn_product: {
    description: 'product on the body: jewellery, apparel, hair accessories, eyewear, watches, bags',
    priority: departments('J I K L A C B E O M G D'),
  },
  object_product: {
    description:
      'used, not worn, packaging secondary: furniture, tools, electronics, stationery, ceramics, vehicles',
    priority: departments('K I M A O C L B D E G F'),
  },
  food_drink: {
    description: 'food and drink consumed in place or to go: bakery, café, bar, catering',
    priority: departments('K N I L B D M A C O E G'),
  },
  place: {
    description: 'the place is the product: golf club, coworking, hotel, salon, gym, gallery',
    priority: departments('D L M A G E C O N F B I'),
  },
  people_service: {
    description:
      'expertise delivered by people: consulting, finance, law, education, coaching, agency, clinic',
    priority: departments('L A M F E C O R D N G B'),
  },
  field_service: {
    description:
      'service performed on site with an artefact: courier, cleaning, repairs, construction, delivery catering',
    priority: departments('K L M D A C O N E F G B'),
  },
  digital_product: {
    description: 'app, platform, AI, SaaS, game',
    priority: departments('F L A D O C E R M N G B'),
  },
  personal_brand: {
    description: 'creator, expert, influencer; owner never recreated from the face',
    priority: departments('L N F M A C E O D R G B'),
  },
  culture_community: {
    description: 'festival, museum, publisher, NGO, sports club, school, church',
    priority: departments('L D E A M G C O N F R B'),
  },
  industrial_trade: {
    description:
      "B2B goods used by professionals: pipes, roof tiles, fittings, timber, steel, chemicals, machine parts; the world is the yard, warehouse, site and the installer's hands",
    priority: departments('K D A N M O L C E G F B'),
  },
}

/**
 * A brand in one of these worlds passes `sellsPhysicalProduct` even without a single product
 * photo, which opens the packaging and packshot departments to it.
 */
export const PHYSICAL_PRODUCT_WORLDS: readonly BrandWorldKey[] = [
  'packaged_product',
  'worn_product',
  'object_product',
  'food_drink',
  'industrial_trade',
]

/** One desk of the image board: it makes one kind of picture. */
export interface Department {
  id: string
  name: string
  description: string
  /** The pictures of one board take these in turn; `product` only with a product photo. */
  kinds: readonly BoardSlotKind[]
  /** Whether the department can do anything for the brand. */
  requires: (context: DepartmentContext) => boolean
  /** Most pictures on one board, and most that a request may ask for. */
  max: number
  /** Its pictures tend to carry readable text. */
  textRisk: boolean
  /** The most of a person that its pictures show. */
  people: 'none' | 'hands' | 'full'
}

/**
 * The record type demands an entry for every code. Rules are stored as references to functions
 * declared further down, which works because declarations are hoisted.
 */
export const DEPARTMENTS: Readonly<Record<DepartmentCode, Department>> = {
  A: {
    id: 'wordmark_type',
    name: 'Wordmark and typography',
    description: 'Designed images where the brand name and typography carry the frame.',
    kinds: ['identity'],
    requires: always,
    max: 3,
    textRisk: true,
    people: 'none',
  },
  B: {
    id: 'packaging_system',
    name: 'Packaging system',
    description: 'Packaging, labels and product families as a system.',
    kinds: ['identity', 'product'],
    requires: sellsPhysicalProduct,
    max: 4,
    textRisk: false,
    people: 'none',
  },
  C: {
    id: 'pattern_motif',
    name: 'Pattern and motif',
    description: 'A recurring pattern or motif applied to surfaces.',
    kinds: ['identity'],
    requires: always,
    max: 2,
    textRisk: false,
    people: 'none',
  },
  D: {
    id: 'environment_signage',
    name: 'Environment and signage',
    description: 'Storefronts, signage, wayfinding, installations and branded places.',
    kinds: ['identity', 'applied'],
    requires: hasPlaceToBrand,
    max: 3,
    textRisk: true,
    people: 'full',
  },
  E: {
    id: 'print_collateral',
    name: 'Print collateral',
    description: 'Printed collateral: cards, tags, tickets, menus, kits.',
    kinds: ['identity'],
    // The only condition for print: neither a high score nor a matching world can outweigh it.
    requires: ({ classification }) => !classification.showsChildren,
    max: 1,
    textRisk: true,
    people: 'hands',
  },
  F: {
    id: 'digital_surface',
    name: 'Digital surface',
    description: "The brand's app or screens in real context.",
    kinds: ['identity', 'applied'],
    // Looks at the touchpoint flag alone. A brand in the world `digital_product` is still refused
    // when the flag is off, although its recipe gives this department three pictures.
    requires: ({ classification }) => classification.hasDigitalTouchpoint,
    max: 3,
    textRisk: true,
    people: 'hands',
  },
  G: {
    id: 'merch_apparel',
    name: 'Merchandise and apparel',
    description: 'Merchandise and apparel carrying the identity.',
    kinds: ['identity'],
    requires: always,
    max: 2,
    textRisk: false,
    people: 'full',
  },
  H: {
    id: 'illustration_system',
    name: 'Illustration system',
    description: 'An illustrated system: characters, motifs, scenes.',
    kinds: ['identity', 'clean'],
    requires: isDrawn,
    max: 5,
    textRisk: false,
    people: 'full',
  },
  I: {
    id: 'packshot_studio',
    name: 'Studio packshot',
    description: 'Studio packshots of the product.',
    kinds: ['clean', 'product'],
    requires: sellsPhysicalProduct,
    max: 3,
    textRisk: false,
    people: 'none',
  },
  J: {
    id: 'worn_on_body',
    name: 'Worn on the body',
    description: 'The product worn or held on a body: hand modelling, garments, accessories.',
    kinds: ['applied', 'product'],
    // Both parts must hold. A worn product isn't enough when the brand's people level lies below
    // `hands`.
    requires: (context) => isWorn(context) && peopleAtLeast(context, 'hands'),
    max: 4,
    textRisk: false,
    people: 'full',
  },
  K: {
    id: 'product_in_use',
    name: 'Product in use',
    description: 'The product or service artefact in real use.',
    kinds: ['applied', 'product'],
    requires: isUsedInTheOpen,
    max: 4,
    textRisk: false,
    people: 'full',
  },
  L: {
    id: 'people_moment',
    name: 'People moment',
    description: 'People as real subjects: moments, portraits, gatherings.',
    kinds: ['applied', 'clean'],
    // Levels are compared by rank, so everything from `supporting` upwards passes.
    requires: (context) => peopleAtLeast(context, 'supporting'),
    max: 5,
    textRisk: false,
    people: 'full',
  },
  M: {
    id: 'place_atmosphere',
    name: 'Place and atmosphere',
    description: 'The place and its light, without people as subjects.',
    kinds: ['clean'],
    requires: always,
    max: 3,
    textRisk: false,
    people: 'none',
  },
  N: {
    id: 'craft_process',
    name: 'Craft and process',
    description: 'Craft and process: hands at work, tools, transformation.',
    kinds: ['clean'],
    requires: always,
    max: 2,
    textRisk: false,
    people: 'hands',
  },
  O: {
    id: 'texture_material',
    name: 'Texture and material',
    description: 'Materials and textures as text-free backgrounds.',
    kinds: ['clean'],
    requires: always,
    max: 2,
    textRisk: false,
    people: 'none',
  },
  P: {
    id: 'hybrid_overlay',
    name: 'Hybrid overlay',
    description: 'Drawing integrated on photographs.',
    kinds: ['applied', 'clean'],
    // Narrower than `isDrawn`, which accepts every medium except the photographic one. A hybrid
    // brand therefore opens both this department and the illustration system.
    requires: ({ medium }) => medium === 'hybrid',
    max: 4,
    textRisk: false,
    people: 'full',
  },
  R: {
    id: 'abstract_graphic',
    name: 'Abstract graphic',
    description: 'Abstract graphics: gradients, geometry, colour fields, no people, no objects.',
    kinds: ['clean', 'identity'],
    // Shuts out only the purely figurative value; any other visual world passes.
    requires: ({ classification }) => classification.visualWorld !== 'figurative',
    max: 6,
    textRisk: false,
    people: 'none',
  },
  Q: {
    id: 'wild_card',
    name: 'Wild card',
    description: 'One image outside the plan that still belongs to the brand.',
    kinds: ['applied'],
    requires: always,
    max: 1,
    textRisk: false,
    people: 'full',
  },
}

/** The decision model judges every department but the wild card. */
export const SCORED_DEPARTMENTS = DEPARTMENT_CODES.filter((code) => code !== 'Q')

/**
 * A department left out makes no picture. Every recipe below, the generic one included, adds up to
 * `BOARD_SLOT_COUNT`: for `place` that is 1 + 1 + 3 + 1 + 1 + 3 + 2 = 12. The types don't check
 * the sum, so raising one count means lowering another.
 */
export type SlotRecipe = Readonly<Partial<Record<DepartmentCode, number>>>

/** How many of a board's pictures each department makes, before anything else is known. */
export const DEPARTMENT_MATRIX: Readonly<Record<BrandWorldKey, SlotRecipe>> = {
  packaged_product: { A: 1, B: 3, C: 1, I: 2, K: 2, L: 1, O: 1, Q: 1 },
  worn_product: { A: 1, B: 1, C: 1, E: 1, I: 1, J: 4, L: 1, O: 1, Q: 1 },
  object_product: { A: 1, B: 1, C: 1, I: 2, K: 3, L: 1, M: 2, O: 1 },
  food_drink: { A: 1, B: 2, C: 1, D: 1, I: 2, K: 1, L: 2, M: 1, N: 1 },
  place: { A: 1, C: 1, D: 3, E: 1, G: 1, L: 3, M: 2 },
  people_service: { A: 2, C: 1, E: 1, F: 1, L: 4, M: 2, O: 1 },
  field_service: { A: 1, C: 1, D: 2, K: 3, L: 3, M: 2 },
  digital_product: { A: 2, C: 1, D: 1, E: 1, F: 3, L: 3, O: 1 },
  personal_brand: { A: 1, C: 1, E: 1, F: 2, L: 3, M: 2, N: 2 },
  culture_community: { A: 2, C: 1, D: 2, E: 2, G: 1, L: 3, M: 1 },
  industrial_trade: { A: 2, C: 1, D: 2, K: 3, L: 1, M: 1, N: 1, O: 1 },
}

/** For a brand that could not be classified. */
export const GENERIC_RECIPE: SlotRecipe = { A: 2, C: 1, D: 1, K: 2, L: 3, M: 1, O: 1, Q: 1 }
/**
 * Goes with `GENERIC_RECIPE`. The wild card has a picture in that recipe but no place in this
 * order.
 */
export const GENERIC_PRIORITY: readonly DepartmentCode[] = departments('L A K D C M O E N G F B')

/** What the rules of departments and picture types look at. */
export interface DepartmentContext {
  world: BrandWorldKey
  /**
   * Null when the brand has just one world. Otherwise it counts as much as the main world in the
   * rules that test worlds.
   */
  secondaryWorld: BrandWorldKey | null
  classification: BrandClassification
  medium: PlanFacts['medium']
  /**
   * The number of products in the plan's facts, whatever world the brand is in.
   */
  productCount: number
  /** How relevant the department is to the brand, 0 to 3. */
  score: number
}

/**
 * Sits exactly on the threshold of the rules that ask for a score of at least 2, so a department
 * without a judgement passes them, while one judged 0 or 1 needs another reason.
 */
const UNJUDGED_SCORE = 2

/**
 * Build one context for each department. Everything but the score is the same for the whole brand,
 * so reusing a context for another code would judge that department by the wrong score.
 */
export function departmentContext(
  { medium, products }: PlanFacts,
  classification: BrandClassification,
  code: DepartmentCode,
): DepartmentContext {
  const { world, secondaryWorld, departmentScores } = classification
  return {
    world,
    secondaryWorld,
    classification,
    medium,
    productCount: products.length,
    score: departmentScores[code] ?? UNJUDGED_SCORE,
  }
}

/**
 * Compares strictly, so a lower-case letter or a code with spaces around it is refused. Works on
 * any value and narrows its type for the caller.
 */
export function isDepartmentCode(value: unknown): value is DepartmentCode {
  return DEPARTMENT_CODES.some((code) => code === value)
}

function always(): boolean {
  return true
}

export function isDrawn({ medium }: DepartmentContext): boolean {
  return medium !== 'photographic'
}

/**
 * The second world counts fully: a `place` with `food_drink` as its second world matches a list
 * that holds only `food_drink`. This widens rules that ask for a match, but tightens a rule that
 * negates the result.
 */
function inWorlds({ world, secondaryWorld }: DepartmentContext, worlds: readonly BrandWorldKey[]): boolean {
  return worlds.includes(world) || (secondaryWorld !== null && worlds.includes(secondaryWorld))
}

function sellsPhysicalProduct(context: DepartmentContext): boolean {
  const { productCount, classification } = context
  // One reason is enough. A hotel without product photos still passes when its product is
  // packaging or its second world is a physical one.
  return productCount > 0 || classification.productIsPackaging || inWorlds(context, PHYSICAL_PRODUCT_WORLDS)
}

function peopleAtLeast({ classification }: DepartmentContext, level: PeopleLevel): boolean {
  // Relies on `PEOPLE_LEVEL` running from the least to the most people. Reordering that list would
  // change which brands pass, without a type error.
  return PEOPLE_LEVEL.indexOf(classification.peopleLevel) >= PEOPLE_LEVEL.indexOf(level)
}

/**
 * One worn product among several is enough, even when the brand as a whole is used in another way.
 */
function isWorn({ classification: { howUsed, productUsage } }: DepartmentContext): boolean {
  return howUsed === 'worn' || Object.values(productUsage).includes('worn')
}

function hasPlaceToBrand(context: DepartmentContext): boolean {
  const worlds = [
    'place',
    'food_drink',
    'field_service',
    'culture_community',
    'industrial_trade',
    'digital_product',
  ] as const
  // A score of 2 or more opens signage to any world. In the listed worlds the score doesn't
  // matter, so even a 0 passes there.
  return context.score >= 2 || inWorlds(context, worlds)
}

function isUsedInTheOpen(context: DepartmentContext): boolean {
  const { productCount, score } = context
  // Refuses only when all three reasons fail. A `people_service` brand with no products and a
  // score of 1 is refused, and one product or a score of 2 lets it in. Because the second world
  // counts too, a `place` with `personal_brand` beside it is held to the same test.
  return productCount > 0 || score >= 2 || !inWorlds(context, ['people_service', 'personal_brand'])
}

/**
 * Keeps the order given, and duplicates as well. An unknown code is dropped without an error, so a
 * typo in a priority string just shortens the list: 'B ? I' gives B and I. It is called while the
 * tables above are being built, so it has to remain a hoisted declaration.
 */
export function departments(codes: string): DepartmentCode[] {
  return codes.split(' ').filter(isDepartmentCode)
}
