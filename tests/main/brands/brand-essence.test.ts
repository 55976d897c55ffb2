/*
 * Tests how a brand's essence is written by the model, shared between callers, stored and dropped
 * again when the brand changes. resolveBrandEssence may send a request and returns the full style
 * layer, while currentBrandEssence only looks up the stored direction and gives null if it no
 * longer fits the brand. Several tests hold the chat answer back to change the brand or block the
 * disk in the meantime.
 */
import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { readBrandEssenceCache } from '#main/brands/brand-caches.ts'
import { currentBrandEssence, resolveBrandEssence } from '#main/brands/brand-essence.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { openBridge } from '../../support/bridge.ts'
import { whileDiskRefuses } from '../../support/refusing-disk.ts'
import { until } from '../../support/until.ts'

const { openRouter, chats } = await openBrandStudio()

/**
 * Picks the one line of the style layer that carries the model's words, after making sure that
 * resolving succeeded.
 */
const directionOf = async (brand: Brand) => {
  const answer = await resolveBrandEssence(brand)
  assert.ok(answer.ok, JSON.stringify(answer))
  return answer.essence.split('\n').find((line) => line.startsWith('DIRECTION'))
}

test('the essence is written once for a brand, whatever its name, until the brand changes', async () => {
  const brand = createBrand({ name: 'Salt', industry: 'Bakery', logoFileName: 'logo.png' })
  // The code fence is removed and the line break becomes a space, so the direction fits on one
  // line.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('```\nLow sun,\nlong shadows.\n```'))
  const [first, second] = await Promise.all([resolveBrandEssence(brand), resolveBrandEssence(brand)])
  assert.deepEqual(first, second)
  assert.ok(first.ok && first.logoFileName === 'logo.png')
  assert.match(first.essence, /^BRAND STYLE LAYER .*DIRECTION[^\n]*: Low sun, long shadows\.$/s)
  assert.match(chats()[0]!.user, /^Brand: Salt · Bakery\./)

  // The name is not part of what the essence depends on, so no second request follows, although
  // the first prompt did contain it. The industry is part of it.
  const renamed = updateBrand(brand.id, { name: 'Pepper' })
  await resolveBrandEssence(renamed ?? brand)
  assert.equal(chats().length, 1)
  assert.equal(currentBrandEssence(brand.id), 'Low sun, long shadows.')
  updateBrand(brand.id, { industry: 'Brewery' })
  assert.equal(currentBrandEssence(brand.id), null)
})

test('a slow essence of an earlier state reaches its caller but is not stored', async () => {
  const brand = createBrand({ name: 'Salt', industry: 'Bakery' })
  let answerFirst = () => {}
  // The executor runs at once, so answerFirst already holds the real resolve function when the
  // route is set up.
  const held = new Promise<void>((resolve) => {
    answerFirst = resolve
  })
  openRouter.answerOnce(CHAT_ROUTE, async () => {
    await held
    return chatAnswer('Old look.')
  })
  const older = directionOf(brand)
  // The first request must have taken the held answer before the next one is queued, or the two
  // could be swapped.
  await until(() => chats().length > 0)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('New look.'))
  const changed = updateBrand(brand.id, { industry: 'Brewery' })
  assert.match((await directionOf(changed ?? brand)) ?? '', /New look\.$/)
  // The newer essence is already stored when the older answer arrives. The older caller still gets
  // its text, but the cache must keep 'New look.'.
  answerFirst()
  assert.match((await older) ?? '', /Old look\.$/)
  assert.equal(readBrandEssenceCache(brand.id)?.essence, 'New look.')
})

test('a brand that gets back what it had has its essence again, too', async () => {
  const brand = createBrand({ name: 'Salt', industry: 'Bakery' })
  await directionOf(brand)
  const essence = currentBrandEssence(brand.id)
  await directionOf(updateBrand(brand.id, { industry: 'Brewery' }) ?? brand)
  assert.equal(chats().length, 2)
  // Nothing is resolved after this update, so the earlier essence has to be back by the time the
  // bridge call returns.
  await openBridge().bridge.updateBrand(brand.id, { industry: 'Bakery' })
  assert.equal(currentBrandEssence(brand.id), essence)
})

test('the essence is kept also when the disk takes nothing for a while', async () => {
  mock.method(console, 'error', () => {})
  const brand = createBrand({ name: 'Salt', industry: 'Bakery' })
  const release = openRouter.hold(CHAT_ROUTE)
  const writing = resolveBrandEssence(brand)
  await until(() => chats().length === 1)
  // The answer is released only while the disk refuses writes, so the first attempt to store it
  // falls into that time.
  await whileDiskRefuses(release)
  assert.ok((await writing).ok)
  assert.ok(currentBrandEssence(brand.id))
})

test('an answer without words is a failure', async () => {
  // Without the fences only a space is left, which counts as empty and comes back as an error
  // answer instead of a rejection.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('``` ```'))
  assert.deepEqual(await resolveBrandEssence(createBrand({ name: 'Salt' })), {
    ok: false,
    error: 'OpenRouter returned an empty response',
  })
})
