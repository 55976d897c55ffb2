/*
 * Keeps each character as one row of an SQLite table, with its input, pending version, current
 * version and history as JSON. Work on a version starts with a pending record in status
 * 'analyzing', is filled in step by step and ends by being published or by failing; a failure
 * leaves the pending record in place. Nothing is cached: methods read the row anew, and what they
 * return is a snapshot. Reading rebuilds the values field by field, so damaged JSON yields
 * defaults instead of an exception. The migration has to run before the table is used.
 */
import { randomUUID } from 'node:crypto'
import type { DatabaseSync } from 'node:sqlite'
import { broadcast as tellWindows } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import {
  emptyCharacterFields,
  mergeCharacterFields,
  normalizeCharacterDraft,
  normalizeCharacterName,
} from '#shared/characters/character-rules.ts'
import {
  type Character,
  CHARACTER_INTERRUPTED,
  characterAssetIsInternal,
  type CharacterDraft,
  type CharacterPending,
  type CharacterVersion,
  isCharacterInWork,
} from '#shared/characters/characters.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import {
  isFiniteNumber,
  isRecord,
  oneOf,
  parseListOrNull,
  parseRecordOrNull,
  textOrEmpty,
  textStart,
} from '#shared/records.ts'

export const CHARACTER_NOT_FOUND = failureSentence('errors.missing.character')
export const CHARACTER_IN_WORK = failureSentence('errors.character.busy')
export const NOTHING_FAILED = failureSentence('errors.character.nothingFailed')

const NAME_MAX = 50
/**
 * A status in the row that is not in this list is read as 'error'.
 */
const STATUSES: readonly Character['status'][] = ['analyzing', 'face', 'body', 'done', 'error']

type Row = Record<string, unknown>
export type CharacterRepository = ReturnType<typeof createCharacterRepository>

/** The characters of the shared database. */
export function characterStore(): CharacterRepository {
  // A new repository for each call costs little, as it holds nothing but the database handle.
  return createCharacterRepository(getDatabase())
}

export function migrateCharacters(): void {
  characterStore().migrate()
}

/** Tells every window what a character is now. */
export function broadcast(id: string): void {
  // After a deletion the lookup gives null, so windows receive null together with the id that is
  // gone.
  tellWindows('character:updated', characterStore().get(id), id)
}

export function createCharacterRepository(database: DatabaseSync) {
  const readRow = (id: string): Row | null =>
    database.prepare('SELECT * FROM characters WHERE id = ?').get(id) ?? null

  const get = (id: string): Character | null => {
    const row = readRow(id)
    return row && characterOf(row)
  }

  const require = (id: string): Character => {
    const character = get(id)
    if (!character) throw new Error(CHARACTER_NOT_FOUND)
    return character
  }

  // Null has two meanings here: there is no such character, or it has no readable pending version.
  const pending = (id: string): CharacterPending | null => {
    const row = readRow(id)
    return row && pendingOf(row)
  }

  /** Columns are named by the callers below; a record or a list becomes JSON. */
  const update = (id: string, columns: Row): void => {
    // Set after the spread, so the time of the change wins over any `updated_at` a caller passes.
    const values = { ...columns, updated_at: Date.now() }
    // The column names go into the SQL text as they are and must come from code, never from input;
    // only the values are bound. An id without a row changes nothing and raises no error.
    const assignments = Object.keys(values).map((column) => `${column} = ?`)
    database
      .prepare(`UPDATE characters SET ${assignments.join(', ')} WHERE id = ?`)
      .run(...Object.values(values).map(columnValue), id)
  }

  const insert = (draft: CharacterDraft, columns: Row): Character => {
    const id = `character-${randomUUID()}`
    const now = Date.now()
    const { name, key } = normalizeCharacterName(draft.name)
    // The caller's columns must bring a status, which the table requires and which has no default.
    const row = { id, name, name_key: key, input: draft, ...columns, created_at: now, updated_at: now }
    const marks = Object.keys(row).map(() => '?')
    database
      .prepare(`INSERT INTO characters (${Object.keys(row).join(', ')}) VALUES (${marks.join(', ')})`)
      .run(...Object.values(row).map(columnValue))
    return require(id)
  }

  /** `ownId` is the character that may have it. */
  const isNameTaken = (key: string, ownId = ''): boolean =>
    database.prepare('SELECT 1 FROM characters WHERE name_key = ? AND id <> ?').get(key, ownId) !== undefined

  // Passing the own id lets a character keep its name when it is revised. The unique `name_key`
  // column enforces the same rule in the database.
  const readDraft = (value: unknown, ownId?: string): CharacterDraft => {
    const draft = normalizeCharacterDraft(value)
    const { key } = normalizeCharacterName(draft.name)
    if (isNameTaken(key, ownId)) throw failure('errors.character.nameTaken')
    return draft
  }

  return {
    migrate: (): void => {
      // A table that exists is left as it is, so a column added to this text does not reach
      // databases that already have one.
      database.exec(
        `CREATE TABLE IF NOT EXISTS characters (
           id TEXT PRIMARY KEY,
           name TEXT NOT NULL,
           name_key TEXT NOT NULL UNIQUE,
           status TEXT NOT NULL,
           error TEXT,
           input TEXT NOT NULL,
           pending TEXT,
           current TEXT,
           versions TEXT NOT NULL DEFAULT '[]',
           created_at INTEGER NOT NULL,
           updated_at INTEGER NOT NULL
         )`,
      )
      // Work that was under way when the app ended is marked as failed, with its pending version
      // kept. This belongs at the start only: called later, it would also fail runs that are in
      // progress.
      database
        .prepare(
          `UPDATE characters SET status = 'error', error = ?, updated_at = ?
           WHERE status IN ('analyzing', 'face', 'body')`,
        )
        .run(CHARACTER_INTERRUPTED, Date.now())
    },

    /** The newest first. */
    list: (): Character[] =>
      database
        .prepare('SELECT * FROM characters ORDER BY created_at DESC, rowid DESC')
        .all()
        .map(characterOf),
    get,
    pending,

    create: (value: unknown): Character => {
      const draft = readDraft(value)
      return insert(draft, firstVersion(draft))
    },

    /** Begins a first version anew that has failed, from other input. */
    revise: (id: string, value: unknown): Character => {
      const { current, status } = require(id)
      // Once a version has been published, `begin` is the way to another one; this path is for
      // characters that never got that far.
      if (current || status !== 'error') throw new Error(NOTHING_FAILED)
      const draft = readDraft(value, id)
      const { name, key } = normalizeCharacterName(draft.name)
      // The pending version is replaced as a whole, so fields or a face sheet from the failed
      // attempt do not carry over.
      update(id, { name, name_key: key, input: draft, ...firstVersion(draft) })
      return require(id)
    },

    /** Starts another version of a finished character. */
    begin: (id: string, instruction: string): Character => {
      const character = require(id)
      if (!character.current) throw failure('errors.character.finishFirst')
      if (isCharacterInWork(character)) throw new Error(CHARACTER_IN_WORK)
      // The fields are those of the current version, so the instruction builds on what was last
      // published or restored.
      const input = { ...character.input, fields: character.current.fields }
      // Leftovers of an earlier failed attempt disappear, as the new pending record holds just the
      // input and the instruction.
      update(id, { status: 'analyzing', error: null, pending: { input, instruction } })
      return require(id)
    },

    updatePending: (id: string, changes: Partial<CharacterPending>, status: Character['status']): void => {
      const given = pending(id)
      if (!given) throw failure('errors.character.nothingPending')
      // A shallow merge: keys that are not in `changes` keep their value. The error is cleared
      // each time, so a caller that wants to keep it must set it again.
      update(id, { pending: { ...given, ...changes }, status, error: null })
    },

    publish: (id: string, version: CharacterVersion): void => {
      const character = require(id)
      if (!version.faceFileName || !version.bodyFileName) {
        throw failure('errors.character.sheets')
      }
      // The version was made from the pending input, which therefore replaces the old one; without
      // a pending version the stored input stays.
      const input = pending(id)?.input ?? character.input
      // One statement changes version, history and status together, so no reader finds a version
      // that is current but not in the history.
      update(id, {
        current: version,
        versions: [...character.versions, version],
        input: { ...input, fields: version.fields },
        pending: null,
        status: 'done',
        error: null,
      })
    },

    // The pending version is left alone so that the work done so far can be taken up again.
    fail: (id: string, error: string): void => update(id, { status: 'error', error }),

    /** Makes an earlier version current again. */
    restore: (id: string, versionId: string): Character => {
      const { input, versions, status } = require(id)
      if (isCharacterInWork({ status })) throw failure('errors.character.wait')
      const current = versions.find((version) => version.id === versionId)
      if (!current) throw failure('errors.missing.version')
      // The history is not touched: the restored version keeps its place and no copy is added. A
      // failed attempt that was still pending is dropped.
      update(id, {
        current,
        input: { ...input, fields: current.fields },
        pending: null,
        status: 'done',
        error: null,
      })
      return require(id)
    },

    /** Answers the sheets that no character uses any more. */
    remove: (id: string): string[] => {
      const row = readRow(id)
      if (!row) throw new Error(CHARACTER_NOT_FOUND)
      database.prepare('DELETE FROM characters WHERE id = ?').run(id)
      // Collected after the deletion, so the character's own row does not count. If A has sheets
      // f1 and b1 and B uses f1 as a reference, deleting A answers only b1.
      const stillUsed = new Set(database.prepare('SELECT * FROM characters').all().flatMap(sheetsOf))
      return sheetsOf(row).filter((name) => !stillUsed.has(name))
    },

    /** A finished character from another installation, under a name that is free here. */
    insertImported: (draft: CharacterDraft, version: CharacterVersion): Character => {
      const wanted = normalizeCharacterName(draft.name).name
      let name = wanted
      // Counts up until the key is free: with "Ada" and "Ada 2" taken, the result is "Ada 3".
      for (let count = 2; isNameTaken(normalizeCharacterName(name).key); count += 1) {
        // The wanted name is shortened to make room for the number: 48 characters are left for "
        // 2", 47 for " 10".
        name = `${textStart(wanted, NAME_MAX - ` ${count}`.length).trimEnd()} ${count}`
      }
      return insert({ ...draft, name }, { status: 'done', current: version, versions: [version] })
    },
  }
}

function firstVersion(input: CharacterDraft): Row {
  return { status: 'analyzing', error: null, pending: { input, instruction: '' } }
}

/**
 * Strings are stored as they are, without JSON quotes, so `name` and `status` can be compared in
 * SQL.
 */
function columnValue(value: unknown): string | number | null {
  if (value === null || typeof value === 'string' || typeof value === 'number') return value
  return JSON.stringify(value)
}

/** Whatever stands in the row, readers get a character. */
function characterOf(row: Row): Character {
  const name = textOrEmpty(row['name'])
  const pending = pendingOf(row)
  return {
    id: textOrEmpty(row['id']),
    name,
    status: oneOf(row['status'], STATUSES, 'error'),
    error: typeof row['error'] === 'string' ? row['error'] : null,
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
    input: draftOf(parseRecordOrNull(row['input']), name),
    current: versionOf(parseRecordOrNull(row['current'])),
    versions: versionsOf(row),
    preview: pending && { summary: pending.summary ?? '' },
  }
}

function draftOf(value: unknown, name: string): CharacterDraft {
  try {
    // The name comes last so that the column wins over a name inside the JSON.
    return normalizeCharacterDraft({ ...(isRecord(value) ? value : {}), name })
  } catch {
    // A draft that the rules reject must not make the whole list unreadable, so the character
    // appears with empty fields.
    return { name, fields: emptyCharacterFields(), faceReferences: [], itemReferences: [] }
  }
}

function versionsOf(row: Row): CharacterVersion[] {
  // Entries that cannot be read are skipped. Since `publish` writes this list back with the new
  // version, they are then gone from the row as well.
  return (parseListOrNull(row['versions']) ?? []).map(versionOf).filter((version) => version !== null)
}

function versionOf(value: unknown): CharacterVersion | null {
  if (!isRecord(value)) return null
  const { id, createdAt, faceFileName, bodyFileName, fields, summary, modelId, instruction } = value
  // The id and both sheets are indispensable; anything else that is missing gets a default, such
  // as 0 for the time.
  if (typeof id !== 'string' || typeof faceFileName !== 'string' || typeof bodyFileName !== 'string') {
    return null
  }
  return {
    id,
    createdAt: isFiniteNumber(createdAt) ? createdAt : 0,
    fields: mergeCharacterFields(emptyCharacterFields(), fields),
    summary: textOrEmpty(summary),
    faceFileName,
    bodyFileName,
    modelId: textOrEmpty(modelId),
    instruction: textOrEmpty(instruction),
  }
}

function pendingOf(row: Row): CharacterPending | null {
  const value = parseRecordOrNull(row['pending'])
  if (!value || !isRecord(value['input'])) return null
  const { input, instruction, fields, summary, modelId, faceFileName } = value
  // Optional values are left out when absent, so whoever reads them can tell a step not yet done
  // from one with a result.
  return {
    input: draftOf(input, textOrEmpty(row['name'])),
    instruction: textOrEmpty(instruction),
    ...(isRecord(fields) && { fields: mergeCharacterFields(emptyCharacterFields(), fields) }),
    ...(typeof summary === 'string' && { summary }),
    ...(typeof modelId === 'string' && { modelId }),
    ...(typeof faceFileName === 'string' && { faceFileName }),
  }
}

/** The character's own sheets, never the user's photos. */
function sheetsOf(row: Row): string[] {
  const { input, current, versions } = characterOf(row)
  const pending = pendingOf(row)
  const drafts = [input, ...(pending ? [pending.input] : [])]
  // References count too, because a sheet can serve as the input of a draft. The same name may
  // turn up in the current version and in the history, hence the set below.
  const names = [
    ...drafts.flatMap((draft) => [
      ...draft.faceReferences,
      ...draft.itemReferences.map(({ fileName }) => fileName),
    ]),
    pending?.faceFileName ?? '',
    ...[...versions, ...(current ? [current] : [])].flatMap((version) => [
      version.faceFileName,
      version.bodyFileName,
    ]),
  ]
  return [...new Set(names)].filter(characterAssetIsInternal)
}
