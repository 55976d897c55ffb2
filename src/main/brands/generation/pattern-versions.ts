import type { Brand } from '#shared/brands.ts'
import type { BrandPattern } from '#shared/pattern-recipes.ts'
import { notBuilt } from './not-built.ts'

export const selectBrandPatterns: (brandId: string, raw: unknown) => string[] = notBuilt

/** The kept patterns for the two packshots. */
export const patternShotPlan: (brand: Brand) => BrandPattern[] = notBuilt
