/*
 * Turns a request for images into stored records and starts one job for each. readRequest settles
 * the raw request into an order, a count and resolved reference paths; the guard's conditions, the
 * fingerprint and the rows are all built from that one result and so agree with each other. The
 * steps of a start depend on their order: guard, look for a recent equal order, insert, remember,
 * run. No await stands between them, so two equal requests can't both get past the look before one
 * is remembered.
 */
import { randomUUID } from 'node:crypto'
import { statSync } from 'node:fs'
import type { GenerationBatchRequest, GenerationBatchResult } from '#bridge/generation.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { generationTelemetryAttribution } from '#main/core/telemetry/telemetry-attribution.ts'
import { failureOf, type Failure } from '#main/media/failure.ts'
import { brandIdsForReferenceFiles, normalizeBrandIds } from '#main/spending/account/cost-log.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { findRecentOrder, rememberOrder, requestFingerprint } from '#main/spending/account/recent-orders.ts'
import {
  broadcastGuardTripped,
  checkBeforeSend,
  checkCurrentSendConditions,
  type SendCheckInput,
} from '#main/spending/account/spend-guard.ts'
import { characterAssetIsInternal } from '#shared/characters/characters.ts'
import { failureSentence } from '#shared/failures.ts'
import {
  type GenerationSource,
  normalizeGenerationSource,
  normalizePromptBar,
} from '#shared/generation/generation-records.ts'
import { MAX_GENERATION_COUNT, normalizeImageSettings } from '#shared/generation/generation-rules.ts'
import {
  type KeyColorName,
  NATIVE_TRANSPARENT_DIRECTIVE,
  normalizeKeyColorName,
  transparentBackgroundDirective,
} from '#shared/generation/key-colors.ts'
import { appendSceneNotes } from '#shared/generation/scene-notes.ts'
import { trimmedText } from '#shared/records.ts'
import { creativeStores } from './creative-stores.ts'
import { processGenerationJob } from './generation-job.ts'
import {
  type GeneratedImageRow,
  insertGeneratedImageRow,
  readGeneratedImageRow,
} from './generation-records.ts'
import { normalizeReferencePayload, resolveReferencePaths } from './generation-references.ts'

/** A request with what the main process alone decides about it. */
export interface PreparedBatchRequest extends GenerationBatchRequest {
  /** The model itself leaves the background out. */
  transparentNative?: boolean
  /** How the key colour was chosen, when the studio chose it. */
  keyColorDecision?: string
  /** What the image model should mind about the references. */
  sceneNotes?: string
}

/** What the records of one batch have in common, and what tells it from other orders. */
type Order = Omit<GeneratedImageRow, ColumnsOfTheOutcome> & {
  source: GenerationSource
  output_format: 'png' | 'jpg'
}

/**
 * These columns are left out of Order because they belong to a single record or become known
 * later. insertRecords supplies the id, the status and the two times itself.
 */
export type ColumnsOfTheOutcome =
  | 'id'
  | 'status'
  | 'file_name'
  | 'error'
  | 'created_at'
  | 'updated_at'
  | 'cost_usd'
  | 'prompt_tokens'
  | 'completion_tokens'
  | 'openrouter_generation_id'
  | 'error_category'
  | 'cost_source'
  | 'estimated_cost_usd'
  | 'order_id'
  | 'attempt'
  | 'request_fingerprint'
  | 'settled_at'
  | 'first_used_at'

/**
 * Writes one record for each wanted image and starts their jobs, without waiting for any. The same request within
 * eight seconds gets the same records again, also one of the same moment: nothing waits in here.
 */
export function startGenerationBatch(request: PreparedBatchRequest): GenerationBatchResult {
  // The guard comes before the look for an earlier order, so a repeated request is refused too
  // while the guard says no, even if its records already exist.
  const wanted = readRequest(request)
  if (!wanted.ok) return wanted
  const { order, count } = wanted
  const refusal = refuseByGuard(sendConditions(wanted))
  if (refusal) return refusal
  const fingerprint = orderFingerprint(wanted, request)
  // One record that is processing or completed is enough to give back the whole earlier batch. Of
  // four ids with three failed, all four are returned; with all four failed, a new batch is made.
  const earlier = findRecentOrder(fingerprint)
  // Whoever gives an order again that came to nothing means it.
  if (earlier?.some(isStillWanted)) return { ok: true, jobIds: earlier, deduplicated: true }
  // In the order in which images of the same moment are listed, so that they keep their places in the feed.
  const jobIds = Array.from({ length: count }, () => randomUUID()).toSorted()
  // A failed insert returns before the order is remembered and before any job starts, so the same
  // request can be tried again at once and isn't taken for a duplicate.
  try {
    insertRecords(jobIds, order)
  } catch (error) {
    return { ok: false, error: failureOf(error).error || 'Failed to create generation jobs.' }
  }
  // Only after the insert: isStillWanted looks up the rows of remembered ids, and an id without a
  // row counts as not wanted.
  rememberOrder(fingerprint, jobIds)
  // The jobs read their rows by id, so the rows must exist by now. Since nobody awaits these
  // promises, the catch keeps a rejection from going unhandled.
  for (const id of jobIds) {
    processGenerationJob(id).catch((error: unknown) => captureHandled(error, 'generation'))
  }
  return { ok: true, jobIds }
}

/** Null when the order may go out. */
export function refuseByGuard(conditions: SendCheckInput): GenerationBatchResult | null {
  // A refusal is both broadcast and returned. retryAfterMs is tested against undefined, so a wait
  // of 0 is passed on while an absent one adds no field.
  const gates = checkBeforeSend(conditions)
  if (gates.ok) return null
  const { reason, message, retryAfterMs } = gates
  broadcastGuardTripped(conditions.source, reason, message)
  return { ok: false, error: message, reason, ...(retryAfterMs !== undefined && { retryAfterMs }) }
}

/** Whether a batch would start as things are: some of what prepares it costs something too. */
export function canStartBatch(request: PreparedBatchRequest): boolean {
  // The request is read as for a real start, so a blank prompt or a reference that can't be
  // resolved gives false as well, not just the guard. No record is written, and refuseByGuard with
  // its broadcast isn't involved.
  const wanted = readRequest(request)
  return wanted.ok && checkCurrentSendConditions(sendConditions(wanted)).ok
}

/**
 * The paths serve the guard's reference count and the fingerprint. The rows keep only the names,
 * and the job resolves them again when it runs.
 */
interface WantedBatch {
  ok: true
  order: Order
  count: number
  referencePaths: string[]
}

/**
 * Stops at the first failure: the character, the required fields, the form of the references, then
 * their files. The required fields are checked after the character step, so they are judged on the
 * request which that step returns.
 */
function readRequest(request: PreparedBatchRequest): WantedBatch | Failure {
  const ownReferenceCount = countOwnReferences(request)
  const withCharacter = applyCharacter(request)
  if (!withCharacter.ok) return withCharacter
  const wanted = withCharacter.request
  const missing = missingField(wanted)
  if (missing) return { ok: false, error: missing }
  const references = normalizeReferencePayload(wanted.referenceFileNames)
  if (!references.ok) return references
  const found = resolveReferencePaths(references.names)
  if (!found.ok) return found
  const order = readOrder(wanted, references.names, ownReferenceCount)
  return { ok: true, order, count: imageCount(wanted.count), referencePaths: found.paths }
}

function sendConditions({ order, referencePaths }: WantedBatch): SendCheckInput {
  return {
    source: order.source,
    modelId: order.model_id,
    hasApiKey: getActiveOpenRouterKey() !== null,
    outputFormat: order.output_format,
    referenceCount: referencePaths.length,
  }
}

/** Not after it has failed or was removed. */
function isStillWanted(jobId: string): boolean {
  // An id whose row no longer exists gives undefined here and so counts as not wanted.
  const status = readGeneratedImageRow(jobId)?.status
  return status === 'processing' || status === 'completed'
}

/** Before a character adds its sheets: only what the user attached counts. */
function countOwnReferences({
  ownReferenceCount,
  promptBar,
  referenceFileNames,
}: PreparedBatchRequest): number {
  // A given number wins, even 0, then the prompt bar's list, and last the request's own list
  // without internal character files. With three names there, one of them internal, the result is
  // 2.
  if (typeof ownReferenceCount === 'number') return ownReferenceCount
  if (Array.isArray(promptBar?.referenceFileNames)) return promptBar.referenceFileNames.length
  const names: unknown[] = Array.isArray(referenceFileNames) ? referenceFileNames : []
  return names.filter((name) => typeof name === 'string' && !characterAssetIsInternal(name)).length
}

function applyCharacter(
  request: PreparedBatchRequest,
): { ok: true; request: PreparedBatchRequest } | Failure {
  try {
    return { ok: true, request: creativeStores().resolveGenerationCharacter(request) }
  } catch (error) {
    return failureOf(error)
  }
}

function missingField({ prompt, modelId, aspectRatio }: PreparedBatchRequest): string | null {
  if (!trimmedText(prompt)) return failureSentence('errors.promptRequired')
  if (!trimmedText(modelId)) return failureSentence('errors.model.required')
  return trimmedText(aspectRatio) ? null : 'Aspect ratio is required.'
}

function imageCount(wanted: unknown): number {
  // Anything that isn't a number, and 0, becomes 1 through `|| 1`; a negative is raised to 1 and a
  // fraction rounded down. So 'abc' gives 1, -3 gives 1, 2.7 gives 2, and larger values stop at
  // MAX_GENERATION_COUNT.
  return Math.min(MAX_GENERATION_COUNT, Math.max(1, Math.floor(Number(wanted)) || 1))
}

function readOrder(
  request: PreparedBatchRequest,
  referenceNames: string[],
  ownReferenceCount: number,
): Order {
  // missingField has already turned away a blank prompt, model or aspect ratio, so the empty
  // fallbacks in this method are there for the types.
  const prompt = trimmedText(request.prompt) ?? ''
  // Native transparency wins over a key colour: when both are asked for, the colour is dropped,
  // and with it the colour's directive and keyColorDecision.
  const native = request.transparentNative === true
  const keyColor =
    native || !request.transparentBgColor ? null : normalizeKeyColorName(request.transparentBgColor)
  const sceneNotes = trimmedText(request.sceneNotes)
  // A full prompt takes the place of the plain one for the model. Scene notes are added to it
  // first, and the background directive follows after a blank line.
  const modelPrompt = [
    appendSceneNotes(trimmedText(request.fullPrompt) ?? prompt, sceneNotes),
    ...backgroundDirective(native, keyColor),
  ].join('\n\n')
  const promptBar = normalizePromptBar(request.promptBar)
  // The record carries the brands named in the request together with those found for its reference
  // files.
  const ownBrandIds = Array.isArray(request.brandIds) ? request.brandIds : []
  const telemetry = generationTelemetryAttribution(
    { ...request, referenceFileNames: referenceNames },
    ownReferenceCount,
  )
  // full_prompt is null when the model gets exactly the user's prompt, so a reader must fall back
  // on prompt, as orderFingerprint does. A key colour alone doesn't turn output_format into png
  // here; completeRecord in the job corrects the format once the file is known.
  return {
    prompt,
    full_prompt: modelPrompt === prompt ? null : modelPrompt,
    model_id: trimmedText(request.modelId) ?? '',
    aspect_ratio: trimmedText(request.aspectRatio) ?? '',
    output_format: native || request.outputFormat === 'png' ? 'png' : 'jpg',
    reference_file_names: JSON.stringify(referenceNames),
    recipe_id: trimmedText(request.recipeId),
    recipe_title: trimmedText(request.recipeTitle),
    user_prompt: trimmedText(request.userPrompt),
    task_key: trimmedText(request.taskKey),
    task_label: trimmedText(request.taskLabel),
    kind: 'image',
    source: normalizeGenerationSource(request.source),
    brand_ids: JSON.stringify(
      normalizeBrandIds([...ownBrandIds, ...brandIdsForReferenceFiles(referenceNames)]),
    ),
    orchestration_id: Number.isInteger(request.orchestrationId) ? Number(request.orchestrationId) : null,
    transparent_bg_color: keyColor,
    transparent_native: native ? 1 : 0,
    key_color_decision: (keyColor && trimmedText(request.keyColorDecision)) || null,
    prompt_bar: promptBar && JSON.stringify(promptBar),
    ...normalizeImageSettings(request),
    telemetry_source: telemetry.source,
    telemetry_features: telemetry.features,
    scene_notes: sceneNotes,
  }
}

/**
 * An array, so that no directive spreads to nothing and the joined prompt gets no trailing blank
 * lines.
 */
function backgroundDirective(native: boolean, keyColor: KeyColorName | null): string[] {
  if (native) return [NATIVE_TRANSPARENT_DIRECTIVE]
  return keyColor ? [transparentBackgroundDirective(keyColor)] : []
}

/**
 * think and repetition come from the request because the order doesn't hold them. Empty parts of
 * the scope keep their place, so a resolution can't pass for a quality: brands a and b with native
 * transparency and nothing else give "a,b||native|||". With repetition 2 this becomes
 * "a,b||native||||2", so numbered repeats of one order stay distinct.
 */
function orderFingerprint(
  { order, count, referencePaths }: WantedBatch,
  { think, repetition }: PreparedBatchRequest,
): string {
  const brandIds: string[] = JSON.parse(order.brand_ids ?? '[]')
  return requestFingerprint({
    modelId: order.model_id,
    prompt: order.full_prompt ?? order.prompt,
    aspectRatio: order.aspect_ratio,
    outputFormat: order.output_format,
    count,
    // Another picture may have come under the same name.
    referenceFileNames: referencePaths.map((path) => `${path} ${statSync(path).mtimeMs}`),
    scope: [
      brandIds.join(','),
      order.orchestration_id ?? '',
      order.transparent_native ? 'native' : (order.transparent_bg_color ?? ''),
      order.resolution ?? '',
      order.quality ?? '',
      think === true ? 'think' : '',
      ...(Number.isInteger(repetition) ? [String(repetition)] : []),
    ].join('|'),
  })
}

function insertRecords(ids: string[], order: Order): void {
  // One time for the whole batch leaves the id to decide the order among its records, which is why
  // the ids arrive sorted. The shared transaction keeps a batch from being stored in part.
  const now = Date.now()
  const common = { ...order, status: 'processing', created_at: now, updated_at: now }
  inTransaction(() => {
    for (const id of ids) insertGeneratedImageRow({ id, ...common })
  })
}
