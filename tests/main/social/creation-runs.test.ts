/*
 * Checks the rule that a post has one run at a time, from startRun to the end that finishRun or
 * carryOutRun gives it. The run is stored with the post: an error of null means it goes on, a text
 * means it failed, and no run means the post is free. The steps build on each other, mostly on one
 * post.
 */
import assert from 'node:assert/strict'
import { after, mock, test } from 'node:test'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { carryOutRun, dismissSocialCreationRun, finishRun, startRun } from '#main/social/creation-runs.ts'
import {
  deleteSocialCreation,
  getSocialCreation,
  insertSocialCreation,
} from '#main/social/social-creations.ts'
import { socialPost } from '../../support/social.ts'
import { openTestStudio } from '../../support/studio.ts'

after(openTestStudio().close)
runMigrations(migrateStores)

const words = { label: 'refine', fallback: 'The post could not be refined.' }
const busy = { message: 'This post is already being worked on.' }

test('a post is worked on by one at a time, and shows how the work ended', async () => {
  const { id } = insertSocialCreation(socialPost())
  const runOf = () => getSocialCreation(id)?.run
  startRun(id, 'refine', 'portrait')
  assert.throws(() => startRun(id, 'formats', null), busy)
  dismissSocialCreationRun(id)
  assert.equal(runOf()?.error, null, 'work that goes on can not be dismissed')

  const complaint = mock.method(console, 'error', () => {})
  await carryOutRun(id, words, () => Promise.reject(new Error('No answer.')))
  assert.deepEqual([runOf()?.kind, runOf()?.error], ['refine', 'No answer.'])
  // A failed run doesn't block the next one, which replaces its error.
  startRun(id, 'formats', null)
  finishRun(id, null)
  assert.equal(runOf(), null)

  const cutOff = { kind: 'refine' as const, format: 'portrait', startedAt: 1, error: null }
  // This run exists only in the stored post and nothing in this process carries it out, but it
  // still counts as busy.
  const orphan = insertSocialCreation(socialPost({ run: cutOff }))
  assert.throws(() => startRun(orphan.id, 'refine', 'portrait'), busy)

  complaint.mock.resetCalls()
  startRun(id, 'refine', 'portrait')
  deleteSocialCreation(id)
  await carryOutRun(id, words, () => Promise.reject(new Error('Post not found.')))
  assert.equal(complaint.mock.callCount(), 0, 'nobody misses work on a deleted post')
})
