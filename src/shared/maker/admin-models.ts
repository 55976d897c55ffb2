import { isFiniteNumber, isRecord, trimmedText } from '../records.ts'

/** What a model accepts, as the catalogue sends it: each parameter an object, mostly with a `values` list. */
export type SupportedParameters = Record<string, unknown>

export interface AdminModel {
  id: string
  remoteDbId: number | null
  name: string
  resolution: string | null
  sortOrder: number
  isEnabled: boolean
  /** Of one call. */
  estimatedPriceCents: number | null
  supportedParameters: SupportedParameters | null
  /** The model itself can deliver a transparent background. */
  supportsTransparency: boolean
}

/** A chat model that features use behind the scenes. */
export interface InternalModel {
  id: string
  remoteDbId: number | null
  name: string
  /** 1 is the simplest. */
  intelligence: number
  sortOrder: number
  estimatedPriceCents: number | null
}

/** A named list of models, best first, through which a feature finds the model for its task. */
export interface ModelTier {
  key: string
  name: string
  modelIds: string[]
  fetchedAt: number
}

/** Draws logos when the catalogue knows no model of the logo tier. */
export const BRAND_LOGO_MODEL_ID = 'recraft/recraft-v4.1-vector'

/** The texts that a parameter accepts; empty when the model doesn't take it or accepts anything. */
export function parameterValues(supported: SupportedParameters | null | undefined, name: string): string[] {
  const parameter = supported?.[name]
  const values = isRecord(parameter) ? parameter['values'] : null
  return Array.isArray(values) ? values.filter((value) => typeof value === 'string') : []
}

/** How many reference images the model takes; infinite when it names no limit. */
export function referenceLimit(supported: SupportedParameters | null | undefined): number {
  const accepted = supported?.['input_references'] ?? null
  if (accepted === null) return 0
  const max = isRecord(accepted) ? accepted['max'] : null
  return isFiniteNumber(max) ? Math.max(0, Math.floor(max)) : Infinity
}

export function takesReferences({ supportedParameters }: Pick<AdminModel, 'supportedParameters'>): boolean {
  return referenceLimit(supportedParameters) >= 1
}

/** The models that draw from reference images and can answer with JPEG, in the order given. */
export function referenceJpegModels(models: readonly AdminModel[]): AdminModel[] {
  return models.filter(({ isEnabled, supportedParameters }) => {
    const formats = parameterValues(supportedParameters, 'output_format')
    const isForReferences = Boolean(supportedParameters?.['input_references'])
    return isEnabled && isForReferences && (formats.length === 0 || formats.includes('jpeg'))
  })
}

/** What a model draws in unless told otherwise. The catalogue writes 0 for a model without resolutions. */
export function configuredResolution(model: Pick<AdminModel, 'resolution'> | null): string | null {
  const configured = trimmedText(model?.resolution)
  return configured === '0' ? null : configured
}
