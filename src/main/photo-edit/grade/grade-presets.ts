/*
 * Keeps named sets of shader values in the database table grade_presets. Payloads arrive as
 * unknown and pass through the name and id checks and gradePresetParams before a statement sees
 * them. Saving and renaming end by reading the row back through requirePreset, so callers get what
 * was stored, and readRow puts the values through gradePresetParams once more. migrateGradePresets
 * has to run before the rest, since the other statements need the table.
 */
import { randomUUID } from 'node:crypto'
import { getDatabase, statement } from '#main/core/database/database.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import {
  GRADE_PRESET_LIMIT,
  GRADE_PRESET_NAME_LIMIT,
  type GradePreset,
  gradePresetName,
  gradePresetParams,
} from '#shared/photo-edit/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { isRecord, parseJsonOrNull } from '#shared/records.ts'

/**
 * Serves both a malformed id and one without a row, so the two read the same to the user.
 */
const UNKNOWN_PRESET = failureSentence('errors.missing.preset')

/** Names are compared as NOCASE does it; `isSamePresetName` is the same rule for the interface. */
export function migrateGradePresets(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS grade_presets (
       id TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL UNIQUE COLLATE NOCASE,
       params TEXT NOT NULL,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     )`,
  )
}

export function listGradePresets(): GradePreset[] {
  // The sort takes over the column's NOCASE collation, so "amber" comes before "Blue".
  return statement('SELECT * FROM grade_presets ORDER BY name').all().map(readRow)
}

/** A preset of the same name is replaced, so that a look can be refined under one name. */
export function saveGradePreset(payload: unknown): GradePreset {
  // Anything but a record yields two undefined values, and requireName then judges the missing
  // name.
  const { name: given, params: values } = isRecord(payload) ? payload : {}
  const name = requireName(given)
  const params = JSON.stringify(gradePresetParams(values))
  const namesake = findByName(name)
  // Replacing adds no row, so it also works when the limit is reached. The id stays, while the
  // name takes its new spelling: saving "warm" over "Warm" leaves one preset called "warm".
  return namesake ? overwrite(namesake.id, name, params) : insert(name, params)
}

export function renameGradePreset(payload: unknown): GradePreset {
  const { id: given, name: wanted } = isRecord(payload) ? payload : {}
  const id = requireId(given)
  const name = requireName(wanted)
  requirePreset(id)
  const namesake = findByName(name)
  // A namesake with the same id is the preset itself, which allows a mere change of case, such as
  // "film" to "Film".
  if (namesake && namesake.id !== id) throw failure('errors.preset.nameTaken')
  statement('UPDATE grade_presets SET name = ?, updated_at = ? WHERE id = ?').run(name, Date.now(), id)
  return requirePreset(id)
}

export function deleteGradePreset(id: unknown): void {
  // A well-formed id without a row deletes nothing and raises no error.
  statement('DELETE FROM grade_presets WHERE id = ?').run(requireId(id))
}

/** The values from which an agent's grade starts. Without a name there are none. */
export function gradePresetStart(name: unknown): Partial<ShaderParams> {
  if (name === undefined || name === null || name === '') return {}
  const wanted = requireName(name)
  const preset = findByName(wanted)
  if (!preset) {
    throw new Error(`No grade preset is called "${wanted}". list_grade_presets shows the saved ones.`)
  }
  return preset.params
}

function insert(name: string, params: string): GradePreset {
  // Counted before the insert, so with a limit of n the n-th preset still goes in and the next one
  // is refused.
  const count = Number(statement('SELECT COUNT(*) AS count FROM grade_presets').get()?.['count'])
  if (count >= GRADE_PRESET_LIMIT) {
    throw failure('errors.preset.tooMany', { max: GRADE_PRESET_LIMIT })
  }
  const [id, now] = [randomUUID(), Date.now()]
  statement(
    'INSERT INTO grade_presets (id, name, params, created_at, updated_at) VALUES (?, ?, ?, ?, ?)',
  ).run(id, name, params, now, now)
  trackTelemetry('create', { kind: 'grade_preset' })
  return requirePreset(id)
}

function overwrite(id: string, name: string, params: string): GradePreset {
  statement('UPDATE grade_presets SET name = ?, params = ?, updated_at = ? WHERE id = ?').run(
    name,
    params,
    Date.now(),
    id,
  )
  return requirePreset(id)
}

function requireName(value: unknown): string {
  const name = gradePresetName(value)
  if (name === null) throw failure('errors.preset.name', { max: GRADE_PRESET_NAME_LIMIT })
  return name
}

function requireId(value: unknown): string {
  // 36 characters of lower-case hex digits and dashes, which fits what randomUUID gives.
  if (typeof value !== 'string' || !/^[\da-f-]{36}$/.test(value)) throw new Error(UNKNOWN_PRESET)
  return value
}

function requirePreset(id: string): GradePreset {
  const row = statement('SELECT * FROM grade_presets WHERE id = ?').get(id)
  if (!row) throw new Error(UNKNOWN_PRESET)
  return readRow(row)
}

function findByName(name: string): GradePreset | null {
  // The comparison follows the column's NOCASE rule, and its UNIQUE constraint means that at most
  // one row can match.
  const row = statement('SELECT * FROM grade_presets WHERE name = ?').get(name)
  return row ? readRow(row) : null
}

function readRow(row: Record<string, unknown>): GradePreset {
  return {
    id: String(row['id']),
    name: String(row['name']),
    params: gradePresetParams(parseJsonOrNull(row['params'])),
    updatedAt: Number(row['updated_at']),
  }
}
