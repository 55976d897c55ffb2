/*
 * Turns the facts about a brand and its classification into a plan with one slot for each picture.
 * `planEntries` picks departments and product photos in one of three ways: for a described
 * request, for more pictures or for a whole board. `fitShapes` may swap places in the last two,
 * and `slotsFrom` then adds shape, logo, people and cautions. That step has to come last, since
 * aspect, hero and text risk depend on a picture's final place.
 */
import { type BoardCoverage, coverageFor, moreEntries, requestEntries } from './board-batches.ts'
import { buildEntries, composeBuild } from './board-build.ts'
import { attachProducts, type BoardEntry, productDepartments, shareProducts } from './board-products.ts'
import {
  BOARD_PRODUCT_SLOTS_MAX,
  departments,
  DEPARTMENTS,
  MORE_BOARD_PRODUCT_SLOTS_MAX,
  TEXT_RISK_MAX,
} from '../brand-departments.ts'
import {
  AXIS_DEFAULTS,
  type BoardPlan,
  type BoardRequest,
  type BoardSlot,
  type BoardSlotKind,
  type BrandClassification,
  type DepartmentCode,
  type PlanFacts,
  DESK,
} from '../brand-plan.ts'
import { aspectForSlot } from './mood-slots.ts'

/** These may show the logo without being asked for it. */
const LOGO_DEPARTMENTS = departments('A B C D E F G Q')
const PORTRAIT_FRIENDLY = departments('J L B K H I P')
const LANDSCAPE_FRIENDLY = departments('D M A N F L G K R')

/**
 * Decides which department makes each picture of a board or of a later batch, and what it has to mind. The same input
 * always gives the same plan. `classification` is null for a brand that could not be classified; a later batch brings
 * the board's `coverage`, one that the user described its `request`.
 */
export function composeBoardPlan(
  facts: PlanFacts,
  classification: BrandClassification | null,
  purpose: BoardPlan['purpose'],
  slotCount: number,
  coverage: BoardCoverage | null = null,
  request: BoardRequest | null = null,
): BoardPlan {
  const logoWanted = purpose === 'request' && request?.wantsLogo === true
  const entries = planEntries({ facts, classification, purpose, slotCount, coverage, request })
  return {
    version: 1,
    source: classification ? 'tobrin' : 'fallback',
    purpose,
    request: purpose === 'request' ? (request?.text ?? null) : null,
    decidedAt: 0,
    classification,
    slots: slotsFrom(
      entries.slice(0, slotCount),
      facts,
      classification ?? fallbackClassification(),
      logoWanted,
      purpose,
    ),
    decision: null,
    wantsLogo: logoWanted && facts.hasLogo,
  }
}

/** For a brand that could not be classified. */
export function fallbackClassification(): BrandClassification {
  // Empty scores and usages weigh nothing, so products follow the default `howUsed`. The false
  // `hasDigitalTouchpoint` does count: `composeBuild` bans digital pictures for it.
  return {
    ...AXIS_DEFAULTS,
    secondaryWorld: null,
    worldProbabilities: {},
    peopleConfidence: 0,
    showsChildren: false,
    typeHeroAllowed: false,
    isPersonalBrand: false,
    localFlavour: false,
    hasDigitalTouchpoint: false,
    showsAnimals: false,
    productIsPackaging: false,
    productUsage: {},
    departmentScores: {},
    defaulted: ['all'],
  }
}

interface PlanInput extends Pick<BoardPlan, 'classification' | 'purpose'> {
  facts: PlanFacts
  slotCount: number
  coverage: BoardCoverage | null
  request: BoardRequest | null
}

function planEntries({ facts, classification, purpose, slotCount, ...batch }: PlanInput): BoardEntry[] {
  const known = classification !== null
  const reading = classification ?? fallbackClassification()
  const products = productDepartments(facts, reading)
  // A request purpose without a request falls through to the whole board below.
  if (purpose === 'request' && batch.request) {
    const entries = requestEntries(batch.request, facts, reading, slotCount)
    // Nothing is replaced here, so a product photo that fits no picture of the wish is left out,
    // and the order isn't changed to suit the cells.
    return shareProducts(attachProducts(entries, products, reading, false), products, slotCount)
  }
  if (purpose === 'more') {
    const coverage = batch.coverage ?? coverageFor([])
    const entries = moreEntries(facts, reading, known, slotCount, coverage)
    // Each photo looks for a first picture before sharing repeats any. One without a fitting
    // picture takes over the last that shows no product, but never the first of the batch.
    const withProducts = attachProducts(entries, products, reading, true)
    return fitShapes(shareProducts(withProducts, products, MORE_BOARD_PRODUCT_SLOTS_MAX, [DESK.people]))
  }
  const entries = buildEntries(composeBuild(facts, reading, known, slotCount))
  return fitShapes(shareProducts(entries, products, BOARD_PRODUCT_SLOTS_MAX, [DESK.people]))
}

/** Long cells of the board go to departments whose pictures suit the shape. */
function fitShapes(entries: readonly BoardEntry[]): BoardEntry[] {
  const board = [...entries]
  // Place 0 is settled from the start, so the leading picture never moves. The places below also
  // count from 0 and match the tall cell and the two wide ones in `MOOD_SLOTS`.
  const settled = new Set([0])
  for (const [place, suited] of [
    [2, PORTRAIT_FRIENDLY],
    [3, LANDSCAPE_FRIENDLY],
    [8, LANDSCAPE_FRIENDLY],
  ] as const) {
    const here = board[place]
    // Marked even when nothing gets swapped, so that a later swap can't disturb a cell already
    // dealt with.
    settled.add(place)
    if (!here || suited.includes(here.department)) continue
    const fitting = [...board.keys()].filter(
      (other) => !settled.has(other) && suited.includes(board[other]?.department ?? DESK.wildCard),
    )
    // A later picture is preferred: for place 2 with suited ones at 1 and 5, the one at 5 moves
    // in. An earlier one moves only if none follows, and with none at all the cell keeps its
    // picture.
    const other = fitting.find((found) => found > place) ?? fitting[0]
    const there = other === undefined ? undefined : board[other]
    if (other === undefined || !there) continue
    board[place] = there
    board[other] = here
  }
  return board
}

function slotsFrom(
  entries: readonly BoardEntry[],
  facts: PlanFacts,
  classification: BrandClassification,
  logoWanted: boolean,
  purpose: BoardPlan['purpose'],
): BoardSlot[] {
  // Counts risky departments in slot order: the first `TEXT_RISK_MAX` keep `textRisk`, the later
  // ones get the `no-readable-text` flag instead.
  let textRisks = 0
  return entries.map(({ department, product }, index) => {
    const slot = index + 1
    const earlier = entries.slice(0, index).filter((entry) => entry.department === department).length
    const kind = product > 0 ? 'product' : plainKind(department, earlier, logoWanted && facts.hasLogo)
    const risky = DEPARTMENTS[department].textRisk
    if (risky) textRisks += 1
    const textRisk = risky && textRisks <= TEXT_RISK_MAX
    const people = peopleIn(department, classification)
    // The logo needs a brand that has one and a picture of the identity or applied kind, so it is
    // never allowed on product pictures.
    return {
      slot,
      department,
      kind,
      aspect: aspectForSlot(slot),
      hero: purpose === 'build' && slot === 1,
      useLogoAllowed:
        facts.hasLogo &&
        (kind === 'identity' || kind === 'applied') &&
        (logoWanted || LOGO_DEPARTMENTS.includes(department)),
      product,
      people,
      textRisk,
      flags: [
        ...(risky && !textRisk ? ['no-readable-text'] : []),
        ...cautions(department, people, classification),
      ],
    }
  })
}

function plainKind(department: DepartmentCode, occurrence: number, withLogo: boolean): BoardSlotKind {
  const kinds = DEPARTMENTS[department].kinds.filter((kind) => kind !== 'product')
  // The kinds repeat in turn: with two of them, the third picture takes the first again. If only
  // the product kind was listed, the index is NaN and finds nothing, hence `applied`.
  const kind = kinds[occurrence % kinds.length] ?? 'applied'
  return withLogo && kind === 'clean' ? 'applied' : kind
}

function peopleIn(department: DepartmentCode, { peopleLevel }: BrandClassification): BoardSlot['people'] {
  const { people } = DEPARTMENTS[department]
  if (peopleLevel === 'none') return 'none'
  // Hands only tones down full; no level adds people to a department that has none.
  return peopleLevel === 'hands' && people === 'full' ? 'hands' : people
}

function cautions(
  department: DepartmentCode,
  people: BoardSlot['people'],
  classification: BrandClassification,
): string[] {
  // Searches a string of codes, which works as a lookup because each code is a single letter.
  const among = (codes: string) => codes.includes(department)
  const flags: [flag: string, applies: boolean][] = [
    ['hands-only', people === 'hands' && among('JKL')],
    ['kids', classification.showsChildren && among('GHJKL')],
    ['owner-safeguard', classification.isPersonalBrand && people !== 'none'],
    ['local-flavour', classification.localFlavour && among('DM')],
    ['animals', classification.showsAnimals && among('KL')],
  ]
  return flags.flatMap(([flag, applies]) => (applies ? [flag] : []))
}
