import { randomUUID } from 'node:crypto'
import { isQuitting } from '#desktop/life-cycle.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { hasRoomFor, holdReserve } from '#main/media/disk-room.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory, isFolderWritable } from '#main/media/media-folder.ts'
import { OpenRouterRequestError } from '#main/spending/openrouter/openrouter-request-error.ts'
import {
  classifyOpenRouterError,
  type ErrorCategory,
  type OpenRouterUsage,
  parseOpenRouterUsage,
} from '#shared/account/openrouter-errors.ts'
import { failureSentence } from '#shared/failures.ts'
import { checkWithNewBalance, followSpending, isUnknownKey, lacksCredit } from './account-balance.ts'
import {
  applyOpenRouterUsage,
  closeGivenUpRow,
  finalizeOpenRouterLogRow,
  insertOpenRouterLogRow,
  type OpenRouterLogContext,
} from './cost-log.ts'
import { getActiveOpenRouterKey, noteKeyAnswer } from './openrouter-keys.ts'
import { reconcileGeneration } from './reconciliation.ts'
import {
  acquireSlot,
  broadcastGuardTripped,
  checkBeforeSend,
  checkCurrentSendConditions,
  deny,
  releaseSlot,
  type SendCheck,
  type SendDenial,
} from './spend-guard.ts'

export interface PaidCallRequest extends OpenRouterLogContext {
  source: 'ui' | 'mcp' | 'brand'
  /** The call is logged on this generation record instead of a new row. */
  existingRowId?: string | null | undefined
  /** An image is to follow. Nothing is bought towards one that couldn't be stored. */
  forImage?: boolean | undefined
}

export type PaidCallResult =
  /** The row stays open until the caller settles it with `settlePaidCall`. */
  | { ok: true; data: unknown; logRowId: string; orderId: string }
  | {
      ok: false
      logRowId: string
      orderId: string
      error: string
      errorCategory: ErrorCategory | null
      /** The call was refused before it was sent. */
      denial?: SendDenial
    }

export type PaidCallOutcome = { ok: true } | { ok: false; error: string }

/**
 * The one door through which money is spent. `execute` sends the request with the key it is given and answers the
 * service's parsed answer. Fails only when the log itself can't be written.
 */
export async function runPaidCall(
  request: PaidCallRequest,
  execute: (apiKey: string) => Promise<unknown>,
): Promise<PaidCallResult> {
  const result = await runForItsKind(request, execute)
  // The next start takes the work that it was for as cut short, and offers it again.
  return result.ok || !isQuitting() ? result : new Promise(() => {})
}

async function runForItsKind(
  request: PaidCallRequest,
  execute: (apiKey: string) => Promise<unknown>,
): Promise<PaidCallResult> {
  if (request.kind !== 'image' && !request.forImage) return runGuarded(request, execute)
  expectedImages += 1
  try {
    return await runGuarded(request, execute, await checkImageDestination(expectedImages))
  } finally {
    expectedImages -= 1
  }
}

/** Calls under way that bring an image, or prepare one. Each will want its room on the disk. */
let expectedImages = 0

async function runGuarded(
  request: PaidCallRequest,
  execute: (apiKey: string) => Promise<unknown>,
  destination: SendCheck = { ok: true },
): Promise<PaidCallResult> {
  const orderId = request.orderId ?? randomUUID()
  if (!destination.ok) return denied(request, orderId, destination)
  const check = () => checkBeforeSend(sendConditions(request, getActiveOpenRouterKey()))
  let gates = check()
  if (lacksCredit(gates)) gates = await checkWithNewBalance(check)
  if (!gates.ok) return denied(request, orderId, gates)

  const logRowId = request.existingRowId ?? insertOpenRouterLogRow({ ...request, orderId })
  let hasWaited = false
  await acquireSlot((queued) => {
    hasWaited = true
    broadcastGuardTripped(request.source, 'queued', `Waiting for a free slot (${queued} in queue).`)
  })
  try {
    if (hasWaited && closeGivenUpRow(logRowId)) {
      return { ok: false, logRowId, orderId, error: 'Nobody waits for it any more.', errorCategory: null }
    }
    // While the call waited, the user may have paused, changed the key or spent the balance.
    let apiKey: string | null = null
    const gatesNow = await checkWithNewBalance(() => {
      apiKey = getActiveOpenRouterKey()
      return checkCurrentSendConditions(sendConditions(request, apiKey))
    })
    if (!gatesNow.ok) return denied({ ...request, existingRowId: logRowId }, orderId, gatesNow)
    return await send(execute, apiKey ?? '', { logRowId, orderId }).finally(followSpending)
  } finally {
    releaseSlot()
  }
}

function sendConditions(request: PaidCallRequest, apiKey: string | null) {
  return {
    source: request.source,
    modelId: request.modelId,
    hasApiKey: apiKey !== null,
    isAccepted: Boolean(request.existingRowId),
    estimatedCostUsd: request.estimatedCostUsd,
    // The catalogue tells how many references a model can draw from, not how many images a chat model can see.
    referenceCount: request.kind === 'image' ? (request.referenceFileNames?.length ?? 0) : 0,
  }
}

async function send(
  execute: (apiKey: string) => Promise<unknown>,
  apiKey: string,
  ids: { logRowId: string; orderId: string },
): Promise<PaidCallResult> {
  let data: unknown
  try {
    data = await execute(apiKey)
  } catch (thrown) {
    const error = thrownMessage(thrown)
    const answer = thrown instanceof OpenRouterRequestError ? thrown : null
    const said = classifyOpenRouterError({ message: error, ...(answer && { status: answer.verdict }) })
    const isAnswered = Boolean(answer?.usage.generationId)
    if (answer && isAnswered) recordUsage(ids.logRowId, answer.usage)
    // What came with its own bill is no lost answer, whatever it says: another model may be asked.
    const category = said === 'timeout' && isAnswered ? 'provider_error' : said
    const unsettled = said === 'timeout' && answer?.usage.costUsd == null
    if (category === 'no_credits' || isUnknownKey(thrown)) noteKeyAnswer(apiKey, true)
    patientTransaction(() => {
      recordKeptUsage(ids.logRowId)
      finalizeOpenRouterLogRow(ids.logRowId, { ok: false, error, category, unsettled })
    })
      // Without an answer the call may still have been billed.
      .then(() => (unsettled ? reconcileGeneration(ids.logRowId) : undefined))
      .catch((failure: unknown) => captureHandled(failure, 'paid-call'))
    return { ok: false, ...ids, error, errorCategory: category }
  }
  noteKeyAnswer(apiKey, false)
  recordUsage(ids.logRowId, parseOpenRouterUsage(data))
  return { ok: true, data, ...ids }
}

/** Usage that the database refused, kept for the settlement, which may itself be rolled back and repeated. */
const unrecordedUsage = new Map<string, OpenRouterUsage>()

/** What was paid for reaches its feature even when the log is out of order for a moment. */
function recordUsage(logRowId: string, usage: OpenRouterUsage): void {
  try {
    applyOpenRouterUsage(logRowId, usage)
  } catch (error) {
    unrecordedUsage.set(logRowId, usage)
    captureHandled(error, 'paid-call')
  }
}

function recordKeptUsage(logRowId: string): void {
  const usage = unrecordedUsage.get(logRowId)
  if (usage) applyOpenRouterUsage(logRowId, usage)
}

/** Called exactly once after a successful call: when its result is stored or used, or turned out to be unusable. */
export function settlePaidCall(logRowId: string, outcome: PaidCallOutcome): ErrorCategory | null {
  recordKeptUsage(logRowId)
  if (outcome.ok) {
    finalizeOpenRouterLogRow(logRowId, outcome)
    return null
  }
  const category = classifyOpenRouterError({ message: outcome.error })
  finalizeOpenRouterLogRow(logRowId, { ...outcome, category })
  return category
}

/** For an answer that isn't stored with its record: what was paid for is used although the disk is full just now. */
export function settleAnsweredCall(logRowId: string, outcome: PaidCallOutcome): void {
  void patientTransaction(() => settlePaidCall(logRowId, outcome)).catch((error: unknown) =>
    captureHandled(error, 'paid-call'),
  )
}

/** A refusal leaves its row in the log like any other failure. */
export function denied(request: PaidCallRequest, orderId: string, denial: SendDenial): PaidCallResult {
  const { message: error, category } = denial
  const logRowId = request.existingRowId ?? insertOpenRouterLogRow({ ...request, orderId })
  finalizeOpenRouterLogRow(logRowId, { ok: false, error, category })
  return { ok: false, logRowId, orderId, error, errorCategory: category, denial }
}

async function probeMediaFolder(images: number): Promise<{ ok: true } | { ok: false; error: string }> {
  const folder = getMediaDirectory()
  try {
    await requireMediaDrive(folder)
    const probe = await isFolderWritable(folder)
    void holdReserve()
    if (!probe.ok || (await hasRoomFor(images, folder))) return probe
    return { ok: false, error: 'not enough free space for another image' }
  } catch (error) {
    return { ok: false, error: thrownMessage(error) }
  }
}

/** No image is bought that couldn't be stored. */
export async function checkImageDestination(images = 1): Promise<SendCheck> {
  const probe = await probeMediaFolder(images)
  if (probe.ok) return probe
  return deny(
    'media_folder_unwritable',
    'write_error',
    failureSentence('generation.guard.media_folder_unwritable', { reason: probe.error }),
  )
}

/** Network failures say only "fetch failed"; what happened stands in their cause. */
export function thrownMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const { message, cause } = error
  const facts = typeof cause === 'object' && cause !== null ? cause : {}
  const detail = [Reflect.get(facts, 'code'), Reflect.get(facts, 'message')]
    .filter((text) => typeof text === 'string' && text !== '')
    .join(' ')
  return detail && !message.includes(detail) ? `${message} (${detail})` : message
}
