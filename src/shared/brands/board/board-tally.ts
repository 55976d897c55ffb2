import { departments, DEPARTMENTS, PRINT_COLLATERAL_MAX } from '../brand-departments.ts'
import { DEPARTMENT_CODES, type DepartmentCode, DESK } from '../brand-plan.ts'

export type DepartmentCounts = Record<DepartmentCode, number>

/** Who gets left-over pictures once the world's own departments are full. */
const EXTRA_FILL = departments('A C M O L K D E G N I B F R')

/** Shares the pictures of one board out among the departments. */
export interface Tally {
  counts: DepartmentCounts
  isUsable: (code: DepartmentCode) => boolean
  /** Takes a department off the board, unless it was promised pictures. */
  forbid: (...codes: DepartmentCode[]) => void
  /** Gives a department at least so many pictures, from the donors as far as they can spare them. */
  raise: (code: DepartmentCode, least: number, donors?: readonly DepartmentCode[]) => void
  /** The same as a promise: it lifts a ban and survives every cut. */
  promise: (code: DepartmentCode, least: number) => void
  /** Hands out so many pictures in turn. */
  spread: (pictures: number, order: readonly DepartmentCode[]) => void
  /** Holds every department to its limits, then trims or fills the board to its size. */
  settle: (size: number) => void
}

export function createTally(
  start: Partial<DepartmentCounts>,
  priority: readonly DepartmentCode[],
  suits: (code: DepartmentCode) => boolean,
): Tally {
  const counts = { ...noPictures(), ...start }
  const floors = noPictures()
  const promised = noPictures()
  const forbidden = new Set<DepartmentCode>()
  const isUsable = (code: DepartmentCode) => !forbidden.has(code) && suits(code)
  const total = () => Object.values(counts).reduce((sum, count) => sum + count, 0)

  function forbid(...codes: DepartmentCode[]): void {
    for (const code of codes.filter((each) => promised[each] === 0)) {
      forbidden.add(code)
      counts[code] = 0
      floors[code] = 0
    }
  }

  function lift(code: DepartmentCode, least: number, donors: readonly DepartmentCode[] = []): void {
    floors[code] = Math.max(floors[code], least)
    while (counts[code] < least) {
      const donor = donors.find((each) => counts[each] > floors[each])
      if (donor) counts[donor] -= 1
      counts[code] += 1
    }
  }

  function raise(code: DepartmentCode, least: number, donors?: readonly DepartmentCode[]): void {
    if (isUsable(code)) lift(code, Math.min(least, DEPARTMENTS[code].max), donors)
  }

  function promise(code: DepartmentCode, least: number): void {
    const target = Math.min(least, DEPARTMENTS[code].max)
    forbidden.delete(code)
    promised[code] = Math.max(promised[code], target)
    lift(code, target)
  }

  function spread(pictures: number, order: readonly DepartmentCode[]): void {
    spreadRest(pictures, order)
  }

  /** Answers how many found no place. */
  function spreadRest(pictures: number, order: readonly DepartmentCode[]): number {
    let left = pictures
    for (let placed = true; placed && left > 0;) {
      placed = false
      for (const code of order) {
        if (left === 0 || !isUsable(code) || counts[code] >= DEPARTMENTS[code].max) continue
        counts[code] += 1
        left -= 1
        placed = true
      }
    }
    return left
  }

  function settle(size: number): void {
    for (const code of DEPARTMENT_CODES) {
      const max = code === DESK.print ? PRINT_COLLATERAL_MAX : DEPARTMENTS[code].max
      counts[code] = isUsable(code) || promised[code] > 0 ? Math.min(counts[code], max) : 0
    }
    const leastImportantFirst = inPriorityOrder(DEPARTMENT_CODES, priority).toReversed()
    for (const kept of [floors, promised]) {
      while (total() > size) {
        const code = leastImportantFirst.find((each) => counts[each] > Math.max(kept[each], promised[each]))
        if (!code) break
        counts[code] -= 1
      }
    }
    spreadRest(spreadRest(size - total(), priority), EXTRA_FILL)
  }

  return { counts, isUsable, forbid, raise, promise, spread, settle }
}

/** Departments that the list doesn't name come last, in the order of their codes. */
export function inPriorityOrder(
  codes: readonly DepartmentCode[],
  priority: readonly DepartmentCode[],
): DepartmentCode[] {
  const place = (code: DepartmentCode) => {
    const listed = priority.indexOf(code)
    return listed === -1 ? priority.length + DEPARTMENT_CODES.indexOf(code) : listed
  }
  return codes.toSorted((a, b) => place(a) - place(b))
}

function noPictures(): DepartmentCounts {
  return Object.fromEntries(DEPARTMENT_CODES.map((code) => [code, 0])) as DepartmentCounts
}
