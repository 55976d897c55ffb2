import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { getDatabase } from '#main/core/database/database.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { getGeneratedImage } from '#main/generation/generation-records.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { addOpenRouterKey, setActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { runPaidCall, settlePaidCall } from '#main/spending/account/paid-call.ts'
import { setGenerationPaused } from '#main/spending/account/spend-guard.ts'
import {
  type BrandTextOptions,
  planAttempts,
  runBrandTextCompletion,
} from '#main/spending/models/brand-text-completion.ts'
import { decide, tobrinImageAsset } from '#main/spending/models/decisions.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import { runChatCompletion } from '#main/spending/openrouter/chat-completion.ts'
import { downloadImage, extractOpenRouterImageUrl } from '#main/spending/openrouter/image-answers.ts'
import { callOpenRouterImageGeneration } from '#main/spending/openrouter/openrouter-images.ts'
import { coerceJsonContent } from '#main/spending/openrouter/reply-text.ts'
import type { BadDay } from '#stand-ins/bad-days.ts'
import {
  countryRefusal,
  gatewayPage,
  KEY_LIMIT_EXCEEDED,
  lateRefusal,
  providerRefusal,
  refusal,
  refusedValues,
} from '#stand-ins/openrouter-answers.ts'
import { DECISIONS_ROUTE, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
before(() => addOpenRouterKey(STAND_IN_KEY))
// Row counts and attempt numbers below rely on an empty table. This runs once per test, so tests
// that loop over cases and count rows clear the table again themselves.
beforeEach(() => getDatabase().exec('DELETE FROM generated_images'))

const CHAT = 'POST /api/v1/chat/completions'
const SONNET = 'anthropic/claude-sonnet-4.6'
const FLASH = 'google/gemini-3-flash'
const HAIKU = 'anthropic/claude-haiku-4.5'

/**
 * Each such reply reports a cost of 0.01, also when its content is unusable, which is how the
 * tests tell a billed failure from an unbilled one.
 */
const reply = (content: string | null, finish_reason = 'stop') => ({
  body: { id: 'gen-x', choices: [{ message: { content }, finish_reason }], usage: { cost: 0.01 } },
})
const rows = () =>
  getDatabase()
    .prepare('SELECT model_id, attempt, status, cost_usd, order_id FROM generated_images ORDER BY attempt')
    .all()
const lastSent = () => openRouter.requestsTo(CHAT).at(-1)?.json as Record<string, unknown>

test('a paid image ends as one settled row with its cost', async () => {
  const model = getAdminModelById('bytedance/seedream-5')
  const call = await runPaidCall(
    { kind: 'image', modelId: model?.id ?? '', source: 'ui', prompt: 'A harbour' },
    async (apiKey) => {
      const { data } = await callOpenRouterImageGeneration({
        apiKey,
        model: model?.id ?? '',
        prompt: 'A harbour',
        aspectRatio: '16:9',
        outputFormat: 'jpg',
        supportedParameters: model?.supportedParameters ?? null,
      })
      return data
    },
  )
  assert.ok(call.ok)
  const { buffer, ext } = await downloadImage(extractOpenRouterImageUrl(call.data) ?? '')
  // Settled by the caller after the picture has been downloaded, because a paid answer without a
  // usable picture is not yet a success. The row is then expected as completed, with its cost of
  // 0.04.
  settlePaidCall(call.logRowId, { ok: true })
  const { width, height, format } = await sharp(buffer).metadata()
  // At 16:9 a width of 1024 gives a height of 1024 × 9 / 16 = 576. sharp names the format "jpeg",
  // while the file extension stays "jpg".
  assert.deepEqual([width, height, format, ext], [1024, 576, 'jpeg', 'jpg'])
  assert.deepEqual(
    rows().map((row) => [row['status'], row['cost_usd']]),
    [['completed', 0.04]],
  )
})

test('a refusal tells its reason in words and its category, in whatever form it comes', async () => {
  const invalid = { path: ['aspect_ratio'], message: 'Invalid option: expected one of "1:1"' }
  // The status alone does not settle the category. A 403 means no_credits when the key's limit is
  // used up, but model_unavailable when the provider forbids the call; a 502 is a provider_error
  // while a 524 is a timeout. The last case carries its error inside a choice, where the code 402
  // must still lead to no_credits.
  const cases: [answer: Answer, error: RegExp, category: string][] = [
    [refusedValues([invalid]), /^aspect_ratio: Invalid option: expected one of "1:1"$/, 'provider_error'],
    [gatewayPage(502, '502 Bad Gateway'), /status 502: 502 Bad Gateway$/, 'provider_error'],
    [gatewayPage(524, 'openrouter.ai | 524'), /status 524/, 'timeout'],
    [lateRefusal(502, 'Provider returned error'), /^Provider returned error$/, 'provider_error'],
    [lateRefusal(402, 'This request requires more credits'), /more credits/, 'no_credits'],
    [refusal(403, KEY_LIMIT_EXCEEDED), /^Key limit exceeded/, 'no_credits'],
    [countryRefusal(), /^\[OpenAI\] Country, region/, 'model_unavailable'],
    [providerRefusal(403, 'Forbidden'), /^\[OpenAI\] Forbidden$/, 'model_unavailable'],
    [refusal(429, 'Rate limit exceeded: free-models-per-day'), /free-models/, 'provider_error'],
    [
      {
        body: { id: 'gen-1', choices: [{ finish_reason: 'error', error: { code: 402, message: 'Empty' } }] },
      },
      /^Empty$/,
      'no_credits',
    ],
  ]
  for (const [answer, error, category] of cases) {
    openRouter.answerOnce(CHAT, answer)
    // A refusal comes back as a result with ok false, not as a rejection, so message and category
    // can be read from it.
    const call = await runPaidCall(
      { kind: 'analysis', modelId: HAIKU, source: 'ui', prompt: 'hi' },
      async (apiKey) => (await runChatCompletion({ apiKey, modelId: HAIKU, user: 'hi' })).raw,
    )
    assert.ok(!call.ok, String(error))
    assert.match(call.error, error)
    assert.equal(call.errorCategory, category, call.error)
  }
})

test('half an emoji, as a cut text ends in, never reaches a model', async () => {
  // The emoji takes two UTF-16 code units, so the slice leaves a lone surrogate, which is not
  // valid text. It is expected to go out as the replacement character U+FFFD.
  const half = '🥐'.slice(0, 1)
  await runChatCompletion({ apiKey: STAND_IN_KEY, modelId: HAIKU, user: `Fresh ${half}` })
  assert.deepEqual(lastSent()['messages'], [{ role: 'user', content: 'Fresh \uFFFD' }])
})

test('JSON is found in whatever a model wraps around it', () => {
  // A brace inside a string must not end the object, as in {"a":"}"}, and the first piece that
  // parses wins, so {oops} is passed over. [1] is valid JSON but is a citation here, so the object
  // after it is taken. When the outer object is cut off or invalid, the whole text comes back
  // instead of the inner {"b":1}, which would parse but be the wrong answer.
  const cases: [reply: string, json: string][] = [
    ['```json\n{"a":1}\n```', '{"a":1}'],
    ['Here it is: {"a":"}"} done', '{"a":"}"}'],
    ['A list ["{\\"", {"a":[1]}] then {"b":2}', '["{\\"", {"a":[1]}]'],
    ['{oops} {"b":2}', '{"b":2}'],
    ['As [1] and [breadmag.com](https://b.com/[x]) say: {"a":1}', '{"a":1}'],
    ['cut off {"a":[{"b":1}],', 'cut off {"a":[{"b":1}],'],
    ['not valid {"a":[{"b":1}],}', 'not valid {"a":[{"b":1}],}'],
    ['``` \n ```', ''],
  ]
  for (const [text, json] of cases) assert.equal(coerceJsonContent(text), json)
})

test('a web search sends no format, and its answer is cleaned all the same, also of citations', async () => {
  // The reply covers several traps: a link before the JSON, a URL that itself contains brackets,
  // two citations in one pair of brackets, and a link inside a sentence. "As told by [x.com]"
  // keeps the name, since the sentence would break without it, while a citation that merely trails
  // the text goes entirely.
  openRouter.answerOnce(
    CHAT,
    reply(
      'By [x.com](https://x.com): {"a":"Bread ([breadmag.com](https://breadmag.com/a_(b)), [x.com](https://x.com)) sells [x.com](https://x.com).","b":"As told by [x.com](https://x.com/?a=1), [so](https://x.com)"}',
    ),
  )
  const responseFormat = { type: 'json_schema', jsonSchema: { name: 'x', strict: true, schema: {} } } as const
  const ask = { apiKey: STAND_IN_KEY, modelId: HAIKU, user: 'hi', responseFormat }
  assert.equal(
    (await runChatCompletion({ ...ask, web: true })).content,
    '{"a":"Bread sells.","b":"As told by x.com, so"}',
  )
  assert.equal(lastSent()['response_format'], undefined)
  const [{ id, max_results, search_prompt }] = lastSent()['plugins'] as [Record<string, unknown>]
  assert.deepEqual([id, max_results], ['web', 3])
  assert.match(String(search_prompt), /no citations/)
  // The same request without a search does carry the format, with jsonSchema renamed to
  // json_schema for the wire.
  await runChatCompletion(ask)
  assert.deepEqual(lastSent()['response_format'], {
    type: 'json_schema',
    json_schema: { name: 'x', strict: true, schema: {} },
  })
})

test('what a model cites without a search goes too, and links of the user’s own stay', async () => {
  // Null means the text must come back unchanged. After words such as "at" or the Polish "na" a
  // link is part of the sentence and leaves its label behind. "ważna" merely ends in "na", so its
  // citation goes; \b in a JavaScript pattern treats "ż" as a word boundary, so a plain \bna would
  // match there by mistake.
  const cases = [
    ['Bread rises ([breadmag.com](https://breadmag.com)).', 'Bread rises.'],
    ['Order at [breadmag.com](https://breadmag.com/order).', 'Order at breadmag.com.'],
    ['Zamów na [breadmag.com](https://breadmag.com/order).', 'Zamów na breadmag.com.'],
    [
      'It rises [[1]](https://a.com/1) [2](https://a.com), says [Bread Weekly](https://a.com).',
      'It rises, says Bread Weekly.',
    ],
    ['Bread rises ([a.com](https://a.com)[b.com](https://b.com)).', 'Bread rises.'],
    ['Fresh: [rye.pl](https://rye.pl/order)', 'Fresh: rye.pl'],
    ['Skórka jest ważna [breadmag.com](https://breadmag.com).', 'Skórka jest ważna.'],
    ['Our list ([rye](https://rye.pl/menu)), [rye.pl](https://rye.pl/menu)', null],
  ] as const
  for (const [said, kept] of cases) {
    openRouter.answerOnce(CHAT, reply(said))
    // The menu link is the user's own, so links to that exact address stay as written. The order
    // page on the same site was not given by the user and is reduced to its label.
    const user = 'We are rye.pl, with [a menu](https://rye.pl/menu)'
    assert.equal(
      (await runChatCompletion({ apiKey: STAND_IN_KEY, modelId: HAIKU, user })).content,
      kept ?? said,
    )
  }
})

test('a tier is tried model by model, with a fast one as last resort', () => {
  const plan = (options: Partial<BrandTextOptions>) =>
    planAttempts({ user: '', ...options }).map(({ modelId, web }) => (web ? `${modelId} web` : modelId))
  // Each model is tried with a web search first and then without, which makes six attempts for
  // three models. The bad-day test below counts on that number.
  assert.deepEqual(plan({}), [`${SONNET} web`, SONNET, `${FLASH} web`, FLASH, `${HAIKU} web`, HAIKU])
  assert.deepEqual(plan({ excludeModelIds: [SONNET], preferWeb: false }), [FLASH, HAIKU])
  // Excluding every model would leave nothing to ask, so the tier's own models return, but the
  // last resort stays out.
  assert.deepEqual(plan({ excludeModelIds: [SONNET, FLASH, HAIKU], preferWeb: false }), [SONNET, FLASH])
  // A model named by the caller is trimmed and asked alone, with neither a search nor a fallback.
  assert.deepEqual(plan({ modelId: ' a/b ' }), ['a/b'])
})

test('an answer that broke off is billed and left, and the next model is asked', async () => {
  for (const error of [undefined, { code: 504, message: 'Upstream idle timeout' }]) {
    // The rows of the previous round would otherwise be counted with this one, since beforeEach
    // does not run between rounds.
    getDatabase().exec('DELETE FROM generated_images')
    const broken = reply('The na', 'error')
    // Spreading undefined adds nothing, so the first round has just the finish reason "error" to
    // show that "The na" is incomplete, and the second also has an error object.
    openRouter.answerOnce(CHAT, { body: { ...broken.body, ...(error && { error }) } })
    openRouter.answerOnce(CHAT, reply('The name'))
    assert.equal((await runBrandTextCompletion({ user: 'Name it' })).content, 'The name')
    assert.deepEqual(
      rows().map((row) => [row['status'], row['cost_usd']]),
      [
        ['failed', 0.01],
        ['completed', 0.01],
      ],
    )
  }
})

test('a bad day costs no more than it must, and the next good answer is taken', async () => {
  // For each day: requests sent, requests billed, and the expected error, where null means a good
  // answer. After a late or cut-off connection nobody knows whether the answer was paid for, so
  // one request is the end. Missing credit also ends at one, as it would stop any other model too.
  // Failures that may differ by model or attempt go through all six, even halfText, where each one
  // is billed.
  const cases: [day: BadDay, sent: number, billed: number, error: RegExp | null][] = [
    ['late', 1, 1, /524/],
    ['cutOff', 1, 1, /terminated|other side closed/],
    ['halfText', 6, 6, /Upstream idle timeout/],
    ['errorInside', 6, 0, /Provider returned error/],
    ['wordy', 1, 1, null],
    ['noCredit', 1, 0, /requires more credits/],
    ['country', 6, 0, /Country, region/],
    ['busy', 6, 0, /rate-limited/],
    ['down', 6, 0, /502 Bad Gateway/],
  ]
  const ask = () =>
    runBrandTextCompletion({
      user: 'A cat',
      system: 'You are the creative director on this image',
      responseFormat: { type: 'json_object' },
    })
  for (const [day, sent, billed, error] of cases) {
    // Both counters keep growing over the whole file, so only the difference belongs to this day.
    const [requests, bills] = [openRouter.requestsTo(CHAT).length, openRouter.billed.size]
    openRouter.setBadDay(day)
    if (error) await assert.rejects(ask, error, day)
    else assert.ok(JSON.parse((await ask()).content))
    openRouter.setBadDay(null)
    const counts = [openRouter.requestsTo(CHAT).length - requests, openRouter.billed.size - bills]
    assert.deepEqual(counts, [sent, billed], day)
  }
})

test('every attempt of an order has its own settled row', async () => {
  // Three answers for three attempts: the 500 reports no cost and moves on to the same model
  // without a search. The blank reply is billed 0.01 yet fails, as whitespace is no answer, and
  // that leads to the next model. The third is accepted and trimmed.
  openRouter.answerOnce(CHAT, { status: 500, body: {} })
  openRouter.answerOnce(CHAT, reply(' \n', 'length'))
  openRouter.answerOnce(CHAT, reply(' The name '))
  const result = await runBrandTextCompletion({ user: 'Name it' })
  assert.deepEqual([result.content, result.modelId], ['The name', FLASH])
  assert.deepEqual(
    rows().map(({ model_id, attempt, status, cost_usd, order_id }) => [
      model_id,
      attempt,
      status,
      cost_usd,
      order_id,
    ]),
    [
      [SONNET, 1, 'failed', null, result.orderId],
      [SONNET, 2, 'failed', 0.01, result.orderId],
      [FLASH, 3, 'completed', 0.01, result.orderId],
    ],
  )
  assert.match(getGeneratedImage(result.logRowId)?.prompt ?? '', /Name it/)
})

test('the walk ends where another model would not help or the money may be spent', async () => {
  // Without credit another model would fail as well, and after a hang-up the first call may
  // already have been charged. Either way a single row must remain.
  for (const answer of [{ status: 402, body: {} }, { hangUp: true }]) {
    getDatabase().exec('DELETE FROM generated_images')
    openRouter.answerOnce(CHAT, answer)
    await assert.rejects(runBrandTextCompletion({ user: 'Name it' }))
    assert.equal(rows().length, 1)
  }
  // The pause is global, so it has to be lifted again or the later tests would be refused.
  setGenerationPaused(true)
  await assert.rejects(runBrandTextCompletion({ user: 'Name it' }), /Generation is paused\./)
  setGenerationPaused(false)
  // One row is left from the hang-up, and the call refused during the pause adds the second.
  assert.equal(rows().length, 2)
})

test('where the fast model is out of reach the next one answers, and other models leave it at that', async () => {
  const ask = (modelId: string) =>
    askLanguageModel(
      { kind: 'enrichment', modelId, source: 'ui', prompt: 'A cat' },
      { user: 'A cat' },
      String,
    )
  openRouter.answerOnce(CHAT, countryRefusal())
  openRouter.answerOnce(CHAT, reply('Grey.'))
  // The fallback has to share the order id of the failed attempt, so that both rows count as one
  // order.
  assert.equal(await ask(HAIKU), 'Grey.')
  assert.deepEqual(
    rows().map((row) => [row['model_id'], row['attempt'], row['status']]),
    [
      [HAIKU, 1, 'failed'],
      [FLASH, 2, 'completed'],
    ],
  )
  assert.equal(new Set(rows().map((row) => row['order_id'])).size, 1)
  // The same refusal that moves the fast model on to the next one ends the call for this model.
  openRouter.answerOnce(CHAT, countryRefusal())
  await assert.rejects(ask(SONNET), /Country, region/)
  openRouter.answerOnce(CHAT, { status: 402, body: {} })
  await assert.rejects(ask(HAIKU))
  // Two rows from the first question, one from the other model and one from the 402, which is not
  // retried even for the fast model.
  assert.equal(rows().length, 4)
})

const DECISION = {
  state: { image: 'a red apple on a table' },
  questions: {
    subject: {
      type: 'choice',
      instructions: 'What does `image` show?',
      criteria: { food: 'An apple, bread or another meal', city: 'Streets and houses' },
    },
  },
  taskLabel: 'Subject',
  source: 'ui',
  prompt: 'Subject of an image',
} as const

test('a decision is a paid call, and an unusable one is settled as failed', async () => {
  const decided = await decide(DECISION)
  assert.equal(decided.ok && decided.answers['subject']?.choice, 'food')
  // The answer itself arrived and was paid for, so its usage must stay available in raw although
  // validate turned it down.
  const refused = await decide({ ...DECISION, validate: () => 'Not good enough.' })
  assert.ok(!refused.ok && refused.error === 'Not good enough.' && refused.raw?.usage)
  openRouter.answerOnce('POST /api/alpha/decisions', { body: { answers: {} } })
  assert.deepEqual(await decide(DECISION), {
    ok: false,
    error: 'Decision response had no answers.',
    raw: { model: null, answers: {}, usage: null },
  })
  assert.deepEqual(
    rows().map((row) => row['status']),
    ['completed', 'failed', 'failed'],
  )
  const [request] = openRouter.requestsTo('POST /api/alpha/decisions')
  assert.equal(request?.headers['halvard-danger-zone-images'], undefined)
})

test('images reach the decision model within its bounds, or not at all', async () => {
  // The expected sizes follow from a long side of at most 1568 and a short side of at least 280.
  // 4000x3000 shrinks by 0.392 to 1568x1176, and 200x150 grows by 280 / 150 to 373x280. 3000x400
  // would shrink to a height of about 209, so no size meets both bounds and nothing is sent.
  const cases: [width: number, height: number, size: string | null][] = [
    [4000, 3000, '1568x1176'],
    [200, 150, '373x280'],
    [3000, 400, null],
  ]
  for (const [width, height, size] of cases) {
    const image = sharp({ create: { width, height, channels: 3, background: '#808080' } })
    const name = `photo-${width}.jpg`
    await writeGeneratedMediaFile(name, await image.jpeg().toBuffer())
    const asset = await tobrinImageAsset(name)
    // Measures the encoded bytes that would be sent. A null asset passes through as null and so
    // matches the expected null.
    const sent = asset && (await sharp(Buffer.from(asset.asset.data_base64, 'base64')).metadata())
    assert.equal(sent && `${sent.width}x${sent.height}`, size)
  }
  assert.equal(await tobrinImageAsset('missing.jpg'), null)
})

test('a service without the decision model is asked once, and nobody waits for it again', async () => {
  const question = { type: 'choice', instructions: 'Which?', criteria: { a: 'A', b: 'B' } } as const
  const ask = () =>
    decide({ state: {}, questions: { q: question }, taskLabel: 'Test', source: 'ui', prompt: 'Which?' })
  // An earlier test has already used this route, so the count starts from here.
  const asked = openRouter.requestsTo(DECISIONS_ROUTE).length
  openRouter.answerOnce(DECISIONS_ROUTE, gatewayPage(404, '404: This page could not be found.'))
  // Just one 404 is queued and both calls must fail, so the second has to be refused from memory,
  // without a request. The count below confirms it.
  assert.deepEqual([(await ask()).ok, (await ask()).ok], [false, false])
  assert.equal(openRouter.requestsTo(DECISIONS_ROUTE).length, asked + 1)
  // What was remembered must not outlast a change of key: with another one active, the route is
  // asked again and answers.
  await addOpenRouterKey('sk-or-another-account').then(({ id }) => setActiveOpenRouterKey(id))
  assert.equal((await ask()).ok, true)
})
