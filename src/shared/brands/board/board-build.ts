/*
 * Works out how many pictures each department contributes to a board and puts them in order.
 * `composeBuild` starts a tally from a recipe, lets the weighing functions change it one after
 * another, then promises room to the product photos and the hero and settles the total;
 * `buildEntries` turns the result into a list. The steps share one tally and its live `counts`
 * object, so their order matters: bans must stand before the hero is chosen, and promises come
 * after them because a promise lifts a ban.
 */
import type { BoardEntry } from './board-products.ts'
import { productDepartments } from './board-products.ts'
import { createTally, type DepartmentCounts, inPriorityOrder, type Tally } from './board-tally.ts'
import {
  BRAND_WORLDS,
  DEPARTMENT_MATRIX,
  departmentContext,
  DEPARTMENTS,
  GENERIC_PRIORITY,
  GENERIC_RECIPE,
  type SlotRecipe,
} from '../brand-departments.ts'
import {
  type BrandClassification,
  DEPARTMENT_CODES,
  type DepartmentCode,
  type PlanFacts,
  DESK,
} from '../brand-plan.ts'

/** A hero that shows the product stays the hero even when its department would not suit the brand otherwise. */
const PRODUCT_DEPARTMENTS: readonly DepartmentCode[] = [DESK.packshot, DESK.worn, DESK.inUse, DESK.packaging]

/** How many pictures of a full board each department makes. */
export interface BuildComposition {
  counts: DepartmentCounts
  products: BoardEntry[]
  hero: DepartmentCode
  priority: readonly DepartmentCode[]
}

/** `known` says whether the classification was really made for the brand. */
export function composeBuild(
  facts: PlanFacts,
  classification: BrandClassification,
  known: boolean,
  size: number,
): BuildComposition {
  const priority = known ? BRAND_WORLDS[classification.world].priority : GENERIC_PRIORITY
  const suits = (code: DepartmentCode) =>
    !(code === DESK.pattern && facts.ownPatterns) &&
    DEPARTMENTS[code].requires(departmentContext(facts, classification, code))
  const tally = createTally(known ? worldRecipe(classification) : GENERIC_RECIPE, priority, suits)

  weighMedium(tally, facts)
  weighVisualWorld(tally, classification)
  weighUsage(tally, classification, facts)
  weighPeople(tally, classification)
  if (!classification.hasDigitalTouchpoint) tally.forbid(DESK.digital)
  if (classification.showsChildren) tally.forbid(DESK.print)
  weighScores(tally, classification)
  // A raise skips unsuitable departments, but the pictures that the recipe gave them remain until
  // this sweep. It has to run before any promise, since `forbid` passes over promised departments.
  tally.forbid(...DEPARTMENT_CODES.filter((code) => !suits(code)))

  const hero = chooseHero(tally, facts, classification, priority)
  const products = placeProducts(facts, classification, hero)
  for (const code of DEPARTMENT_CODES) {
    const shown = products.filter(({ department }) => department === code).length
    if (shown > 0) tally.promise(code, shown)
  }
  // At least one, not one more: when two packshots are promised for products, a packshot hero
  // leaves it at two.
  tally.promise(hero, 1)
  tally.settle(size)
  return { counts: tally.counts, products, hero, priority }
}

/** A second world has a say of three tenths. */
function worldRecipe({ world, secondaryWorld }: BrandClassification): SlotRecipe {
  const recipe = DEPARTMENT_MATRIX[world]
  if (!secondaryWorld) return recipe
  const second = DEPARTMENT_MATRIX[secondaryWorld]
  // Rounding can drop a department that only the second world has: one picture gives 0.3 and so 0,
  // two give 0.6 and so 1. The sum may miss the board size, which `settle` evens out.
  return Object.fromEntries(
    DEPARTMENT_CODES.map((code) => [code, Math.round(0.7 * (recipe[code] ?? 0) + 0.3 * (second[code] ?? 0))]),
  )
}

function weighMedium(tally: Tally, { medium }: PlanFacts): void {
  // Donors give in the listed order, down to what earlier raises secured; once they run out, the
  // total grows.
  if (medium === 'illustration-led')
    tally.raise(DESK.illustration, 3, [DESK.wordmark, DESK.pattern, DESK.material])
  if (medium === 'hybrid') tally.raise(DESK.overlay, 2, [DESK.people, DESK.inUse])
}

/** An abstract world has no room for things and people; their pictures go to graphics and materials. */
function weighVisualWorld(tally: Tally, { visualWorld }: BrandClassification): void {
  const { counts } = tally
  if (visualWorld === 'mixed') tally.raise(DESK.abstract, 1)
  if (visualWorld !== 'abstract') return
  const figurative = [DESK.packshot, DESK.worn, DESK.inUse, DESK.people, DESK.craft] as const
  // Read before the ban, which sets these counts to zero.
  const freed = figurative.reduce((sum, code) => sum + counts[code], 0)
  tally.forbid(...figurative)
  const before = counts[DESK.abstract]
  tally.raise(DESK.abstract, 4)
  // Only what the abstract pictures didn't use up is handed on: with 5 freed and abstract going
  // from 1 to 4, 2 remain, one for wordmark and one for pattern if both have room.
  tally.spread(Math.max(0, freed - (counts[DESK.abstract] - before)), [
    DESK.wordmark,
    DESK.pattern,
    DESK.abstract,
    DESK.material,
    DESK.digital,
    DESK.print,
    DESK.place,
  ])
}

function weighUsage(tally: Tally, { howUsed }: BrandClassification, { products }: PlanFacts): void {
  const { counts, raise } = tally
  switch (howUsed) {
    case 'worn':
      return raise(DESK.worn, 3)
    case 'held':
      return raise(DESK.inUse, 2)
    case 'consumed':
      raise(DESK.craft, 1)
      return raise(DESK.packshot, 1)
    case 'used_in_space':
      return raise(DESK.place, 2)
    case 'on_screen':
      return raise(DESK.digital, 2)
    case 'experienced_in_place':
      // Signage and place should reach four together, signage first. With one of each, signage is
      // raised to 3; if its maximum stopped it at 2, the next line would raise place to 2.
      raise(DESK.signage, Math.max(counts[DESK.signage], 4 - counts[DESK.place]))
      if (counts[DESK.signage] + counts[DESK.place] < 4) raise(DESK.place, 4 - counts[DESK.signage])
      return
    case 'none':
      if (products.length === 0) tally.forbid(DESK.worn, DESK.inUse)
  }
}

function weighPeople(tally: Tally, { peopleLevel }: BrandClassification): void {
  const { counts } = tally
  switch (peopleLevel) {
    case 'none':
      // Moved before the ban wipes the worn pictures. Adding directly bypasses the department's
      // maximum, which `settle` applies later.
      counts[DESK.packshot] += counts[DESK.worn]
      return tally.forbid(DESK.worn, DESK.people)
    case 'hands':
      return tally.forbid(DESK.people)
    case 'supporting':
      tally.raise(DESK.people, 1)
      counts[DESK.people] = Math.min(counts[DESK.people], 2)
      return
    case 'hero':
      tally.raise(DESK.people, 4)
  }
}

function weighScores(tally: Tally, { departmentScores }: BrandClassification): void {
  for (const code of DEPARTMENT_CODES) {
    if (departmentScores[code] === 0) tally.forbid(code)
    // Scores of 1 and 2, like missing ones, change nothing. A raise can't undo a ban, so a 3
    // doesn't bring back print for a brand that shows children.
    if (departmentScores[code] === 3) tally.raise(code, tally.counts[code] + 1)
  }
}

/** The department that carries the identity, or whoever can stand in for it. */
function chooseHero(
  tally: Tally,
  { products }: PlanFacts,
  classification: BrandClassification,
  priority: readonly DepartmentCode[],
): DepartmentCode {
  const hasProducts = products.length > 0
  const carrier = carrierDepartment(classification, hasProducts)
  // A product carrier may win despite a ban, because `composeBuild` promises the hero a picture
  // afterwards and so lifts it.
  if (tally.isUsable(carrier) || (hasProducts && PRODUCT_DEPARTMENTS.includes(carrier))) return carrier
  if (tally.isUsable(DESK.wordmark)) return DESK.wordmark
  const { counts } = tally
  // Only a higher count wins, so a tie goes to the department that comes first in priority.
  return inPriorityOrder(DEPARTMENT_CODES, priority).reduce((most, code) =>
    counts[code] > counts[most] ? code : most,
  )
}

export function carrierDepartment(
  { identityCarrier, peopleLevel }: BrandClassification,
  hasProducts: boolean,
): DepartmentCode {
  switch (identityCarrier) {
    case 'packaging':
      return DESK.packaging
    case 'motif':
      return DESK.pattern
    case 'environment':
      return DESK.signage
    case 'character':
      return DESK.illustration
    case 'photography':
      if (hasProducts) return DESK.inUse
      return peopleLevel === 'supporting' || peopleLevel === 'hero' ? DESK.people : DESK.place
    case 'type':
      return DESK.wordmark
  }
}

/** Every product photo gets a picture of its own, and at least one of them a studio packshot. */
function placeProducts(
  facts: PlanFacts,
  classification: BrandClassification,
  hero: DepartmentCode,
): BoardEntry[] {
  const entries = productDepartments(facts, classification).map((department, index) => ({
    department,
    product: index + 1,
  }))
  const [first] = entries
  const last = entries.at(-1)
  if (!first || !last) return []
  if (classification.identityCarrier === 'packaging') first.department = DESK.packaging
  else if (classification.identityCarrier === 'photography') first.department = hero
  if (entries.some(({ department }) => department === DESK.packshot)) return entries
  // A single product is shown twice, so that the packshot doesn't replace its own picture: a worn
  // one gives worn and packshot, both with product 1. Of three worn ones, the last turns into the
  // packshot.
  if (first === last) return [first, { department: DESK.packshot, product: 1 }]
  last.department = DESK.packshot
  return entries
}

/** The hero leads; then the departments take turns, the most important first. */
export function buildEntries({ counts, products, hero, priority }: BuildComposition): BoardEntry[] {
  const queues = new Map(
    DEPARTMENT_CODES.map((department) => {
      const shown = products.filter((entry) => entry.department === department)
      // A promise stops at the department's maximum, so there can be more product pictures than
      // the count says. The list may then outgrow the board, and `composeBoardPlan` cuts it.
      const plain = Array.from({ length: Math.max(0, counts[department] - shown.length) }, () => ({
        department,
        product: 0,
      }))
      return [department, [...shown, ...plain]]
    }),
  )
  const order = inPriorityOrder(DEPARTMENT_CODES, priority)
  const entries: BoardEntry[] = (queues.get(hero) ?? []).splice(0, 1)
  // The first round includes the hero's department again: wordmark 2, pattern 1 and place 2, in
  // this priority and with wordmark as hero, give wordmark, wordmark, pattern, place, place.
  for (let turn = order; turn.length > 0; turn = turn.filter((code) => queues.get(code)?.length)) {
    entries.push(...turn.flatMap((code) => queues.get(code)?.splice(0, 1) ?? []))
  }
  return entries
}
