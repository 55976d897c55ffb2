import type { BoardPlan } from '#shared/brand-plan.ts'
import type { MoodImage } from '#shared/brands.ts'
import type { BoardDirection } from './creative-platform.ts'
import type { DepartmentDirection } from './desks.ts'
import { notBuilt } from './not-built.ts'

/** One picture to draw. */
export interface PanelJob {
  image: MoodImage
  /** As it is asked of the model. */
  aspectRatio: string
  useLogo: boolean
}

export interface BatchOptions {
  brandId: string
  purpose: BoardPlan['purpose']
  slotCount: number
  request: string | null
  styleLayer: string
}

export interface PlannedBatch extends BoardDirection {
  plan: BoardPlan
  jobs: PanelJob[]
  directions: DepartmentDirection[]
  /** Goes with every picture of the batch. */
  renderingStyleLayer: string
}

export const writePlannedBatch: (options: BatchOptions) => Promise<PlannedBatch> = notBuilt
