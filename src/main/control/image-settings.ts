/*
 * Fits the aspect ratio, resolution and quality of a request to what a model supports. Each is
 * fitted apart into what was requested, what is used and what is supported; from these come the
 * settings to order with and the list of changes. Only an unknown resolution is refused, the rest
 * is adjusted.
 */
import { modelAspectRatios, nearestAspectRatio } from '#shared/generation/aspect-ratios.ts'
import {
  AUTO_IMAGE_QUALITY,
  IMAGE_RESOLUTIONS,
  type ImageResolution,
  isImageResolution,
  modelImageQualities,
  modelImageResolutions,
  nearestImageQuality,
  pickImageResolution,
} from '#shared/generation/generation-rules.ts'
import { type AdminModel, parameterValues } from '#shared/maker/admin-models.ts'
import { type Fields, Refusal, str3 } from './answers.ts'

interface Change {
  requested: string
  /**
   * Null when no supported resolution could be picked; the setting is then left out, but the
   * change is still reported.
   */
  used: string | null
  supported: string[]
}

export interface FittedSettings {
  settings: { aspectRatio: string; resolution?: ImageResolution; quality?: string }
  /** What the model can't do as asked, for the assistant to know. */
  changes: { aspectRatioChange?: Change; resolutionChange?: Change; qualityChange?: Change }
}

/** Whatever the model doesn't offer becomes the nearest that it does. */
export function fitImageSettings(
  body: Fields,
  model: Pick<AdminModel, 'supportedParameters'> | null,
): FittedSettings {
  // A missing ratio counts as a request for 1:1, so a model without 1:1 reports a change even
  // though nobody asked for a ratio.
  const ratio = fitAspectRatio(str3(body, 'aspectRatio') || '1:1', model)
  const resolution = fitResolution(str3(body, 'resolution').toUpperCase(), model)
  const quality = fitQuality(str3(body, 'quality').toLowerCase(), model)
  return {
    settings: {
      aspectRatio: ratio.used,
      ...(resolution?.used && { resolution: resolution.used }),
      ...(quality && quality.used !== AUTO_IMAGE_QUALITY && { quality: quality.used }),
    },
    changes: {
      ...(ratio.used !== ratio.requested && { aspectRatioChange: ratio }),
      ...(resolution && resolution.used !== resolution.requested && { resolutionChange: resolution }),
      ...(quality && quality.used !== quality.requested && { qualityChange: quality }),
    },
  }
}

type Model = Parameters<typeof fitImageSettings>[1]

function fitAspectRatio(requested: string, model: Model) {
  const supported = modelAspectRatios(model) ?? []
  const listed = parameterValues(model?.supportedParameters, 'aspect_ratio')
  // "auto" has no nearest ratio to measure, so it stays only where the model lists it itself.
  const keepsAuto = requested === 'auto' && listed.includes('auto')
  // If no nearest ratio is found, for instance because none is supported, the request goes through
  // as it was written.
  const used = (!keepsAuto && nearestAspectRatio(requested, supported)) || requested
  return { requested, used, supported }
}

function fitResolution(requested: string, model: Model) {
  if (!requested) return null
  if (!isImageResolution(requested)) {
    throw new Refusal(400, `resolution must be one of ${IMAGE_RESOLUTIONS.join(', ')}.`)
  }
  const supported = modelImageResolutions(model?.supportedParameters)
  return { requested, used: pickImageResolution(requested, supported), supported }
}

function fitQuality(requested: string, model: Model) {
  // No quality and the automatic one mean the same: nothing is set and no change is reported.
  if (!requested || requested === AUTO_IMAGE_QUALITY) return null
  const supported = modelImageQualities(model?.supportedParameters)
  // With no near match the quality falls back to automatic. The caller then omits the setting yet
  // still reports the change, as the requested value was a different one.
  return { requested, used: nearestImageQuality(requested, supported) ?? AUTO_IMAGE_QUALITY, supported }
}
