/*
 * Runs the launch, migration and transaction code against a real SQLite database that a test
 * studio opens as version 1.4.2. A migration run leaves the studio's version in the database, and
 * preparing a launch compares that with the starting version to decide on a copy and to detect a
 * downgrade. Tests therefore migrate first and only then prepare a launch with another version.
 * The remaining tests cover nested and failing transactions, adding columns and comparing
 * versions. A fresh studio replaces the previous one before each test, so no data carries over.
 */
import assert from 'node:assert/strict'
import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import {
  compareVersions,
  databaseBackupDir,
  initDatabase,
  prepareDatabaseForLaunch,
  runMigrations,
} from '#main/core/database/database-launch.ts'
import { addMissingColumns, closeDatabase, getDatabase, inTransaction } from '#main/core/database/database.ts'
import { getSetting, migrateAppSettings, setSetting } from '#main/core/database/settings.ts'
import { openTestStudio } from '../../../support/studio.ts'

let studio = openTestStudio('1.4.2')
beforeEach(() => {
  studio.close()
  studio = openTestStudio('1.4.2')
})
// The closure reads the variable when it runs, so it closes the studio opened last rather than the
// first one.
after(() => studio.close())

test('an update copies the data aside first and keeps the three newest copies', () => {
  assert.deepEqual(initDatabase(), { previousVersion: null, backupPath: null, downgrade: false })
  runMigrations(migrateAppSettings)
  setSetting('kept', 'yes')
  mkdirSync(databaseBackupDir())
  // With the new copy there are five dated ones, of which 2020-01-03, 2020-01-04 and the new one
  // remain.
  for (const day of [1, 2, 3, 4]) writeFileSync(join(databaseBackupDir(), `2020-01-0${day}-from-1.db`), '')
  writeFileSync(join(databaseBackupDir(), 'notes.txt'), '')
  // An interrupted copy is cleared away, while a foreign file such as notes.txt is neither counted
  // nor deleted.
  writeFileSync(join(databaseBackupDir(), 'unfinished'), 'half of a copy that was interrupted')

  // A fixed time makes the file name predictable: the colons and the dot of the ISO form become
  // dashes in it.
  const now = new Date('2026-12-23T19:17:18.123Z')
  const launch = prepareDatabaseForLaunch(getDatabase(), '1.5.0', databaseBackupDir(), now)

  const name = '2026-12-23T19-17-18-123Z-from-1.4.2.db'
  assert.deepEqual(launch, {
    previousVersion: '1.4.2',
    backupPath: join(databaseBackupDir(), name),
    downgrade: false,
  })
  assert.deepEqual(readdirSync(databaseBackupDir()).toSorted(), [
    '2020-01-03-from-1.db',
    '2020-01-04-from-1.db',
    name,
    'notes.txt',
  ])
})

test('starts that fail leave one copy, and those from before earlier updates stay', () => {
  runMigrations(migrateAppSettings)
  mkdirSync(databaseBackupDir())
  for (const day of [1, 2]) writeFileSync(join(databaseBackupDir(), `2020-01-0${day}-from-1.db`), '')
  const launchAt = (time: string) =>
    prepareDatabaseForLaunch(getDatabase(), '1.5.0', databaseBackupDir(), new Date(`2026-12-23T${time}Z`))
  const copy = join(databaseBackupDir(), '2026-12-23T08-00-00-000Z-from-1.4.2.db')
  // No migration runs in between, so the stored version stays 1.4.2 and the data is unchanged. The
  // later attempts return the 08:00 copy instead of making their own, which would push out the
  // older ones.
  for (const time of ['08:00', '09:00', '10:00']) assert.equal(launchAt(time).backupPath, copy)
  assert.equal(readdirSync(databaseBackupDir()).length, 3)
  // Once the data differs from the copy, that copy no longer covers it and the next attempt has to
  // make another.
  setSetting('made', 'since')
  assert.notEqual(launchAt('11:00').backupPath, copy)
})

test('a copy that is put in the place of the database stays whole, whatever a killed run has left beside it', () => {
  const path = join(studio.userData, 'vellumtide.db')
  migrateAppSettings()
  const write = (value: string) =>
    inTransaction(() => {
      // 500 rows of 150 characters each spread over many pages, so replaying a foreign log would
      // visibly mix old and new content.
      for (let index = 0; index < 500; index += 1) setSetting(`${value} ${index}`, value.repeat(50))
    })
  write('old')
  const copy = join(studio.userData, 'copy.db')
  // VACUUM INTO writes a complete database into one file that needs no log beside it.
  getDatabase().prepare('VACUUM INTO ?').run(copy)
  closeDatabase()
  write('new')
  // As a kill would leave it.
  const log = readFileSync(`${path}-wal`)
  closeDatabase()
  copyFileSync(copy, path)
  // The log now belongs to the replaced database. If its frames were applied to the copy, the new
  // rows would appear or the pages would no longer fit together.
  writeFileSync(`${path}-wal`, log)

  assert.equal(getSetting('old 499'), 'old'.repeat(50))
  assert.equal(getSetting('new 0'), null)
  assert.equal(getDatabase().prepare('PRAGMA integrity_check').get()?.['integrity_check'], 'ok')
})

test('an older version opening newer data is told so, data without a version is only copied', () => {
  runMigrations(migrateAppSettings)
  assert.equal(prepareDatabaseForLaunch(getDatabase(), '1.4.1', databaseBackupDir()).downgrade, true)
  // Without the stored version there is nothing to compare with, so even 0.1.0 is no downgrade,
  // and the copy is named after an unknown version.
  getDatabase().exec('DELETE FROM _app_meta')
  const unknown = prepareDatabaseForLaunch(getDatabase(), '0.1.0', databaseBackupDir())
  assert.equal(unknown.downgrade, false)
  assert.match(unknown.backupPath ?? '', /-from-unknown\.db$/)
})

test('a migration that fails leaves no table and no version behind', () => {
  const failing = () => {
    migrateAppSettings()
    // The inner transaction finishes without error before the throw, so this shows that its writes
    // still depend on the migration run around it.
    inTransaction(() => setSetting('half', 'done'))
    throw new Error('broken')
  }
  assert.throws(() => runMigrations(failing), /broken/)
  assert.equal(
    getDatabase().prepare("SELECT count(*) AS n FROM sqlite_master WHERE type = 'table'").get()?.['n'],
    0,
  )
})

test('a failing inner transaction undoes only its own writes', () => {
  migrateAppSettings()
  inTransaction(() => {
    setSetting('outer', 'kept')
    // The error is caught inside the outer transaction, which therefore goes on to commit its own
    // write.
    assert.throws(() =>
      inTransaction(() => {
        setSetting('inner', 'lost')
        throw new Error('inner')
      }),
    )
  })
  assert.equal(getSetting('outer'), 'kept')
  assert.equal(getSetting('inner'), null)
})

test('a transaction that cannot be committed leaves the way free for the next', () => {
  migrateAppSettings()
  // A deferred foreign key is checked at commit, so the insert itself succeeds and the commit
  // fails. SQLite leaves such a transaction open, and without a rollback the next one could not
  // start cleanly.
  getDatabase().exec(
    'CREATE TABLE child (id INTEGER REFERENCES parent (id) DEFERRABLE INITIALLY DEFERRED); CREATE TABLE parent (id INTEGER PRIMARY KEY)',
  )
  assert.throws(() => inTransaction(() => getDatabase().exec('INSERT INTO child VALUES (1)')), /FOREIGN KEY/)
  inTransaction(() => setSetting('next', 'kept'))
  assert.equal(getSetting('next'), 'kept')
})

test('columns are added once', () => {
  getDatabase().exec('CREATE TABLE sample (id INTEGER)')
  // SQLite refuses to add a column that exists, so the second run passes only if present columns
  // are skipped, as id is in both runs.
  for (let run = 0; run < 2; run += 1)
    addMissingColumns('sample', { id: 'INTEGER', note: "TEXT DEFAULT 'x'" })
  const columns = getDatabase().prepare('PRAGMA table_info(sample)').all()
  assert.deepEqual(
    columns.map((column) => column['name']),
    ['id', 'note'],
  )
})

test('versions compare by their numbers', () => {
  // As text, 1.10.0 would sort before 1.9.9. A missing part counts as 0, a suffix such as -beta.3
  // is ignored, and a part that is no number ranks below 1.
  const cases: [string, string, number][] = [
    ['1.10.0', '1.9.9', 1],
    ['1.2', '1.2.0', 0],
    ['2.0.0-beta.3', '2.0.0', 0],
    ['1.x', '1.1', -1],
  ]
  for (const [a, b, sign] of cases) assert.equal(Math.sign(compareVersions(a, b)), sign, `${a} ${b}`)
})
