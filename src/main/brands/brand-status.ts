import { broadcast } from '#main/core/broadcast.ts'
import { statement } from '#main/core/database/database.ts'
import { requestErrorRecovery } from '#main/core/error-recovery.ts'
import { type BrandBuildState, type BrandStatus, BUSY_STATUSES } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { type BrandColumns, parseMoodImages, toJson, writeBrandRow } from './brand-columns.ts'
import { brandOutcome, type EndedWork } from './brand-outcome.ts'

let silent = false

/** For the repair at the start: no window shall hear of brands that an earlier run left busy. */
export function withoutBrandSettledBroadcast<T>(work: () => T): T {
  silent = true
  try {
    return work()
  } finally {
    silent = false
  }
}

/**
 * Windows are told when work on the brand has ended, and only then. A brand can be done and have an error: its last
 * order failed.
 */
export function setBrandStatus(
  id: string,
  status: BrandStatus,
  error: string | null = null,
  order: FailedOrder | null = null,
): void {
  const hasFailed = status === 'error' || error !== null
  if (hasFailed) requestErrorRecovery()
  const row = statement('SELECT name, status FROM brands WHERE id = ?').get(id)
  if (!row) return
  const at = Date.now()
  writeBrandRow(id, { status, ...errorColumns(error, order), updated_at: at })
  const wasBusy = BUSY_STATUSES.some((busy) => busy === row['status'])
  if (!silent && wasBusy && (status === 'done' || status === 'error')) {
    const settled = hasFailed ? 'error' : 'done'
    broadcast('brand:settled', { id, name: String(row['name']), status: settled, error, at })
  }
}

/** For work that ends beside other work: that decides how it leaves the brand. */
export function noteBrandError(id: string, error: string, order: FailedOrder | null = null): void {
  requestErrorRecovery()
  writeBrandRow(id, { ...errorColumns(error, order), updated_at: Date.now() })
}

function errorColumns(error: string | null, order: FailedOrder | null): BrandColumns {
  return { generation_error: error, failed_order: toJson(error === null ? null : order) }
}

/** Once no picture of the board is being drawn any more, the board decides how the brand ends. */
export function finalizeBrandStatus(id: string): void {
  settleBrand(id, { error: null })
}

/**
 * Stores how a piece of work leaves the brand. Work that has come to the board leaves the decision to that. `order` is
 * what can be ordered again after an error. What has failed beside work that went well still stands there: only the
 * next order clears it away.
 */
export function settleBrand(
  id: string,
  {
    error,
    order = null,
    before = 'done',
    othersRun = false,
  }: Pick<EndedWork, 'error'> & Partial<EndedWork> & { order?: FailedOrder | null },
): void {
  const row = statement(
    'SELECT status, generation_error, failed_order, mood_images, build_state FROM brands WHERE id = ?',
  ).get(id)
  if (!row) return
  const board = parseMoodImages(row['mood_images'])
  const build = parseRecordOrNull(row['build_state']) as BrandBuildState | null
  const outcome = brandOutcome({ board, build, othersRun, before, error })
  if (!outcome) return
  const earlier = outcome.error === null && row['status'] !== 'error' ? row['generation_error'] : null
  if (typeof earlier !== 'string') return setBrandStatus(id, outcome.status, outcome.error, order)
  const earlierOrder = parseRecordOrNull(row['failed_order']) as FailedOrder | null
  setBrandStatus(id, outcome.status, earlier, earlierOrder)
}
