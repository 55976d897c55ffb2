/*
 * Checks how a model's identity answer is corrected, completed from the brand or refused.
 * identityOf queues one chat answer, made of ANSWER plus the changes of the case, and runs
 * generateIdentityFoundation on a stored brand. The last test queues nothing and compares the
 * prompts of two runs instead.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { generateIdentityFoundation } from '#main/brands/generation/identity.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'

const { openRouter, chats } = await openBrandStudio()

function addBrand(changes: Parameters<typeof updateBrand>[1] = {}): Brand {
  const { id } = createBrand({ name: 'Salt', companyDescription: 'We bake.' })
  // A null result fails the test here, not later at some property of a missing brand.
  return updateBrand(id, changes) ?? assert.fail('no brand')
}

const color = (hex: string, role: string) => ({ hex, name: hex, role })
const font = (family: string) => ({ family, category: 'serif', reason: 'It fits.' })
/**
 * Usable but untidy on purpose: a padded language, a blank context, two dominant colours, a line
 * break and a double space. The first test expects each to be put right.
 */
const ANSWER = {
  language: ' English ',
  brandContext: ' ',
  colors: [
    color('#111111', 'dominant'),
    color('#222222', 'dominant'),
    color('#333333', 'accent'),
    color('#444444', 'supporting'),
  ],
  description: 'Low sun,\nlong  shadows.',
  brandSummary: 'We bake.',
  fonts: [font('Lora'), font('Karla'), font('Syne')],
}

async function identityOf(brand: Brand, answer: object = {}) {
  // The merge is shallow: a list in the changes replaces the whole list of ANSWER.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(JSON.stringify({ ...ANSWER, ...answer })))
  return generateIdentityFoundation(brand)
}

test('the foundation keeps to the palette rules and fills its gaps from the brief', async () => {
  const identity = await identityOf(addBrand({ industry: 'Bakery' }))
  // The first dominant colour keeps its role and the second becomes additional, so one dominant
  // remains.
  assert.deepEqual(
    identity.colors.map(({ role }) => role),
    ['dominant', 'additional', 'accent', 'supporting'],
  )
  // The blank context is replaced by the description and the industry.
  assert.equal(identity.brandContext, 'We bake. · Bakery')
  assert.equal(identity.description, 'Low sun, long shadows.')
  assert.equal(identity.language, 'English')
  assert.deepEqual(
    identity.fonts.map(({ family }) => family),
    ['Lora', 'Karla', 'Syne'],
  )
})

test("the owner's language and fonts win over the model's", async () => {
  const preferredFonts = { family: 'Inter', category: 'sans-serif', source: 'google' as const, reason: '' }
  // No fonts from the model is acceptable here, because the owner's font stands alone.
  const identity = await identityOf(addBrand({ language: 'Polski', preferredFonts }), { fonts: [] })
  assert.equal(identity.language, 'Polski')
  assert.deepEqual(
    identity.fonts.map(({ family }) => family),
    ['Inter'],
  )
})

test('an answer that no brand could be built on is refused', async () => {
  // Four colours, but the last repeats the first hex and is dropped, which leaves three.
  const twice = [...ANSWER.colors.slice(0, 3), color('#111111', 'supporting')]
  // In the third case two fonts are reported as 0: a list that is too short counts as none.
  const refusals: [object, RegExp][] = [
    [{ brandSummary: ' ' }, /^Error: The identity model did not return the brand summary/],
    [{ colors: twice }, /incomplete foundation \(3 colors, 3 fonts\)/],
    [{ fonts: ANSWER.fonts.slice(1) }, /incomplete foundation \(4 colors, 0 fonts\)/],
  ]
  for (const [answer, refusal] of refusals) await assert.rejects(identityOf(addBrand(), answer), refusal)
})

test('a new proposal differs from the palettes that were turned down', async () => {
  const brand = addBrand()
  const { colors } = await generateIdentityFoundation(brand)
  const other = await generateIdentityFoundation(brand, [colors])
  // Two palettes of four give eight different values only if no hex is shared.
  assert.equal(new Set([...colors, ...other.colors].map(({ hex }) => hex)).size, 8)
  const [first, second] = chats().map(({ user }) => user)
  const rejected = colors.map(({ hex }) => hex).join(', ')
  // Apart from the added block, both prompts must be identical.
  assert.equal(
    second,
    `${first}\n\nREJECTED PALETTES — do not repeat or closely imitate these combinations:\n1. ${rejected}`,
  )
})
