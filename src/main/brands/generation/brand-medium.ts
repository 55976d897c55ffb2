import type { PlanFacts } from '#shared/brand-plan.ts'
import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

/** How far the brand's pictures are drawn instead of photographed. */
export interface BrandMedium {
  mode: PlanFacts['medium']
  /** From 0 to 100. */
  level: number
  /** The user's own words about the artwork, or nothing. */
  note: string
}

export const brandMedium: (
  brand: Pick<Brand, 'illustrationLevel' | 'imageryStyle' | 'imageryNote'>,
) => BrandMedium = notBuilt
