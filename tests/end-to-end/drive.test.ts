import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { answerConsent, FOLDER_TYPE, MIRA } from '#stand-ins/google.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
const { google } = services
/**
 * Replaced after a restart, so a page taken from it earlier must not be used beyond that point.
 */
let studio = await open()

const UPLOAD = 'POST /upload/drive/v3/files'

/**
 * Goes over the bridge and not through the prompt, so it works from whichever page is open. The
 * time makes each prompt different. It returns once the work has started, so callers wait for the
 * picture themselves.
 */
async function makePicture(): Promise<void> {
  const started = await studio.page.evaluate(() =>
    window.appBridge.startGenerationBatch({
      prompt: `A vase, number ${performance.now()}`,
      modelId: 'google/gemini-3.1-flash-image',
      aspectRatio: '1:1',
    }),
  )
  assert.ok(started.ok)
}

async function openSyncSettings(): Promise<void> {
  await studio.page.evaluate(() => (location.hash = '#/settings?tab=integrations'))
  await studio.page.getByRole('button', { name: 'Sync settings' }).click()
}

/**
 * A failed answer counts as none, so whoever polls simply asks again.
 */
async function finishedPictures(): Promise<number> {
  const answer = await studio.page.evaluate(() => window.appBridge.listGenerations({}))
  return answer.ok ? answer.images.filter(({ status }) => status === 'completed').length : 0
}

/**
 * Folders are files too in Drive, so they are taken out before counting.
 */
const pictures = () => [...google.drive.files.values()].filter(({ mimeType }) => mimeType !== FOLDER_TYPE)

test('once connected, a new picture lands in the drive and is marked in the library', async () => {
  const { page } = studio
  await page.evaluate(() => (location.hash = '#/settings?tab=integrations'))
  await page.getByRole('button', { name: 'Connect Google Drive' }).click()
  await until(() => studio.openings().length === 1)
  const tab = await answerConsent(String(studio.openings()[0]?.['open']))
  assert.match(await tab.text(), /Google Drive connected\. You can close this tab\./)
  await page.getByText(MIRA.email).waitFor()

  await makePicture()
  await until(() => pictures().length === 1)
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('img', { name: 'In Google Drive' }).waitFor()

  await page.evaluate(() => (location.hash = '#/settings?tab=integrations'))
  await page.getByRole('button', { name: 'Open in Drive' }).click()
  await until(() => studio.openings().length === 2)
  const folder = await (await fetch(String(studio.openings()[1]?.['open']))).text()
  // The class matches any character, line breaks included, so the picture may stand anywhere after
  // the folder's name.
  assert.match(folder, new RegExp(`Corvane[^]*${pictures()[0]?.name}`))
})

test('a studio that is killed before it hears of its upload doesn’t send the file again', async () => {
  let hasArrived = false
  // The drive stores the file, but its answer never comes. That is the moment in which the upload
  // is done and the studio doesn't know it yet.
  google.answerOnce(UPLOAD, (request) => {
    google.serve(request)
    hasArrived = true
    return new Promise(() => {})
  })
  await makePicture()
  await until(() => hasArrived)
  // This signal leaves the process no chance to write anything down. Its end is awaited before
  // another studio opens in its place.
  studio.process.kill('SIGKILL')
  await studio.ended
  studio = await open()
  const { page } = studio
  await page.getByRole('link', { name: 'Library' }).click()
  await until(async () => (await page.getByRole('img', { name: 'In Google Drive' }).count()) === 2)
  // One picture from the first test and this one. A second upload of the same file would make it
  // three.
  assert.equal(pictures().length, 2)
})

test('people name the folder, choose what goes there by itself, and send a single file themselves', async () => {
  const { page } = studio
  await openSyncSettings()
  const name = page.getByRole('textbox', { name: 'Folder name' })
  await name.fill('Studio')
  await name.press('Enter')
  await until(() => [...google.drive.files.values()].some((file) => file.name === 'Studio'))
  const generations = page.getByRole('checkbox', { name: 'Generations' })
  // Switched off, so the next picture stays in the library until someone sends it.
  await generations.click()

  const before = pictures().length
  await makePicture()
  // All the pictures finished so far are in the drive, so its count is also the number to start
  // from here.
  await until(async () => (await finishedPictures()) === before + 1)
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('button', { name: 'Sync' }).click()
  await until(
    async () => (await page.getByRole('img', { name: 'In Google Drive', exact: true }).count()) === 3,
  )
  assert.equal(pictures().length, before + 1)

  await openSyncSettings()
  // Switched on again, since the later tests expect new pictures to go by themselves. The settings
  // stay open, and the next test types into their field.
  await generations.click()
})

test('a folder name that was being typed when the window closed counts once its field is there again', async () => {
  await studio.page.getByRole('textbox', { name: 'Folder name' }).fill('Atelier')
  // Closing this way lets the page run its handlers for leaving. The name was typed without Enter,
  // so it has not been confirmed.
  await studio.page.close({ runBeforeUnload: true })
  await studio.ended
  studio = await open()
  // The field has to be shown again for the name to count, so opening the settings is a part of
  // what is tested.
  await openSyncSettings()
  await until(() => [...google.drive.files.values()].some((file) => file.name === 'Atelier'))
})

test('people hear once that their drive is full, and a retry sends what waits', async () => {
  const { page } = studio
  const before = pictures().length
  // With no room left, the uploads are turned down while the pictures themselves are still made.
  google.drive.setRoom(0)
  for (let index = 0; index < 3; index += 1) await makePicture()
  await until(async () => {
    const answer = await page.evaluate(() => window.appBridge.getDriveStatus())
    return answer.ok && answer.status.counts.failed === 3
  })
  // There is only one of it, or the click would fail.
  await page.getByRole('button', { name: 'Open Library' }).click()
  await until(async () => (await page.getByRole('img', { name: 'Not synced' }).count()) === 3)

  // Room for 15 GiB again. The retry has to bring over all three, without a picture being made
  // anew.
  google.drive.setRoom(15 * 1024 ** 3)
  await openSyncSettings()
  await page.getByRole('button', { name: 'Retry failed' }).click()
  await until(() => pictures().length === before + 3)
})

test('people hear once that they have to sign in again, and can disconnect', async () => {
  const { page } = studio
  const before = pictures().length
  // The settings are still open from the last test, and setting the same hash again would not
  // navigate. Leaving for the library first makes them open afresh.
  await page.getByRole('link', { name: 'Library' }).click()
  await openSyncSettings()
  const generations = page.getByRole('checkbox', { name: 'Generations' })
  // One picture is made while nothing goes by itself, so there is one left to send by hand once
  // the access has ended.
  await generations.click()
  await makePicture()
  await until(async () => (await finishedPictures()) === before + 1)
  await generations.click()
  await page.getByRole('link', { name: 'Library' }).click()
  google.endAccess(MIRA)
  await makePicture()
  await makePicture()
  await until(async () => {
    const answer = await page.evaluate(() => window.appBridge.getDriveStatus())
    // The two new pictures have to wait, not fail: they can still go once someone has signed in
    // again.
    return answer.ok && answer.status.counts.pending === 2
  })
  // Whoever sends one by hand hears what it waits for.
  await page.getByRole('button', { name: 'Sync', exact: true }).click()
  await page.getByText('Reconnect Google Drive first.').first().waitFor()
  // There is only one of it, or the click would fail.
  await page.getByRole('button', { name: 'Reconnect' }).click()
  await page.getByRole('button', { name: 'Disconnect' }).click()
  // The first button asks, and the one in the dialog confirms.
  await page.getByRole('dialog').getByRole('button', { name: 'Disconnect' }).click()
  await page.getByRole('button', { name: 'Connect Google Drive' }).waitFor()
  // None of the three pictures made here may have reached the drive.
  assert.equal(pictures().length, before)
})
