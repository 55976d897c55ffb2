/*
 * Counts usage events and delivers the counters in batches that can be repeated without changing.
 * `track` adds to a buffer in memory, `persist` merges that into the table, and `flush` persists
 * and then sends one batch. A batch is marked with an id in the table before it is sent and is
 * deleted once the service has settled it, so a failed or interrupted send is repeated under the
 * same id. Consent governs all of it: without a grant nothing is counted, and what waits is
 * erased.
 */
import { randomUUID } from 'node:crypto'
import type { TelemetryConsent } from '#bridge/telemetry.ts'
import { isRecord } from '#shared/records.ts'
import { getDatabase, inTransaction } from '#main/core/database/database.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import {
  localTelemetryDay,
  telemetryRow,
  type TelemetryDimensions,
  type TelemetryEvent,
  type TelemetryRow,
} from './telemetry-events.ts'

export const RETRY_INTERVAL_MS = 15 * 60_000
const LONGEST_RETRY_MS = 6 * 60 * 60_000
const MAX_ROW_COUNT = 100_000
const BATCH_SIZE = 1000
const REQUEST_TIMEOUT_MS = 15_000
/** The service will never take such a batch. */
const REJECTED_FOR_GOOD = [400, 413]
const ACTIVE_DAY_SETTING = 'telemetry.activeDay'

export interface TelemetryQueueOptions {
  consent: TelemetryConsent | null
  send: (payload: string, signal: AbortSignal) => Promise<Response>
  clock?: () => number
  requestTimeoutMs?: number
}

/** What waits to be sent: counted in memory, kept in the database, delivered in batches. */
export class TelemetryQueue {
  /**
   * Consent is kept apart from the options because it changes while the queue lives.
   */
  readonly #options: Required<Omit<TelemetryQueueOptions, 'consent'>>
  #consent: TelemetryConsent | null
  /** Rises with every decision, so that a send that was overtaken by one changes nothing any more. */
  #consentVersion = 0
  #buffer = new Map<string, TelemetryRow>()
  /**
   * The last day that was counted as active, or null. It outlives a restart through the settings.
   */
  #activeDay: string | null
  #activeDayUnsaved = false
  /**
   * Set while a batch is under way, so that calls of `flush` that overlap share one send.
   */
  #sending: Promise<void> | null = null
  #abort: AbortController | null = null
  #retryAt = 0
  #failures = 0
  #stopped = false

  constructor({ consent, ...options }: TelemetryQueueOptions) {
    this.#options = { clock: Date.now, requestTimeoutMs: REQUEST_TIMEOUT_MS, ...options }
    createTable()
    this.#activeDay = getSetting(ACTIVE_DAY_SETTING) || null
    this.#consent = consent
    // Erases what an earlier run may have left in the table. That needs the table and the active
    // day, so both are set up above.
    if (consent !== 'granted') this.setConsent(consent)
  }

  /** Anything but a granted consent erases what wasn't sent yet. */
  setConsent(consent: TelemetryConsent | null): void {
    this.#consent = consent
    this.#consentVersion += 1
    // A new decision also ends the waiting time that earlier failures built up.
    this.#retryAt = 0
    this.#failures = 0
    if (consent === 'granted') return
    this.#abort?.abort(new Error('Telemetry consent revoked.'))
    // This looks in the buffer and in the table, so it has to come before both are emptied. A day
    // that was already delivered is in neither, stays remembered, and isn't counted twice.
    if (this.#isActiveDayUnsent()) {
      // Nobody will hear of it, so it may count again when consent returns.
      this.#activeDay = null
      this.#activeDayUnsaved = false
      setSetting(ACTIVE_DAY_SETTING, '')
    }
    this.#buffer.clear()
    getDatabase().exec('DELETE FROM telemetry_pending')
  }

  track(event: TelemetryEvent, dimensions: TelemetryDimensions = {}, n = 1): void {
    // Fractions, zero and negative amounts are dropped here; the table's check on `n` would refuse
    // anything below 1.
    if (this.#consent !== 'granted' || this.#stopped || !Number.isSafeInteger(n) || n < 1) return
    const row = telemetryRow(event, dimensions, this.#today(), n)
    const key = counterKey(row)
    const counted = this.#buffer.get(key)?.n ?? 0
    // Equal dimensions share one counter, which stops at the limit: 99,990 and 20 more give
    // 100,000. The upsert in `persist` applies the same limit.
    this.#buffer.set(key, { ...row, n: Math.min(counted + n, MAX_ROW_COUNT) })
  }

  /** Counts the day once, however often it is called. */
  active(): void {
    const today = this.#today()
    if (this.#consent !== 'granted' || this.#stopped || today === this.#activeDay) return
    this.#activeDay = today
    this.#activeDayUnsaved = true
    this.track('active')
  }

  persist(): void {
    if (this.#consent !== 'granted') return
    inTransaction(() => {
      const add = getDatabase().prepare(
        `INSERT INTO telemetry_pending (day, event, source, model, features, kind, n)
         VALUES (:day, :event, :source, :model, :features, :kind, :n)
         ON CONFLICT (day, event, source, model, features, kind) WHERE batch_id IS NULL
         DO UPDATE SET n = min(${MAX_ROW_COUNT}, n + excluded.n)`,
      )
      for (const row of this.#buffer.values()) add.run({ ...row })
      // Stored in the same transaction as the counters, so that the remembered day and its
      // "active" row belong together.
      if (this.#activeDayUnsaved) setSetting(ACTIVE_DAY_SETTING, this.#activeDay ?? '')
    })
    // Cleared after the transaction: if that throws, the counts are still in memory for the next
    // attempt.
    this.#activeDayUnsaved = false
    this.#buffer.clear()
  }

  async flush(): Promise<void> {
    if (this.#stopped || this.#consent !== 'granted') return
    this.persist()
    // Counts are persisted even during the waiting time; only the sending is put off. A send that
    // is already under way is joined instead.
    if (!this.#sending && this.#options.clock() < this.#retryAt) return
    this.#sending ??= this.sendBatch().finally(() => {
      this.#sending = null
    })
    await this.#sending
  }

  /** Counts nothing more and keeps what is left for the next run. */
  stop(): void {
    // `persist` doesn't look at this flag, so the last counts are still written below.
    this.#stopped = true
    this.#abort?.abort(new Error('The application is closing.'))
    this.persist()
  }

  async sendBatch(): Promise<void> {
    const batchId = claimBatch()
    if (!batchId) return
    // Consent may be withdrawn and granted again during the send. It then reads "granted" as
    // before, and only the version shows that this batch was overtaken.
    const consentVersion = this.#consentVersion
    const settled = await this.#deliver(batchPayload(batchId)).catch(() => false)
    const overtaken = this.#stopped || this.#consent !== 'granted' || consentVersion !== this.#consentVersion
    // After a stop the rows keep their batch id, and the next run sends them again under it.
    if (overtaken) return
    if (settled) {
      getDatabase().prepare('DELETE FROM telemetry_pending WHERE batch_id = ?').run(batchId)
      this.#failures = 0
      this.#retryAt = 0
    } else {
      // Doubles from 15 minutes: 30, 60, 120 and 240 follow, and the sixth failure would give 480
      // but is held at 360, which is six hours.
      const wait = Math.min(LONGEST_RETRY_MS, RETRY_INTERVAL_MS * 2 ** Math.min(this.#failures, 5))
      this.#failures += 1
      this.#retryAt = this.#options.clock() + wait
    }
  }

  /** True when the batch is done with: stored by the service, or refused for good. */
  async #deliver(payload: string): Promise<boolean> {
    const abort = new AbortController()
    this.#abort = abort
    const timer = setTimeout(
      () => abort.abort(new Error('Telemetry request timed out.')),
      this.#options.requestTimeoutMs,
    )
    try {
      // The race ends the wait on a timeout or abort even if `send` doesn't react to the signal.
      return await Promise.race([this.#exchange(payload, abort.signal), rejectionOf(abort.signal)])
    } finally {
      clearTimeout(timer)
      this.#abort = null
    }
  }

  async #exchange(payload: string, signal: AbortSignal): Promise<boolean> {
    const response = await this.#options.send(payload, signal)
    if (REJECTED_FOR_GOOD.includes(response.status)) return true
    if (response.status !== 200) return false
    // A 200 alone isn't enough. An answer that isn't JSON throws, which `sendBatch` treats as a
    // failure to be tried again.
    const answer: unknown = await response.json()
    return isRecord(answer) && answer['success'] === true
  }

  #isActiveDayUnsent(): boolean {
    const buffered = [...this.#buffer.values()].some(
      (row) => row.event === 'active' && row.day === this.#activeDay,
    )
    const stored = "SELECT 1 FROM telemetry_pending WHERE event = 'active' AND day = ?"
    return buffered || getDatabase().prepare(stored).get(this.#activeDay) !== undefined
  }

  #today(): string {
    return localTelemetryDay(new Date(this.#options.clock()))
  }
}

function createTable(): void {
  // The unique index covers only rows without a batch. A counter that goes on after its row was
  // claimed therefore starts a new row, and the claimed one keeps its number.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS telemetry_pending (
       day TEXT NOT NULL,
       event TEXT NOT NULL,
       source TEXT NOT NULL,
       model TEXT NOT NULL,
       features TEXT NOT NULL,
       kind TEXT NOT NULL,
       n INTEGER NOT NULL CHECK (n >= 1),
       batch_id TEXT
     );
     CREATE UNIQUE INDEX IF NOT EXISTS idx_telemetry_unbatched
       ON telemetry_pending (day, event, source, model, features, kind) WHERE batch_id IS NULL;
     CREATE INDEX IF NOT EXISTS idx_telemetry_batch ON telemetry_pending (batch_id)`,
  )
}

/** The batch that an earlier send left unconfirmed goes first, unchanged: the service may know it already. */
function claimBatch(): string | null {
  return inTransaction(() => {
    const database = getDatabase()
    const claimed = database
      .prepare('SELECT batch_id FROM telemetry_pending WHERE batch_id IS NOT NULL ORDER BY rowid LIMIT 1')
      .get()
    if (claimed) return String(claimed['batch_id'])
    const batchId = randomUUID()
    const { changes } = database
      .prepare(
        `UPDATE telemetry_pending SET batch_id = ? WHERE rowid IN (
           SELECT rowid FROM telemetry_pending WHERE batch_id IS NULL ORDER BY rowid LIMIT ${BATCH_SIZE}
         )`,
      )
      .run(batchId)
    // No rows were waiting, so there is nothing to send. Otherwise up to 1000 rows now carry the
    // id, and the rest wait for a later flush.
    return changes === 0 ? null : batchId
  })
}

function batchPayload(batchId: string): string {
  const rows = getDatabase()
    .prepare(
      `SELECT day, event, source, model, features, kind, n FROM telemetry_pending
       WHERE batch_id = ? ORDER BY rowid`,
    )
    .all(batchId)
  return JSON.stringify({ v: 1, batchId, rows })
}

function counterKey({ day, event, source, model, features, kind }: TelemetryRow): string {
  // As JSON, a comma inside a value such as "brand,refs" can't blur the border between two fields.
  return JSON.stringify([day, event, source, model, features, kind])
}

function rejectionOf(signal: AbortSignal): Promise<never> {
  return new Promise((_resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
}
