import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

/** Brands with a logo candidate being drawn outside their build. */
export const activeBrandLogoGenerations = new Set<string>()

export interface BrandTask {
  run: () => Promise<void>
  /** Names the task in the console. */
  logScope: string
  fallbackError: string
  /** For tasks that only add pictures to a board: they may run beside others. */
  allowConcurrent?: boolean
}

export const launchBrandGeneration: (id: string, task: BrandTask) => Brand | null = notBuilt
export const isBrandGenerationActive: (id: string) => boolean = notBuilt
export const boardBeingReplaced: (id: string) => boolean = notBuilt
export const addingToBoard: (id: string, task: () => Promise<void>) => () => Promise<void> = notBuilt
export const finalizeLaunchedBrandStatus: (id: string) => void = notBuilt
export const failLaunchedBrandGeneration: (id: string, message: string) => void = notBuilt
