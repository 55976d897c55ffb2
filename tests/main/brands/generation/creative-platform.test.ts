/*
 * Checks how the creative platform of a board is requested from a chat model, validated and
 * reused. Each test queues its answers first, calls writeCreativePlatform and then reads from
 * chats() what was sent. An answer that fails validation leads to a second request that names the
 * error, whereas a failed call ends the work.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type PlatformOrder, writeCreativePlatform } from '#main/brands/generation/creative-platform.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { directionRun } from '../../../support/direction-run.ts'

const { openRouter, chats } = await openBrandStudio()

/**
 * Without a classification the board is described as generic. Attachments and reuse are off unless
 * a test changes them.
 */
function order(changes: Partial<PlatformOrder> = {}): PlatformOrder {
  const { brand, plan, medium } = directionRun({ classification: null })
  const texts = { brandData: 'Brand name: Salt', styleLayer: 'STYLE' }
  return { brand, plan, medium, ...texts, attachments: [], reuse: false, ...changes }
}

/**
 * Contains repeated spaces, a colour outside the palette and one that belongs to it.
 */
const platform = {
  centralIdea: 'Bread   by the hour',
  signatureDevice: 'A straight edge of #FF0000 flour',
  colorLogic: 'Fern #14532D on walls',
}

test('the board is described to the art director, and only colours of the palette come back', async () => {
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ creativePlatform: platform, illustrationSystem: null }))
  const { creativePlatform, illustrationSystem } = await writeCreativePlatform(order())
  assert.equal(illustrationSystem, null)
  // The spaces collapse, #FF0000 disappears together with its gap, and #14532D stays.
  assert.deepEqual(
    [creativePlatform.centralIdea, creativePlatform.signatureDevice, creativePlatform.colorLogic],
    ['Bread by the hour', 'A straight edge of flour', 'Fern #14532D on walls'],
  )
  assert.equal(
    chats()[0]?.user,
    [
      'BRAND DATA:\nBrand name: Salt\n\nBRAND STYLE LAYER (sent to every image model):\nSTYLE\n\nBOARD PLAN:',
      'Classification unavailable; generic board.',
      'Medium: photographic (0/100)',
      'Departments on the board: Wordmark and typography ×3, People moment ×3, Environment and signage ×2, Pattern and motif ×1, Place and atmosphere ×1, Texture and material ×1, Wild card ×1',
    ].join('\n'),
  )
})

test('a brand that draws needs its whole illustration system', async () => {
  const medium = { mode: 'hybrid', level: 30, note: '' } as const
  // The first answer lacks the platform and the second has an empty illustration system. Both
  // attempts are used up, and the rejection carries the error of the second.
  for (const answer of [{ creativePlatform: {} }, { creativePlatform: platform, illustrationSystem: {} }]) {
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer(answer))
  }
  await assert.rejects(writeCreativePlatform(order({ medium })), {
    message: 'Could not write the creative platform: illustrationSystem is missing or has an empty field.',
  })
  // The second request ends with what was wrong in the first answer, so the model can correct it.
  assert.match(
    chats()[1]?.user ?? '',
    /\n\nVALIDATION ERRORS \(previous attempt\):\ncreativePlatform is missing centralIdea, signatureDevice or colorLogic\.$/,
  )
})

test('later batches keep the platform, unless the brand has begun to draw', async () => {
  const { brand, creativePlatform } = directionRun()
  const stored = { ...brand, creativePlatform }
  const kept = await writeCreativePlatform(order({ brand: stored, reuse: true }))
  // The very same object comes back and no chat is sent.
  assert.equal(kept.creativePlatform, creativePlatform)
  assert.equal(chats().length, 0)
  // The stored brand has a platform but no illustration system. An illustration-led medium needs
  // one, so a request is made despite reuse.
  const drawn = await writeCreativePlatform(
    order({ brand: stored, reuse: true, medium: { mode: 'illustration-led', level: 80, note: '' } }),
  )
  assert.ok(drawn.illustrationSystem)
  assert.equal(chats().length, 1)
})

test('a call that fails is not repeated', async () => {
  openRouter.answerOnce(CHAT_ROUTE, { status: 402, body: { error: { message: 'Insufficient credits' } } })
  await assert.rejects(writeCreativePlatform(order()), /credits/i)
  assert.equal(chats().length, 1)
})
