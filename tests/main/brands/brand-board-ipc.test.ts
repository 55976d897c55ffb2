import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setAppEnvironment } from '#desktop/app.ts'
import { peekBrandProductShots } from '#main/brands/brand-board.ts'
import { createBrand, getBrand } from '#main/brands/brand-store.ts'
import { writeProductAnalysis } from '#main/brands/product-shots.ts'
import { addOpenRouterKey } from '#main/core/openrouter-keys.ts'
import { decisionAnswer, DECISIONS_ROUTE, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openBridge } from '../../support/bridge.ts'
import { migrateBrandStores } from '../../support/brands.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { userData, openRouter, close } = await openSpendingStudio()
after(close)
migrateBrandStores()
await addOpenRouterKey(STAND_IN_KEY)

test('a development build plans a brand anew and uses up none of its photos', async () => {
  setAppEnvironment({ userData, version: '1.0.0', packaged: false })
  const { bridge } = openBridge()
  setAppEnvironment({ userData, version: '1.0.0', packaged: true })
  const photos = Array.from({ length: 10 }, (_, index) => `jar-${index}.png`)
  for (const photo of photos) {
    writeProductAnalysis(photo, { name: 'Jar', description: 'A jar', modelId: 'maker/model', version: 2 })
  }
  const { id } = createBrand({ name: 'Salt', productFileNames: photos })
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'packaged_product' } }))

  const answer = await bridge.replanBrand(id)
  assert.deepEqual(answer, { ok: true, brand: getBrand(id) })
  const plan = getBrand(id)?.boardPlan
  assert.deepEqual([plan?.purpose, plan?.source, plan?.slots.length], ['build', 'tobrin', 12])
  assert.ok(plan?.slots.some(({ product }) => product > 0))
  assert.equal(peekBrandProductShots(id, 1)[0]?.fileName, 'jar-0.png')
  assert.deepEqual(await bridge.replanBrand(''), { ok: false, error: 'Invalid id.' })
  assert.deepEqual(await bridge.replanBrand('nobody'), { ok: false, error: 'Brand not found.' })
})
