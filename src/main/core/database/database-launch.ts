import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { appVersion, userDataPath } from '#desktop/app.ts'
import { getDatabase, inTransaction } from './database.ts'

const META_TABLE = '_app_meta'
const VERSION_KEY = 'last_app_version'
const DB_BACKUPS_KEPT = 3

export interface DatabaseLaunchResult {
  /** The version that last completed its migrations on this data. */
  previousVersion: string | null
  /** The copy of the data as this launch found it. */
  backupPath: string | null
  /** The data was last opened by a newer version than this one. */
  downgrade: boolean
}

export function databaseBackupDir(): string {
  return join(userDataPath(), 'db-backups')
}

/** There are none before the first update. */
export function hasDatabaseBackups(): boolean {
  return existsSync(databaseBackupDir()) && backupsIn(databaseBackupDir()).length > 0
}

export function initDatabase(): DatabaseLaunchResult {
  return prepareDatabaseForLaunch(getDatabase(), appVersion(), databaseBackupDir())
}

/** Copies the data aside before another version of the application changes it. */
export function prepareDatabaseForLaunch(
  database: DatabaseSync,
  version: string,
  backupDir: string,
  now: Date | number = new Date(),
): DatabaseLaunchResult {
  ensureMeta(database)
  const previousVersion = readVersion(database)
  if (previousVersion === version || !hasData(database)) {
    return { previousVersion, backupPath: null, downgrade: false }
  }
  const stamp = new Date(now).toISOString().replaceAll(/[:.]/g, '-')
  const backupPath = backUp(database, backupDir, `${stamp}-from-${previousVersion ?? 'unknown'}.db`)
  const downgrade = previousVersion !== null && compareVersions(previousVersion, version) > 0
  return { previousVersion, backupPath, downgrade }
}

/** Either every store's migration takes effect or none does; the version is recorded only afterwards. */
export function runMigrations(migrate: () => void): void {
  inTransaction(migrate)
  markLaunchMigrated(getDatabase(), appVersion())
}

export function markLaunchMigrated(database: DatabaseSync, version: string): void {
  ensureMeta(database)
  database
    .prepare(
      `INSERT INTO ${META_TABLE} (key, value) VALUES (?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    )
    .run(VERSION_KEY, version)
}

/** Pre-release and build suffixes don't count: only the sign of the answer is meant to be used. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [versionNumbers(a), versionNumbers(b)]
  for (let index = 0; index < Math.max(left.length, right.length); index += 1) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

function versionNumbers(version: string): number[] {
  const [release = ''] = version.split('-')
  return release.split('.').map((part) => Number.parseInt(part, 10) || 0)
}

function ensureMeta(database: DatabaseSync): void {
  database.exec(
    `CREATE TABLE IF NOT EXISTS ${META_TABLE} (key TEXT PRIMARY KEY NOT NULL, value TEXT NOT NULL)`,
  )
}

function readVersion(database: DatabaseSync): string | null {
  const row = database.prepare(`SELECT value FROM ${META_TABLE} WHERE key = ?`).get(VERSION_KEY)
  return typeof row?.['value'] === 'string' ? row['value'] : null
}

function hasData(database: DatabaseSync): boolean {
  const row = database
    .prepare(
      `SELECT 1 FROM sqlite_master
       WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND name <> ? LIMIT 1`,
    )
    .get(META_TABLE)
  return row !== undefined
}

/**
 * Answers where the copy lies. Starts that don't get through find the same data each time: one copy of it is enough,
 * or a few of them would push out those from before earlier updates. So would an interrupted one.
 */
function backUp(database: DatabaseSync, folder: string, name: string): string {
  const unfinished = join(folder, 'unfinished')
  mkdirSync(folder, { recursive: true })
  rmSync(unfinished, { force: true })
  database.prepare('VACUUM INTO ?').run(unfinished)
  const newest = backupsIn(folder).at(-1)
  if (newest && holdSameBytes(unfinished, newest)) {
    rmSync(unfinished)
    return newest
  }
  const path = join(folder, name)
  renameSync(unfinished, path)
  for (const old of backupsIn(folder).slice(0, -DB_BACKUPS_KEPT)) rmSync(old, { force: true })
  return path
}

/** The oldest first: the time in front of each name makes alphabetical order the order of age. */
function backupsIn(folder: string): string[] {
  const names = readdirSync(folder).filter((name) => name.endsWith('.db'))
  return names.toSorted().map((name) => join(folder, name))
}

/** Reads piece by piece: the data of some years is larger than what should lie in memory at a start. */
function holdSameBytes(one: string, other: string): boolean {
  if (statSync(one).size !== statSync(other).size) return false
  const files = [openSync(one, 'r'), openSync(other, 'r')]
  try {
    for (;;) {
      const [left, right] = files.map((file) => {
        const piece = Buffer.alloc(1024 * 1024)
        return piece.subarray(0, readSync(file, piece))
      })
      if (!left || !right?.equals(left)) return false
      if (left.length === 0) return true
    }
  } finally {
    files.forEach(closeSync)
  }
}
