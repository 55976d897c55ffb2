/*
 * Checks how the history of a photo is opened, extended, summarised, deleted and put in order
 * after an edit was cut short. An edit is first reserved under a request id and later finished
 * with a result or an error, and most checks look at what may happen between those two steps. The
 * tests share one studio with its database and media folder, so each uses its own photo names and
 * request ids. Running the migration again plays the part of the next start.
 */
import assert from 'node:assert/strict'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import {
  clearInterruptedEdits,
  deletePhotoEditHistory,
  finishPhotoEditVersion,
  getPhotoEditHistory,
  getPhotoEditVersion,
  listPhotoEditSummaries,
  migratePhotoEdits,
  openPhotoEditHistory,
  PHOTO_EDIT_LOST_ERROR,
  reservePhotoEditVersion,
} from '#main/photo-edit/photo-edit-store.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import type { PhotoEditHistory } from '#shared/photo-edit/photo-edit-history.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()
migrateMediaTags()
migratePhotoEdits()

/**
 * The first version of a history is the parent on which the edits below are based.
 */
const rootOf = ({ versions }: PhotoEditHistory) => versions[0]?.id ?? ''
const result = (fileName: string) => ({ fileName, rawFileName: null, drift: false, generatedImageId: null })

test('a photo has one history, in which one edit runs at a time', () => {
  const photo = openPhotoEditHistory('a.png')
  const other = openPhotoEditHistory('b.png')
  const request = { editId: photo.id, parentVersionId: rootOf(photo), requestId: 'first' }
  const { fresh } = reservePhotoEditVersion(request)
  // The same request sent twice is accepted both times, but only the first call is fresh. A caller
  // can tell from this that the second must not start the work again.
  assert.deepEqual([fresh, reservePhotoEditVersion(request).fresh], [true, false])
  // 'first' is still running here. Each row changes one or two fields of that request: its id
  // reused in another history, a second id while it runs, a base that is not finished, and an
  // unknown history. The third row meets two obstacles at once, and the unavailable base is the
  // one reported.
  for (const [wrong, message] of [
    [{ ...request, editId: other.id }, 'Invalid edit request.'],
    [{ ...request, requestId: 'second' }, 'An edit is already processing.'],
    [{ ...request, requestId: 'second', parentVersionId: 'first' }, 'Base version is unavailable.'],
    [{ ...request, requestId: 'second', editId: 'nobody' }, 'Base version is unavailable.'],
  ] as const) {
    assert.throws(() => reservePhotoEditVersion(wrong), { message })
  }
  finishPhotoEditVersion('first', result('edit-a.png'))
  // A version is finished once. The late error neither throws nor replaces the result, so the
  // status below is still completed.
  finishPhotoEditVersion('first', { error: 'Too late' })
  assert.equal(getPhotoEditVersion('first')?.status, 'completed')
  // The picture that an edit made leads back to the history it came from, and opening it starts no
  // history of its own.
  assert.deepEqual(openPhotoEditHistory('edit-a.png'), getPhotoEditHistory(photo.id))
  // A request id stays used after its edit has finished, so a late repeat does not run it again.
  assert.equal(reservePhotoEditVersion(request).fresh, false)
})

test('recent edits show the newest result, or the photo whose first edit failed; one that was only opened is none', () => {
  const photo = openPhotoEditHistory('recent.png')
  const request = { editId: photo.id, parentVersionId: rootOf(photo) }
  // Gives undefined while the history is not listed, otherwise the file shown, the number of edits
  // and whether one is running.
  const summary = () => {
    const found = listPhotoEditSummaries(24).find(({ id }) => id === photo.id)
    return found && [found.latestFileName, found.edits, found.processing]
  }
  assert.equal(summary(), undefined)
  reservePhotoEditVersion({ ...request, requestId: 'recent-1' })
  assert.deepEqual(summary(), ['recent.png', 0, true])
  finishPhotoEditVersion('recent-1', { error: 'No' })
  assert.deepEqual(summary(), ['recent.png', 0, false])
  // Both edits start from the root, not from each other. Of the three reserved so far one failed
  // and two completed, so the count is 2 and the newer file is shown.
  for (const id of ['recent-2', 'recent-3']) {
    reservePhotoEditVersion({ ...request, requestId: id })
    finishPhotoEditVersion(id, result(`${id}.png`))
  }
  assert.deepEqual(summary(), ['recent-3.png', 2, false])
})

test('what the last exit cut short has failed at the next start', () => {
  const photo = openPhotoEditHistory('killed.png')
  reservePhotoEditVersion({ editId: photo.id, parentVersionId: rootOf(photo), requestId: 'killed' })
  // The edit was never finished, as after a sudden exit. The second run of the migration finds it
  // still processing and marks it as failed.
  migratePhotoEdits()
  const { status, error } = getPhotoEditVersion('killed') ?? {}
  assert.deepEqual([status, error], ['failed', PHOTO_EDIT_LOST_ERROR])
})

test('a deleted history takes its working files along and leaves the pictures', async () => {
  const pixel = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
    .png()
    .toBuffer()
  const [photo, other] = [openPhotoEditHistory('source.png'), openPhotoEditHistory('other.png')]
  // Both histories name this file as a reference in their regions, so deleting one must not take
  // it from the other.
  const shared = 'photo-edit-internal-shared.png'
  const region = { x: 0, y: 0, w: 1, h: 1, group: 0, instruction: 'x', reference: shared }
  // Each history gets one edit and two working files, with the request id once before the part
  // name and once at the end. Both patterns have to be found when the files are removed.
  for (const [{ id, versions }, requestId] of [
    [photo, 'gone'],
    [other, 'stays'],
  ] as const) {
    const parentVersionId = versions[0]?.id ?? ''
    reservePhotoEditVersion({ editId: id, parentVersionId, requestId, regions: [region] })
    for (const name of [
      `photo-edit-internal-${requestId}-map.png`,
      `photo-edit-internal-raw-${requestId}.png`,
    ]) {
      await writeGeneratedMediaFile(name, pixel)
    }
  }
  for (const name of ['source.png', 'edit-gone.png', shared]) await writeGeneratedMediaFile(name, pixel)
  // A history with a running edit is refused, so 'gone' has to be finished before the deletion can
  // work.
  await assert.rejects(deletePhotoEditHistory(photo.id), { message: 'An edit is still processing.' })
  finishPhotoEditVersion('gone', result('edit-gone.png'))
  await deletePhotoEditHistory(photo.id)
  // Deleting a history that is already gone does nothing and does not fail.
  await deletePhotoEditHistory(photo.id)
  assert.equal(getPhotoEditHistory(photo.id), null)
  // Seven files were written and five remain: only the two that carry the id 'gone' are removed.
  // The list is compared with the whole folder, so a test that runs earlier must not leave files
  // there.
  assert.deepEqual(
    readdirSync(getMediaDirectory()).toSorted(),
    [
      'edit-gone.png',
      shared,
      'photo-edit-internal-stays-map.png',
      'photo-edit-internal-raw-stays.png',
      'source.png',
    ].toSorted(),
  )
})

test('a history goes as a whole, even when the clock was set back while it grew', async (t) => {
  const photo = openPhotoEditHistory('clock.png')
  // Sets the date back by 3,600,000 ms, one hour, so the edit is dated before the version it is
  // based on. A deletion that trusted the dates for its order could meet a parent before its
  // child.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() - 3_600_000 })
  reservePhotoEditVersion({ editId: photo.id, parentVersionId: rootOf(photo), requestId: 'earlier' })
  finishPhotoEditVersion('earlier', result('edit-earlier.png'))
  await deletePhotoEditHistory(photo.id)
  assert.equal(getPhotoEditHistory(photo.id), null)
})

test('working files of an edit that was cut short go with the next start, a map that the log names stays', async () => {
  migrateGeneratedImages()
  const photo = openPhotoEditHistory('interrupted.png')
  const request = { editId: photo.id, parentVersionId: rootOf(photo) }
  // These two end with the error that an interrupted edit gets, while 'running' below is still in
  // progress.
  for (const requestId of ['asked', 'prepared']) {
    reservePhotoEditVersion({ ...request, requestId })
    finishPhotoEditVersion(requestId, { error: PHOTO_EDIT_LOST_ERROR })
  }
  reservePhotoEditVersion({ ...request, requestId: 'running' })
  // Only 'asked' has a row in the log, under its request id as order id. That row is what keeps
  // its map.
  insertOpenRouterLogRow({ kind: 'image', modelId: 'maker/model', prompt: 'A kite', orderId: 'asked' })
  const media = getMediaDirectory()
  // Three ids with three parts each make nine files.
  const names = ['asked', 'prepared', 'running'].flatMap((id) =>
    ['base', 'map', 'ref-0'].map((part) => `photo-edit-internal-${id}-${part}.png`),
  )
  for (const name of names) writeFileSync(join(media, name), 'x')
  await clearInterruptedEdits()
  // Five of the nine are gone: the base and reference of 'asked' and all three of 'prepared'. The
  // running edit keeps its own. Files from earlier tests are filtered out first.
  assert.deepEqual(
    readdirSync(media).filter((name) => names.includes(name)),
    [
      'photo-edit-internal-asked-map.png',
      'photo-edit-internal-running-base.png',
      'photo-edit-internal-running-map.png',
      'photo-edit-internal-running-ref-0.png',
    ],
  )
})
