import { MAX_REFERENCE_IMAGES } from './generation-rules.ts'
import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'
import { isFailure } from '../failures.ts'
import { isRecord, oneOf, parseJsonOrNull, trimmedText } from '../records.ts'

export const GENERATION_STATUSES = [
  'processing',
  'completed',
  'failed',
  /** A paid call whose outcome or cost isn't known yet. */
  'unsettled',
  'deleted',
  'dismissed',
] as const
export type GenerationStatus = (typeof GENERATION_STATUSES)[number]

export const GENERATION_KINDS = ['image', 'analysis', 'enrichment'] as const
export type GenerationKind = (typeof GENERATION_KINDS)[number]

/** Told by the call's own answer, looked up afterwards, or taken from the catalogue's price. */
export const COST_SOURCES = ['reported', 'reconciled', 'estimated'] as const
export type CostSource = (typeof COST_SOURCES)[number]

/** Who asked: the person, an assistant over the control server, or brand and social work. */
export const GENERATION_SOURCES = ['ui', 'mcp', 'brand'] as const
export type GenerationSource = (typeof GENERATION_SOURCES)[number]

/** What the prompt box had switched on, so that "create similar" can restore it. */
export interface PromptBarSnapshot {
  referenceFileNames: string[]
  brandId: string | null
  attachBrandLogo: boolean
  styleId: string | null
}

/** A network that runs on the user's computer is fetched when it is first needed: up to 940 MB. */
export interface ModelDownload {
  receivedBytes: number
  /** Null when the server doesn't say. */
  totalBytes: number | null
}

/** One generated image, local job or paid call. */
export interface GenerationRecord {
  id: string
  status: GenerationStatus
  /** As the user wrote it. */
  prompt: string
  /** As it went to the model, where it differs. */
  fullPrompt: string | null
  sceneNotes: string | null
  keyColorDecision: string | null
  modelId: string
  aspectRatio: string
  /** As it was asked for; null leaves it to the model. */
  resolution: string | null
  outputFormat: 'png' | 'jpg'
  fileName: string | null
  referenceFileNames: string[]
  recipeId: string | null
  recipeTitle: string | null
  userPrompt: string | null
  error: string | null
  createdAt: number
  updatedAt: number
  kind: GenerationKind
  taskKey: string | null
  taskLabel: string | null
  costUsd: number | null
  promptTokens: number | null
  completionTokens: number | null
  openrouterGenerationId: string | null
  source: GenerationSource
  brandIds: string[]
  orchestrationId: number | null
  promptBar: PromptBarSnapshot | null
  errorCategory: ErrorCategory | null
  costSource: CostSource | null
  orderId: string | null
  attempt: number
  settledAt: number | null
  /** Its last reference is the sheet of a style. Told where no snapshot says what the user had chosen. */
  hasStyleSheet?: boolean
  /** What it is waiting for just now. */
  modelDownload?: ModelDownload
}

export function isGenerationStatus(value: unknown): value is GenerationStatus {
  return GENERATION_STATUSES.some((status) => status === value)
}

/** Nothing more will come of it. An unsettled record may still turn out either way. */
export function isTerminalGenerationStatus(value: unknown): boolean {
  return isGenerationStatus(value) && value !== 'processing' && value !== 'unsettled'
}

/** What was put together in the prompt box can go back there. Other pictures belong to a screen that makes them anew. */
export function isFromPromptBox({
  promptBar,
  recipeId,
}: Pick<GenerationRecord, 'promptBar' | 'recipeId'>): boolean {
  return promptBar !== null && !recipeId
}

/** Whether a picture can be ordered once more, exactly as it was. */
export function isRepeatable(
  record: Pick<GenerationRecord, 'status' | 'error' | 'promptBar' | 'recipeId'>,
): boolean {
  const hasFailed = record.status === 'failed' || record.status === 'unsettled'
  return hasFailed && isFromPromptBox(record) && !isKeptElsewhere(record.error)
}

/** Such a picture was made and paid for, and its record alone says where it is. */
export function isKeptElsewhere(error: string | null): boolean {
  return isFailure(error?.trim(), 'errors.picture.kept')
}

export function isGenerationKind(value: unknown): value is GenerationKind {
  return GENERATION_KINDS.some((kind) => kind === value)
}

export function isCostSource(value: unknown): value is CostSource {
  return COST_SOURCES.some((source) => source === value)
}

export function normalizeGenerationSource(value: unknown): GenerationSource {
  return oneOf(value, GENERATION_SOURCES, 'ui')
}

export function normalizePromptBar(value: unknown): PromptBarSnapshot | null {
  if (!isRecord(value)) return null
  const references = Array.isArray(value['referenceFileNames']) ? value['referenceFileNames'] : []
  return {
    referenceFileNames: references
      .filter((name) => typeof name === 'string' && name !== '')
      .slice(0, MAX_REFERENCE_IMAGES),
    brandId: trimmedText(value['brandId']),
    attachBrandLogo: value['attachBrandLogo'] === true,
    styleId: trimmedText(value['styleId']),
  }
}

export function parsePromptBar(text: string | null): PromptBarSnapshot | null {
  return normalizePromptBar(parseJsonOrNull(text))
}
