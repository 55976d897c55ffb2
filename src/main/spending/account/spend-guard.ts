/*
 * Decides whether a paid model call may start, and answers with a pass or with a denial that holds
 * a reason code and a sentence for the user. Key, shutdown, pause, model and balance are checked
 * in that order and the first refusal wins; the rate window for requests from `mcp` follows. The
 * same conditions can be asked again without touching that window. The pause switch is kept in the
 * settings, while the last known balance and the request times are module variables that start
 * afresh with the process.
 */
import { isQuitting } from '#desktop/life-cycle.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { createSlots } from '#main/core/call-slots.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { getAdminModelById, isModelCatalogueEmpty } from '#main/core/maker/admin-models.ts'
import { chooseOutputFormat } from '#main/spending/openrouter/image-answers.ts'
import type { SpendableUsd } from '#main/spending/openrouter/openrouter-account.ts'
import { TOBRIN_MODEL_ID } from '#shared/account/decisions.ts'
import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'
import {
  MAX_CONCURRENT_GENERATIONS,
  MCP_REQUEST_LIMIT,
  MCP_REQUEST_WINDOW_MS,
} from '#shared/account/spend-limits.ts'
import { failureSentence } from '#shared/failures.ts'
import type { GenerationSource } from '#shared/generation/generation-records.ts'
import { parameterValues } from '#shared/maker/admin-models.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import { missingKeySentence } from './missing-key.ts'

export type DenialReason =
  | 'no_key'
  | 'paused'
  | 'closing'
  | 'model_missing'
  | 'catalogue_empty'
  | 'model_disabled'
  | 'insufficient_balance'
  | 'key_limit'
  | 'mcp_rate_limit'
  | 'media_folder_unwritable'

export interface SendDenial {
  ok: false
  /** Null for refusals that are no failure of account, model or folder. */
  category: ErrorCategory | null
  reason: DenialReason
  /** For the user. */
  message: string
  /**
   * Filled in by `peekMcpRate`; a denial built by `deny` alone has none.
   */
  retryAfterMs?: number
}

export type SendCheck = { ok: true } | SendDenial

export interface SendCheckInput {
  source: GenerationSource
  modelId: string
  hasApiKey: boolean
  /**
   * Missing, null, zero or negative all count as a cost of 0, so the balance then only has to be
   * above zero.
   */
  estimatedCostUsd?: number | null | undefined
  referenceCount?: number | undefined
  outputFormat?: 'png' | 'jpg' | undefined
  /** The order that it belongs to was let through: it counts, but is not cut short. */
  isAccepted?: boolean
}

/**
 * One shared object that is handed to many callers, so nobody may change it.
 */
const PASS: SendCheck = { ok: true }

/** The rate window comes last, so that a call refused for another reason doesn't use it up. */
export function checkBeforeSend(input: SendCheckInput): SendCheck {
  const conditions = checkCurrentSendConditions(input)
  // Calls to the decision model need a key and a balance like others, but neither wait for the
  // rate window nor count in it.
  if (!conditions.ok || isDecisionModel(input.modelId)) return conditions
  const rate = checkMcpRate(input.source)
  // `checkMcpRate` records only what it lets through. An accepted request that it refuses is
  // therefore recorded by hand below, which can push the list beyond the limit and delays later
  // requests accordingly.
  if (rate.ok || !input.isAccepted) return rate
  recordMcpRequest()
  return PASS
}

/** What may have changed while a call waited for its slot. */
export function checkCurrentSendConditions(input: SendCheckInput): SendCheck {
  // The rate window is left out here on purpose: asking it a second time for the same call would
  // count that call twice.
  if (!input.hasApiKey) return deny('no_key', 'no_key', missingKeySentence())
  // Nobody would get what was paid for.
  if (isQuitting()) return deny('closing', null, failureSentence('generation.guard.closing'))
  if (isGenerationPaused()) return deny('paused', null, failureSentence('generation.guard.paused'))
  const model = checkModel(input.modelId, input)
  return model.ok ? checkBalance(input.estimatedCostUsd) : model
}

export function checkModel(
  modelId: string,
  { outputFormat, referenceCount = 0 }: Pick<SendCheckInput, 'outputFormat' | 'referenceCount'> = {},
): SendCheck {
  // The type promises a string, but a value that is none at run time ends as an ordinary refusal
  // instead of a crash in `trim`.
  const id = typeof modelId === 'string' ? modelId.trim() : ''
  if (!id) return denyModel('model_missing', failureSentence('errors.model.none'))
  // Must stand before the lookup: this model passes even when the catalogue is empty or doesn't
  // list it.
  if (isDecisionModel(id)) return PASS
  const model = getAdminModelById(id)
  if (!model) {
    return isModelCatalogueEmpty()
      ? denyModel('catalogue_empty', failureSentence('generation.guard.catalogue_empty'))
      : denyModel('model_missing', failureSentence('errors.model.unknown', { name: id }))
  }
  const { name } = model
  if (!model.isEnabled) return denyModel('model_disabled', failureSentence('errors.model.off', { name }))
  const parameters = model.supportedParameters ?? {}
  // Stays undefined when no format was wished for, and then nothing is refused on that account.
  const format = outputFormat && chooseOutputFormat(parameters['output_format'], outputFormat)
  if (format && !format.ok) {
    const offered = parameterValues(parameters, 'output_format').join(', ')
    return denyModel(
      'model_missing',
      failureSentence('errors.model.format', { name, wanted: format.wanted, offered }),
    )
  }
  return referenceCount > 0 ? checkReferences(name, parameters['input_references'], referenceCount) : PASS
}

/**
 * A missing entry means that the model takes no reference images at all. An entry without a finite
 * `max` sets no bound. With a `max` of 4, four images pass and five are refused.
 */
function checkReferences(name: string, accepted: unknown, count: number): SendCheck {
  if (accepted === undefined || accepted === null) {
    return denyModel('model_missing', failureSentence('errors.model.noReferences', { name }))
  }
  const max = isRecord(accepted) ? accepted['max'] : null
  if (!isFiniteNumber(max) || count <= max) return PASS
  return denyModel('model_missing', failureSentence('errors.model.references', { name, max, count }))
}

/** What may still be spent, as it was last read; null until then, and when the service doesn't tell it. */
let knownBalance: SpendableUsd | null = null

/**
 * Replaces the earlier value as a whole; null makes the balance unknown again, which lets every
 * cost pass.
 */
export function recordKnownBalance(spendable: SpendableUsd | null): void {
  knownBalance = spendable
}

export function checkBalance(estimatedCostUsd: number | null | undefined): SendCheck {
  const needed = typeof estimatedCostUsd === 'number' && estimatedCostUsd > 0 ? estimatedCostUsd : 0
  // The balance must be above the cost, not equal to it: with 0.50 left, a call for 0.49 passes
  // and one for 0.50 is refused. With 0 left, even a call of unknown cost is refused.
  if (knownBalance === null || knownBalance.usd > needed) return PASS
  if (knownBalance.of === 'key') {
    return deny('key_limit', 'no_credits', failureSentence('generation.guard.key_limit'))
  }
  return deny('insufficient_balance', 'no_credits', failureSentence('generation.guard.insufficient_balance'))
}

const PAUSED_KEY = 'generation_paused'

export function isGenerationPaused(): boolean {
  // Any other value than '1' counts as not paused.
  return getSetting(PAUSED_KEY) === '1'
}

export function setGenerationPaused(paused: boolean): void {
  setSetting(PAUSED_KEY, paused ? '1' : '0')
}

/** When an assistant's requests were let through, the oldest first. */
const mcpRequests: number[] = []

/** Records the request when it passes. */
export function checkMcpRate(source: GenerationSource, now = Date.now()): SendCheck {
  if (source !== 'mcp') return PASS
  const check = peekMcpRate(now)
  if (check.ok) recordMcpRequest(now)
  return check
}

/**
 * Drops outdated entries from the front of the list but adds none, so asking is free. The loop
 * ends on an empty list, because the missing entry is replaced by `now` and the difference becomes
 * 0.
 */
export function peekMcpRate(now = Date.now()): SendCheck {
  // Also those of the future: the clock was set back.
  while (Math.abs(now - (mcpRequests[0] ?? now)) > MCP_REQUEST_WINDOW_MS) mcpRequests.shift()
  // The entry that must leave before there is room again. If the limit were 3, with requests at
  // 10, 20, 30 and 40, this is the one at 20: once it is gone, only two remain. With fewer entries
  // than the limit there is none.
  const leavesNext = mcpRequests.at(-MCP_REQUEST_LIMIT)
  if (leavesNext === undefined) return PASS
  const minutes = MCP_REQUEST_WINDOW_MS / 60_000
  return {
    ...deny(
      'mcp_rate_limit',
      null,
      failureSentence('errors.requestLimit', { count: MCP_REQUEST_LIMIT, minutes }),
    ),
    retryAfterMs: Math.max(0, leavesNext + MCP_REQUEST_WINDOW_MS - now),
  }
}

export function recordMcpRequest(now = Date.now()): void {
  // Appending keeps the oldest in front, which both the clearing and the count from the end in
  // `peekMcpRate` rely on.
  mcpRequests.push(now)
}

/**
 * The three exports below belong to this one pool, so everyone who imports them shares the same
 * limit.
 */
const slots = createSlots(MAX_CONCURRENT_GENERATIONS)
export const acquireSlot = slots.acquire
export const releaseSlot = slots.release
export const concurrencyState = slots.state

/**
 * Trims for itself, since `checkBeforeSend` hands over the id as it came.
 */
function isDecisionModel(modelId: string): boolean {
  return modelId.trim() === TOBRIN_MODEL_ID
}

function denyModel(reason: DenialReason, message: string): SendDenial {
  return deny(reason, 'model_unavailable', message)
}

export function deny(reason: DenialReason, category: ErrorCategory | null, message: string): SendDenial {
  return { ok: false, category, reason, message }
}

/** Tells the interface why its request doesn't start, or not yet. */
export function broadcastGuardTripped(source: GenerationSource, reason: string, message: string): void {
  broadcast('generation:guard-tripped', { source, reason, message, at: Date.now() })
}
