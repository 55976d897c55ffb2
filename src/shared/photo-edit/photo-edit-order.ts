import {
  IMAGE_RESOLUTIONS,
  type ImageResolution,
  modelImageResolutions,
} from '../generation/generation-rules.ts'
import { picturePriceCents, type PricedModel } from '../generation/picture-price.ts'
import { configuredResolution } from '../maker/admin-models.ts'

export interface PhotoEditOrder {
  /** Null for a model that is sent none. */
  resolution: string | null
  /** Null when the catalogue names no price. */
  priceCents: number | null
}

/** A model first looks at what was marked. For all marks together it takes less. */
export const PHOTO_ANALYSIS_CENTS = 2

/** What a picture of each resolution holds, whatever its shape. */
const RESOLUTION_PIXELS: Record<ImageResolution, number> = {
  '1K': 1024 ** 2,
  '2K': 2048 ** 2,
  '4K': 4096 ** 2,
}
/** A picture with three quarters of the photo's pixels looks as sharp. */
const ENOUGH_PIXELS = 0.75

/** What is ordered of the model for a photo or canvas, so that what it draws is as sharp as what lies around it. */
export function photoEditOrder(
  model: PricedModel,
  { width, height }: { width: number; height: number },
): PhotoEditOrder {
  const configured = configuredResolution(model)
  const lowest = rungOf(configured)
  const offered = modelImageResolutions(model.supportedParameters).filter((one) => rungOf(one) >= lowest)
  const enough = offered.find((one) => RESOLUTION_PIXELS[one] >= width * height * ENOUGH_PIXELS)
  const resolution = configured && (enough ?? offered.at(-1) ?? configured)
  return { resolution, priceCents: picturePriceCents(model, resolution) }
}

function rungOf(resolution: string | null): number {
  return IMAGE_RESOLUTIONS.findIndex((known) => known === resolution)
}
