import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import type { BrandAnswer } from '#bridge/brands.ts'
import { setAppEnvironment } from '#desktop/app.ts'
import { peekBrandProductShots } from '#main/brands/brand-board.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeProductAnalysis } from '#main/brands/product-shots.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { decisionAnswer, DECISIONS_ROUTE } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'

const { userData, openRouter } = await openBrandStudio()
const { bridge } = openBridge()

test('a development build plans a brand anew and uses up none of its photos', async () => {
  // The environment says unpackaged only while the second bridge is opened, and is put back at
  // once so that the other tests do not run as a development build.
  setAppEnvironment({ userData, version: '1.0.0', packaged: false })
  const { bridge: developmentBridge } = openBridge()
  setAppEnvironment({ userData, version: '1.0.0', packaged: true })
  const photos = Array.from({ length: 10 }, (_, index) => `jar-${index}.png`)
  const image = sharp({ create: { width: 40, height: 30, channels: 3, background: '#808080' } })
  const bytes = await image.png().toBuffer()
  // With a file and a stored description for each photo, replanning has no need to ask a model
  // about them.
  for (const photo of photos) {
    await writeGeneratedMediaFile(photo, bytes)
    writeProductAnalysis(photo, { name: 'Jar', description: 'A jar', modelId: 'maker/model', version: 2 })
  }
  const { id } = createBrand({ name: 'Salt', productFileNames: photos })
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'packaged_product' } }))

  const answer = await developmentBridge.replanBrand(id)
  assert.deepEqual(answer, { ok: true, brand: getBrand(id) })
  const plan = getBrand(id)?.boardPlan
  assert.deepEqual([plan?.purpose, plan?.source, plan?.slots.length], ['build', 'tobrin', 12])
  assert.ok(plan?.slots.some(({ product }) => product > 0))
  // The plan does use products, yet the next photo is still the first, so replanning has not moved
  // the cursor.
  assert.equal(peekBrandProductShots(id, 1)[0]?.fileName, 'jar-0.png')
  assert.deepEqual(await developmentBridge.replanBrand(''), { ok: false, error: 'Invalid id.' })
  assert.deepEqual(await developmentBridge.replanBrand('nobody'), { ok: false, error: 'Brand not found.' })
})

test('pictures are ordered only when the account can pay them', async () => {
  const GPT = 'openai/gpt-image-2'
  const { id } = createBrand({ name: 'Salt' })
  updateBrand(id, { moodImages: [moodImage('one', { model: GPT })] })
  const order = (generations: number) =>
    bridge.generateBrandCustomImages(id, {
      prompt: 'A jar',
      modelId: GPT,
      aspectRatio: '1:1',
      generations,
      referenceFileNames: [],
    })
  // Successes become null, which lets one comparison cover several calls.
  const errors = async (...answers: Promise<BrandAnswer>[]) =>
    (await Promise.all(answers)).map((answer) => (answer.ok ? null : answer.error))

  // One picture costs 17 cents, so 16 are too few even for a single one. Whole boards and single
  // pictures report this with different codes.
  openRouter.setCredits(0.16)
  const [board, picture] = ['insufficient_brand_balance', 'insufficient_image_balance']
  assert.deepEqual(await errors(bridge.generateMoreBrand(id), bridge.regenerateBrandImages(id)), [
    board,
    board,
  ])
  assert.deepEqual(await errors(bridge.regenerateBrandImage(id, 'one'), order(1)), [picture, picture])
  // The credits are still too low here, so the missing picture is noticed before the balance is
  // looked at.
  assert.deepEqual(await errors(bridge.regenerateBrandImage(id, 'two')), ['Image not found.'])
  // A refused order must leave the picture as it was, not waiting for a replacement that will
  // never come.
  assert.deepEqual(getBrand(id)?.moodImages?.[0]?.status, 'completed')

  // Eight pictures of 17 cents are the most that an order can cost.
  openRouter.setCredits(1.35)
  // Twenty pictures are priced like eight, 8 × 0.17 = 1.36. With 1.35 the balance refuses the
  // order, with 1.37 it gets past that check and fails on the number instead.
  assert.deepEqual(await errors(order(20)), [picture])
  openRouter.setCredits(1.37)
  assert.deepEqual(await errors(order(20)), ['Choose between 1 and 8 images.'])
})

test('a page learns which models draw a board', async () => {
  const answer = await bridge.listBrandImageModels(createBrand({ name: 'Salt', illustrationLevel: 80 }).id)
  assert.ok(answer.ok)
  // At this illustration level all four pictures of a batch are drawn by the model that also makes
  // the pattern shots.
  assert.deepEqual(answer.batchModelIds, Array(4).fill(answer.patternShotModelId))
  assert.ok(answer.models.some(({ id, label }) => id === answer.patternShotModelId && label))
})
