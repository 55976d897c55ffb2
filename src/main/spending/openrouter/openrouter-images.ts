/*
 * Turns the options for one picture into an OpenRouter request, posts it and returns the answer's
 * body with the aspect ratio that was sent. The catalogue entry in supportedParameters steers the
 * request: unlisted resolutions and qualities are dropped and the shape is fitted to the model,
 * while an unobtainable format or too many references throws before anything is posted. A refusal
 * for too few pixels leads to one more request, at a higher resolution or with none. An answer
 * that still fails becomes an OpenRouterRequestError.
 */
import { type ReferencePart, referencePartsForOpenRouter } from '#main/media/model-references.ts'
import { failure } from '#shared/failures.ts'
import { modelAspectRatios, nearestAspectRatio } from '#shared/generation/aspect-ratios.ts'
import {
  IMAGE_RESOLUTIONS,
  OPENROUTER_IMAGE_GENERATION_TIMEOUT_MS,
} from '#shared/generation/generation-rules.ts'
import { parameterValues, type SupportedParameters } from '#shared/maker/admin-models.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import { chooseOutputFormat } from './image-answers.ts'
import { formatOpenRouterErrorMessage, openRouterRequestError } from './openrouter-request-error.ts'
import {
  type OpenRouterAnswer,
  openRouterApiUrl,
  openRouterBody,
  openRouterHeaders,
  postToOpenRouter,
} from './openrouter-requests.ts'

export interface ImageGenerationOptions {
  apiKey: string
  model: string
  prompt: string
  /** As `16:9`, or `auto`. */
  aspectRatio: string
  /**
   * Left out of the request without an error when the model doesn't list it; quality likewise.
   */
  resolution?: string | null | undefined
  quality?: string | null | undefined
  outputFormat: 'png' | 'jpg'
  /** In the order in which the model should see them. */
  referenceImagePaths?: readonly string[] | undefined
  /** The model's entry in the catalogue decides what is sent. */
  supportedParameters: SupportedParameters | null
  transparentBackground?: boolean | undefined
}

export interface ImagesRequestBody {
  model: string
  prompt: string
  aspect_ratio?: string
  resolution?: string
  quality?: string
  output_format?: 'jpeg' | 'png'
  background?: 'transparent'
  input_references?: ReferencePart[]
}

/** Asks for one image. Belongs inside a paid call, which logs and settles it. */
export async function callOpenRouterImageGeneration(
  options: ImageGenerationOptions,
): Promise<{ data: unknown; effectiveAspectRatio: string }> {
  // Prepared once, since a second request carries the same references.
  const references = await referencePartsForOpenRouter(options.referenceImagePaths ?? [])
  let body = buildImagesRequestBody(options, references)
  let answer = await postImagesRequest(options.apiKey, body)
  // Tests the body, not the options: only a resolution that was really sent can be raised. The
  // second answer stands, even if it is undersized again.
  if (body.resolution && isUndersized(answer)) {
    const offered = parameterValues(options.supportedParameters, 'resolution')
    const resolution = nextResolutionFallback(body.resolution, offered)
    // With no higher step on offer, resolution is null and the field is missing from the second
    // request.
    body = buildImagesRequestBody({ ...options, resolution }, references)
    answer = await postImagesRequest(options.apiKey, body)
  }
  // Read from the body that was sent last, so the caller learns the shape asked of the model, not
  // the one first wished for; auto also stands for a field left out.
  if (answer.ok) return { data: answer.body, effectiveAspectRatio: body.aspect_ratio ?? 'auto' }
  const detail = `${options.model}: ${failureDetail(answer)}`
  throw await openRouterRequestError(options.apiKey, answer.status, answer.body, detail)
}

function postImagesRequest(apiKey: string, body: ImagesRequestBody): Promise<OpenRouterAnswer> {
  return postToOpenRouter(openRouterApiUrl('/images'), {
    headers: openRouterHeaders(apiKey),
    body: openRouterBody(body),
    timeoutMs: OPENROUTER_IMAGE_GENERATION_TIMEOUT_MS,
  })
}

function failureDetail({ status, body, rawText }: OpenRouterAnswer): string {
  // A null body means that the answer was no JSON, or JSON null; then its own shortened text is
  // quoted.
  return body === null ? rawText || '(empty body)' : formatOpenRouterErrorMessage(body, status)
}

/** Sends only what the model lists; fails when something that was asked for can't be had at all. */
export function buildImagesRequestBody(
  options: ImageGenerationOptions,
  references: ReferencePart[] = [],
): ImagesRequestBody {
  const { model, prompt, resolution, quality } = options
  // Without a catalogue entry no format is asked for, and any reference image is refused.
  const supported = options.supportedParameters ?? {}
  const lists = (parameter: string, value: string) => parameterValues(supported, parameter).includes(value)
  const ratio = aspectRatioToSend(options.aspectRatio, supported)
  const format = outputFormatToSend(options, supported)
  if (references.length > 0) requireReferenceSupport(model, supported['input_references'], references.length)
  // Spreading null, undefined, false or an empty string adds no key, so unwanted fields are absent
  // rather than null.
  return {
    model,
    prompt,
    ...(ratio && { aspect_ratio: ratio }),
    ...(resolution && lists('resolution', resolution) && { resolution }),
    ...(quality && lists('quality', quality) && { quality }),
    ...(format && { output_format: format }),
    ...(options.transparentBackground && { background: 'transparent' }),
    ...(references.length > 0 && { input_references: references }),
  }
}

function aspectRatioToSend(wanted: string, supported: SupportedParameters): string | null {
  const acceptsAuto = parameterValues(supported, 'aspect_ratio').includes('auto')
  if (wanted === 'auto' && acceptsAuto) return 'auto'
  const ratios = modelAspectRatios({ supportedParameters: supported })
  // Without a list of ratios, a wanted 16:9 becomes auto if the model takes that; otherwise null
  // drops the field.
  return ratios ? nearestAspectRatio(wanted, ratios) : acceptsAuto ? 'auto' : null
}

function outputFormatToSend(
  { model, outputFormat }: ImageGenerationOptions,
  supported: SupportedParameters,
): 'jpeg' | 'png' | null {
  const choice = chooseOutputFormat(supported['output_format'], outputFormat)
  if (choice.ok) return choice.format
  throw failure('errors.picture.format', {
    model,
    wanted: choice.wanted,
    offered: choice.supported.join(', '),
  })
}

function requireReferenceSupport(model: string, accepted: unknown, count: number): void {
  if (!accepted) {
    throw failure('errors.reference.unsupported', { model })
  }
  const max = isRecord(accepted) ? accepted['max'] : null
  // Without a numeric max there is no limit here; with max 3, three references pass and four
  // throw.
  if (isFiniteNumber(max) && count > max) {
    throw failure('errors.reference.limit', { model, max, count })
  }
}

/** The next higher resolution that the model offers. */
export function nextResolutionFallback(current: string, offered: readonly string[]): string | null {
  // A resolution missing from the list gives -1, so the search starts at the first entry. Steps
  // that the model doesn't offer are skipped.
  const rung = IMAGE_RESOLUTIONS.findIndex((resolution) => resolution === current)
  return IMAGE_RESOLUTIONS.slice(rung + 1).find((resolution) => offered.includes(resolution)) ?? null
}

/** Some providers refuse a shape whose smaller resolution falls below their least number of pixels. */
function isUndersized({ status, body }: OpenRouterAnswer): boolean {
  const error = isRecord(body) && isRecord(body['error']) ? body['error'] : {}
  return (
    status === 400 && typeof error['message'] === 'string' && isUndersizedResolutionError(error['message'])
  )
}

export function isUndersizedResolutionError(message: string): boolean {
  const text = message.toLowerCase()
  // Omitting the resolution can be advised for other reasons, so that phrase counts only together
  // with a mention of pixels.
  return (
    text.includes('output pixels') ||
    text.includes('use a larger resolution') ||
    (text.includes('omit resolution') && text.includes('pixel'))
  )
}
