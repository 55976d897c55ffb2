/*
 * Checks that disk and database failures reach people as plain sentences, and that running work
 * can still report its outcome after a full disk. The shortage is simulated by a page limit on the
 * shared connection, which a test sets and must lift again for those that follow.
 */
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { after, test } from 'node:test'
import { userDataPath } from '#desktop/app.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { getSetting, migrateAppSettings, setSetting } from '#main/core/database/settings.ts'
import { errorText } from '#main/core/error-text.ts'
import { createRunningWork } from '#main/core/running-work.ts'
import { failureSentence } from '#shared/failures.ts'
import { openTestStudio } from '../../support/studio.ts'
import { until } from '../../support/until.ts'

after(openTestStudio().close)
migrateAppSettings()

const FULL = 'There is no space left on the disk. Make some room, then try again.'

test('people read what is wrong with a disk, not the codes of the system', () => {
  const systemError = (code: string) => Object.assign(new Error(`${code}: its own words, write`), { code })
  assert.equal(errorText(systemError('ENOSPC')), FULL)
  assert.match(errorText(systemError('EROFS')), /read-only/)
  assert.match(errorText(systemError('EACCES')), /no permission/)
  assert.equal(errorText(new Error('Choose a name.')), 'Choose a name.')
  // Only an Error has a text to show; anything else thrown gives an empty one.
  assert.equal(errorText('a thrown text'), '')
  fillDatabase()
  try {
    // 100,000 characters do not fit into the existing pages, so the write has to grow the file and
    // fails.
    setSetting('note', 'x'.repeat(100_000))
    // If the write succeeded, this error would land in the catch below and fail the comparison
    // there.
    assert.fail('It had room.')
  } catch (error) {
    assert.equal(errorText(error), FULL)
  }
  emptyDisk()
})

test('people read that another program holds the database', () => {
  const other = new DatabaseSync(join(userDataPath(), 'vellumtide.db'))
  // An immediate transaction takes the write lock at once, and a busy timeout of 0 makes the
  // studio's own write fail without waiting for it.
  other.exec('BEGIN IMMEDIATE')
  getDatabase().exec('PRAGMA busy_timeout = 0')
  try {
    setSetting('note', 'short')
    assert.fail('It was free.')
  } catch (error) {
    assert.equal(errorText(error), failureSentence('errors.disk.busy'))
  }
  other.close()
})

test('work that fails while the disk is full is told about as soon as there is room', async (t) => {
  t.mock.method(console, 'error', () => {})
  const works = createRunningWork('test', 'It failed.')
  fillDatabase()
  works.start(
    'one',
    () => Promise.reject(new Error('No answer.')),
    (message) => setSetting('outcome', message.padEnd(100_000)),
  )
  await new Promise((resolve) => {
    setTimeout(resolve, 50)
  })
  // The work counts as running until its outcome is stored, although its promise was rejected long
  // before.
  assert.deepEqual([works.isRunning('one'), getSetting('outcome')], [true, null])
  emptyDisk()
  await until(() => !works.isRunning('one'))
  assert.equal(getSetting('outcome')?.trim(), 'No answer.')
})

/** SQLite fails then as it does on a full disk. */
function fillDatabase(): void {
  // SQLite does not lower the limit below the current size, so existing data stays readable and
  // only growth is refused.
  getDatabase().exec('PRAGMA max_page_count = 1')
}

function emptyDisk(): void {
  getDatabase().exec('PRAGMA max_page_count = 1000000')
}
