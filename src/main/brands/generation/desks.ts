/*
 * Runs the desks of a plan side by side and gathers their prompts in slot order. `runDepartments`
 * groups the slots by desk, folds the smallest groups together when there are too many, and lets
 * `writeSlots` handle each group. That function narrows the types, builds both halves of the
 * prompt and has the answer validated before it counts. Folding changes the slot objects of the
 * plan, so it has to be finished before the first briefing is written.
 */
import { isPackaged } from '#desktop/app.ts'
import { isDefaultAgeRange } from '#shared/brands/brand-fields.ts'
import { fallbackClassification } from '#shared/brands/board/board-plan.ts'
import { departmentContext, DEPARTMENTS, MAX_DEPARTMENT_REQUESTS } from '#shared/brands/brand-departments.ts'
import { type BoardSlot, type DepartmentCode, DESK } from '#shared/brands/brand-plan.ts'
import { type DepartmentType, departmentTypes } from '#shared/brands/department-types.ts'
import { failure } from '#shared/failures.ts'
import { writeForBoard } from './board-writing.ts'
import { validateDepartmentResult } from './desk-answers.ts'
import { departmentUser, existingBoard } from './desk-briefing.ts'
import { departmentSystemPrompt, type DeskContext } from './desk-prompts.ts'
import type { DepartmentDirection, DirectionRun } from './direction-run.ts'

/** Has every desk write the prompts of its slots. All desks finish before a failure is reported: they are paid for. */
export async function runDepartments(run: DirectionRun): Promise<DepartmentDirection[]> {
  const desks = [...groupSlots(run.plan.slots)]
  const outcomes = await Promise.allSettled(desks.map(([desk, slots]) => writeSlots(run, desk, slots)))
  // Outcomes are in the order of the desks, so with several failures the first of them is thrown.
  // The caller gets the directions of all desks or an error, not a part.
  const directions = outcomes.flatMap((outcome) => {
    if (outcome.status === 'rejected') throw outcome.reason
    return outcome.value
  })
  // Desks were ordered by size, so their results have to be brought back into the order of the
  // slot numbers.
  return spoilForGate(directions.toSorted((one, other) => one.slot.slot - other.slot.slot))
}

/** The slots of each desk, the busiest desk first. What is too much for one board goes to the wild card. */
function groupSlots(slots: readonly BoardSlot[]): Map<DepartmentCode, BoardSlot[]> {
  // The sort is stable: desks with equally many slots keep the order in which they first appear in
  // the plan.
  const groups = [...Map.groupBy(slots, ({ department }) => department)].toSorted(
    ([, one], [, other]) => other.length - one.length,
  )
  if (groups.length <= MAX_DEPARTMENT_REQUESTS) return new Map(groups)
  // One place is kept back for the wild card. With a limit of 4 and 6 desks, the 3 busiest stay
  // and the other 3 are folded, which makes 4 requests at most.
  const desks = new Map(groups.slice(0, MAX_DEPARTMENT_REQUESTS - 1))
  const folded = groups.slice(MAX_DEPARTMENT_REQUESTS - 1).flatMap(([, group]) => group)
  for (const slot of folded) {
    // Must come before the next line, which overwrites the department that the flag records. The
    // flag tells the wild card to keep to the slot's kind and people.
    slot.flags.push(`folded-from-${slot.department}`)
    slot.department = DESK.wildCard
  }
  // If the wild card is among the busiest desks, its own slots stay in front of the folded ones
  // instead of being replaced.
  return desks.set(DESK.wildCard, [...(desks.get(DESK.wildCard) ?? []), ...folded])
}

/** Gives the check of the prompts something to find while it is being worked on. */
function spoilForGate(directions: DepartmentDirection[]): DepartmentDirection[] {
  // Takes effect only in an unpackaged app with the variable set to a non-empty value. It then
  // adds placeholder text, which the desk rules forbid, to the prompt of slot 2.
  if (isPackaged() || !process.env['CORVANE_GATE_PROBE']) return directions
  return directions.map((direction) =>
    direction.slot.slot === 2
      ? {
          ...direction,
          prompt: `${direction.prompt}\nThe poster in the frame reads "lorem ipsum dolor sit amet".`,
        }
      : direction,
  )
}

/** One desk writes the prompts of the given slots. `extra` closes its briefing. */
export async function writeSlots(
  run: DirectionRun,
  desk: DepartmentCode,
  slots: readonly BoardSlot[],
  extra = '',
): Promise<DepartmentDirection[]> {
  const { brand, plan, facts } = run
  const { id, name } = DEPARTMENTS[desk]
  const classification = plan.classification ?? fallbackClassification()
  const offered = departmentTypes(desk, departmentContext(facts, classification, desk))
  // The narrowed list feeds both the system prompt and the validation below, so a desk is held to
  // the same types that it was offered.
  const types = freeTypes(offered, slots.length, run)
  const numbers = slots.map(({ slot }) => slot).join(', ')
  return writeForBoard<DepartmentDirection[]>(
    brand,
    {
      system: departmentSystemPrompt(desk, deskContext(run, slots, types)),
      user: departmentUser(run, desk, slots, extra),
      logPrompt: `Brand directions: ${id} · ${brand.name || 'untitled'} · slots ${numbers}`,
      taskLabel: `Brand directions: ${id}`,
      failed: (details) => failure('errors.board.directionsUnwritten', { department: name, details }),
    },
    (answer) => {
      const keys = types.map(({ key }) => key)
      const { directions, errors } = validateDepartmentResult(answer, slots, keys, run)
      // A single error withholds the whole answer, including directions that passed, and hands the
      // errors to `writeForBoard` instead.
      return errors.length > 0 ? { errors } : { value: directions }
    },
  )
}

/** What the board doesn't show yet, as long as that is enough. A wish may ask for the same once more. */
function freeTypes(
  types: readonly DepartmentType[],
  needed: number,
  run: DirectionRun,
): readonly DepartmentType[] {
  if (run.request !== null) return types
  const shown = new Set(existingBoard(run).map(({ type }) => type))
  const free = types.filter(({ key }) => !shown.has(key))
  // With 8 types of which 5 are on the board, 3 are free: a desk with 3 slots gets just those, one
  // with 4 gets all 8, since it could not give each slot a type of its own otherwise.
  return free.length >= needed ? free : types
}

/**
 * Exclusive: a range that starts at 25 counts as young, one that starts at 26 does not.
 */
const YOUNG_AUDIENCE_BELOW = 26

function deskContext(
  { brand, medium, request, shots }: DirectionRun,
  slots: readonly BoardSlot[],
  types: readonly DepartmentType[],
): DeskContext {
  const hasLogo = Boolean(brand.logoFileName)
  const hasAgeRange = !isDefaultAgeRange(brand.ageRange)
  // With a request one product photo of the run is enough for the product rules, because the desk
  // may choose it for any slot; otherwise a slot must carry a number above 0. A blank logo idea
  // becomes null, so `logoRules` treats the brand as one without a mark.
  return {
    medium,
    hasLogo,
    logoIdea: hasLogo ? null : brand.logoIdea?.trim() || null,
    types,
    flags: new Set(slots.flatMap(({ flags }) => flags)),
    hasProducts: request === null ? slots.some(({ product }) => product > 0) : shots.length > 0,
    brandHasProducts: brand.productShots.length > 0,
    hasAgeRange,
    youngAudience: hasAgeRange && brand.ageRange[0] < YOUNG_AUDIENCE_BELOW,
    hasRequest: request !== null,
    ownPatterns: brand.patternMode !== null,
  }
}
