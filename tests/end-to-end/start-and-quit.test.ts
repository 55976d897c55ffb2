/*
 * Starts the whole studio on a data folder prepared for each case, and judges it by its exit code,
 * the dialogs it raised and what its database holds afterwards. Answers to dialogs are queued in
 * advance. Two tests also open the studio's database from this process, to add an image that
 * counts as still being made and so provoke the question on quitting.
 */
import assert from 'node:assert/strict'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { test } from 'node:test'
import type { Page } from 'playwright-core'
import { setAppEnvironment } from '#desktop/app.ts'
import { WITHOUT_DIALOGS } from '#desktop/testing.ts'
import { closeDatabase, getDatabase } from '#main/core/database/database.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import { openStudioWindow, privateFolder, startStudio } from './support/studio-window.ts'

/** Data as another version would have left it. */
function leaveData(folder: string, sql: string): void {
  // SQLite creates the file if there is none, so the studio finds a database with exactly these
  // tables and rows.
  const database = new DatabaseSync(join(folder, 'vellumtide.db'))
  database.exec(sql)
  database.close()
}

const OPENED_BY_99 = `CREATE TABLE _app_meta (key TEXT PRIMARY KEY NOT NULL, value TEXT NOT NULL);
  INSERT INTO _app_meta VALUES ('last_app_version', '99.0.0');
  CREATE TABLE anything (id)`

/**
 * Undefined means that the table exists without a version in it; if the table itself were missing,
 * `prepare` would throw.
 */
function lastVersion(folder: string): unknown {
  const database = new DatabaseSync(join(folder, 'vellumtide.db'), { readOnly: true })
  const row = database.prepare("SELECT value FROM _app_meta WHERE key = 'last_app_version'").get()
  database.close()
  return row?.['value']
}

test('data of a newer version is copied aside and opened only when the user wants it', async () => {
  const dataFolder = privateFolder()
  leaveData(dataFolder, OPENED_BY_99)
  // No answer is given, and the start ends with code 0: the version stays as it was, but the copy
  // is made all the same.
  const declined = startStudio({ dataFolder })
  assert.equal(await declined.ended, 0)
  assert.match(String(declined.dialogs()[0]?.['message']), /last opened by Lunet 99\.0\.0/)
  assert.equal(lastVersion(dataFolder), '99.0.0')
  assert.equal(readdirSync(join(dataFolder, 'db-backups')).length, 1)
  // Otherwise it would be in the next start's way.
  assert.equal(readdirSync(join(dataFolder, 'browser')).includes('SingletonLock'), false)

  const opened = await openStudioWindow({ dataFolder, answers: ['Open anyway'] })
  await opened.close()
  assert.notEqual(lastVersion(dataFolder), '99.0.0')
})

/** The window can be gone before the key is up again. */
async function pressAndGo(page: Page, key: string): Promise<void> {
  // An error that says anything else doesn't match and still fails the test.
  await page.keyboard.press(key).catch((error: unknown) => assert.match(String(error), /has been closed/))
}

test('where the system has no dialogs, the studio asks in windows of its own', async (context) => {
  const dataFolder = privateFolder()
  leaveData(dataFolder, OPENED_BY_99)
  const studio = startStudio({ dataFolder, answers: Array(4).fill(WITHOUT_DIALOGS) })
  context.after(() => studio.close())
  const downgrade = await studio.findPage('window/question')
  await downgrade.locator('window-question').waitFor({ state: 'attached' })
  // Steps back from the button that has the focus at first to the one that opens the data, as the
  // window found below shows.
  await downgrade.keyboard.press('Shift+Tab')
  await pressAndGo(downgrade, 'Enter')
  const page = await studio.findPage('index.html')
  await page.locator('#app > *').first().waitFor({ state: 'attached' })

  // Points this process at the studio's own data folder, so that the row below lands in the
  // database the running studio reads.
  setAppEnvironment({ userData: dataFolder, version: '1.0.0', packaged: true })
  context.after(closeDatabase)
  insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: 'a lamp' })
  // Enter alone takes the first button, which keeps the studio running, so the second round finds
  // its window again. Tab moves on to the other button, and Enter then quits with code 0.
  for (const decision of ['Enter', 'Tab'] as const) {
    await (await studio.findPage('index.html')).close()
    const question = await studio.findPage('window/question')
    await question.locator('window-question').waitFor({ state: 'attached' })
    if (decision === 'Tab') await question.keyboard.press('Tab')
    await pressAndGo(question, 'Enter')
  }
  assert.equal(await studio.ended, 0)
})

test('a migration that fails ends the start with its reason, and changes nothing', async () => {
  const dataFolder = privateFolder()
  // SQLite keeps tables and indexes under one set of names, so an index called favorites stands in
  // the way of a table of that name.
  leaveData(dataFolder, 'CREATE TABLE other (id); CREATE INDEX favorites ON other (id)')
  const studio = startStudio({ dataFolder, answers: ['Open data folder'] })
  assert.equal(await studio.ended, 1)
  const [dialog] = studio.dialogs()
  assert.equal(dialog?.['message'], 'Lunet could not start.')
  assert.match(
    String(dialog?.['detail']),
    /^there is already an index named.+\n\nYour images and data are untouched\. Copies .+db-backups\.$/,
  )
  assert.deepEqual(studio.openings(), [{ open: dataFolder }])
  assert.equal(lastVersion(dataFolder), undefined)
})

test('of a damaged database only those copies are named that there are', async () => {
  const dataFolder = privateFolder()
  writeFileSync(join(dataFolder, 'vellumtide.db'), 'not a database '.repeat(1000))
  const studio = startStudio({ dataFolder })
  assert.equal(await studio.ended, 1)
  const detail = studio.dialogs()[0]?.['detail']
  // Compared in full, because the text must not mention copies as the failed migration's does: no
  // copy exists of this file.
  assert.equal(detail, "The file with Lunet's data is damaged. Your images are untouched.")
})

test('a start that fails before anything is there tells why as well', async (context) => {
  const file = join(privateFolder(), 'file')
  writeFileSync(file, '')
  // The folder would have to lie inside a plain file, so it cannot be created, and the dialog has
  // to appear without any data folder.
  const studio = startStudio({ variables: { LUNET_DATA_FOLDER: join(file, 'data') } })
  context.after(() => studio.close())
  assert.equal(await studio.ended, 1)
  assert.match(String(studio.dialogs()[0]?.['detail']), /^ENOTDIR/)
})

test('quitting while images are made asks first; images cut off by it are settled later', async (context) => {
  const dataFolder = privateFolder()
  const studio = await openStudioWindow({ dataFolder })
  context.after(() => studio.close())
  setAppEnvironment({ userData: dataFolder, version: '1.0.0', packaged: true })
  const id = insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: 'a lamp' })
  const statusOf = (): unknown =>
    getDatabase().prepare('SELECT status FROM generated_images WHERE id = ?').get(id)?.['status']
  context.after(closeDatabase)

  // Used in this order: the first close is taken back and a window returns, the second ends the
  // studio, which makes two dialogs in all.
  studio.answerDialogs('Keep working', 'Quit anyway')
  await studio.page.close()
  const page = await studio.findPage()
  assert.equal(studio.dialogs()[0]?.['message'], '1 image is still being generated.')
  await page.close()
  assert.equal(await studio.ended, 0)
  assert.equal(studio.dialogs().length, 2)
  // Quitting leaves the row as it was. Only the next start, which finds an image that nobody is
  // working on, turns it into unsettled.
  assert.equal(statusOf(), 'processing')

  const next = await openStudioWindow({ dataFolder })
  context.after(() => next.close())
  assert.equal(statusOf(), 'unsettled')
})
