/*
 * Takes local jobs through the record functions and checks both the stored record and what is told
 * about it. The broadcast target and the file hook write into one shared list, so a single
 * comparison covers events, file notices and their order. That list is emptied before each test.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { setGeneratedFileHook } from '#main/generation/generated-file-hook.ts'
import {
  getGeneratedImage,
  migrateGeneratedImages,
  runningLocalJobs,
} from '#main/generation/generation-records.ts'
import { completeLocalJob, failLocalJob, startLocalJob } from '#main/generation/local-job-records.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateGeneratedImages()

const heard: unknown[] = []
setBroadcastTarget((_channel, event) => {
  heard.push(event)
  return []
})
// Throws after noting the file, so the tests also show that a failing hook neither reaches the
// caller nor undoes the completion.
setGeneratedFileHook((...file) => {
  heard.push(file)
  throw new Error('the upload is broken')
})
beforeEach(() => (heard.length = 0))

const JOB = {
  label: 'Background removal',
  modelId: 'local/birefnet-lite',
  sourceFileName: 'a.jpg',
  recipeId: 'bundled-cutout',
}
const RESULT = { fileName: 'cutout-1.png', aspectRatio: '800:600' }

test('a local job leaves a record of its own and tells of its file', () => {
  const id = startLocalJob(JOB)
  assert.ok(runningLocalJobs.has(id))
  completeLocalJob(id, RESULT)
  // Comes after the completion and must change nothing: no second event is heard, and the error
  // stays null.
  failLocalJob(id, 'too late')
  assert.deepEqual(heard, [{ id, status: 'completed' }, [id, 'cutout-1.png', true]])
  const record = getGeneratedImage(id)
  assert.deepEqual(
    [record?.status, record?.error, record?.aspectRatio, record?.outputFormat, record?.referenceFileNames],
    ['completed', null, '800:600', 'png', ['a.jpg']],
  )
  assert.equal(runningLocalJobs.size, 0)
})

test('a finished file is told of even when its record has gone', () => {
  completeLocalJob('gone', RESULT)
  assert.deepEqual(heard, [['gone', 'cutout-1.png', true]])
})
