import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import {
  listAdminRecipes,
  migrateAdminRecipes,
  refreshAdminRecipesFromRemote,
} from '#main/core/maker/admin-recipes.ts'
import { getDeviceId } from '#main/core/maker/device-identity.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import starterCatalogue from '#shared/maker/starter-catalogue.json' with { type: 'json' }
import { startAdminService } from '#stand-ins/admin.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
const service = await startAdminService()
Object.assign(process.env, service.environment)
after(async () => {
  studio.close()
  await service.close()
})
migrateAppSettings()
migrateAdminRecipes()

function publish(...recipes: object[]) {
  // The answer holds for one request; afterwards the service returns its standard recipes again.
  service.answerOnce('GET /api/function-recipes', { body: { success: true, recipes } })
  return refreshAdminRecipesFromRemote()
}

test('the published recipes replace the local ones, in display order', async () => {
  const recipes = await refreshAdminRecipesFromRemote()
  assert.deepEqual(
    recipes.map((recipe) => recipe.id),
    ['mockup-maker', 'logo-maker', 'bw-line-art', 'group-photo'],
  )
  assert.equal(recipes[0]?.tasks[2]?.key, 'generator-text')
  assert.equal(recipes[3]?.title.pl, 'Group Photo')
  assert.equal(recipes[3]?.imageUrl, `${service.origin}/media/recipes/group-photo.svg`)
  const [request] = service.requestsTo('GET /api/function-recipes')
  // The request carries the same device id that the studio resolves for itself.
  assert.equal(request?.headers['x-device-id'], await getDeviceId())

  // The id is trimmed, the unknown input mode falls back to per-image, a missing enabled flag
  // means true, and the incomplete task is dropped without losing the recipe.
  await publish({ id: ' only ', prompt: 'p', sortOrder: 2, inputMode: 'batch', tasks: [{ kind: 'image' }] })
  const [only, ...others] = listAdminRecipes()
  assert.equal(others.length, 0)
  assert.deepEqual([only?.id, only?.inputMode, only?.enabled, only?.tasks], ['only', 'per-image', true, []])
})

test('a recipe that could do nothing is not offered', async () => {
  // A recipe needs a prompt unless it works without input, and a blank id rules it out even when
  // there is a prompt.
  const recipes = await publish(
    { id: 'needs-a-prompt', inputMode: 'per-image' },
    { id: 'draws-by-itself', inputMode: 'no-input' },
    { id: ' ', prompt: 'nameless' },
  )
  assert.deepEqual(
    recipes.map((recipe) => recipe.id),
    ['draws-by-itself'],
  )
})

test('a failed sync says why and keeps what was there', async () => {
  const failures: [answer: object, message: string][] = [
    [{ status: 503, body: { success: false } }, 'Recipes request failed (503).'],
    [{ body: { success: true } }, 'Unexpected recipes response.'],
  ]
  // Brings back the standard set first, so the comparison does not rest on what the previous test
  // published.
  const before = await refreshAdminRecipesFromRemote()
  for (const [answer, message] of failures) {
    service.answerOnce('GET /api/function-recipes', answer)
    // The second case answers with success but has no recipe list, so a good status alone must not
    // wipe the stored recipes.
    await assert.rejects(refreshAdminRecipesFromRemote(), { message })
    assert.deepEqual(listAdminRecipes(), before)
  }
})

test('where the maker has no service, the studio brings recipes whose models it knows', async () => {
  const models = new Set(starterCatalogue.models.map(({ id }) => id))
  delete process.env['VELLUMTIDE_ADMIN_API_ORIGIN']
  const recipes = await refreshAdminRecipesFromRemote()
  // The address returns before the assertions, so a failing one cannot affect tests that need the
  // service.
  Object.assign(process.env, service.environment)
  assert.deepEqual(
    recipes.map(({ id, analyzer }) => [id, analyzer]),
    [
      ['bw-line-art', null],
      ['mockup-maker', 'mockup-maker'],
      ['logo-maker', null],
    ],
  )
  // Recipes and their tasks each name a model. Any id outside the starter catalogue would point to
  // a model that a studio without a service does not have.
  const named = recipes.flatMap(({ modelId, tasks }) => [modelId, ...tasks.map((task) => task.modelId)])
  assert.deepEqual(
    named.filter((id) => !models.has(id ?? '')),
    [],
  )
})
