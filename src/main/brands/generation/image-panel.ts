import type { MoodImage } from '#shared/brands.ts'
import type { PanelJob } from './board-batch.ts'
import { notBuilt } from './not-built.ts'

/** What all pictures of one order share. */
export interface PanelBrand {
  id: string
  name: string
  apiKey: string
  styleLayer: string
}

export interface Panel {
  image: MoodImage
  aspectRatio: string
  referenceFileNames: readonly string[]
}

/** Never throws: a failure ends as a failed picture. Retryable means that another model may succeed. */
export const runImagePanel: (brand: PanelBrand, panel: Panel) => Promise<{ retryable: boolean }> = notBuilt

/** A packshot that failed gets a second chance on another model. */
export const runPackshotPanel: (brand: PanelBrand, panel: Panel) => Promise<void> = notBuilt

export const runPanelJob: (brand: PanelBrand, job: PanelJob, logoFileName: string | null) => Promise<void> =
  notBuilt
