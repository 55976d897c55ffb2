import type { UnsentChange, UnsentRow } from '#bridge/unsent.ts'
import { isRecord } from '#shared/records.ts'
import { flushDatabase, getDatabase, inTransaction, statement } from './database.ts'

/** Whose end is also that of all that was begun for them. */
const SUBJECT_TABLES = [
  'brands',
  'brand_patterns',
  'characters',
  'custom_recipes',
  'grade_presets',
  'photo_edits',
  'photo_edit_versions',
  'social_creations',
  'social_folders',
  'styles',
]

/** After the tables of the subjects. */
export function migrateUnsent(): void {
  const database = getDatabase()
  database.exec(
    `CREATE TABLE IF NOT EXISTS unsent (
       place TEXT NOT NULL,
       subject TEXT NOT NULL,
       value TEXT NOT NULL,
       updated_at INTEGER NOT NULL,
       PRIMARY KEY (place, subject)
     )`,
  )
  // Records are deleted in many places, also along with others: the database itself forgets what was begun for them.
  // A short id, which an imported record may have, could stand in any text by chance.
  for (const table of SUBJECT_TABLES) {
    database.exec(
      `CREATE TRIGGER IF NOT EXISTS forget_unsent_of_${table} AFTER DELETE ON ${table} WHEN length(OLD.id) >= 36
       BEGIN DELETE FROM unsent WHERE instr(subject, OLD.id) > 0; END`,
    )
  }
  // A node that was removed from its canvas can come back until the window closes.
  database.exec(
    `DELETE FROM unsent WHERE subject LIKE 'node-%'
       AND NOT EXISTS (SELECT 1 FROM orchestrations WHERE instr(nodes, subject) > 0)`,
  )
  // What a photo's edit was ordered with is needed until the edit is there.
  database.exec(
    `DELETE FROM unsent WHERE CASE WHEN json_valid(value) THEN value ->> '$.orderId' END
       IN (SELECT id FROM photo_edit_versions WHERE status = 'completed')`,
  )
}

export function listUnsent(): UnsentRow[] {
  const rows = statement('SELECT place, subject, value FROM unsent').all()
  return rows.map((row) => ({ ...row }) as unknown as UnsentRow)
}

/** Resolves once it would outlive a power cut. */
export async function keepUnsent(request: unknown): Promise<void> {
  const changes = readChanges(request)
  inTransaction(() => {
    for (const { place, subject, value } of changes) {
      if (value === null) {
        statement('DELETE FROM unsent WHERE place = ? AND subject = ?').run(place, subject)
      } else {
        statement(
          `INSERT INTO unsent (place, subject, value, updated_at) VALUES (?, ?, ?, ?)
             ON CONFLICT (place, subject) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
        ).run(place, subject, value, Date.now())
      }
    }
  })
  await flushDatabase()
}

function readChanges(request: unknown): UnsentChange[] {
  if (Array.isArray(request) && request.every(isChange)) return request
  throw new Error('Invalid list of unsent inputs.')
}

function isChange(value: unknown): value is UnsentChange {
  if (!isRecord(value)) return false
  const isText = (field: unknown) => typeof field === 'string'
  return (
    isText(value['place']) && isText(value['subject']) && (value['value'] === null || isText(value['value']))
  )
}
