import { closeSync, existsSync, openSync, readSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { isPackaged, userDataPath } from '#desktop/app.ts'
import { flushFile } from '../flush-file.ts'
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
  const before = afterwards.length
  database.exec(nested ? 'SAVEPOINT nested' : 'BEGIN IMMEDIATE')
  let result: T
  try {
    result = work()
    if (result instanceof Promise) throw new Error('A database transaction cannot wait for anything.')
    database.exec(nested ? 'RELEASE nested' : 'COMMIT')
  } catch (error) {
    afterwards.length = before
    // SQLite has already rolled back by itself after some failures, such as a full disk.
    if (database.isTransaction) database.exec(nested ? 'ROLLBACK TO nested; RELEASE nested' : 'ROLLBACK')
    throw error
  }
  if (!nested) tellAfterwards()
  return result
}

const afterwards: (() => void)[] = []

/** For what others may hear of only once it is stored: nobody hears of what was rolled back. */
export function afterCommit(tell: () => void): void {
  if (getDatabase().isTransaction) afterwards.push(tell)
  else tell()
}

function tellAfterwards(): void {
  for (const tell of afterwards.splice(0)) {
    try {
      tell()
    } catch (error) {
      // What it is about has happened all the same.
      console.error('[database] after a transaction:', error)
    }
  }
}

const LONGEST_PAUSE_MS = 30_000

/** A transaction that must not fail because the disk is full or busy for a while: it is tried until it succeeds. */
export async function patientTransaction<T>(work: () => T): Promise<T> {
  for (let pause = 100; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    try {
      return inTransaction(work)
    } catch (error) {
      if (!mayPass(error)) throw error
      console.error('[database] tried again in a moment:', error)
    }
    await wait(pause)
  }
}

/** SQLite's codes for a disk that is busy, read-only, failing, full or gone. */
const PASSING_TROUBLE = new Set([5, 8, 10, 13, 14])

function mayPass(error: unknown): boolean {
  const code: unknown = error instanceof Error && Reflect.get(error, 'errcode')
  return typeof code === 'number' && PASSING_TROUBLE.has(code & 0xff)
}

/** Resolves once what was stored so far would outlive a power cut. */
export function flushDatabase(): Promise<void> {
  // All who come while one flush is running share the next.
  nextFlush ??= lastFlush.then(() => {
    nextFlush = null
    lastFlush = flushFile(`${databasePath()}-wal`).catch(() => {})
    return lastFlush
  })
  return nextFlush
}

let lastFlush: Promise<void> = Promise.resolve()
let nextFlush: Promise<void> | null = null

function databasePath(): string {
  const besideTheSources = !isPackaged() && !devProfile()
  return join(besideTheSources ? process.cwd() : userDataPath(), 'vellumtide.db')
}

function openDatabase(path: string): DatabaseSync {
  if (isRestoredCopy(path)) setLogAside(path)
  const database = new DatabaseSync(path)
  database.exec('PRAGMA journal_mode = WAL')
  database.exec('PRAGMA synchronous = NORMAL')
  database.exec('PRAGMA busy_timeout = 5000')
  database.exec('PRAGMA foreign_keys = ON')
  return database
}

/** SQLite notes behind its name and the page size whether a database has a log. A copy gets one when it is opened. */
const HAS_LOG_AT = 18
const WITHOUT_LOG = 1

function isRestoredCopy(path: string): boolean {
  if (!existsSync(path)) return false
  const file = openSync(path, 'r')
  try {
    const header = Buffer.alloc(HAS_LOG_AT + 1)
    readSync(file, header)
    // A database that is damaged here may still be healed by its log.
    return header.toString('latin1').startsWith('SQLite format 3') && header[HAS_LOG_AT] === WITHOUT_LOG
  } finally {
    closeSync(file)
  }
}

/**
 * A run that was killed leaves the log of its database behind. Whoever puts a copy in the database's place doesn't know
 * of it, and SQLite would write it into the copy, which ruins that. It may still help to save the replaced database.
 */
function setLogAside(path: string): void {
  const log = `${path}-wal`
  if (existsSync(log)) renameSync(log, `${log}.old`)
  rmSync(`${path}-shm`, { force: true })
}
