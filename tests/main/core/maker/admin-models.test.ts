import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import {
  getAdminModelById,
  listAdminModels,
  migrateAdminModels,
  refreshAdminModelsFromRemote,
  setAdminModelEnabled,
} from '#main/core/maker/admin-models.ts'
import { listTierModelIds, readTierModelIds } from '#main/core/maker/model-tiers.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { startStandIn } from '#stand-ins/stand-in.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
const service = await startStandIn()
process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = service.origin
after(async () => {
  studio.close()
  await service.close()
})
migrateAdminModels()
beforeEach(() => getDatabase().exec('DELETE FROM admin_models; DELETE FROM model_tiers'))

/**
 * Undefined tiers vanish from the JSON body, which the sync treats differently from an empty list.
 */
function sync(models: unknown, tiers?: unknown): Promise<unknown> {
  service.answer('GET /api/models', { body: { success: true, models, tiers } })
  return refreshAdminModelsFromRemote()
}

const image = (id: string) => ({ id, name: id.toUpperCase() })
const chat = (id: string, intelligence: number, sortOrder = 0) => ({
  ...image(id),
  internalUse: true,
  intelligence,
  sortOrder,
})

test("without the maker's service the studio brings its own catalogue, with a model for every task", async () => {
  delete process.env['VELLUMTIDE_ADMIN_API_ORIGIN']
  const asked = service.requests.length
  const models = await refreshAdminModelsFromRemote()
  // Restored before the assertions, so a failing one does not leave later tests without a service.
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = service.origin
  assert.ok(models.length > 0)
  assert.equal(service.requests.length, asked)
  for (const tier of ['tier_fast', 'tier_concept', 'tier_html', 'tier_vectors', 'tier_top_graphics']) {
    const ids = readTierModelIds(tier)
    assert.ok(ids.length > 0 && ids.every((id) => getAdminModelById(id)), tier)
  }
})

test("the user's choice survives every sync, but not the model's disappearance", async () => {
  await sync([image('a'), image('b')])
  setAdminModelEnabled('a', false)
  // With a disabled, b is the last enabled model and cannot be switched off. Disabling a once more
  // is still allowed, as it changes nothing.
  assert.throws(() => setAdminModelEnabled('b', false), /At least one model must stay enabled\./)
  setAdminModelEnabled('a', false)
  assert.throws(() => setAdminModelEnabled('z', true), /Model not found\./)
  await sync([image('a'), image('b')])
  assert.equal(getAdminModelById(' a ')?.isEnabled, false)
  // Leaving the answer for one sync deletes the model together with the choice, so a comes back
  // enabled.
  await sync([image('b')])
  await sync([image('a'), image('b')])
  assert.equal(getAdminModelById('a')?.isEnabled, true)
})

test('what the service sends is reduced to what can be relied on', async () => {
  await sync([
    { id: ' a ', name: '', estimatedPriceCents: 12.6, intelligence: 2, supportedParameters: ['x'] },
    { ...image('b'), estimatedPriceCents: -0.1, supportsTransparency: 'yes', sortOrder: 1 },
    { id: 'c' },
    'nonsense',
  ])
  const [a, b] = listAdminModels()
  assert.equal(listAdminModels().length, 2)
  assert.deepEqual([a?.id, a?.estimatedPriceCents, a?.supportedParameters], ['a', 13, null])
  assert.deepEqual([b?.estimatedPriceCents, b?.supportsTransparency], [null, false])
})

test('a sync that fails leaves the catalogue as it was', async () => {
  const tier = { key: 'tier_fast', modelIds: ['a'] }
  await sync([image('a')], [tier])
  // The repeated tier key makes the sync fail, and model b must not stay behind from the half that
  // was valid.
  await assert.rejects(sync([image('b')], [tier, tier]))
  service.answer('GET /api/models', { status: 503, body: {} })
  await assert.rejects(refreshAdminModelsFromRemote(), /Models request failed \(503\)\./)
  service.answer('GET /api/models', { status: 503, body: 'down' })
  await assert.rejects(refreshAdminModelsFromRemote(), /admin models/)
  await assert.rejects(sync('none'), /Unexpected models response\./)
  assert.equal(listAdminModels()[0]?.id, 'a')
  // An answer without tiers keeps the stored ones, whereas the empty list below clears them.
  await sync([image('a')])
  assert.deepEqual(readTierModelIds('tier_fast'), ['a'])
  await sync([], [])
  assert.deepEqual([listAdminModels(), readTierModelIds('tier_fast')], [[], []])
})

test('a chat tier always has a model', async () => {
  const tiers = [
    { key: 'tier_concept', modelIds: ['vector', 'gone'] },
    { key: 'tier_vectors', modelIds: ['vector'] },
    { key: 'tier_fast', modelIds: ['small', 'large', 'small'] },
  ]
  const models = [
    chat('small', 1),
    chat('large', 3),
    chat('mid', 2, 5),
    chat('better mid', 2, 4),
    chat('vector', 2),
  ]
  await sync(models, tiers)
  assert.deepEqual(listTierModelIds('tier_fast'), ['small', 'large'])
  // Of the tier's own ids, gone is unknown and vector is passed over because tier_vectors lists
  // it. The fallback takes the models of intelligence 2 by sort order, so 4 comes before 5, and
  // leaves out vector although its order is 0.
  assert.deepEqual(listTierModelIds('tier_concept'), ['better mid', 'mid'])
  await sync([chat('small', 1), chat('large', 3)], tiers)
  // No model of intelligence 2 is left, so the choice falls on small with 1 rather than large with
  // 3.
  assert.deepEqual(listTierModelIds('tier_concept'), ['small'])
  await sync([], [])
  // With an empty catalogue a built-in id is the last resort, so the list is not empty even then.
  assert.deepEqual(listTierModelIds('tier_html'), ['anthropic/claude-haiku-4.5'])
})
