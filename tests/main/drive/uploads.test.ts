import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { setOnlineCheck } from '#desktop/network.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { getAccountSummary } from '#main/drive/drive-account.ts'
import { disconnectDrive, retryFailedDriveUploads, setDriveFolderName } from '#main/drive/drive-connection.ts'
import { getDriveStatus } from '#main/drive/drive-status.ts'
import { forgetLostFolders, lookAfterFolders } from '#main/drive/drive-folders.ts'
import { renewInDrive } from '#main/drive/drive-on-demand.ts'
import { enqueueDriveUploadForGeneratedFile } from '#main/drive/queue-files.ts'
import { getDriveItemStatuses, syncDriveFile, verifyDriveFile } from '#main/drive/single-files.ts'
import { countUploads, insertUpload, requeueInterruptedDriveUploads } from '#main/drive/upload-queue.ts'
import {
  driveBackoffMs,
  driveOfflineDelayMs,
  endOfflinePause,
  startDriveWorker,
} from '#main/drive/upload-worker.ts'
import { markGenerationFileDeletedByFileName } from '#main/generation/generation-board.ts'
import { recolorLogoFile, setRecolouredLogoHook } from '#main/media/logo-recolouring.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import type { Answering } from '#stand-ins/stand-in.ts'
import { driveRefusal, FOLDER_TYPE, JONAS, MIRA } from '#stand-ins/google.ts'
import { makePicture, openDriveStudio, signIn } from '../../support/drive.ts'
import { until } from '../../support/until.ts'

const { google, events, close } = await openDriveStudio()
after(close)

const LARGE = 20 * 1024 ** 2

beforeEach(async () => {
  // Disconnecting comes first, so that no upload works on rows while they are deleted. The
  // requests and events are emptied last, because the sign-in makes some of its own that tests
  // would otherwise count.
  await disconnectDrive()
  getDatabase().exec('DELETE FROM drive_uploads; DELETE FROM drive_folders; DELETE FROM generated_images')
  google.drive.files.clear()
  await signIn()
  google.requests.length = 0
  events.length = 0
})

function send(fileName: string, content: Uint8Array | string = fileName, brandIds: string[] = []): void {
  enqueueDriveUploadForGeneratedFile(makePicture(fileName, content, brandIds), fileName)
}

function inDrive(fileName: string) {
  // Drive allows several files with one name, so this returns them all, whoever owns them and
  // whatever folder they lie in. A length above 1 reveals a file that was sent twice.
  return [...google.drive.files.values()].filter(({ name }) => name === fileName)
}

function rowOf(fileName: string) {
  return getDatabase().prepare('SELECT * FROM drive_uploads WHERE file_name = ?').get(fileName)
}

/** Ends every wait for the next attempt. */
function becomeImpatient(): void {
  // A next_attempt_at of 0 lies in the past by any clock. The worker is started afterwards because
  // it may have gone to rest until the old time.
  getDatabase().exec('UPDATE drive_uploads SET next_attempt_at = 0')
  startDriveWorker()
}

async function sent(...fileNames: string[]): Promise<void> {
  await until(() => {
    // Rows are hurried only once an attempt has failed; at zero attempts the worker must come by
    // itself. A failed row is not revived, so waiting for one never succeeds.
    if (fileNames.some((name) => rowOf(name)?.['attempts'] !== 0)) becomeImpatient()
    return fileNames.every((name) => rowOf(name)?.['status'] === 'done')
  })
}

test('new files of every kind that is switched on arrive whole, in one folder, and once', async () => {
  const picture = randomBytes(300_000)
  // Five MiB is the largest size here that still goes in one request. The 20 MiB file travels in
  // pieces of 8, 8 and 4, and the list of PUT requests at the end holds no others.
  const exactlyFive = randomBytes(5 * 1024 ** 2)
  const large = randomBytes(LARGE)
  setSetting('gdrive.upload.upscales', '0')
  send('gen-1.png', picture)
  // The same file is queued twice on purpose and must arrive once. Of the others, 'upscale-1.png'
  // is switched off by the setting and 'ref-1.png' is a kind that isn't sent.
  send('gen-1.png', picture)
  send('cutout-1.png', exactlyFive)
  send('upscale-1.png')
  send('ref-1.png')
  send('brand-pattern-1.png', large)
  await sent('gen-1.png', 'cutout-1.png', 'brand-pattern-1.png')
  setSetting('gdrive.upload.upscales', '1')

  const files = [...google.drive.files.values()]
  const folders = files.filter(({ mimeType }) => mimeType === FOLDER_TYPE)
  assert.deepEqual(
    folders.map(({ name }) => name),
    ['Corvane'],
  )
  const found = files.filter(({ mimeType }) => mimeType === 'image/png')
  assert.deepEqual(found.map(({ name }) => name).toSorted(), [
    'brand-pattern-1.png',
    'cutout-1.png',
    'gen-1.png',
  ])
  for (const [name, content] of [
    ['gen-1.png', picture],
    ['cutout-1.png', exactlyFive],
    ['brand-pattern-1.png', large],
  ] as const) {
    const [file] = inDrive(name)
    assert.ok(content.equals(file?.content ?? new Uint8Array()), name)
    assert.deepEqual(file?.parents, [folders[0]?.id])
    // The id of the row is written into the file in the drive, which ties the two together even
    // where names repeat.
    assert.deepEqual(file?.appProperties, { corvaneId: rowOf(name)?.['id'] })
  }
  const pieces = google.requestsTo('PUT /upload/drive/v3/files').map(({ body }) => body.length / 1024 ** 2)
  assert.deepEqual(pieces, [8, 8, 4])
})

test('files of one brand get its folder, which is made once however many want it', async () => {
  setSetting('gdrive.folderLayout', 'brand')
  // The slash in the brand's name becomes a space in the folder's name, 'Salt Rye'.
  getDatabase().exec(`INSERT INTO brands (id, name, created_at, updated_at) VALUES ('b1', 'Salt/Rye', 0, 0)`)
  send('brand-a.png', 'a', ['b1'])
  send('brand-b.png', 'b', ['b1'])
  // A file with two brand ids goes into neither brand's folder but into the main one.
  send('gen-both.png', 'c', ['b1', 'b2'])
  await sent('brand-a.png', 'brand-b.png', 'gen-both.png')
  setSetting('gdrive.folderLayout', 'flat')
  const folderOf = (name: string) => google.drive.files.get(inDrive(name)[0]?.parents[0] ?? '')
  assert.equal(folderOf('brand-a.png')?.name, 'Salt Rye')
  // Both lookups give the same object from the map, so this compares the folders themselves and
  // not just their names.
  assert.equal(folderOf('brand-b.png'), folderOf('brand-a.png'))
  assert.equal(folderOf('gen-both.png')?.name, 'Corvane')
})

/** The drive does what it was asked, but its answer never arrives. */
const loseAnswer: Answering = (request) => {
  google.serve(request)
  return { hangUp: true }
}
const onlyHalfArrives: Answering = (request) => {
  // Half of the first 8 MiB piece is kept, so the sender has to go on at 4 MiB, where the drive
  // stands, and not at 8, where its own count would be.
  const half = request.body.subarray(0, 4 * 1024 ** 2)
  return google.serve({ ...request, body: half })
}

const troubles: { title: string; route: string; answers: Answering[]; size?: number }[] = [
  { title: 'a lost answer', route: 'POST /upload/drive/v3/files', answers: [loseAnswer] },
  { title: 'a broken connection', route: 'POST /upload/drive/v3/files', answers: [{ hangUp: true }] },
  { title: 'a busy drive', route: 'POST /upload/drive/v3/files', answers: [{ status: 503, body: '<html>' }] },
  {
    title: 'a limit on requests',
    route: 'GET /drive/v3/files/generateIds',
    answers: [driveRefusal(403, 'userRateLimitExceeded'), { status: 429 }],
  },
  {
    title: 'an id that is taken by something else',
    route: 'POST /upload/drive/v3/files',
    answers: [driveRefusal(409, 'fileIdInUse')],
  },
  { title: 'a token that has ended', route: 'POST /upload/drive/v3/files', answers: [{ status: 401 }] },
  { title: 'an unreadable answer', route: 'GET /drive/v3/files/generateIds', answers: [{ body: '<html>' }] },
  {
    title: 'a lost answer to the last piece',
    route: 'PUT /upload/drive/v3/files',
    answers: [(request) => google.serve(request), (request) => google.serve(request), loseAnswer],
    size: LARGE,
  },
  {
    title: 'a session that has expired',
    route: 'PUT /upload/drive/v3/files',
    answers: [(request) => google.serve(request), { status: 404 }],
    size: LARGE,
  },
  {
    title: 'a piece of which only half arrives',
    route: 'PUT /upload/drive/v3/files',
    answers: [onlyHalfArrives],
    size: LARGE,
  },
  {
    title: 'a session elsewhere',
    route: 'POST /upload/drive/v3/files',
    answers: [{ headers: { location: 'https://example.com/upload' }, body: '' }],
    size: LARGE,
  },
]

for (const { title, route, answers, size = 1000 } of troubles) {
  test(`a file arrives whole and once after ${title}`, async () => {
    const content = randomBytes(size)
    // The disturbances are laid out before the file is queued, since the worker may ask at once.
    for (const answer of answers) google.answerOnce(route, answer)
    send('gen-1.png', content)
    await sent('gen-1.png')
    const [file, ...others] = inDrive('gen-1.png')
    assert.ok(content.equals(file?.content ?? new Uint8Array()))
    assert.equal(others.length, 0)
    // After a lost answer the drive may already hold the file, so the row must name that one and
    // no second copy may exist.
    assert.equal(rowOf('gen-1.png')?.['drive_file_id'], file?.id)
  })
}

test('what the drive refuses for good is told once, and a retry begins anew', async () => {
  // Room for five bytes is less than the text needs. More waiting would not help, so the row fails
  // at once instead of using up its attempts.
  google.drive.setRoom(5)
  send('gen-1.png', 'too large for this drive')
  await until(() => rowOf('gen-1.png')?.['status'] === 'failed')
  assert.equal(rowOf('gen-1.png')?.['last_error'], 'storage_full')
  assert.deepEqual(events.at(-1), { type: 'failed', fileName: 'gen-1.png', code: 'storage_full' })
  google.drive.setRoom(15 * 1024 ** 3)
  assert.equal(retryFailedDriveUploads(), 1)
  await sent('gen-1.png')

  send('gen-2.png')
  // The picture goes in the same turn in which it was queued, before its upload can finish. The
  // retry further down still counts it and fails again; once the picture is marked as deleted, it
  // is neither retried nor counted.
  rmSync(join(getMediaDirectory(), 'gen-2.png'))
  await until(() => rowOf('gen-2.png')?.['status'] === 'failed')
  assert.equal(rowOf('gen-2.png')?.['last_error'], 'file_missing')
  assert.equal(retryFailedDriveUploads(), 1)
  await until(() => rowOf('gen-2.png')?.['status'] === 'failed')
  markGenerationFileDeletedByFileName('gen-2.png')
  assert.deepEqual([retryFailedDriveUploads(), countUploads().failed], [0, 0])
})

test('a picture that people delete while it waits doesn’t count as not sent', async () => {
  send('gen-1.png')
  rmSync(join(getMediaDirectory(), 'gen-1.png'))
  markGenerationFileDeletedByFileName('gen-1.png')
  events.length = 0
  // The row is removed, not marked as failed, which is why neither the count nor an event tells of
  // it.
  await until(() => rowOf('gen-1.png') === undefined)
  assert.deepEqual([countUploads().failed, events], [0, []])
})

test('the eighth failure in a row is the last', async () => {
  // This answer stays in force until google.serve is put back below; without that, uploads in
  // later tests would fail too.
  google.answer('POST /upload/drive/v3/files', { status: 500 })
  send('gen-1.png')
  await until(() => {
    // Only a pending row is made due. One that is being sent is left alone, so each attempt makes
    // one request, and eight attempts match eight requests.
    if (rowOf('gen-1.png')?.['status'] === 'pending') becomeImpatient()
    return rowOf('gen-1.png')?.['status'] === 'failed'
  })
  google.answer('POST /upload/drive/v3/files', google.serve)
  assert.equal(rowOf('gen-1.png')?.['attempts'], 8)
  assert.equal(google.requestsTo('POST /upload/drive/v3/files').length, 8)
})

test('waits grow to half an hour after failures, and to five minutes without a network', () => {
  // Attempts count from 1, so index 0 stands for the first failure and half a minute. The wait
  // doubles up to 16 and stops at 30 instead of 32. Each may be off by a fifth: the first lies
  // between 24 and 36 seconds.
  for (const [index, minutes] of [0.5, 1, 2, 4, 8, 16, 30].entries()) {
    const pause = driveBackoffMs(index + 1) / 60_000
    assert.ok(Math.abs(pause / minutes - 1) <= 0.2, `${pause} is about ${minutes}`)
  }
  // Offline waits count from 0: 30 seconds, doubled up to 240, then 300 where doubling would give
  // 480.
  assert.deepEqual([0, 1, 2, 3, 4, 9].map(driveOfflineDelayMs), [30e3, 60e3, 120e3, 240e3, 300e3, 300e3])
})

test('a folder that was thrown away is made anew for the next file', async () => {
  send('gen-1.png')
  await sent('gen-1.png')
  const folder = google.drive.files.get(inDrive('gen-1.png')[0]?.parents[0] ?? '')
  assert.ok(folder)
  folder.trashed = true
  // Somebody looks for it at the same time, and gets a late answer.
  const { promise: later, resolve: answer } = Promise.withResolvers<void>()
  // This look at the old folder is answered only after 'gen-2.png' has a new one. The late news
  // that the old folder is gone must not make the studio forget the new folder, so 'gen-3.png' has
  // to land beside 'gen-2.png'.
  google.answerOnce('GET /drive/v3/files/*', (request) => later.then(() => google.serve(request)))
  const looked = forgetLostFolders(getAccountSummary()?.accountSub ?? '')
  send('gen-2.png')
  await sent('gen-2.png')
  answer()
  await looked
  send('gen-3.png')
  await sent('gen-3.png')
  const [second, third] = ['gen-2.png', 'gen-3.png'].map((name) => inDrive(name)[0]?.parents[0])
  assert.notEqual(second, folder.id)
  assert.equal(third, second)
})

test('what lay in a folder that was thrown away is no longer in the drive, and goes up again once it is sent', async () => {
  const names = Array.from({ length: 200 }, (_, at) => `gen-${at}.png`)
  for (const name of names) send(name)
  await sent(...names)
  const statuses = () => names.map((name) => getDriveItemStatuses([name])[name])
  const folder = google.drive.files.get(inDrive('gen-0.png')[0]?.parents[0] ?? '') ?? assert.fail()
  folder.trashed = true
  // The look at the folders goes on in the background, so the test waits until no row counts as
  // done any more.
  lookAfterFolders()
  await until(() => countUploads().done === 0)
  assert.ok(statuses().every((item) => item?.status === null && item.eligible))
  assert.deepEqual(events.at(-1), { type: 'forgotten' })

  for (const name of names) assert.deepEqual(syncDriveFile(name), { ok: true, status: 'pending' })
  await sent(...names)
  // The old copies still lie in the folder in the trash, so only files with another parent are
  // counted, one for each name.
  const anew = names.map((name) => inDrive(name).filter(({ parents }) => parents[0] !== folder.id).length)
  assert.deepEqual(anew, Array(200).fill(1))
})

test('a folder whose answer gets lost is not made twice', async () => {
  google.answerOnce('POST /drive/v3/files', (request) => {
    google.serve(request)
    return { hangUp: true }
  })
  // The sign-in in beforeEach has already made a folder. The account, the stored folder and the
  // drive are cleared so that it has to be made again, this time with the answer lost.
  await disconnectDrive()
  getDatabase().exec('DELETE FROM drive_folders')
  google.drive.files.clear()
  await signIn()
  send('gen-1.png')
  await sent('gen-1.png')
  const folders = [...google.drive.files.values()].filter(({ mimeType }) => mimeType === FOLDER_TYPE)
  assert.deepEqual(
    folders.map(({ id }) => id),
    inDrive('gen-1.png')[0]?.parents,
  )
})

test('an upload that a wrong clock has put off for years is due at the next start, and when a file is sent', async () => {
  // The row is made pending and put 400 days into the future, as a clock that once ran ahead would
  // leave it.
  const putOff = () =>
    getDatabase()
      .prepare("UPDATE drive_uploads SET status = 'pending', next_attempt_at = ?")
      .run(Date.now() + 400 * 24 * 3_600_000)
  send('gen-1.png')
  await sent('gen-1.png')
  // Nothing here makes rows due by hand, so the upload can finish only if the way back itself
  // clears the far date. The row is put off again before the second way is tried.
  for (const comeBack of [requeueInterruptedDriveUploads, () => syncDriveFile('gen-1.png')]) {
    putOff()
    comeBack()
    startDriveWorker()
    await until(() => countUploads().done === 1)
  }
})

/** What keeps everything from getting through; each answers how to end it. */
const standstills: { title: string; begin: () => () => void }[] = [
  {
    title: 'the computer has no network',
    begin: () => {
      setOnlineCheck(() => false)
      google.answer('GET /drive/v3/files/generateIds', { hangUp: true })
      return () => {
        setOnlineCheck(() => true)
        google.answer('GET /drive/v3/files/generateIds', google.serve)
      }
    },
  },
  {
    title: 'the disk with the media folder is away',
    begin: () => {
      // The whole folder is moved, not a single file. A missing picture fails with 'file_missing',
      // but here the files are expected to wait until the folder is back.
      const folder = getMediaDirectory()
      setSetting('media_directory_mount', dirname(folder))
      renameSync(folder, `${folder}-away`)
      return () => renameSync(`${folder}-away`, folder)
    },
  },
]

for (const { title, begin } of standstills) {
  test(`while ${title}, files wait without a failure, and one at a time is tried`, async () => {
    const names = ['gen-1.png', 'gen-2.png', 'gen-3.png']
    // The pictures are made before the trouble begins, since one of the cases takes their folder
    // away.
    for (const name of names) makePicture(name, name)
    const end = begin()
    for (const fileName of names) {
      // The rows go straight into the queue, so the one start below finds all three waiting.
      insertUpload({ generationId: '', fileName, category: 'generations', folderScope: 'root' })
    }
    startDriveWorker()
    // An event shows that something was tried, and no running upload shows that the try is over.
    // From here on the pause holds, and a new start must cause no event.
    await until(() => events.length > 0 && countUploads().uploading === 0)
    events.length = 0
    startDriveWorker()
    await wait(50)
    assert.equal(events.length, 0, 'nothing is tried during the pause')
    assert.deepEqual(countUploads(), { pending: 3, uploading: 0, failed: 0, done: 0 })
    end()
    // The end of the trouble alone doesn't end the pause, which would go on for its full time.
    // Attempts are still 0 afterwards, so a standstill uses up none of the eight tries.
    endOfflinePause()
    startDriveWorker()
    await until(() => countUploads().done === 3)
    assert.ok(names.every((name) => rowOf(name)?.['attempts'] === 0))
  })
}

test('an upload that ends after a disconnect changes nothing, and the file isn’t sent twice later', async () => {
  const { promise: answered, resolve: answer } = Promise.withResolvers<void>()
  // The drive stores the file at once but holds back its answer, so the disconnect falls between
  // the two.
  google.answerOnce('POST /upload/drive/v3/files', async (request) => {
    const created = google.serve(request)
    await answered
    return created
  })
  send('gen-1.png')
  await until(() => inDrive('gen-1.png').length === 1)
  await disconnectDrive()
  events.length = 0
  answer()
  // Gives the late answer time to do harm: if it still reached the row or the events, the check
  // below would see it.
  await wait(50)
  const { status, last_error: code } = rowOf('gen-1.png') ?? {}
  assert.deepEqual([status, code, events], ['failed', 'disconnected', []])

  await signIn()
  retryFailedDriveUploads()
  await sent('gen-1.png')
  // The first copy did arrive, although the row says 'disconnected'. The retry has to recognise it
  // instead of sending a second one.
  assert.equal(inDrive('gen-1.png').length, 1)
})

test('a file that another account was to get goes to the new one as a whole', async () => {
  google.answerOnce('POST /upload/drive/v3/files', { status: 500 })
  send('gen-1.png')
  // One attempt has to fail under the first account, so that the row is no longer fresh when the
  // account changes. The 500 stored nothing, which leaves JONAS as the only owner.
  await until(() => rowOf('gen-1.png')?.['attempts'] === 1)
  await disconnectDrive()
  await signIn({ account: JONAS })
  retryFailedDriveUploads()
  await sent('gen-1.png')
  assert.deepEqual(
    inDrive('gen-1.png').map(({ owner }) => owner),
    [JONAS],
  )
})

test('what lies in the drive of an earlier account can be sent to the new one', async () => {
  send('gen-1.png')
  await sent('gen-1.png')
  await disconnectDrive()
  await signIn({ account: JONAS })
  // The row was done for MIRA, but a status counts for the connected account, so it is null here
  // and the file may be sent.
  assert.deepEqual(getDriveItemStatuses(['gen-1.png']), { 'gen-1.png': { status: null, eligible: true } })
  assert.deepEqual(await verifyDriveFile('gen-1.png'), { ok: true, status: null })
  assert.deepEqual(syncDriveFile('gen-1.png'), { ok: true, status: 'pending' })
  await sent('gen-1.png')
  assert.deepEqual(
    inDrive('gen-1.png').map(({ owner }) => owner),
    [MIRA, JONAS],
  )
  // Asking again for a file that this account already has answers 'done' and queues nothing.
  assert.deepEqual(syncDriveFile('gen-1.png'), { ok: true, status: 'done' })
})

test('a logo that is sent to another account takes its drawing along', async () => {
  makePicture('brand-logo-1.svg', '<svg/>')
  // Only the JPG is queued; the SVG of the same name lies beside it on disk and is taken along.
  // Sending the JPG to the next account must do the same.
  send('brand-logo-1.jpg')
  await sent('brand-logo-1.jpg', 'brand-logo-1.svg')
  await disconnectDrive()
  await signIn({ account: JONAS })
  assert.deepEqual(syncDriveFile('brand-logo-1.jpg'), { ok: true, status: 'pending' })
  await sent('brand-logo-1.jpg', 'brand-logo-1.svg')
  assert.deepEqual(
    inDrive('brand-logo-1.svg').map(({ owner }) => owner),
    [MIRA, JONAS],
  )
})

test('a logo that is recoloured after it was sent has its new colours in the drive, too', async () => {
  const name = 'brand-logo-1.svg'
  makePicture(name, '<svg xmlns="http://www.w3.org/2000/svg"><path d="M1 1h7v7z" fill="#000000"/></svg>')
  send('brand-logo-1.jpg')
  await sent(name)
  const recolour = (foreground: string) =>
    recolorLogoFile({ fileName: name, foreground, background: 'transparent' })
  const showInDrive = (color: string) =>
    until(() => inDrive(name).some(({ content }) => Buffer.from(content).includes(color)))
  // The hook links recolouring to the drive. It is set after the first upload, so the changes
  // counted at the end begin with the next colour.
  setRecolouredLogoHook(renewInDrive)
  await recolour('#14532d')
  await showInDrive('#14532d')
  await sent(name)

  // While one colour is on its way, the next is chosen.
  google.answerOnce('PATCH /upload/drive/v3/files/*', async (request) => {
    await recolour('#e2725b')
    return google.serve(request)
  })
  await recolour('#e9c46a')
  await showInDrive('#e2725b')
  await sent(name)

  await disconnectDrive()
  // Without an account the change can't be sent, so it has to be remembered until the next
  // sign-in.
  await recolour('#3b82f6')
  await signIn()
  await showInDrive('#3b82f6')
  await sent(name)
  assert.equal(inDrive(name).length, 1)

  // The file is deleted in the drive by hand, and a recolouring must not bring it back. Five
  // colours were chosen since the hook was set, so sent_changes reaches 5 and the row rests as
  // done without a file.
  google.drive.files.delete(inDrive(name)[0]?.id ?? '')
  await recolour('#000000')
  await until(() => rowOf(name)?.['sent_changes'] === 5)
  assert.deepEqual([rowOf(name)?.['status'], inDrive(name).length], ['done', 0])
})

test('when Google ends the access all files wait, people hear of it once, and a new sign-in sends them', async () => {
  google.endAccess(MIRA)
  const names = ['gen-1.png', 'gen-2.png', 'gen-3.png']
  for (const name of names) send(name)
  await until(() => events.some(({ type }) => type === 'needs_reconnect'))
  // Leaves time for a second notice, which the other waiting files might cause; 'gen-4.png' joins
  // later and must not cause one either.
  await wait(20)
  send('gen-4.png')
  assert.equal(events.filter(({ type }) => type === 'needs_reconnect').length, 1)
  assert.deepEqual(countUploads(), { pending: 4, uploading: 0, failed: 0, done: 0 })
  // The sign-in alone sets the files going again: they stayed pending, so no retry of failed ones
  // is needed.
  assert.ok((await signIn()).answer.ok)
  await sent(...names, 'gen-4.png')
})

test('people see where each file stands, and can send one again that is gone from the drive', async () => {
  send('gen-1.png')
  await sent('gen-1.png')
  for (const name of ['gen-2.png', 'ref-1.png', 'brand-logo-1.jpg']) makePicture(name, '')
  const names = ['gen-1.png', 'gen-2.png', 'ref-1.png', 'brand-logo-1.svg', 'gen-unknown.png', '../gen-1.png']
  // Repeated names give one entry. The reference, the unknown name and the path are left out of
  // the answer, while the SVG is there although only its JPG was made.
  assert.deepEqual(getDriveItemStatuses([...names, ...names]), {
    'gen-1.png': { status: 'done', eligible: true },
    'gen-2.png': { status: null, eligible: true },
    'brand-logo-1.svg': { status: null, eligible: true },
  })

  // A 503 says nothing about the file, so it stays 'done'. Only when the drive no longer has it
  // does the status become null, which lets it be sent again.
  google.answerOnce('GET /drive/v3/files/*', { status: 503 })
  assert.deepEqual(await verifyDriveFile('gen-1.png'), { ok: true, status: 'done' })
  google.drive.files.delete(inDrive('gen-1.png')[0]?.id ?? '')
  assert.deepEqual(await verifyDriveFile('gen-1.png'), { ok: true, status: null })
  assert.deepEqual(syncDriveFile('gen-1.png'), { ok: true, status: 'pending' })
  await sent('gen-1.png')
  assert.equal(inDrive('gen-1.png').length, 1)
  // A path, a hidden name, a kind that isn't sent, an unknown file and a value that is no string
  // get the same refusal.
  for (const name of ['../gen-1.png', '.gen-1.png', 'ref-1.png', 'gen-unknown.png', 5]) {
    assert.deepEqual(syncDriveFile(name), { ok: false, error: 'not_eligible', code: 'not_eligible' })
  }
})

test('the folder keeps its name when the drive refuses the new one', async () => {
  // The drive is asked first, and the name in the studio changes only after it agrees; otherwise
  // the two would differ after this 503. The second try also loses the spaces around the name.
  google.answerOnce('PATCH /drive/v3/files/*', { status: 503 })
  assert.deepEqual(await setDriveFolderName('Bilder'), { ok: false, error: 'unknown', code: 'unknown' })
  assert.equal(getDriveStatus().folderName, 'Corvane')
  assert.equal((await setDriveFolderName(' Bilder ')).ok, true)
  const [folder] = google.drive.files.values()
  assert.deepEqual([getDriveStatus().folderName, folder?.name], ['Bilder', 'Bilder'])
  // Settings outlive a test, and others expect the folder to be called 'Corvane', so the chosen
  // name is taken back.
  setSetting('gdrive.folderName', '')
})
