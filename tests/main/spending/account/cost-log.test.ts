/*
 * Checks the log of calls to the text and picture service, one row in generated_images per call. A
 * row is inserted before sending, then given its usage, then finalized, and the tests read it back
 * after these steps. Finalizing also broadcasts an event, which the target set here collects in a
 * list shared by the tests. Both that list and the table are emptied before each test.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateGeneratedImages, readGeneratedImageRow } from '#main/generation/generation-records.ts'
import {
  applyOpenRouterUsage,
  brandIdsForReferenceFiles,
  finalizeOpenRouterLogRow,
  insertOpenRouterLogRow,
} from '#main/spending/account/cost-log.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
// The table must exist before the first beforeEach deletes from it.
migrateGeneratedImages()

let settled: unknown[] = []
setBroadcastTarget((channel, event) => {
  if (channel === 'generation:settled') settled.push(event)
  return []
})
beforeEach(() => {
  settled = []
  getDatabase().exec('DELETE FROM generated_images')
})

const CALL = { kind: 'analysis', modelId: 'a/b', prompt: 'Name it' } as const

test('a call is written down before it is sent, without what it lacks', () => {
  // Once trimmed, the full prompt equals the prompt and is stored as null rather than twice. The
  // id 3.5 is dropped as well, while missing brands become an empty JSON list, not null.
  const id = insertOpenRouterLogRow({ ...CALL, fullPrompt: ' Name it ', orchestrationId: 3.5 })
  const row = readGeneratedImageRow(id)
  assert.deepEqual(
    [row?.status, row?.full_prompt, row?.reference_file_names, row?.brand_ids, row?.orchestration_id],
    ['processing', null, null, '[]', null],
  )
})

test('a usage without a cost replaces everything but the cost source', () => {
  const id = insertOpenRouterLogRow(CALL)
  applyOpenRouterUsage(id, { generationId: 'g1', costUsd: 0.5, promptTokens: 7, completionTokens: 8 })
  // The nulls overwrite the earlier 0.5 and 7 instead of being skipped, so the figures of two
  // generations never mix in a row.
  applyOpenRouterUsage(id, { generationId: 'g2', costUsd: null, promptTokens: null, completionTokens: 9 })
  const row = readGeneratedImageRow(id)
  assert.deepEqual(
    [row?.openrouter_generation_id, row?.cost_usd, row?.cost_source, row?.prompt_tokens],
    ['g2', null, 'reported', null],
  )
})

test('only a final outcome has a settling time and is announced', () => {
  const id = insertOpenRouterLogRow(CALL)
  finalizeOpenRouterLogRow(id, { ok: false, error: 'late', category: 'timeout', unsettled: true })
  assert.deepEqual(settled, [])
  assert.equal(readGeneratedImageRow(id)?.settled_at, null)
  // A failure is final enough to be announced, yet a later success replaces it and clears its
  // reason. That makes two events for one row; the unknown id adds none.
  finalizeOpenRouterLogRow(id, { ok: false, error: 'gone', category: 'provider_error' })
  // The result arrived after all.
  finalizeOpenRouterLogRow(id, { ok: true })
  finalizeOpenRouterLogRow('no such row', { ok: true })
  assert.deepEqual(settled, [
    { id, status: 'failed' },
    { id, status: 'completed' },
  ])
  const row = readGeneratedImageRow(id)
  assert.ok(row?.settled_at)
  assert.deepEqual([row.error, row.error_category], [null, null], 'no reason of a failure is left')
})

test('a call belongs to the brands whose files it uses', () => {
  const madeForA = insertOpenRouterLogRow({ ...CALL, brandIds: ['A'] })
  getDatabase().prepare('UPDATE generated_images SET file_name = ? WHERE id = ?').run('logo.png', madeForA)
  assert.deepEqual(brandIdsForReferenceFiles(['logo.png']), ['A'])

  // Until here the lookup worked without a brands table, from the generated file alone. The table
  // is not removed afterwards, so a test that needs it absent has to come earlier.
  getDatabase().exec(
    `CREATE TABLE brands (id TEXT, reference_file_names TEXT, logo_file_name TEXT, logo_svg_file_name TEXT, mood_images TEXT);
     INSERT INTO brands VALUES ('B', '[]', 'logo.png', NULL, 'broken'), ('D', NULL, NULL, NULL, '[{"fileName":"mood.jpg"}]')`,
  )
  const id = insertOpenRouterLogRow({
    ...CALL,
    brandIds: [' C ', 'C'],
    referenceFileNames: ['logo.png', 'mood.jpg'],
  })
  // ' C ' and 'C' merge after trimming and come first. logo.png then adds A through its generated
  // row and B through its logo, and mood.jpg adds D. The unreadable mood images of B and the nulls
  // of D are passed over.
  assert.equal(readGeneratedImageRow(id)?.brand_ids, '["C","A","B","D"]')
})
