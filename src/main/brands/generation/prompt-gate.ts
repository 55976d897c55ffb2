import type { DepartmentDirection, DirectionRun } from './desks.ts'
import { notBuilt } from './not-built.ts'

export const gatePrompts: (
  run: DirectionRun,
  directions: readonly DepartmentDirection[],
) => Promise<DepartmentDirection[]> = notBuilt
