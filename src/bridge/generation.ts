import type {
  GenerationRecord,
  GenerationSource,
  PromptBarSnapshot,
} from '#shared/generation/generation-records.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, subscription } from './members.ts'

/** What a page asks for. The main process alone decides on scene notes and native transparency. */
export interface GenerationBatchRequest {
  prompt: string
  modelId: string
  aspectRatio: string
  count?: number
  /** Prepared for the model, with brand essence and style text. */
  fullPrompt?: string
  enriched?: boolean
  /** Runs the scene check on prompt and references. */
  think?: boolean
  resolution?: string
  quality?: string
  outputFormat?: string
  referenceFileNames?: string[]
  ownReferenceCount?: number
  characterId?: string | null
  styleId?: string | null
  brandIds?: string[]
  /** A key colour's name, or "auto" for a colour that the studio chooses. */
  transparentBgColor?: string | null
  promptBar?: PromptBarSnapshot
  source?: GenerationSource
  orchestrationId?: number | null
  recipeId?: string | null
  recipeTitle?: string | null
  userPrompt?: string | null
  taskKey?: string | null
  taskLabel?: string | null
  /** Tells equal requests apart that each mean images of their own. Only the guard against double orders reads it. */
  repetition?: number
}

/** `deduplicated` tells that the identical request of a moment ago already started these jobs. */
export type GenerationBatchResult = IpcResult<{ jobIds: string[]; deduplicated?: true }>

/** A paid call as the settings page lists it. */
export type GenerationLogEntry = Pick<
  GenerationRecord,
  | 'id'
  | 'fileName'
  | 'modelId'
  | 'createdAt'
  | 'status'
  | 'kind'
  | 'recipeId'
  | 'recipeTitle'
  | 'taskKey'
  | 'taskLabel'
  | 'costUsd'
  | 'promptTokens'
  | 'completionTokens'
  | 'openrouterGenerationId'
  | 'source'
  | 'errorCategory'
  | 'costSource'
  | 'orderId'
  | 'attempt'
  | 'settledAt'
>

type PauseState = IpcResult<{ paused: boolean }>
type OneGeneration = IpcResult<{ image: GenerationRecord }>

export const generationMembers = {
  getGenerationPaused: request<[], PauseState>('generation:get-paused', nothing),
  setGenerationPaused: request<[paused: boolean], PauseState>('generation:set-paused', asIs),
  getGenerationQueueState: request<[], IpcResult<{ inFlight: number; queued: number; limit: number }>>(
    'generation:queue-state',
    nothing,
  ),
  startGenerationBatch: request<[request: GenerationBatchRequest], GenerationBatchResult>(
    'generation:start-batch',
    asIs,
  ),
  /** Orders a picture that has failed once more, exactly as it was. The new one takes its place. */
  repeatGeneration: request<[id: string], GenerationBatchResult>('generation:repeat', asIs),
  getGeneration: request<[id: string], OneGeneration>('generation:get', asIs),
  getGenerationByFileName: request<[fileName: string], OneGeneration>('generation:get-by-file-name', asIs),
  /** The page stopped waiting for this one. */
  clientTimeoutGeneration: request<[id: string], OneGeneration>('generation:client-timeout', asIs),
  /** A page of the board, oldest first. The next one ends before its first record. */
  listGenerations: request<
    [page: { limit?: number; beforeCreatedAt?: number; beforeId?: string }],
    IpcResult<{ images: GenerationRecord[]; hasMore: boolean }>
  >('generation:list', asIs),
  listGenerationLog: request<
    [query: { page?: number; modelId?: string }],
    IpcResult<{ entries: GenerationLogEntry[]; total: number; pageSize: number; models: string[] }>
  >('generation:list-log', asIs),
  deleteGeneration: request<[id: string], IpcResult>('generation:delete', asIs),
  onExternalGeneration: subscription('generation:external-started'),
  onGenerationSettled: subscription('generation:settled'),
  onGuardTripped: subscription('generation:guard-tripped'),
}
