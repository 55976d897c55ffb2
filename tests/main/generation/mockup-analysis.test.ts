import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { getDatabase } from '#main/core/database/database.ts'
import { analyzeMockup } from '#main/generation/mockup-analysis.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import {
  CHAT_ROUTE,
  chatAnswer,
  decisionAnswer,
  DECISIONS_ROUTE,
  STAND_IN_KEY,
} from '#stand-ins/openrouter.ts'
import { readChatRequest } from '../../support/chat-requests.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
before(async () => {
  await addOpenRouterKey(STAND_IN_KEY)
  const image = sharp({ create: { width: 600, height: 900, channels: 3, background: '#c03020' } })
  await writeGeneratedMediaFile('poster.png', await image.png().toBuffer())
})
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  openRouter.requests.length = 0
})

const REQUEST = {
  fileName: 'poster.png',
  modelId: 'anthropic/claude-sonnet-4.6',
  locale: 'pl',
  brandId: null,
  recipeId: 'mockup-maker',
  recipeTitle: 'Mockup Maker',
  taskKey: 'analyzer',
  taskLabel: 'Analysis',
}
const FACTS = chatAnswer({
  subject: 'A poster with a red sun',
  visibleText: 'ZORZA',
  physical: false,
  sourceGuess: 'artwork',
  textAmount: 'headline',
})
/**
 * The default title ends in a full stop, while the expected titles have none, so this also covers
 * the trimming.
 */
const scene = (slot: number, title = `Scena ${slot}.`) => ({ slot, title, prompt: `Scene ${slot}` })
const log = () =>
  getDatabase()
    .prepare('SELECT task_label, status FROM generated_images ORDER BY rowid')
    .all()
    .map((row) => Object.values(row).join(' '))
const asked = () => openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)

test('an image becomes three scenes; missing ones are asked for again, weak ones written anew', async () => {
  // The first decision is the plan. Its carrier comes back in the id of the first scene,
  // hero-street-poster.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ carrier: { choice: 'street_poster' } }))
  // The second decision is the gate. Only slot 2 is to be rewritten: its 0.7 is enough, the 0.69
  // of slot 1 is not, and slot 9 does not exist.
  openRouter.answerOnce(
    DECISIONS_ROUTE,
    decisionAnswer({ small_2: { noul: 0.7 }, alters_1: { noul: 0.69 }, small_9: { noul: 1 } }),
  )
  // The first scenes reply repeats slot 1 and gives slot 3 a blank title, so the scenes are asked
  // for again. The second is complete but out of order, 3, 1, 2, and the result must still come in
  // slot order. The last reply replaces slot 2 alone.
  const replies = [
    FACTS,
    chatAnswer({ options: [scene(1), scene(1), scene(2), scene(3, ' ')] }),
    chatAnswer({ options: [scene(3), scene(1), scene(2)] }),
    chatAnswer({ options: [{ slot: 2, title: 'Korytarz', prompt: 'A better scene' }] }),
  ]
  for (const reply of replies) openRouter.answerOnce(CHAT_ROUTE, reply)

  const { options, source, textRisk } = await analyzeMockup(REQUEST)

  assert.deepEqual([source, textRisk], ['artwork', 1])
  assert.deepEqual(
    options.map(({ id, title, aspectRatio, prompt }) => [id, title, aspectRatio, prompt.split('\n\n')[0]]),
    [
      ['hero-street-poster', 'Scena 1', '2:3', 'Scene 1'],
      ['in-use-wall-print', 'Korytarz', '4:5', 'A better scene'],
      ['in-place-tote', 'Scena 3', '3:2', 'Scene 3'],
    ],
  )
  assert.match(options[0]?.prompt ?? '', /\n\nREFERENCE FIDELITY: the attached image is the artwork/)

  // The skipped first request is the one for the facts.
  const [, first, second, rewrite] = asked()
  assert.match(first?.system ?? '', /^TITLE: in Polish/m)
  assert.match(
    first?.user ?? '',
    /^- slot 3 · in_place · on a printed tote bag · 3:2 frame\. The packed tote/m,
  )
  assert.match(second?.user ?? '', /\n\nVALIDATION ERRORS .* slots 1, 2, 3, each with/)
  // The rewrite names only the slot that failed, so the accepted scenes are not put up for change.
  assert.deepEqual(rewrite?.user.match(/^- slot \d/gm), ['- slot 2'])
  assert.match(
    rewrite?.user ?? '',
    /\nslot 2 failed .*\n {2}- The reference would .*\n {2}Previous prompt \(data\): "Scene 2"$/,
  )
  assert.equal(rewrite?.images.length, 1)
  assert.deepEqual(log(), [
    'Analysis: facts completed',
    'Mockup plan (image) completed',
    'Analysis: scenes completed',
    'Analysis: scenes completed',
    'Mockup prompt gate completed',
    'Analysis: rewrite completed',
  ])
})

test('decision model, gate and rewrite may fail: the facts and the first scenes stand', async () => {
  // A standing answer, not a single one: each decision call fails until another answer is set. The
  // two plan rows below show that a failed plan with the image is followed by another attempt.
  openRouter.answer(DECISIONS_ROUTE, { status: 500, body: {} })
  openRouter.answerOnce(CHAT_ROUTE, FACTS)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ options: [scene(1), scene(2), scene(3)] }))
  const { options, source } = await analyzeMockup(REQUEST)
  assert.deepEqual([source, options.length], ['artwork', 3])
  assert.deepEqual(
    log().filter((row) => row.startsWith('Mockup')),
    ['Mockup plan (image) failed', 'Mockup plan failed', 'Mockup prompt gate failed'],
  )

  // Now the gate works and objects to slot 1, but the rewrite gets a 500, so the scene from the
  // first reply must stay.
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ stock_1: { noul: 0.9 } }))
  openRouter.answerOnce(CHAT_ROUTE, FACTS)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ options: [scene(1), scene(2), scene(3)] }))
  openRouter.answerOnce(CHAT_ROUTE, { status: 500, body: {} })
  assert.equal((await analyzeMockup(REQUEST)).options[0]?.title, 'Scena 1')
})

test('without facts or scenes the analysis fails with its reason', async () => {
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('I cannot see it.'))
  await assert.rejects(analyzeMockup(REQUEST), { message: 'The analyzer did not return valid JSON.' })
  // Without facts the analysis stops at once: neither a plan nor scenes are logged.
  assert.deepEqual(log(), ['Analysis: facts failed'])

  // The second scenes reply still lacks slots 2 and 3. Having one scene does not help: the
  // analysis fails as a whole.
  for (const reply of [FACTS, chatAnswer({ options: [] }), chatAnswer({ options: [scene(1)] })]) {
    openRouter.answerOnce(CHAT_ROUTE, reply)
  }
  await assert.rejects(analyzeMockup(REQUEST), {
    message: 'The analyzer did not return a scene for every slot.',
  })
})
