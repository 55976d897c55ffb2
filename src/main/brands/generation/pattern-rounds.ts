import type { BrandPattern } from '#shared/pattern-recipes.ts'
import { notBuilt } from './not-built.ts'

export const suggestBrandPatterns: (brandId: string, count?: number) => Promise<BrandPattern[]> = notBuilt
