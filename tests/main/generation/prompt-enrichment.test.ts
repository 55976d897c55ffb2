/*
 * Exercises the rewriting of a prompt from start to end against scripted OpenRouter answers and a
 * real database. enrichPrompt first has the prompt classified through the decisions route, then
 * sends the system text built from that result to the chat route and turns the reply into the
 * final prompt. Both steps leave a row in generated_images, which the tests read back through
 * log(). The tests share one studio, so rows and recorded requests are emptied before each of
 * them. The last test calls classifyPrompt directly, because it is about waiting for a free slot.
 */
import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { setCreativeStores } from '#main/generation/creative-stores.ts'
import { classifyPrompt } from '#main/generation/prompt-classification.ts'
import { enrichPrompt } from '#main/generation/prompt-enrichment.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { acquireSlot, releaseSlot } from '#main/spending/account/spend-guard.ts'
import {
  CHAT_ROUTE,
  chatAnswer,
  decisionAnswer,
  DECISIONS_ROUTE,
  STAND_IN_KEY,
} from '#stand-ins/openrouter.ts'
import { readChatRequest } from '../../support/chat-requests.ts'
import { openSpendingStudio } from '../../support/spending.ts'
import { until } from '../../support/until.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
before(() => addOpenRouterKey(STAND_IN_KEY))
// Without this, log() and requestsTo() would also return what earlier tests left, and the fixed
// positions read below would point at the wrong entries.
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  openRouter.requests.length = 0
})

/**
 * The answer has two levels: the family is photo, and the type is then taken from the question
 * that belongs to this family, type_photo. Together they lead to the heading "Food photograph".
 */
const FOOD = decisionAnswer({
  family: { choice: 'photo', confidence: 0.9 },
  type_photo: { choice: 'food', confidence: 0.8 },
})
const BRIEF = { summary: 'A rye loaf.', fields: [{ label: 'SURFACE', value: 'slate' }] }

/**
 * Gives rows as plain arrays in the order of insertion. The classification is written first, so it
 * sits at index 0 and the rewrite at index 1.
 */
const log = () =>
  getDatabase()
    .prepare('SELECT task_label, status, error, brand_ids FROM generated_images ORDER BY rowid')
    .all()
    .map((row) => Object.values(row))

test('a prompt is rewritten for its type, the brand and the image model', async () => {
  // The blanks around the avoid list and the null platform are deliberate: the system text must
  // show "clichés" trimmed, and the exact list of headings proves that the null adds no section.
  setCreativeStores({
    getBrand: () => ({
      name: 'Dom Chleba',
      industry: 'Bakery',
      companyDescription: 'Bread on the corner.',
      imageryNote: 'flour and hands',
      avoidList: ' clichés ',
      creativePlatform: null,
    }),
  })
  openRouter.answerOnce(DECISIONS_ROUTE, FOOD)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(BRIEF))

  const blocks = { brandId: 'brand-1', modelId: 'bytedance/seedream-5' }
  const { enrichedPrompt } = await enrichPrompt({ prompt: 'a loaf', blocks })

  // The summary comes first, then one "LABEL: value" line for a field, so BRIEF becomes two lines.
  assert.equal(enrichedPrompt, 'A rye loaf.\nSURFACE: slate')
  const [request] = openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)
  assert.equal(request?.user, 'a loaf')
  const headings = request?.system.match(/^## .*$/gm)
  assert.deepEqual(headings, ['## Image type: Food photograph', '## Brand: Dom Chleba', '## Target model'])
  assert.match(request?.system ?? '', /^Bakery\. Bread on the corner\. flour and hands$/m)
  assert.match(request?.system ?? '', /^- Keep away from: clichés$/m)
  assert.deepEqual(log(), [
    ['Prompt type', 'completed', null, '["brand-1"]'],
    ['Prompt enrichment', 'completed', null, '["brand-1"]'],
  ])
})

test('a reply that would leave the user without a prompt fails, and the log says why', async () => {
  // A null reply and plain text without JSON both count as empty, while JSON that breaks off in
  // the middle gets its own sentence, which asks for another try.
  const cases: [reply: unknown, error: string][] = [
    [null, 'OpenRouter returned an empty response'],
    ['SETTING: a beach', 'OpenRouter returned an empty response'],
    ['{"summary": "A loaf', 'The enrichment reply was incomplete. Try again.'],
  ]
  for (const [reply, error] of cases) {
    // The loop runs inside one test, so beforeEach does not help here. With the rows of the
    // previous case left in place, log()[1] would still be the first failure.
    getDatabase().exec('DELETE FROM generated_images')
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer(reply))
    await assert.rejects(enrichPrompt({ prompt: 'a loaf', blocks: { transparentBg: true } }), {
      message: error,
    })
    assert.deepEqual(log()[1]?.slice(0, 3), ['Prompt enrichment', 'failed', error])
  }
})

test('what is attached is looked up, and a saved style settles the family', async () => {
  setCreativeStores({
    getCharacter: () => ({
      name: 'Anna',
      current: { fields: { top: 'grey coat ', bottom: '', shoes: 'boots', accessories: '' } },
    }),
    // The dna type 3d already fixes the family as render. The questions therefore hold type_render
    // but no family question, which the exact list of keys below checks.
    getStyle: () => ({ dna: { type: '3d' }, directive: 'Soft clay.', compositionHint: '' }),
  })
  await enrichPrompt({ prompt: 'Anna waits', blocks: { characterId: 'c', styleId: 's' } })
  const [decision] = openRouter.requestsTo(DECISIONS_ROUTE)
  assert.ok(decision)
  const { questions } = decision.json as { questions: object }
  assert.deepEqual(Object.keys(questions), ['type_render', 'hasText', 'hasPeople', 'hasProduct'])
  const [request] = openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)
  // The outfit has four parts, two of them empty. Empty parts are skipped and "grey coat " is
  // trimmed, which leaves "grey coat; boots".
  assert.match(request?.system ?? '', /Their reference outfit: grey coat; boots\./)
  assert.match(request?.system ?? '', /^A saved 3D style .*: Soft clay\.$/m)
})

test('a classification that fails never stops the rewrite', async () => {
  // Only the first of the two requests fails. The rewrite then goes on with the general type in
  // place of a chosen one.
  openRouter.answerOnce(DECISIONS_ROUTE, { status: 500, body: {} })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(BRIEF))
  assert.match((await enrichPrompt({ prompt: 'a loaf' })).enrichedPrompt, /^A rye loaf/)
  const [request] = openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)
  assert.match(request?.system ?? '', /^## Image type: General image$/m)
})

test('a classification that waits too long for its turn is given up, but still paid and settled', async (t) => {
  // Taking 20 slots beforehand leaves none for the classification, so its request has to queue.
  // The promises are kept because releaseSlot needs them later.
  const slots = Array.from({ length: 20 }, () => acquireSlot(() => {}))
  await Promise.all(slots)
  // The clock is replaced after the slots are held and before classifyPrompt sets its timer. Set
  // up later, the tick would not reach that timer and the test would wait in real time.
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const classification = classifyPrompt({ prompt: 'a loaf', fixedFamily: 'render' })
  t.mock.timers.tick(8_000)
  const { profile, confidence } = await classification
  t.mock.timers.reset()
  // Giving up still yields a usable answer: the general profile of the fixed family, with
  // confidence 0. The row stays "processing", since the queued request itself has not been
  // dropped.
  assert.deepEqual([profile.id, confidence], ['render_general', 0])
  assert.equal(log()[0]?.[1], 'processing')

  // Freed slots let the queued request run. Its row reaches "completed" although the caller has
  // long had its answer, so the cost is still recorded.
  slots.forEach(releaseSlot)
  await until(() => log()[0]?.[1] === 'completed')
})
