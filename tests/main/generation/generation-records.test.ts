/*
 * Checks the rules for reading, repairing, pruning and counting generation records. Rows with
 * chosen columns are put straight into the table, which is emptied before each test, and the
 * functions then have to cope with them. The set of running local jobs and the app environment
 * live outside the table, so tests that change them put them back themselves.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { setAppEnvironment } from '#desktop/app.ts'
import { getDatabase } from '#main/core/database/database.ts'
import {
  countActiveGenerations,
  failOrphanedGenerations,
  getGeneratedImage,
  migrateGeneratedImages,
  pruneOldLogRows,
  readGeneratedImageRow,
  runningLocalJobs,
} from '#main/generation/generation-records.ts'
import { insertRow } from '../../support/generated-images.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateGeneratedImages()
beforeEach(() => getDatabase().exec('DELETE FROM generated_images'))

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

test('whatever a row holds, its record can be shown', () => {
  // Every column holds something unexpected. Attempt 0 is raised to 1, the empty name and the
  // number drop out of the references, an object in place of the brand list gives an empty one,
  // and the number 1 does not count as true for the logo.
  insertRow('odd', {
    status: 'lost',
    source: 'web',
    attempt: 0,
    error_category: 'gremlins',
    reference_file_names: '["a.png", "", 3]',
    brand_ids: '{"a":1}',
    prompt_bar: '{"brandId":" b ","attachBrandLogo":1}',
  })
  const { status, source, attempt, kind, errorCategory, referenceFileNames, brandIds, promptBar } =
    getGeneratedImage('odd') ?? {}
  assert.deepEqual(
    { status, source, attempt, kind, errorCategory, referenceFileNames, brandIds, promptBar },
    {
      status: 'failed',
      source: 'ui',
      attempt: 1,
      kind: 'image',
      errorCategory: null,
      referenceFileNames: ['a.png'],
      brandIds: [],
      promptBar: { referenceFileNames: [], brandId: 'b', attachBrandLogo: false, styleId: null },
    },
  )
})

test("a released build keeps a character's identity text to itself", () => {
  insertRow('hero', { full_prompt: 'secret', reference_file_names: '["character-face-1.jpg"]' })
  // The studio starts out as a packaged build, so the text is withheld before the environment is
  // changed.
  assert.equal(getGeneratedImage('hero')?.fullPrompt, null)
  setAppEnvironment({ userData: studio.userData, version: '1.0.0', packaged: false })
  assert.equal(getGeneratedImage('hero')?.fullPrompt, 'secret')
  // The environment is shared by the whole process, so the packaged state is restored for the
  // tests that follow.
  setAppEnvironment({ userData: studio.userData, version: '1.0.0', packaged: true })
})

test('after a crash a local job has failed, while a paid call stays open', () => {
  insertRow('upscale', { model_id: 'local/realesrgan-x4plus' })
  insertRow('paid')
  insertRow('done', { status: 'completed' })
  assert.equal(failOrphanedGenerations(), 2)
  const [job, call] = [readGeneratedImageRow('upscale'), readGeneratedImageRow('paid')]
  // The paid call gets no settling time because its cost is still unknown, whereas a local job
  // costs nothing to look up and is closed at once.
  assert.deepEqual([job?.status, call?.status, call?.settled_at], ['failed', 'unsettled', null])
  assert.ok(job?.settled_at)
  assert.equal(call?.error, 'Generation lost: app was restarted before completion.')
})

test('old rows go, but neither finished images nor open costs', () => {
  insertRow('failed', { status: 'failed' })
  insertRow('analysis', { status: 'completed' })
  insertRow('image', { status: 'completed', file_name: 'gen-1.jpg' })
  insertRow('open', { status: 'unsettled' })
  // The clock is moved instead of the rows. At 89 days everything stays, and at 91 the failed row
  // and the completed one without a file go.
  assert.equal(pruneOldLogRows(Date.now() + 89 * DAY), 0)
  assert.equal(pruneOldLogRows(Date.now() + 91 * DAY), 2)
  assert.ok(getGeneratedImage('image') && getGeneratedImage('open'))
})

test('what quitting would lose is counted', () => {
  insertRow('recent')
  insertRow('stuck', { created_at: Date.now() - 31 * MINUTE })
  insertRow('orphaned job', { model_id: 'local/birefnet-lite' })
  insertRow('tags of a finished image', { task_key: 'library-tags' })
  runningLocalJobs.add('long job')
  // The two are the recent call and the long job, which counts through the set alone and has no
  // row. The call older than half an hour, the local row without a running job and the tagging are
  // left out.
  assert.equal(countActiveGenerations(), 2)
  runningLocalJobs.clear()
})
