/*
 * Checks which models draw a board, how many pictures each one gets and in which shape. The first
 * test changes the model tables of a shared database step by step, so its assertions depend on
 * their order. The others pass small made-up models to functions that compute shares and aspect
 * ratios.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import {
  allocatePanels,
  allowedAspects,
  type BrandImageModel,
  brandImageModels,
  pickBatchModels,
  resolveAspect,
  slotAspect,
} from '#main/brands/generation/brand-image-models.ts'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { close } = await openSpendingStudio()
after(close)

const poolIds = () => brandImageModels().map(({ id }) => id)

test('boards are drawn by the best models that take references and are switched on', () => {
  const [best, second, third] = poolIds()
  assert.deepEqual(
    [best, second, third],
    ['openai/gpt-image-2', 'google/gemini-3.1-flash-image', 'bytedance/seedream-5'],
  )
  setAdminModelEnabled('openai/gpt-image-2', false)
  setAdminModelEnabled('bytedance/seedream-5', false)
  assert.deepEqual(poolIds(), ['google/gemini-3.1-flash-image'])
  // With one model left, it is picked for all five pictures.
  assert.deepEqual(new Set(pickBatchModels(5).map(({ id }) => id)), new Set(poolIds()))
  assert.equal(pickBatchModels(5).length, 5)

  // Without tiers the order changes: Gemini now comes before GPT, which was the best until then.
  getDatabase().exec('DELETE FROM model_tiers')
  setAdminModelEnabled('openai/gpt-image-2', true)
  assert.deepEqual(poolIds(), ['google/gemini-3.1-flash-image', 'openai/gpt-image-2'])
  // Deleting the stored switches makes all three models available again.
  getDatabase().exec('DELETE FROM admin_models')
  assert.equal(brandImageModels().length, 3)
})

/**
 * Null means that the model declares no shapes, which the functions below treat as no restriction.
 */
const model = (aspects: string[] | null): BrandImageModel => ({
  id: 'maker/model',
  label: 'Model',
  aspects,
  declared: aspects !== null,
})

test('better models draw more pictures, and every picture is drawn', () => {
  const pool = (size: number) => Array.from({ length: size }, () => model(null))
  // Shares fall with rank and add up to the total: 5 + 4 + 3 = 12. With fewer pictures than
  // models, the last ones get 0.
  assert.deepEqual(allocatePanels(pool(3), 12), [5, 4, 3])
  assert.deepEqual(allocatePanels(pool(3), 4), [2, 1, 1])
  assert.deepEqual(allocatePanels(pool(4), 1), [1, 0, 0, 0])
  assert.deepEqual(allocatePanels(pool(1), 7), [7])
})

test('a picture has the shape of its place as far as its model can draw it', () => {
  const portrait = model(['9:16', '2:3'])
  const wide = model(['21:9', '16:9'])
  assert.deepEqual(allowedAspects([model(null), portrait]), ['2:3'])
  // The two models share no shape, so the square is the fallback although neither lists it.
  assert.deepEqual(allowedAspects([portrait, wide]), ['1:1'])
  // Place 4 asks for 3:2 and place 3 for a square. If the wanted shape is not allowed, an allowed
  // one is used.
  assert.equal(slotAspect(4, ['1:1', '3:2']), '3:2')
  assert.equal(slotAspect(3, ['1:1', '3:2']), '1:1')
  assert.equal(slotAspect(4, ['2:3']), '2:3')
  assert.equal(resolveAspect('3:2', model(null)), '3:2')
  assert.equal(resolveAspect('3:2', portrait), '2:3')
  assert.equal(resolveAspect('3:2', wide), '21:9')
})
