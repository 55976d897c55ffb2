import { join } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { isPackaged, userDataPath } from '#desktop/app.ts'
import { devProfile } from '../dev-profile.ts'

let connection: DatabaseSync | null = null

/** The one connection that all stores share. */
export function getDatabase(): DatabaseSync {
  connection ??= openDatabase(databasePath())
  return connection
}

export function closeDatabase(): void {
  statements.clear()
  connection?.close()
  connection = null
}

const statements = new Map<string, StatementSync>()

/** For a fixed statement that runs often: it is compiled once. Its text must never be put together from values. */
export function statement(sql: string): StatementSync {
  let compiled = statements.get(sql)
  if (!compiled) {
    compiled = getDatabase().prepare(sql)
    statements.set(sql, compiled)
  }
  return compiled
}

/** Column and table names come from constants of the calling store, never from outside. */
export function addMissingColumns(table: string, columns: Record<string, string>): void {
  const database = getDatabase()
  const present = new Set(
    database
      .prepare(`PRAGMA table_info(${table})`)
      .all()
      .map((column) => column['name']),
  )
  for (const [name, definition] of Object.entries(columns)) {
    if (!present.has(name)) database.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`)
  }
}

/**
 * Runs `work` as a whole or not at all. Inside another transaction it becomes a savepoint.
 * Nothing asynchronous may happen in it: the connection is shared.
 */
export function inTransaction<T>(work: () => T): T {
  const database = getDatabase()
  const nested = database.isTransaction
  database.exec(nested ? 'SAVEPOINT nested' : 'BEGIN IMMEDIATE')
  try {
    const result = work()
    if (result instanceof Promise) throw new Error('A database transaction cannot wait for anything.')
    database.exec(nested ? 'RELEASE nested' : 'COMMIT')
    return result
  } catch (error) {
    // SQLite has already rolled back by itself after some failures, such as a full disk.
    if (database.isTransaction) database.exec(nested ? 'ROLLBACK TO nested; RELEASE nested' : 'ROLLBACK')
    throw error
  }
}

function databasePath(): string {
  const besideTheSources = !isPackaged() && !devProfile()
  return join(besideTheSources ? process.cwd() : userDataPath(), 'vellumtide.db')
}

function openDatabase(path: string): DatabaseSync {
  const database = new DatabaseSync(path)
  database.exec('PRAGMA journal_mode = WAL')
  database.exec('PRAGMA synchronous = NORMAL')
  database.exec('PRAGMA busy_timeout = 5000')
  database.exec('PRAGMA foreign_keys = ON')
  return database
}
