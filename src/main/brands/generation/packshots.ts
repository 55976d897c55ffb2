import type { PatternObject } from '#shared/pattern-objects.ts'
import type { Brand } from '#shared/brands.ts'
import type { PanelJob } from './board-batch.ts'
import { notBuilt } from './not-built.ts'

/** Two different objects that shall carry the brand's patterns. */
export const packshotObjects: (
  chosen: readonly string[] | null | undefined,
  world: string | null | undefined,
) => [PatternObject, PatternObject] = notBuilt

/** None when the brand kept no pattern. */
export const buildPatternJobs: (brand: Brand, objects: readonly PatternObject[]) => Promise<PanelJob[]> =
  notBuilt
