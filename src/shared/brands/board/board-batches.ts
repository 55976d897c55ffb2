import { composeBuild } from './board-build.ts'
import type { BoardEntry } from './board-products.ts'
import { inPriorityOrder } from './board-tally.ts'
import { BOARD_SLOT_COUNT, BRAND_WORLDS, DEPARTMENTS, isDepartmentCode } from '../brand-departments.ts'
import {
  type BoardRequest,
  type BrandClassification,
  DEPARTMENT_CODES,
  type DepartmentCode,
  type PlanFacts,
  DESK,
} from '../brand-plan.ts'
import type { MoodImage } from '../brands.ts'

/** What a brand's board shows already. */
export interface BoardCoverage {
  coverage: Partial<Record<DepartmentCode, number>>
  boardCount: number
}

/** Pictures that failed, that the user disliked or that only show a pattern don't count. */
export function coverageFor(images: readonly MoodImage[] | null | undefined): BoardCoverage {
  const shown = (images ?? []).filter(
    (image) => !image.disliked && image.status !== 'failed' && image.purpose !== 'pattern',
  )
  const coverage: BoardCoverage['coverage'] = {}
  for (const { department } of shown) {
    if (isDepartmentCode(department)) coverage[department] = (coverage[department] ?? 0) + 1
  }
  return { coverage, boardCount: shown.length }
}

/** More pictures go to the departments that the board shows less than a full board would. */
export function moreEntries(
  facts: PlanFacts,
  classification: BrandClassification,
  known: boolean,
  size: number,
  { coverage, boardCount }: BoardCoverage,
): BoardEntry[] {
  const withoutProducts = { ...facts, products: [] }
  const { counts, priority } = composeBuild(withoutProducts, classification, known, BOARD_SLOT_COUNT)
  // Twelfths of a picture, in whole numbers: rounded fractions would break ties at random.
  const deficit = (code: DepartmentCode) =>
    counts[code] * Math.max(1, boardCount) - (coverage[code] ?? 0) * BOARD_SLOT_COUNT
  const candidates = inPriorityOrder(DEPARTMENT_CODES, priority)
    .filter((code) => counts[code] > 0)
    .toSorted((a, b) => deficit(b) - deficit(a))
  return withWildCards(
    takeTurns(candidates, size, (code) => counts[code]),
    size,
  )
}

/** A request may ask any department: the rules for whole boards don't hold for it. */
export function requestEntries(
  { scores }: BoardRequest,
  { ownPatterns }: PlanFacts,
  { world }: BrandClassification,
  size: number,
): BoardEntry[] {
  const asked = inPriorityOrder(DEPARTMENT_CODES, BRAND_WORLDS[world].priority).filter(
    (code) => code !== DESK.wildCard && !(code === DESK.pattern && ownPatterns),
  )
  const entries: DepartmentCode[] = []
  for (const score of [3, 2]) {
    const group = asked.filter((code) => scores[code] === score)
    entries.push(...takeTurns(group, size - entries.length, (code) => DEPARTMENTS[code].max))
  }
  return withWildCards(entries, size)
}

/** One picture each, turn after turn, until the batch or every department is full. */
function takeTurns(
  order: readonly DepartmentCode[],
  size: number,
  max: (code: DepartmentCode) => number,
): DepartmentCode[] {
  const turns = Math.max(0, ...order.map(max))
  return Array.from({ length: turns }, (_, turn) => order.filter((code) => max(code) > turn))
    .flat()
    .slice(0, size)
}

function withWildCards(codes: readonly DepartmentCode[], size: number): BoardEntry[] {
  return Array.from({ length: size }, (_, index) => ({
    department: codes[index] ?? DESK.wildCard,
    product: 0,
  }))
}
