import { getDatabase, inTransaction } from '#main/core/database/database.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { fetchOpenRouterGenerationCostUsd } from '#main/spending/openrouter/openrouter-account.ts'
import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'
import { UNSETTLED_AFTER_MS } from '#shared/account/spend-limits.ts'
import { failureWordings } from '#shared/failures.ts'
import type { CostSource } from '#shared/generation/generation-records.ts'
import { picturePriceUsd } from '#shared/generation/picture-price.ts'
import { applyOpenRouterUsage, finalizeOpenRouterLogRow } from './cost-log.ts'
import { getActiveOpenRouterKey } from './openrouter-keys.ts'

interface AbandonedCall {
  id: string
  model_id: string
  openrouter_generation_id: string | null
  error: string | null
  cost_usd: number | null
  estimated_cost_usd: number | null
  resolution: string | null
}

const ABANDONED_COLUMNS =
  'id, model_id, openrouter_generation_id, error, cost_usd, estimated_cost_usd, resolution'

/** Finds out what the calls cost that nobody waited for. Answers how many it looked at. */
export async function reconcileUnsettledGenerations(olderThanMs = UNSETTLED_AFTER_MS): Promise<number> {
  const calls = listUnsettled(Date.now() - olderThanMs)
  if (calls.length === 0) return 0
  const apiKey = getActiveOpenRouterKey()
  for (const call of calls) await settleOrReport(call, apiKey)
  console.log(`[reconcile] settled ${calls.length} abandoned row(s)`)
  return calls.length
}

export async function reconcileGeneration(rowId: string): Promise<void> {
  const call = getDatabase()
    .prepare(`SELECT ${ABANDONED_COLUMNS} FROM generated_images WHERE id = ? AND status = 'unsettled'`)
    .get(rowId)
  if (call) await settleOrReport(call as unknown as AbandonedCall, getActiveOpenRouterKey())
}

/** Also what the interface gave up on or the user removed before its cost was known: it may have been billed. */
function listUnsettled(openSince: number): AbandonedCall[] {
  const rows = getDatabase()
    .prepare(
      `SELECT ${ABANDONED_COLUMNS} FROM generated_images
       WHERE settled_at IS NULL AND (
         status = 'unsettled' OR (status = 'processing' AND updated_at < ?)
         OR (cost_usd IS NULL AND model_id NOT LIKE 'local/%' AND (
           (status IN ('failed', 'dismissed') AND error IN (SELECT value FROM json_each(?)))
           OR (status = 'dismissed'
             AND (error IN (SELECT value FROM json_each(?)) OR error_category = 'timeout')))))`,
    )
    .all(
      openSince,
      JSON.stringify(failureWordings('errors.picture.waitedTooLong')),
      JSON.stringify(failureWordings('errors.picture.lost')),
    )
  return rows as unknown as AbandonedCall[]
}

async function settleOrReport(call: AbandonedCall, apiKey: string | null): Promise<void> {
  try {
    await settleOne(call, apiKey)
  } catch (error) {
    console.error('[reconcile]', call.id, error)
  }
}

/** A call whose cost nobody knows stays open and is tried again at the next start. */
async function settleOne(call: AbandonedCall, apiKey: string | null): Promise<void> {
  const finalCost = await lookUpCost(call, apiKey)
  if (finalCost !== null) return settleWithCost(call, finalCost, 'reconciled')
  if (call.cost_usd !== null) {
    return close(call, 'Abandoned before the image was saved.', 'write_error')
  }
  const price = call.estimated_cost_usd ?? picturePriceUsd(getAdminModelById(call.model_id), call.resolution)
  if (price !== null) settleWithCost(call, price, 'estimated')
}

async function lookUpCost(call: AbandonedCall, apiKey: string | null): Promise<number | null> {
  if (!apiKey || !call.openrouter_generation_id) return null
  try {
    return await fetchOpenRouterGenerationCostUsd(apiKey, call.openrouter_generation_id)
  } catch {
    // As good as no answer: the other ways to a cost follow.
    return null
  }
}

function settleWithCost(call: AbandonedCall, costUsd: number, source: CostSource): void {
  inTransaction(() => {
    // Its picture may have arrived after all, with what it really cost.
    if (readStatus(call.id) === 'completed') return
    const generationId = call.openrouter_generation_id
    applyOpenRouterUsage(
      call.id,
      { generationId, costUsd, promptTokens: null, completionTokens: null },
      source,
    )
    close(call, 'Abandoned before the response arrived.', 'timeout')
  })
}

function close(call: AbandonedCall, reason: string, category: ErrorCategory): void {
  const status = readStatus(call.id)
  // While the cost was looked up, the result may have arrived after all or been removed by the user.
  if (status !== 'unsettled' && status !== 'processing') return
  finalizeOpenRouterLogRow(call.id, { ok: false, error: call.error ?? reason, category })
}

function readStatus(id: string): unknown {
  return getDatabase().prepare('SELECT status FROM generated_images WHERE id = ?').get(id)?.['status']
}
