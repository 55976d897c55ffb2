import type { CreativePlatform } from '#shared/brand-text.ts'
import type { BoardPlan, BoardSlot, DepartmentCode, PlanFacts } from '#shared/brand-plan.ts'
import type { IllustrationSystem } from '#shared/brand-fields.ts'
import type { Brand, ProductShot } from '#shared/brands.ts'
import type { BrandMedium } from './brand-medium.ts'
import { notBuilt } from './not-built.ts'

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
  /** A slot's `product` counts these from 1. */
  shots: readonly ProductShot[]
  request: string | null
}

export const RENDER_MODES = ['photo', 'hybrid', 'illustration'] as const

export interface DepartmentDirection {
  /** The slot of the plan itself: what is marked on it lands in the plan. */
  slot: BoardSlot
  type: string
  title: string
  prompt: string
  renderMode: (typeof RENDER_MODES)[number]
  useLogo: boolean
}

export const runDepartments: (run: DirectionRun) => Promise<DepartmentDirection[]> = notBuilt

export const writeSlots: (
  run: DirectionRun,
  desk: DepartmentCode,
  slots: readonly BoardSlot[],
  extra?: string,
) => Promise<DepartmentDirection[]> = notBuilt
