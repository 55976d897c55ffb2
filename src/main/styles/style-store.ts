/*
 * Keeps the styles in an SQLite table and turns rows into Style objects and back. The columns of a
 * style hold its own content, while a finished style that is being made anew carries the new work
 * as JSON in its attempt column; patchStyleWork picks the right one of the two. Rows, attempts and
 * snapshots all pass through contentOf, which gives missing or mistyped values a default. Only
 * patchStyle broadcasts, while inserting and deleting leave the answer to the caller.
 * migrateStyles has to run before everything else, and before any build starts.
 */
import { randomUUID } from 'node:crypto'
import type { SQLInputValue } from 'node:sqlite'
import { broadcast } from '#main/core/broadcast.ts'
import { addMissingColumns, afterCommit, getDatabase, statement } from '#main/core/database/database.ts'
import { findMediaFile } from '#main/media/media-folder.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { oneOf, parseListOrNull, parseRecordOrNull, textOrEmpty, trimmedText } from '#shared/records.ts'
import { analysisText } from '#shared/styles/analysis-texts.ts'
import {
  parseDna,
  STYLE_FOCUS_MAX_CHARS,
  STYLE_INTERRUPTED,
  STYLE_MAX_IMAGES,
  STYLE_MIN_IMAGES,
} from '#shared/styles/style-dna.ts'
import { readColours } from '#shared/styles/style-palette.ts'
import { isStyleInWork, type Style, type StyleWork } from '#shared/styles/styles.ts'

/**
 * Also used by the delete handler, so that a missing style is reported in the same words
 * everywhere.
 */
export const STYLE_NOT_FOUND = failureSentence('errors.missing.style')

/** The style as it travels in a pack. */
export type StyleSnapshot = Omit<StyleWork, 'status' | 'error'>
/**
 * Database rows, parsed JSON and snapshots may hold anything under the known keys; contentOf and
 * workOf narrow them.
 */
type Given = { readonly [Key in keyof StyleWork]?: unknown }
/**
 * The id and both timestamps are set by the store itself and can't be changed from outside.
 */
type StyleChanges = Partial<Omit<Style, 'id' | 'createdAt' | 'updatedAt'>>

/**
 * A stored status that isn't listed here is read as "error".
 */
const STATUSES: readonly Style['status'][] = ['analyzing', 'generating', 'done', 'error']

/**
 * Maps each property to its column. The satisfies clause makes a new Style field a compile error
 * until it is entered here; it also needs a column in migrateStyles and, if it belongs to the
 * content, a line in contentOf.
 */
const COLUMNS = {
  status: 'status',
  error: 'error',
  name: 'name',
  summary: 'summary',
  sourceFileNames: 'source_file_names',
  focus: 'focus',
  dna: 'dna',
  directive: 'directive',
  compositionHint: 'composition_hint',
  consistency: 'consistency',
  outliers: 'outliers',
  sheetPrompt: 'sheet_prompt',
  sheetFileName: 'sheet_file_name',
  sheetModelId: 'sheet_model_id',
  analysisModelId: 'analysis_model_id',
  analysisRaw: 'analysis_raw',
  attempt: 'attempt',
} as const satisfies Record<keyof StyleChanges, string>

/**
 * Besides creating the table, it declares everything still in work as interrupted. Run later, it
 * would also hit builds that are under way.
 */
export function migrateStyles(): void {
  // An existing table is left as it is by this statement, so a column added only here would be
  // missing from older databases.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS styles (
       id TEXT PRIMARY KEY NOT NULL,
       status TEXT NOT NULL DEFAULT 'analyzing',
       error TEXT,
       name TEXT NOT NULL DEFAULT '',
       summary TEXT NOT NULL DEFAULT '',
       source_file_names TEXT NOT NULL DEFAULT '[]',
       dna TEXT,
       directive TEXT NOT NULL DEFAULT '',
       composition_hint TEXT NOT NULL DEFAULT '',
       consistency TEXT NOT NULL DEFAULT '',
       outliers TEXT NOT NULL DEFAULT '[]',
       sheet_prompt TEXT NOT NULL DEFAULT '',
       sheet_file_name TEXT,
       sheet_model_id TEXT,
       analysis_model_id TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_styles_updated ON styles (updated_at DESC)`,
  )
  // SQLite adds a NOT NULL column to an existing table only with a default that isn't null, hence
  // the empty text for focus.
  addMissingColumns('styles', {
    analysis_raw: 'TEXT',
    focus: "TEXT NOT NULL DEFAULT ''",
    attempt: 'TEXT',
  })
  getDatabase()
    .prepare(
      "UPDATE styles SET status = 'error', error = ?, updated_at = ? WHERE status IN ('analyzing', 'generating')",
    )
    .run(STYLE_INTERRUPTED, Date.now())
  // The status of an attempt sits inside its JSON, out of reach of the UPDATE above. Only the
  // attempt is marked as failed, and the finished style around it stays "done".
  for (const style of listStyles().filter(isStyleInWork)) {
    patchStyleWork(style.id, { status: 'error', error: STYLE_INTERRUPTED })
  }
}

/** The newest first. */
export function listStyles(): Style[] {
  // The rowid settles the order of styles created within the same millisecond.
  return statement('SELECT * FROM styles ORDER BY created_at DESC, rowid DESC').all().map(styleOf)
}

export function getStyle(id: string): Style | null {
  const row = statement('SELECT * FROM styles WHERE id = ?').get(id)
  return row ? styleOf(row) : null
}

export function requireStyle(id: string): Style {
  const style = getStyle(id)
  if (!style) throw new Error(STYLE_NOT_FOUND)
  return style
}

/** Every window hears of it. A style that is gone stays gone. */
export function patchStyle(id: string, changes: StyleChanges): void {
  // Only properties present in the changes are written. For { attempt: null } the statement sets
  // attempt and updated_at, bound to null, the time and the id in that order.
  const entries = columnsOf(changes)
  const assignments = entries.map(([column]) => `${column} = ?`)
  getDatabase()
    .prepare(`UPDATE styles SET ${[...assignments, 'updated_at = ?'].join(', ')} WHERE id = ?`)
    .run(...entries.map(([, value]) => value), Date.now(), id)
  // Read back after the update, so the windows get the full style and not just the changes. For a
  // deleted id the update matches no row, nothing is found here and nothing is sent.
  const style = getStyle(id)
  if (style) afterCommit(() => broadcast('style:updated', style))
}

/** Changes what is being made: a finished style stays as it is meanwhile. */
export function patchStyleWork(id: string, changes: Partial<StyleWork>): void {
  // Undefined for a missing style and null for one without an attempt; both lead to a plain patch.
  const attempt = getStyle(id)?.attempt
  // The attempt is one JSON value and is therefore written back whole. If a "done" style has an
  // attempt in "analyzing", a change to "generating" moves only the attempt.
  patchStyle(id, attempt ? { attempt: { ...attempt, ...changes } } : changes)
}

export function insertStyle(given: StyleChanges): Style {
  const id = `style-${randomUUID()}`
  const now = Date.now()
  // Columns that aren't given get the defaults of the table: a style created with status, sources
  // and focus starts with dna NULL and an empty directive.
  const entries = [...columnsOf(given), ['id', id], ['created_at', now], ['updated_at', now]] as const
  getDatabase()
    .prepare(
      `INSERT INTO styles (${entries.map(([column]) => column).join(', ')}) VALUES (${entries.map(() => '?').join(', ')})`,
    )
    .run(...entries.map(([, value]) => value))
  return requireStyle(id)
}

/** Its images stay in the library. */
export function deleteStyle(id: string): boolean {
  // False when there was no such style.
  return statement('DELETE FROM styles WHERE id = ?').run(id).changes > 0
}

/** Column names come from the table above, whatever the changes hold. */
function columnsOf(changes: StyleChanges): [column: string, value: SQLInputValue][] {
  const columns = Object.entries(COLUMNS) as [keyof StyleChanges, string][]
  return columns
    .filter(([key]) => key in changes)
    .map(([key, column]) => {
      // Lists and objects are stored as JSON, and undefined becomes NULL, which the NOT NULL
      // columns refuse. The check for a value matters because typeof null is "object" too: without
      // it, the text "null" would be stored.
      const value = changes[key] ?? null
      return [column, typeof value === 'object' && value ? JSON.stringify(value) : value]
    })
}

/** The images that a style is read from: names that the library could hold, each once. */
export function normalizeSourceNames(value: unknown): string[] {
  const names = (Array.isArray(value) ? value : []).flatMap((name) => trimmedText(name) ?? [])
  // The limit comes last, so that repeated or unknown names don't use up places. A Set keeps the
  // first occurrence, so a, b, a becomes a, b; this order later numbers the images.
  return [...new Set(names)].filter((name) => findMediaFile(name).ok).slice(0, STYLE_MAX_IMAGES)
}

export function normalizeFocus(value: unknown): string {
  return analysisText(value, STYLE_FOCUS_MAX_CHARS)
}

export function requireSources(value: unknown): string[] {
  const names = normalizeSourceNames(value)
  // Counted after cleaning: the same image sent twice counts once.
  if (names.length < STYLE_MIN_IMAGES) throw failure('errors.style.images', { min: STYLE_MIN_IMAGES })
  return names
}

export function getStyleSnapshot(id: string): StyleSnapshot | null {
  const style = getStyle(id)
  // Takes the style's own content, without an attempt that may be in work.
  return style && contentOf(style, readColours)
}

/** A finished style from another installation. Only its name and its files have been checked before. */
export function insertStyleFromSnapshot(snapshot: Record<string, unknown>, nameSuffix: string): Style {
  // No palette reader is passed here, unlike for rows and attempts of this database. Content is
  // picked field by field, so unknown keys of the snapshot are left behind.
  const content = contentOf(snapshot)
  return insertStyle({
    ...content,
    status: 'done',
    error: null,
    name: `${content.name} ${nameSuffix}`.trim(),
  })
}

function styleOf(row: Record<string, unknown>): Style {
  // Null when the style has no work besides its own content.
  const attempt = parseRecordOrNull(row['attempt'])
  return {
    id: textOrEmpty(row['id']),
    ...workOf({
      ...Object.fromEntries(Object.entries(COLUMNS).map(([key, column]) => [key, row[column]])),
      sourceFileNames: parseListOrNull(row['source_file_names']),
      dna: parseRecordOrNull(row['dna']),
      outliers: parseListOrNull(row['outliers']),
    }),
    attempt: attempt && workOf(attempt),
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}

/** Also from a style: without what belongs only to that one. */
export function workOf(given: Given): StyleWork {
  // Picks known fields only, so id, timestamps and attempt of a whole style fall away. Without
  // that, a new attempt made from a style would carry an older one inside it.
  return {
    status: oneOf(given['status'], STATUSES, 'error'),
    error: textOrEmpty(given['error']) || null,
    ...contentOf(given, readColours),
  }
}

function contentOf(given: Given, readPalette?: typeof readColours): StyleSnapshot {
  const text = (key: keyof StyleSnapshot) => textOrEmpty(given[key])
  // For file and model ids, the error-free absence is null, so empty text is turned into null; the
  // other texts stay empty strings.
  return {
    name: text('name'),
    summary: text('summary'),
    sourceFileNames: texts(given.sourceFileNames),
    focus: normalizeFocus(given.focus),
    dna: parseDna(given.dna, readPalette),
    directive: text('directive'),
    compositionHint: text('compositionHint'),
    consistency: text('consistency'),
    outliers: wholeNumbers(given.outliers),
    sheetPrompt: text('sheetPrompt'),
    sheetFileName: text('sheetFileName') || null,
    sheetModelId: text('sheetModelId') || null,
    analysisModelId: text('analysisModelId') || null,
    analysisRaw: text('analysisRaw') || null,
  }
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : []
}

export function wholeNumbers(value: unknown): number[] {
  // Numbers written as text and fractions are dropped: [1, "2", 2.5] becomes [1]. The range isn't
  // checked here, since only the reader of an answer knows the number of images.
  return Array.isArray(value) ? value.filter((entry) => Number.isInteger(entry)) : []
}
