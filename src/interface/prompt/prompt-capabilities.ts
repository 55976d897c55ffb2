/*
 * Narrows the wishes of a prompt box to what the chosen model supports, and names qualities for
 * display. Both lists come from the model's `supportedParameters`, and the picks are made from
 * these lists.
 */
import type { AdminModel } from '#shared/maker/admin-models.ts'
import {
  AUTO_IMAGE_QUALITY,
  type ImageResolution,
  modelImageQualities,
  modelImageResolutions,
  pickImageResolution,
} from '#shared/generation/generation-rules.ts'
import { messageExists, translate } from '../messages.ts'

export const DEFAULT_RESOLUTION: ImageResolution = '2K'

/** What a model offers, and what of the wishes it is sent. */
export interface PromptCapabilities {
  resolutions: ImageResolution[]
  qualities: string[]
  resolution: ImageResolution | null
  /**
   * What the general default becomes for this model, whatever the wish was.
   */
  defaultResolution: ImageResolution | null
  /**
   * Null when the model doesn't list the wished one: 'high' with only 'low' and 'medium' on offer
   * gives null, which `qualityLabel` shows as automatic.
   */
  quality: string | null
}

export function promptCapabilities(
  model: AdminModel | null | undefined,
  wishes: { resolution: string; quality: string },
): PromptCapabilities {
  const resolutions = modelImageResolutions(model?.supportedParameters)
  const qualities = modelImageQualities(model?.supportedParameters)
  return {
    resolutions,
    qualities,
    resolution: pickImageResolution(wishes.resolution, resolutions),
    defaultResolution: pickImageResolution(DEFAULT_RESOLUTION, resolutions),
    quality: qualities.find((quality) => quality === wishes.quality) ?? null,
  }
}

/** The name of a quality; models may have some of their own. */
export function qualityLabel(quality: string | null): string {
  const value = quality ?? AUTO_IMAGE_QUALITY
  const key = `promptAdvanced.quality.${value}`
  // A quality without a message of its own appears under its raw name.
  return messageExists(key) ? translate(key) : value
}
