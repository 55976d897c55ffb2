/*
 * Works out which source and which features an image is counted under in the statistics. The
 * checks turn a request into labels such as "brand" or "refs", so ids and file names themselves
 * stay out of the result. `joinFeatures` then drops the checks that failed and lets
 * `normalizeTelemetryFeatures` bring the rest into one fixed order.
 */
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { characterAssetIsInternal } from '#shared/characters/characters.ts'
import { normalizeTelemetryFeatures, type TelemetrySource } from './telemetry-events.ts'

/** What a record remembers for the statistics of its image: where it was asked for, and with what. */
export interface TelemetryAttribution {
  source: TelemetrySource
  features: string
}

export function generationTelemetryAttribution(
  request: Partial<GenerationBatchRequest> & { transparentNative?: boolean },
  ownReferenceCount: number,
): TelemetryAttribution {
  const { promptBar, referenceFileNames = [] } = request
  // A check that passes yields its label; one that fails leaves a falsy value in the list, which
  // is dropped later.
  const features = [
    (request.brandIds?.length || promptBar?.brandId) && 'brand',
    (request.characterId || referenceFileNames.some(characterAssetIsInternal)) && 'character',
    request.enriched && 'enrich',
    ownReferenceCount > 0 && 'refs',
    (request.styleId || promptBar?.styleId) && 'style',
    (request.transparentNative || request.transparentBgColor) && 'transparent',
  ]
  return { source: generationSource(request), features: joinFeatures(features) }
}

/** Images that the user adds to a brand's board. */
export function customBrandTelemetryFeatures(
  request: { characterId?: unknown; enriched?: unknown; ownReferenceCount?: number; styleId?: unknown },
  fallbackReferenceCount: number,
): string {
  // A count of 0 is an answer and stays: with 0 given and a fallback of 3, "refs" is left out.
  const references = request.ownReferenceCount ?? fallbackReferenceCount
  return joinFeatures([
    'brand',
    request.characterId && 'character',
    request.enriched && 'enrich',
    references > 0 && 'refs',
    request.styleId && 'style',
  ])
}

/** An image of a brand's moodboard. Older ones have no features of their own. */
export function moodImageTelemetryFeatures(
  image: { telemetryFeatures?: string | null },
  ownReferenceCount: number,
): string {
  const likely = ownReferenceCount > 0 ? 'brand,refs' : 'brand'
  return normalizeTelemetryFeatures(image.telemetryFeatures || likely)
}

function generationSource(request: Partial<GenerationBatchRequest>): TelemetrySource {
  // The order decides: a request from "mcp" stays "mcp" even when it has an orchestration id, and
  // an orchestration id outranks the source "brand".
  if (request.source === 'mcp') return 'mcp'
  if (request.orchestrationId != null) return 'orchestration'
  return request.source === 'brand' ? 'brand_moodboard' : 'prompt_bar'
}

function joinFeatures(features: unknown[]): string {
  // An empty id passes this filter as an empty string, but normalizing removes it, as it isn't a
  // known feature.
  return normalizeTelemetryFeatures(features.filter((feature) => typeof feature === 'string'))
}
