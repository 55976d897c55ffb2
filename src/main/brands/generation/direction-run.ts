import type { IllustrationSystem } from '#shared/brands/brand-fields.ts'
import type { BrandMedium } from '#shared/brands/brand-medium.ts'
import type { BoardPlan, BoardSlot, PlanFacts } from '#shared/brands/brand-plan.ts'
import type { CreativePlatform } from '#shared/brands/brand-text.ts'
import type { Brand, MoodImage, ProductShot } from '#shared/brands/brands.ts'

/** What all desks of one board share. */
export interface DirectionRun {
  /** With the new platform and illustration system. */
  brand: Brand
  plan: BoardPlan
  facts: PlanFacts
  medium: BrandMedium
  creativePlatform: CreativePlatform
  illustrationSystem: IllustrationSystem | null
  styleLayer: string
  /** A slot's `product` counts these from 1. For a wish these are all that the brand has. */
  shots: readonly ProductShot[]
  request: string | null
}

export const RENDER_MODES = ['photo', 'hybrid', 'illustration'] as const
export type RenderMode = (typeof RENDER_MODES)[number]

/** What a desk wrote for one picture. */
export interface DepartmentDirection {
  /** The slot of the plan itself: what is marked on it lands in the plan. */
  slot: BoardSlot
  type: string
  title: string
  prompt: string
  /** The number of the product photo that goes along; 0 for none. */
  product: number
  kind: NonNullable<MoodImage['kind']>
  renderMode: RenderMode
  useLogo: boolean
}
