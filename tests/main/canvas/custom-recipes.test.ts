/*
 * Checks custom recipes over the bridge, from creating and changing them to carrying them as JSON
 * text and reading them back. The database is opened first and the recipe tables are prepared in
 * it before a test runs. The exchange functions work without the database, so the round trip joins
 * both halves: a stored recipe becomes text, and the text becomes the payload of a second recipe.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { migrateCustomRecipes } from '#main/canvas/custom-recipes.ts'
import { statement } from '#main/core/database/database.ts'
import type { CustomRecipe } from '#shared/recipes/custom-recipes.ts'
import {
  readRecipeExchange,
  recipeExchangeName,
  recipeExchangeText,
} from '#shared/recipes/recipe-exchange.ts'
import { openBridge } from '../../support/bridge.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'

await openBrandStudio()
migrateCustomRecipes()
const { bridge } = openBridge()

async function create(payload: object): Promise<CustomRecipe> {
  const answer = await bridge.createCustomRecipe(payload)
  assert.ok(answer.ok)
  return answer.recipe
}

test('a recipe needs a name, a model and a prompt, and a change keeps what it leaves out', async () => {
  // Each payload gets one check further than the one before, which fixes the order of the
  // messages: name, model, prompt. A prompt of blanks counts as none.
  const refusals = await Promise.all(
    [{}, { name: 'Ink' }, { name: 'Ink', modelId: 'maker/model', prompt: ' ' }].map((payload) =>
      bridge.createCustomRecipe(payload),
    ),
  )
  assert.deepEqual(
    refusals.map((answer) => !answer.ok && answer.error),
    ['Name is required.', 'Model is required.', 'Prompt is required.'],
  )
  // An unknown model doesn't stop a recipe from being saved; it is only marked with modelMissing.
  const { id, ...made } = await create({ name: ' Ink ', modelId: 'gone/model', prompt: 'In ink.' })
  assert.match(id, /^custom-[0-9a-z]+-[0-9a-z]+$/)
  assert.equal(made.name, 'Ink')
  assert.equal(made.modelMissing, true)

  const changed = await bridge.updateCustomRecipe(id, { previewFileName: 'ink.png', inputMode: 'combined' })
  assert.ok(changed.ok)
  const { createdAt: _, updatedAt: __, ...kept } = changed.recipe
  assert.deepEqual(kept, {
    id,
    name: 'Ink',
    description: '',
    prompt: 'In ink.',
    modelId: 'gone/model',
    isEnabled: true,
    previewFileName: 'ink.png',
    modelMissing: true,
    inputMode: 'combined',
    allowUserPrompt: false,
    userPromptPlaceholder: '',
  })
  assert.deepEqual(await bridge.updateCustomRecipe('custom-none', {}), {
    ok: false,
    error: 'Recipe not found.',
  })
})

test('a recipe travels as a file, and a file that says too little or nonsense is read with care', async () => {
  // Any model that exists will do: the recipe and its copy then agree on modelMissing.
  const model = statement('SELECT id FROM admin_models LIMIT 1').get()
  const recipe = await create({
    name: 'Café Portrait!',
    prompt: 'A portrait.',
    modelId: model?.['id'],
    isEnabled: false,
    allowUserPrompt: true,
  })
  // Each run of other characters becomes one underscore, so é and the space after it give a single
  // one, and the exclamation mark another.
  assert.equal(recipeExchangeName(recipe.name), 'recipe-caf_portrait_.json')
  assert.equal(recipeExchangeName(''), 'recipe-recipe.json')
  const file = recipeExchangeText(recipe, new Date(Date.UTC(2025, 0, 31, 9, 30)))
  assert.match(file, /^\{\n {2}"formatVersion": 1,\n {2}"kind": "ostrivel-custom-recipe",/)
  assert.match(file, /"exportedAt": "2025-01-31T09:30:00.000Z"/)
  const copy = await create(readRecipeExchange(JSON.parse(file)) ?? {})
  // Id and times belong to the single record, so they are levelled before comparing; all other
  // fields must survive the journey.
  const identity = { id: '', createdAt: 0, updatedAt: 0 }
  assert.deepEqual({ ...copy, ...identity }, { ...recipe, ...identity })

  assert.equal(readRecipeExchange({ recipe: 'ink' }), null)
  // Values of the wrong type fall back to defaults instead of being converted: the name 7 becomes
  // empty, and the text no doesn't switch the recipe off.
  assert.deepEqual(readRecipeExchange({ recipe: { name: 7, isEnabled: 'no', inputMode: 'one-to-many' } }), {
    name: '',
    description: '',
    prompt: '',
    modelId: '',
    userPromptPlaceholder: '',
    isEnabled: true,
    inputMode: 'per-image',
    allowUserPrompt: false,
  })
})
