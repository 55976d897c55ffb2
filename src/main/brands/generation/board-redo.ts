import type { Brand, MoodImage } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

/** Draws the given pictures of the board again, with their own settings, and settles the brand's status. */
export const redoMoodImages: (brand: Brand, images: readonly MoodImage[], apiKey: string) => Promise<void> =
  notBuilt
