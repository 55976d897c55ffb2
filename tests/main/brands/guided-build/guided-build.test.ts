/*
 * Leads brands through the guided build by way of the bridge, as the user would: palette, logos,
 * patterns and board, with failures, stops and restarts in between. A bridge call only starts the
 * work, so the tests wait with standstill until nothing runs on the brand and then read the stored
 * status, stage and error. Model answers are queued with answerOnce just before the step that
 * should use them, because an earlier call to the same route would take them. The studio and its
 * keys are shared, so a test that deletes the keys adds one again.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { configureErrorRecovery } from '#main/core/error-recovery.ts'
import {
  addOpenRouterKey,
  deleteOpenRouterKey,
  listOpenRouterKeys,
} from '#main/spending/account/openrouter-keys.ts'
import type { Brand, BrandBuildState, LogoCandidate } from '#shared/brands/brands.ts'
import {
  CHAT_ROUTE,
  chatAnswer,
  decisionAnswer,
  DECISIONS_ROUTE,
  MANAGEMENT_KEY,
} from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { writeColumn } from '../../../support/brands.ts'
import { openBridge } from '../../../support/bridge.ts'
import { whileDiskRefuses } from '../../../support/refusing-disk.ts'
import { until } from '../../../support/until.ts'

const { openRouter, chats } = await openBrandStudio()
const { bridge } = openBridge()
beforeEach(() => {
  openRouter.setCredits(50)
})

const IMAGES = 'POST /api/v1/images'
const RUNNING = 'Brand generation is already in progress.'

/**
 * The sentence has 21 characters, so 25 of them make 525, just above the 500 that a build asks
 * for.
 */
function addBrief(changes: Parameters<typeof updateBrand>[1] = {}): string {
  const { id } = createBrand({ name: 'Salt', companyDescription: 'A bakery by the sea. '.repeat(25) })
  updateBrand(id, changes)
  return id
}

/**
 * Fails the test if there is no build. The build state is set again in the returned object so that
 * callers get a type in which it can't be null.
 */
function current(id: string): Brand & { buildState: BrandBuildState } {
  const brand = getBrand(id)
  assert.ok(brand?.buildState, 'there is no build')
  return { ...brand, buildState: brand.buildState }
}

/** What the build shows once nothing runs on the brand. */
async function standstill(id: string): Promise<string[]> {
  await until(() => !isBrandGenerationActive(id))
  const { status, buildState } = current(id)
  return [status, buildState.stage, ...(buildState.error ? [buildState.error] : [])]
}

function roundsOf(logos: LogoCandidate[]): string[] {
  return logos.map((logo) => `${logo.round} ${logo.status}`)
}

async function errorOf(answer: Promise<{ ok: boolean; error?: string }>): Promise<string | undefined> {
  return (await answer).error
}

test('a build starts from a real brief and an account that can pay it', async () => {
  // Both faults are reported in one message, and the placeholder name is recognised in any case.
  // The spaces around the id show that it is trimmed.
  const bare = createBrand({ name: 'Untitled BRAND', companyDescription: 'x'.repeat(120) })
  assert.equal(
    await errorOf(bridge.generateBrand({ id: ` ${bare.id} ` })),
    'Give the brand a real name. The company description needs at least 500 characters.',
  )
  openRouter.setCredits(1.99)
  assert.equal(await errorOf(bridge.generateBrand(addBrief())), 'insufficient_brand_balance')
  // An empty id is refused first. The balance, still 1.99, is checked before the brand is looked
  // up, so the unknown brand gets the answer about the balance.
  assert.deepEqual(
    [await errorOf(bridge.generateBrand('')), await errorOf(bridge.generateBrand({ id: 'nobody' }))],
    ['Invalid id.', 'insufficient_brand_balance'],
  )

  // Without a key the start is accepted despite the low balance, and the missing key shows up
  // later as the error of the build itself.
  for (const key of listOpenRouterKeys()) await deleteOpenRouterKey(key.id)
  const id = addBrief()
  assert.ok((await bridge.generateBrand(id)).ok)
  assert.deepEqual(await standstill(id), ['error', 'error', 'No OpenRouter API key selected.'])
  await addOpenRouterKey(MANAGEMENT_KEY)
})

test('the user leads a build up to its patterns, and each failure leaves a choice', async () => {
  const id = addBrief({ patternMode: 'suggest' })
  // Holding the chat route keeps the build in its first stage, so the running state and the
  // refusal of a second start can be checked before the answer is released.
  const answer = openRouter.hold(CHAT_ROUTE)
  const started = await bridge.generateBrand(id)
  assert.ok(started.ok)
  assert.deepEqual(
    [started.brand.status, started.brand.buildState?.stage],
    ['generating', 'identity_generating'],
  )
  assert.equal(await errorOf(bridge.generateBrand(id)), RUNNING)
  answer()
  assert.deepEqual(await standstill(id), ['draft', 'palette_review'])
  const [first] = current(id).buildState.paletteProposals

  // A palette without colours is a failure, but the stage stays at the palette review. The user
  // can therefore ask again at once, and the next success clears the error.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ colors: [] }))
  assert.ok((await bridge.rerollBrandPalette(id)).ok)
  const [status, stage, reason] = await standstill(id)
  assert.deepEqual([status, stage, reason === current(id).generationError], ['error', 'palette_review', true])
  assert.ok((await bridge.rerollBrandPalette(id)).ok)
  assert.deepEqual(await standstill(id), ['draft', 'palette_review'])
  const rejected = first?.colors.map((color) => color.hex).join(', ')
  // The new request lists the colours of the rejected palette, so the model knows what not to
  // repeat.
  assert.match(chats().at(-1)?.user ?? '', new RegExp(`REJECTED PALETTES[^]*${rejected}`))

  // Puts a foreign colour on the brand first. Otherwise the check below couldn't tell whether
  // selecting a proposal really copies its colours to the brand.
  updateBrand(id, { colors: [{ hex: '#123456', name: 'Ink', role: 'dominant' }] })
  assert.equal(
    await errorOf(bridge.selectBrandPalette({ id, proposalId: 'x' })),
    'Palette proposal not found.',
  )
  assert.ok((await bridge.selectBrandPalette({ id, proposalId: first?.id ?? '' })).ok)
  assert.deepEqual(current(id).colors, first?.colors)

  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  assert.deepEqual(await standstill(id), ['draft', 'logo_review'])
  const { logoCandidates } = current(id).buildState
  assert.deepEqual(roundsOf(logoCandidates), ['1 completed', '1 completed', '1 completed'])
  assert.match(logoCandidates[0]?.svgFileName ?? '', /\.svg$/)
  assert.equal(await errorOf(bridge.acceptBrandLogo(id)), 'Select a logo before continuing.')
  const [chosen] = logoCandidates
  assert.ok((await bridge.selectBrandLogoCandidate({ id, candidateId: chosen?.id ?? '' })).ok)
  assert.ok((await bridge.acceptBrandLogo(id)).ok)
  assert.deepEqual(await standstill(id), ['draft', 'patterns_review'])
  // Accepting the logo makes its file the brand's logo, and the round of patterns that follows has
  // stored its three.
  assert.deepEqual([current(id).logoFileName, current(id).patterns.length], [chosen?.fileName, 3])

  const selection = current(id).patterns.map((pattern) => pattern.id)
  // For whoever reads the balance: some calls of before are followed by a reading of their own.
  const left = (usd: number) => {
    const spent = [...openRouter.billed.values()].reduce((sum, { costUsd }) => sum + costUsd, 0)
    openRouter.setCredits(spent + usd)
  }
  // Five cents are too little for another round of patterns. Fifty cents would cover that, but not
  // the step that accepting the patterns leads to.
  left(0.05)
  assert.match((await errorOf(bridge.moreBrandPatterns(id))) ?? '', /^Not enough .+ about 6 tokens/)
  left(0.5)
  assert.match((await errorOf(bridge.acceptBrandPatterns(id, selection))) ?? '', /^Not enough /)

  // A text costs less than the two dollars that a new build needs.
  left(0.07)
  // The balance passes the check before the call, and then the call itself is refused. The
  // patterns already there remain, and the build stays in the review with the reason beside it.
  openRouter.answerOnce(CHAT_ROUTE, { status: 402 })
  assert.ok((await bridge.moreBrandPatterns(id)).ok)
  const unpaid = 'OpenRouter request failed with status 402'
  assert.deepEqual(await standstill(id), ['draft', 'patterns_review', unpaid])
  assert.equal(current(id).patterns.length, 3)
})

test('a round of logos that nobody thought up says what the call failed with', async () => {
  const unusable = 'The logo model did not return three usable concepts.'
  // One answer fails as a call and carries a message of its own, the other arrives but holds no
  // concepts. The user must see the real cause in the first case and the general sentence only in
  // the second.
  for (const [answer, reason] of [
    [{ status: 402, body: { error: { message: 'Insufficient credits' } } }, 'Insufficient credits'],
    [chatAnswer('no JSON'), unusable],
  ] as const) {
    const id = addBrief()
    assert.ok((await bridge.generateBrand(id)).ok)
    await standstill(id)
    const [palette] = current(id).buildState.paletteProposals
    assert.ok((await bridge.selectBrandPalette({ id, proposalId: palette?.id ?? '' })).ok)
    // Queued only now, after the palette is finished, so the request for logo concepts is the one
    // that gets it.
    openRouter.answerOnce(CHAT_ROUTE, answer)
    assert.ok((await bridge.acceptBrandPalette(id)).ok)
    await standstill(id)
    assert.equal(current(id).buildState.error, reason)
  }
})

test('what a model still answers for a build that was stopped changes nothing', async () => {
  const id = addBrief()
  // The same brand is built and stopped twice, with a late failure and then with a late success.
  // That the second start is accepted shows that a stop leaves the brand free for a new build.
  for (const [answered, expected] of [
    [chatAnswer({ colors: [] }), 'a failure'],
    [undefined, 'an identity'],
  ] as const) {
    const answer = openRouter.hold(CHAT_ROUTE)
    if (answered) openRouter.answerOnce(CHAT_ROUTE, answered)
    assert.ok((await bridge.generateBrand(id)).ok)
    // The stop takes effect at once, while the model's answer is still held. The run itself ends
    // only after the answer is released, which is why the test waits for it before it looks at the
    // brand.
    const stopped = await bridge.stopBrandBuild(id)
    assert.deepEqual(
      [stopped.ok && stopped.brand.status, stopped.ok && stopped.brand.buildState],
      ['draft', null],
    )
    answer()
    await until(() => !isBrandGenerationActive(id))
    const brand = getBrand(id)
    // Neither the error nor the colours of the late answer may reach the brand.
    assert.deepEqual([brand?.status, brand?.colors, brand?.buildState], ['draft', null, null], expected)
  }
  assert.equal(await errorOf(bridge.stopBrandBuild(id)), 'This brand has no guided build in progress.')
})

test('each logo is kept as soon as it is drawn: the studio may end before the others are', async () => {
  const id = addBrief()
  await bridge.generateBrand(id)
  await standstill(id)
  // Without a key the build stops before any logo is drawn, so the retry below starts the logos
  // itself while one picture is kept waiting.
  for (const key of listOpenRouterKeys()) await deleteOpenRouterKey(key.id)
  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  assert.deepEqual(await standstill(id), ['error', 'error', 'No OpenRouter API key selected.'])
  await addOpenRouterKey(MANAGEMENT_KEY)

  const slow = Promise.withResolvers<{ status: number }>()
  openRouter.answerOnce(IMAGES, () => slow.promise)
  assert.ok((await bridge.retryBrandGeneration(id)).ok)
  const statuses = () => current(id).buildState.logoCandidates.map((logo) => logo.status)
  // Two finished logos are already stored while the third is still processing. If the round were
  // saved only at its end, this wait would never be over.
  await until(() => statuses().filter((status) => status === 'completed').length === 2)
  assert.ok(statuses().includes('processing'))
  slow.resolve({ status: 400 })
  assert.deepEqual(await standstill(id), ['draft', 'logo_review'])
  // Sorted because it isn't fixed which of the three gets the slow answer. One failed picture
  // doesn't fail the round.
  assert.deepEqual(statuses().toSorted(), ['completed', 'completed', 'failed'])
})

test('logos are drawn from their concepts also when the disk takes nothing for a while', async (t) => {
  t.mock.method(console, 'error', () => {})
  const id = addBrief()
  await bridge.generateBrand(id)
  await standstill(id)
  const asked = chats().length
  const release = openRouter.hold(CHAT_ROUTE)
  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  // The request for the concepts has to be out before the disk starts to refuse, so that the
  // answer arrives while it can't be saved.
  await until(() => chats().length > asked)
  await whileDiskRefuses(release)
  assert.deepEqual(await standstill(id), ['draft', 'logo_review'])
  // Exactly one more chat request: the paid concepts are held until they can be stored and are not
  // asked for again.
  assert.equal(chats().length, asked + 1)
})

test('a round of logos that the last exit cut short is made again by a retry', async () => {
  const id = addBrief()
  await bridge.generateBrand(id)
  await standstill(id)
  await bridge.acceptBrandPalette(id)
  await standstill(id)
  // As the row stands while the logos are being drawn.
  const { buildState } = current(id)
  const logoCandidates = buildState.logoCandidates.map((logo) => ({ ...logo, status: 'processing' }))
  // Written straight into the row, since a running process wouldn't leave this state behind.
  // failOrphanedBrandWork then does what happens after a restart: nothing is working on the brand,
  // so work marked as running is declared lost.
  writeColumn(id, 'build_state', JSON.stringify({ ...buildState, stage: 'logos_generating', logoCandidates }))
  writeColumn(id, 'status', 'generating')
  failOrphanedBrandWork()
  const lost = 'Generation was interrupted when the app closed.'
  assert.deepEqual(await standstill(id), ['error', 'error', lost])

  // Makes the error recovery fail as well. The retry must get through without its help.
  configureErrorRecovery(() => Promise.reject(new Error('fetch failed')))
  assert.ok((await bridge.retryBrandGeneration(id)).ok)
  assert.deepEqual(await standstill(id), ['draft', 'logo_review'])
  // The interrupted logos stay in the list as failed, and the retry draws a new round with the
  // number 2 instead of reusing the first.
  assert.deepEqual(roundsOf(current(id).buildState.logoCandidates), [
    '1 failed',
    '1 failed',
    '1 failed',
    '2 completed',
    '2 completed',
    '2 completed',
  ])
})

test('what there was to choose from before an exit can be chosen, without being paid for once more', async () => {
  const id = addBrief()
  await bridge.generateBrand(id)
  await standstill(id)
  // Sets back a finished step as if the app had closed during it: the stage says generating, but
  // the results of the step are already in the state.
  const interrupt = (stage: string) => {
    writeColumn(id, 'build_state', JSON.stringify({ ...current(id).buildState, stage, retryStage: stage }))
    writeColumn(id, 'status', 'generating')
    failOrphanedBrandWork()
  }
  interrupt('identity_generating')
  // The palettes exist, so the build goes to their review and not to an error. The user can accept
  // one without asking the model again.
  assert.equal(current(id).buildState.stage, 'palette_review')
  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  await standstill(id)
  interrupt('logos_generating')
  // Empties the log, so the count below covers the selection alone and proves that it costs
  // nothing.
  openRouter.requests.length = 0
  const [logo] = current(id).buildState.logoCandidates
  assert.ok(logo)
  assert.ok((await bridge.selectBrandLogoCandidate({ id, candidateId: logo.id })).ok)
  assert.equal(openRouter.requests.length, 0)
})

test('a board is drawn as it was written also when the disk takes nothing for a while', async (t) => {
  t.mock.method(console, 'error', () => {})
  // With a logo already there, accepting the palette leads straight to the board, without the logo
  // review.
  const id = addBrief({ logoFileName: 'logo.jpg' })
  await bridge.generateBrand(id)
  await standstill(id)
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'place' } }))
  // The last look at the prompts.
  openRouter.answerOnce(DECISIONS_ROUTE, () => {
    void whileDiskRefuses()
    return decisionAnswer({})
  })
  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  assert.deepEqual(await standstill(id), ['done', 'complete'])
})

test('a retry draws only the pictures of the board that failed', async () => {
  const id = addBrief({ logoFileName: 'logo.jpg' })
  await bridge.generateBrand(id)
  await standstill(id)
  // One of the twelve pictures is refused. The board still counts as complete, with eleven drawn.
  openRouter.answerOnce(IMAGES, { status: 400 })
  assert.ok((await bridge.acceptBrandPalette(id)).ok)
  assert.deepEqual(await standstill(id), ['done', 'complete'])
  const board = current(id).moodImages ?? []
  const drawn = board.filter((image) => image.status === 'completed')
  assert.deepEqual([board.length, drawn.length], [12, 11])

  openRouter.requests.length = 0
  assert.ok((await bridge.retryBrandGeneration(id)).ok)
  assert.deepEqual(await standstill(id), ['done', 'complete'])
  const retried = current(id).moodImages ?? []
  // The eleven finished pictures must be the same in content and order, so the retry replaced only
  // the one that failed.
  assert.deepEqual(
    retried.filter((image) => drawn.some(({ fileName }) => fileName === image.fileName)),
    drawn,
  )
  assert.equal(openRouter.requestsTo(IMAGES).length, 1)
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 0, 'the text that goes with them is there')
  assert.ok(retried.every((image) => image.status === 'completed'))
  const nothing = 'There is no failed brand generation to retry.'
  // With every picture drawn, a further retry is refused instead of starting another build.
  assert.equal(await errorOf(bridge.retryBrandGeneration(id)), nothing)
})
