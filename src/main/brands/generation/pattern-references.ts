import type { PatternObject } from '#shared/pattern-objects.ts'
import type { BrandPattern } from '#shared/pattern-recipes.ts'
import { notBuilt } from './not-built.ts'

/** The file with the pattern at its real scale on the object's surface. */
export const patternReferenceFile: (pattern: BrandPattern, object: PatternObject) => Promise<string> =
  notBuilt
