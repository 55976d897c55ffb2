/*
 * Compares settling 1,000 log rows through insert, usage and finalizing with bare inserts of equal
 * rows. A first, untimed run fills the table, and its rows are read once as the template for the
 * bare side, so reading stays out of the ratio.
 */
import { getDatabase } from '#main/core/database/database.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import {
  applyOpenRouterUsage,
  finalizeOpenRouterLogRow,
  insertOpenRouterLogRow,
} from '#main/spending/account/cost-log.ts'
import { openTestStudio } from '../support/studio.ts'
import { ratioOfTimes, report } from './limits.ts'

const ROWS = 1_000

const studio = openTestStudio()
migrateGeneratedImages()
const database = getDatabase()

async function settleRows(): Promise<void> {
  for (let row = 0; row < ROWS; row += 1) {
    const call = {
      kind: 'analysis',
      modelId: 'a/b',
      prompt: `Name it ${row}`,
      orderId: `order ${row}`,
    } as const
    const id = insertOpenRouterLogRow(call)
    const usage = { generationId: `gen ${row}`, costUsd: 0.01, promptTokens: 100, completionTokens: 200 }
    applyOpenRouterUsage(id, usage)
    finalizeOpenRouterLogRow(id, { ok: true })
  }
}

await settleRows()
const rows = database.prepare('SELECT * FROM generated_images').all()
const columns = Object.keys(rows[0] ?? {})
const insert = database.prepare(
  `INSERT INTO generated_images (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
)
let round = 0

async function insertRows(): Promise<void> {
  round += 1
  // An overriding `id` keeps its place among the keys, so the values still match the column list.
  // The round in front keeps the ids unique: row 17 becomes `3 17` in round 3.
  for (const row of rows) insert.run(...Object.values({ ...row, id: `${round} ${String(row['id'])}` }))
}

const ratio = await ratioOfTimes(16, settleRows, insertRows)
report('1,000 settled rows against a bare insert of the same rows', ratio, 2)

studio.close()
