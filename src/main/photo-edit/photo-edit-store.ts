/*
 * Keeps photo edits in two tables: one row for each history, found by its source picture, and one
 * for each version, which points at the version it was made from. A version is reserved as
 * 'processing' and then ends as 'completed' or 'failed'; reserving, finishing, deleting and the
 * clean-up of working files all decide by that status. Checks and the writes that depend on them
 * share a transaction. The migration has to run before anything else here, and before any work
 * starts.
 */
import { randomUUID } from 'node:crypto'
import { addMissingColumns, getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { failure, failureSentence, failureWordings } from '#shared/failures.ts'
import type {
  PhotoEditHistory,
  PhotoEditStatus,
  PhotoEditSummary,
  PhotoEditVersion,
} from '#shared/photo-edit/photo-edit-history.ts'
import {
  isPhotoEditTool,
  normalizePhotoEditFrame,
  type PhotoEditFrame,
  type PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'
import { isRecord, parseJsonOrNull, parseListOrNull } from '#shared/records.ts'
import { listWorkingFiles, photoEditInternalFiles, removePhotoEditReferences } from './photo-edit-media.ts'

/**
 * Stored in the rows as text and later matched as text: deliverPhotoEditVersion looks for the
 * wordings of the same key, so the two places have to change together.
 */
export const PHOTO_EDIT_LOST_ERROR = failureSentence('errors.photo.interrupted')
/** For a mistake of the program, whose words help nobody: the page says in its own that the edit didn't finish. */
export const UNNAMED_FAILURE = ''

/**
 * Belongs at launch only. It ends every version that is still 'processing', so a call while work
 * is running would mark that work as failed.
 */
export function migratePhotoEdits(): void {
  // The partial unique indexes enforce two rules in the database itself: a file name belongs to at
  // most one version across all histories, and a history has at most one version in 'processing'.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS photo_edits (
       id TEXT PRIMARY KEY,
       source_file_name TEXT NOT NULL UNIQUE,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE TABLE IF NOT EXISTS photo_edit_versions (
       id TEXT PRIMARY KEY,
       edit_id TEXT NOT NULL REFERENCES photo_edits(id),
       parent_version_id TEXT REFERENCES photo_edit_versions(id),
       file_name TEXT,
       raw_file_name TEXT,
       regions_json TEXT NOT NULL,
       model_id TEXT,
       drift INTEGER NOT NULL DEFAULT 0,
       generated_image_id TEXT,
       created_at INTEGER NOT NULL,
       status TEXT NOT NULL,
       error TEXT
     );
     CREATE INDEX IF NOT EXISTS idx_photo_edit_versions_history ON photo_edit_versions (edit_id, created_at);
     CREATE UNIQUE INDEX IF NOT EXISTS idx_photo_edit_versions_file ON photo_edit_versions (file_name)
       WHERE file_name IS NOT NULL;
     CREATE UNIQUE INDEX IF NOT EXISTS idx_photo_edit_versions_processing ON photo_edit_versions (edit_id)
       WHERE status = 'processing'`,
  )
  // These two columns aren't in the CREATE TABLE above, so new tables get them here as well as
  // existing ones. Both may be null, which is what rows from before them hold.
  addMissingColumns('photo_edit_versions', { tool: 'TEXT', frame_json: 'TEXT' })
  // A version left in 'processing' by an earlier run would block its history for good, because
  // both reserving and deleting refuse while one is in that state.
  getDatabase()
    .prepare("UPDATE photo_edit_versions SET status = 'failed', error = ? WHERE status = 'processing'")
    .run(PHOTO_EDIT_LOST_ERROR)
}

/** The history that holds the file, as its source or as any of its results; otherwise a new one. */
export function openPhotoEditHistory(fileName: string): PhotoEditHistory {
  // Lookup and insert share one transaction, so a file can't get a second history in between.
  // Looking among the versions finds sources too, since each source is stored as a version of its
  // own.
  return inTransaction(() => {
    const known = statement('SELECT edit_id FROM photo_edit_versions WHERE file_name = ?').get(fileName)
    const id = known ? String(known['edit_id']) : insertHistory(fileName)
    return requireHistory(id)
  })
}

function insertHistory(fileName: string): string {
  const id = randomUUID()
  const now = Date.now()
  statement('INSERT INTO photo_edits (id, source_file_name, created_at, updated_at) VALUES (?, ?, ?, ?)').run(
    id,
    fileName,
    now,
    now,
  )
  // The source becomes the first version, already completed and without a parent. That lets an
  // edit name it as its base, and the missing parent is how the summaries tell it from a real
  // edit.
  statement(
    `INSERT INTO photo_edit_versions (id, edit_id, file_name, regions_json, created_at, status)
     VALUES (?, ?, ?, '[]', ?, 'completed')`,
  ).run(randomUUID(), id, fileName, now)
  return id
}

export function getPhotoEditHistory(id: string): PhotoEditHistory | null {
  const row = statement('SELECT id, source_file_name FROM photo_edits WHERE id = ?').get(id)
  if (!row) return null
  // The rowid settles the order of versions created in the same millisecond: the one inserted
  // first comes first.
  const versions = statement(
    'SELECT * FROM photo_edit_versions WHERE edit_id = ? ORDER BY created_at, rowid',
  ).all(id)
  return { id, sourceFileName: String(row['source_file_name']), versions: versions.map(versionDto) }
}

function requireHistory(id: string): PhotoEditHistory {
  const history = getPhotoEditHistory(id)
  if (!history) throw failure('errors.photo.history')
  return history
}

export function getPhotoEditVersion(id: string): PhotoEditVersion | null {
  const row = statement('SELECT * FROM photo_edit_versions WHERE id = ?').get(id)
  return row ? versionDto(row) : null
}

/** The photos edited last, the newest first. Those that were only opened don't count; what failed leads back to its words. */
export function listPhotoEditSummaries(limit: number): PhotoEditSummary[] {
  // A comparison is 0 or 1 in SQLite, so SUM counts and MAX tells whether there is at least one. A
  // source with two completed edits and a failed one gives edits 2 and processing 0. A source with
  // just one failed edit is still listed, with edits 0 and the source as its latest file, because
  // HAVING counts parents whatever the status.
  return statement(
    `SELECT edit.id, edit.source_file_name, edit.updated_at,
       (SELECT file_name FROM photo_edit_versions
        WHERE edit_id = edit.id AND status = 'completed' AND file_name IS NOT NULL
        ORDER BY created_at DESC, rowid DESC LIMIT 1) AS latest_file_name,
       SUM(version.status = 'completed' AND version.parent_version_id IS NOT NULL) AS edits,
       MAX(version.status = 'processing') AS processing
     FROM photo_edits edit JOIN photo_edit_versions version ON version.edit_id = edit.id
     GROUP BY edit.id HAVING COUNT(version.parent_version_id) > 0
     ORDER BY edit.updated_at DESC, edit.rowid DESC LIMIT ?`,
  )
    .all(limit)
    .map((row) => ({
      id: String(row['id']),
      sourceFileName: String(row['source_file_name']),
      latestFileName: String(row['latest_file_name'] ?? row['source_file_name']),
      edits: Number(row['edits']),
      updatedAt: Number(row['updated_at']),
      processing: row['processing'] === 1,
    }))
}

/**
 * What one edit asks for. Left out, the regions are stored as an empty list and the other optional
 * fields as null.
 */
export interface PhotoEditReservation {
  editId: string
  parentVersionId: string
  /** Becomes the id of the version. */
  requestId: string
  regions?: PhotoEditRegion[]
  frame?: PhotoEditFrame | null
  modelId?: string
  tool?: string
}

/** Only a fresh reservation may start work: a request that is sent again gets what the first one started. */
export function reservePhotoEditVersion(reservation: PhotoEditReservation): {
  fresh: boolean
  version: PhotoEditVersion
} {
  const { editId, parentVersionId, requestId } = reservation
  return inTransaction(() => {
    // Looked up before the other checks: a request repeated while its first run is still going
    // gets that version back instead of the busy failure. An id that belongs to another history is
    // refused.
    const earlier = getPhotoEditVersion(requestId)
    if (earlier && earlier.editId !== editId) throw new Error('Invalid edit request.')
    if (earlier) return { fresh: false, version: earlier }
    // An unknown history counts as one without versions and so fails at the base check below. The
    // base has to be in this same history, completed and with a file.
    const versions = getPhotoEditHistory(editId)?.versions ?? []
    if (!versions.some((version) => version.id === parentVersionId && isUsable(version))) {
      throw failure('errors.photo.base')
    }
    // The unique index would refuse a second running version too, but only with a database error;
    // this check gives the failure its words.
    if (versions.some(({ status }) => status === 'processing')) {
      throw failure('errors.photo.busy')
    }
    insertReserved(reservation)
    const version = getPhotoEditVersion(requestId)
    if (!version) throw failure('errors.photo.base')
    return { fresh: true, version }
  })
}

/** Something can be made from it. */
export function isUsable({ status, fileName }: PhotoEditVersion): boolean {
  return status === 'completed' && fileName !== null
}

function insertReserved(reservation: PhotoEditReservation): void {
  const { editId, parentVersionId, requestId, regions = [], frame, modelId, tool } = reservation
  const now = Date.now()
  statement(
    `INSERT INTO photo_edit_versions (id, edit_id, parent_version_id, regions_json, frame_json, model_id, tool,
       created_at, status) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'processing')`,
  ).run(
    requestId,
    editId,
    parentVersionId,
    JSON.stringify(regions),
    frame ? JSON.stringify(frame) : null,
    modelId ?? null,
    tool ?? null,
    now,
  )
  // Reserving already counts as a change, so the history moves up in the summaries before the work
  // has ended.
  statement('UPDATE photo_edits SET updated_at = ? WHERE id = ?').run(now, editId)
}

export interface PhotoEditResult {
  fileName: string
  rawFileName: string | null
  drift: boolean
  generatedImageId: string | null
}

/** A version that has already ended stays as it is. */
export function finishPhotoEditVersion(id: string, outcome: PhotoEditResult | { error: string }): void {
  inTransaction(() => {
    // The presence of the key decides, not its text, so UNNAMED_FAILURE is a failure like any
    // other.
    if ('error' in outcome) {
      statement(
        "UPDATE photo_edit_versions SET status = 'failed', error = ? WHERE id = ? AND status = 'processing'",
      ).run(outcome.error, id)
    } else {
      completeUnlessEnded(id, outcome)
    }
    touchHistoryOf(id)
  })
}

/** Also for a version that the last exit had cut short: its paid picture has turned up. */
export function deliverPhotoEditVersion(id: string, result: PhotoEditResult): void {
  inTransaction(() => {
    // Only a failure stored with one of these wordings can still turn into a success. A version
    // that failed for another reason keeps its error.
    completeUnlessEnded(id, result, failureWordings('errors.photo.interrupted'))
    touchHistoryOf(id)
  })
}

/**
 * The WHERE clause is the guard: for a version that has ended, the update matches no row and
 * nothing is thrown. json_each turns the bound array into rows, so one parameter carries a list of
 * any length, and the empty default matches no failed version. A file name that another version
 * holds makes the update throw.
 */
function completeUnlessEnded(
  id: string,
  result: PhotoEditResult,
  curableErrors: readonly string[] = [],
): void {
  const { fileName, rawFileName, drift, generatedImageId } = result
  statement(
    `UPDATE photo_edit_versions SET status = 'completed', error = NULL, file_name = ?, raw_file_name = ?,
       drift = ?, generated_image_id = ?
     WHERE id = ? AND (status = 'processing' OR (status = 'failed' AND error IN (SELECT value FROM json_each(?))))`,
  ).run(fileName, rawFileName, drift ? 1 : 0, generatedImageId, id, JSON.stringify(curableErrors))
}

function touchHistoryOf(versionId: string): void {
  statement(
    'UPDATE photo_edits SET updated_at = ? WHERE id = (SELECT edit_id FROM photo_edit_versions WHERE id = ?)',
  ).run(Date.now(), versionId)
}

/** The pictures stay in the library; the working files that nobody else needs go. */
export async function deletePhotoEditHistory(id: string): Promise<void> {
  // The history is read before its rows go, because the file clean-up below needs its versions. An
  // unknown id deletes nothing and ends at the check after the transaction.
  const deleted = inTransaction(() => {
    const history = getPhotoEditHistory(id)
    if (history?.versions.some(({ status }) => status === 'processing')) {
      throw failure('errors.photo.wait')
    }
    // At once: they refer to each other.
    statement('DELETE FROM photo_edit_versions WHERE edit_id = ?').run(id)
    statement('DELETE FROM photo_edits WHERE id = ?').run(id)
    return history
  })
  if (!deleted) return
  try {
    // Runs after the rows are deleted, so the second list names only what the remaining histories
    // use. A file shared with one of them stays.
    const [orphans, needed] = await Promise.all([
      photoEditInternalFiles(deleted.versions, [deleted.sourceFileName]),
      internalFilesOfOthers(),
    ])
    await removePhotoEditReferences(orphans.filter((fileName) => !needed.has(fileName)))
  } catch (error) {
    // The history is gone all the same; what is left stays hidden.
    console.error('[photo-edit]', id, error)
  }
}

/** Removes the working files of edits that the last exit cut short. */
export async function clearInterruptedEdits(): Promise<void> {
  // A file whose version has no row counts as left over too. The migration must have run first:
  // until then, interrupted versions still read as 'processing' and keep their files.
  const left = (await listWorkingFiles()).filter(({ fileName, versionId }) => {
    if (getPhotoEditVersion(versionId)?.status === 'processing') return false
    // A record of the cost log names the map.
    return !fileName.endsWith('-map.png') || !wasOrdered(versionId)
  })
  await removePhotoEditReferences(left.map(({ fileName }) => fileName))
}

/**
 * A version's id doubles as the order id in generated_images.
 */
function wasOrdered(versionId: string): boolean {
  return statement('SELECT 1 FROM generated_images WHERE order_id = ?').get(versionId) !== undefined
}

async function internalFilesOfOthers(): Promise<Set<string>> {
  const versions = statement('SELECT * FROM photo_edit_versions').all().map(versionDto)
  const sources = statement('SELECT source_file_name FROM photo_edits').all()
  return new Set(
    await photoEditInternalFiles(
      versions,
      sources.map((row) => String(row['source_file_name'])),
    ),
  )
}

/** A row as everybody outside this file sees it. */
export function versionDto(row: Record<string, unknown>): PhotoEditVersion {
  // Anything but a string, null included, reads as null.
  const text = (column: string) => (typeof row[column] === 'string' ? row[column] : null)
  const tool = row['tool']
  // Damaged values don't stop a row from loading: unreadable regions become an empty list, entries
  // that aren't objects are dropped, and an unknown tool becomes null.
  return {
    id: String(row['id']),
    editId: String(row['edit_id']),
    parentVersionId: text('parent_version_id'),
    fileName: text('file_name'),
    rawFileName: text('raw_file_name'),
    regions: (parseListOrNull(row['regions_json']) ?? []).filter(isRecord) as unknown as PhotoEditRegion[],
    frame: storedFrame(row['frame_json']),
    modelId: text('model_id'),
    drift: row['drift'] === 1,
    generatedImageId: text('generated_image_id'),
    tool: isPhotoEditTool(tool) ? tool : null,
    status: row['status'] as PhotoEditStatus,
    error: text('error'),
    createdAt: Number(row['created_at']),
  }
}

/**
 * Any throw while parsing or normalizing ends as null, so one bad canvas can't keep a whole
 * history from loading.
 */
export function storedFrame(json: unknown): PhotoEditFrame | null {
  try {
    return normalizePhotoEditFrame(parseJsonOrNull(json))
  } catch {
    // A canvas that can't be read is none.
    return null
  }
}
