import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import sharp from 'sharp'
import type { SocialCreateRequest } from '#bridge/social.ts'
import { createBrand, deleteBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { characterStore, migrateCharacters } from '#main/characters/character-store.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { isSocialCreationRunning } from '#main/social/creation-runs.ts'
import { tellOpenSheet } from '#main/social/open-sheet.ts'
import {
  getSocialCreation,
  insertSocialCreation,
  listSocialCreations,
  updateSocialCreation,
  writeSocialCreationLayout,
} from '#main/social/social-creations.ts'
import { carrySocialTemplateIdentity } from '#main/social/writing/layout-identity.ts'
import { letPicturesLand } from '#main/social/writing/landing-pictures.ts'
import { maybeStartBrandDemoPost } from '#main/social/writing/opening-post.ts'
import { exportSocialCreation } from '#main/social/writing/post-exports.ts'
import {
  addOpenRouterKey,
  deleteOpenRouterKey,
  listOpenRouterKeys,
} from '#main/spending/account/openrouter-keys.ts'
import { deleteStyle, insertStyle, migrateStyles } from '#main/styles/style-store.ts'
import {
  isWaitingForPictures,
  SOCIAL_RUN_INTERRUPTED,
  type SocialCreation,
} from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { INSUFFICIENT_CREDITS, refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE, DECISIONS_ROUTE, decisionAnswer, MANAGEMENT_KEY } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { scriptWriters, writerAsked, writtenLayout } from '../../support/post-writers.ts'
import { postLayout, socialPost } from '../../support/social.ts'
import { until } from '../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, chats } = await openBrandStudio()
const { bridge } = openBridge()
migrateCharacters()
migrateStyles()

before(async () => {
  for (const method of ['error', 'warn'] as const) mock.method(console, method, () => {})
  const picture = sharp({ create: { width: 500, height: 400, channels: 3, background: '#808080' } })
  const bytes = await picture.png().toBuffer()
  // These files really exist in the media folder, with own-0 to own-11 for a post's own pictures.
  // The name deleted.png is left out, so it can stand for a lost file.
  const names = [
    'disliked',
    'board-1',
    'board-2',
    ...Array.from({ length: 12 }, (_, index) => `own-${index}`),
  ]
  for (const name of names) await writeGeneratedMediaFile(`${name}.png`, bytes)
})
// TWO_PICTURES is declared further down, but it has its value by the time the hook first runs.
// Tests that need other replies script the writers again.
beforeEach(() => scriptWriters(openRouter, { design: writtenLayout(), pictures: TWO_PICTURES }))

const TWO_PICTURES = {
  pictures: ['scene', 'scene'].map((backgroundTreatment) => ({
    backgroundTreatment,
    prompt: 'A loaf',
    aspect: '1:1',
  })),
}

function builtBrand(name = 'Salt'): string {
  const { id } = createBrand({ name })
  // The disliked picture comes first, so code that simply took the first one of the board would be
  // caught.
  const moodImages = [
    moodImage('0', { fileName: 'disliked.png', disliked: true }),
    moodImage('1', { fileName: 'board-1.png', title: 'The counter at six' }),
    moodImage('2', { fileName: 'board-2.png' }),
  ]
  updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }], moodImages })
  return id
}

/**
 * The request is spread last, so a test can replace a default. With no formats given, the tests
 * find the result under portrait.
 */
async function create(request: Partial<SocialCreateRequest> = {}): Promise<SocialCreation> {
  const answer = await bridge.socialCreate({
    brandId: builtBrand(),
    formats: [],
    brief: 'Our loaf',
    ...request,
  })
  return answer.ok ? answer.creation : assert.fail(answer.error)
}

async function atRest({ id }: Pick<SocialCreation, 'id'>): Promise<SocialCreation> {
  // The end of the run isn't enough: a layout can be stored while its pictures are still being
  // drawn. The post is read anew on each round, as an older copy would not change.
  const isIdle = () =>
    !isSocialCreationRunning(id) && !Object.values(read(id).layouts).some(isWaitingForPictures)
  await until(isIdle)
  return read(id)
}

function read(id: string): SocialCreation {
  return getSocialCreation(id) ?? assert.fail('The post is gone.')
}

function layoutOf(post: SocialCreation, format = 'portrait'): SocialTemplate {
  // A missing layout mostly means that the run failed, so its error is the more useful message.
  return post.layouts[format] ?? assert.fail(post.run?.error ?? 'no layout')
}

/** A post with a layout for each of the formats. */
function finishedPost(formats: string[], changes: Partial<SocialTemplate> = {}): SocialCreation {
  // Changes are spread last and go into every layout alike. The post is inserted directly, without
  // a run or a paid request.
  const layouts = Object.fromEntries(
    formats.map((format) => [
      format,
      { ...postLayout(), pool: ['own-0.png'], brief: 'Our loaf', ...changes },
    ]),
  )
  return insertSocialCreation(socialPost({ brandId: builtBrand(), formats, layouts }))
}

test('a new post shows the first picture that it may borrow, under the name that its designer gave it', async () => {
  const brandId = builtBrand()
  const board = getBrand(brandId)?.moodImages ?? []
  // The board now starts with a picture whose file is gone, followed by the disliked one. The
  // first that can be borrowed is board-1.png.
  updateBrand(brandId, { moodImages: [moodImage('3', { fileName: 'deleted.png' }), ...board] })
  const made = writtenLayout()
  const [photo, ...others] = made.layers
  // The designer's answer also claims a file name, a pool and a model id. The studio decides these
  // itself, so none of them may reach the stored layout.
  const layers = [{ ...photo, fileName: 'made-up.png' }, ...others]
  scriptWriters(openRouter, { design: { ...made, layers, pool: ['stolen.png'], modelId: 'me' } })
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ postType: { choice: 'product' } }))
  // The repeated format and the unknown one are dropped, which leaves two of the four.
  const started = await create({ brandId, formats: ['square', 'square', 'no-format', 'vertical'] })
  assert.deepEqual([started.formats, started.approved], [['square', 'vertical'], false])
  assert.equal(started.run?.kind, 'generate')

  const post = await atRest(started)
  const layout = layoutOf(post, 'square')
  assert.deepEqual([post.run, post.name, layout.id], [null, made.name, post.id])
  assert.deepEqual([layout.pool, layout.brief, layout.postType], [['board-1.png'], 'Our loaf', 'product'])
  assert.notEqual(layout.modelId, 'me')
  assert.ok(layout.layers.every((layer) => !('fileName' in layer)))
  assert.match(chats()[0]?.user ?? '', /The counter at six/)
})

test('drawn pictures find their slots, whether they or the layout are ready first', async () => {
  for (const late of [IMAGES_ROUTE, CHAT_ROUTE]) {
    const request = { fileNames: ['own-1.png'], generateImage: true, imageCount: 2 }
    // The first chat request plans the pictures. The route is held after that one has been made,
    // so that with chats held it is the layout that comes late, and the pictures can still be
    // ordered.
    const planned = openRouter.requestsTo(CHAT_ROUTE).length + 1
    const post = await create(request)
    await until(() => openRouter.requestsTo(CHAT_ROUTE).length >= planned)
    const finish = openRouter.hold(late)
    if (late === IMAGES_ROUTE) {
      // The layout is stored and the run over while both pictures are outstanding. Slot 0 has the
      // user's own file, and slots 1 and 2 are empty and pending.
      await until(() => read(post.id).layouts['portrait'] !== undefined && !isSocialCreationRunning(post.id))
      const waiting = layoutOf(read(post.id))
      assert.deepEqual(
        [waiting.pool, waiting.pendingSlots],
        [
          ['own-1.png', '', ''],
          [1, 2],
        ],
      )
      // The editor saves a background together with an outdated pool. The background is kept, but
      // the stored pool stays, because the pictures on their way depend on its slots.
      const layout = { ...waiting, background: 'ink', pool: ['stale.png'] }
      const saved = await bridge.socialSaveLayout({ id: post.id, format: 'portrait', layout })
      assert.deepEqual(saved.ok && layoutOf(saved.creation).pool, waiting.pool)
    }
    finish()
    const { pool = [], pendingSlots, background } = layoutOf(await atRest(post))
    assert.deepEqual([pool.length, pool.every(Boolean), pendingSlots], [3, true, undefined], late)
    // When the layout comes last nobody has edited it, so the background is still the designer's
    // own.
    assert.equal(background, late === IMAGES_ROUTE ? 'ink' : 'paper', 'an edit outlives the pictures')
  }
})

test("a saved character and a saved style are in a post's pictures, where these are drawn at all", async () => {
  const fields = {
    hair: 'red',
    skin: 'pale',
    top: 'a green coat',
    bottom: 'jeans',
    shoes: '',
    accessories: 'none',
  }
  const store = characterStore()
  const draft = { name: 'Maja', fields, faceReferences: ['own-1.png'], itemReferences: [] }
  const { id: characterId, input } = store.create(draft)
  const style = {
    status: 'done',
    name: 'Gouache',
    directive: 'Dry brush on rough paper',
    sheetFileName: 'own-4.png',
  } as const
  const { id: styleId } = insertStyle(style)
  const chosen = { generateImage: true, styleId, characterId }
  const request = { brandId: builtBrand(), formats: [], brief: 'Maja bakes' }
  // Before its pair of sheets is published, the character can't be drawn, and the order is refused
  // with this message.
  const unfinished = { ok: false, error: 'This character does not have a completed reference pair yet.' }
  assert.deepEqual(await bridge.socialCreate({ ...request, ...chosen }), unfinished)

  const sheets = { faceFileName: 'own-2.png', bodyFileName: 'own-3.png' }
  const version = {
    id: 'v1',
    createdAt: 1,
    fields: input.fields,
    summary: 'A baker with red hair',
    modelId: 'm',
    instruction: '',
  }
  store.publish(characterId, { ...version, ...sheets })
  // One planned picture is enough, as the test looks at a single image request.
  scriptWriters(openRouter, { design: writtenLayout(), pictures: TWO_PICTURES.pictures[0] ?? '' })
  await atRest(await create(chosen))
  const [plan] = chats()
  for (const line of [/Maja \(A baker with red hair\)/, /Gouache/]) assert.match(plan?.user ?? '', line)
  const [picture] = openRouter.requestsTo(IMAGES_ROUTE).map(({ json }) => json) as [
    { prompt: string; input_references: unknown[] },
  ]
  // The three references are the character's face and body sheets and the sheet of the style. The
  // prompt calls the last one a style sheet, so their order matters.
  assert.equal(picture.input_references.length, 3)
  assert.match(
    picture.prompt,
    /The saved style decides technique[^]*A baker with red hair[^]*the last attached image is a style sheet[^]*Dry brush/,
  )

  // The log is emptied so that the count below covers the second post alone.
  openRouter.requests.length = 0
  await atRest(await create({ ...chosen, generateImage: false }))
  assert.equal(openRouter.requestsTo(IMAGES_ROUTE).length, 0)
})

test('a picture that could not be drawn is ordered again alone, once, and not when it is paid for', async () => {
  const made = writtenLayout()
  // The added layer shows slot 1, so both ordered pictures have a place in the layout.
  const second = { id: 'second', type: 'image', slot: 1, frame: { x: 0, y: 0, w: 0.5, h: 0.5 } }
  const design = { ...made, layers: [...made.layers, second] }
  scriptWriters(openRouter, { design, pictures: TWO_PICTURES, review: { verdict: 'ok' } })
  // This answer serves a single request, so one of the two pictures fails and the other is drawn.
  openRouter.answerOnce(IMAGES_ROUTE, { status: 400, body: { error: { message: 'Not this one.' } } })
  const { id } = await atRest(await create({ generateImage: true, imageCount: 2 }))
  // A failed picture no longer counts as awaited, so atRest may return before the other one has
  // landed.
  await until(() => layoutOf(read(id)).pool?.some(Boolean) ?? false)
  const failed = layoutOf(read(id))
  assert.match(failed.pendingError ?? '', /Not this one/)
  // The post keeps the plan of the picture it lacks, with the slot it belongs to. That is what a
  // redraw works from.
  assert.deepEqual(
    read(id).missingPictures?.map(({ slot }) => slot),
    failed.pendingSlots,
  )

  const tryAgain = async () => {
    openRouter.requests.length = 0
    // Two requests at the same moment must both be accepted but lead to one order, as the counts
    // returned below show.
    const answers = await Promise.all([bridge.socialRedrawPictures(id), bridge.socialRedrawPictures(id)])
    assert.ok(answers.every(({ ok }) => ok))
    const post = await atRest({ id })
    const { pool = [], pendingError } = layoutOf(post)
    // Two different file names prove that the new picture didn't simply repeat the one already
    // there.
    assert.deepEqual([new Set(pool).size, pool.every(Boolean), pendingError], [2, true, undefined])
    assert.equal(post.missingPictures, undefined)
    const plans = chats().filter(({ user }) => writerAsked(user) === 'pictures')
    return [openRouter.requestsTo(IMAGES_ROUTE).length, plans.length]
  }
  // One image is bought and no plan is written, since the kept one is used.
  assert.deepEqual(await tryAgain(), [1, 0])

  // As if the studio had been closed just before the picture came.
  const complete = layoutOf(read(id))
  // The file is taken out of slot 1 of a copy and the slot marked as pending again. The record of
  // the paid picture is untouched, so trying again finds it: nothing is bought, and the same file
  // name returns to its slot.
  const pool = (complete.pool ?? []).with(1, '')
  const cutOff = { ...complete, pool, pendingSlots: [1], pendingError: SOCIAL_RUN_INTERRUPTED }
  writeSocialCreationLayout(id, 'portrait', cutOff)
  assert.deepEqual(await tryAgain(), [0, 0])
  assert.deepEqual(layoutOf(read(id)).pool, complete.pool)
})

test('what becomes of a picture reaches its post also when the disk takes nothing for a while', async () => {
  const { id } = finishedPost(['portrait'], { pool: ['', ''], pendingSlots: [0, 1] })
  // One picture succeeds and one fails, and both settle while the database is blocked.
  // letPicturesLand is called before the rejection can go unhandled.
  const pictures = [Promise.resolve('own-1.png'), Promise.reject(new Error('No room.'))]
  // With query_only set, SQLite refuses writes on this connection but still allows reads. Both
  // outcomes have to be kept until writing works again.
  getDatabase().exec('PRAGMA query_only = 1')
  letPicturesLand(
    id,
    pictures.map((file, slot) => ({ slot, file })),
  )
  await setTimeout(20)
  getDatabase().exec('PRAGMA query_only = 0')
  const { pool, pendingError } = layoutOf(await atRest({ id }))
  // The failed picture leaves slot 1 empty and gives its reason; the one that arrived is in place.
  assert.deepEqual([pool, pendingError], [['own-1.png', ''], 'No room.'])
})

test('the review after the last picture waits for whoever sets a layer, and is dropped when they order something', async () => {
  let runs = 0
  let watched = ''
  // Messages about the watched post are counted while it has a run, which shows whether a review
  // began.
  setBroadcastTarget((_channel, id) => {
    if (id === watched && read(watched).run) runs += 1
    return []
  })
  scriptWriters(openRouter, { refine: writtenLayout('Still warm') })
  for (const ordersMore of [false, true]) {
    watched = finishedPost(['portrait'], { pool: [''], pendingSlots: [0] }).id
    // The sheet counts as open before the picture lands, so the review that would follow has to
    // wait.
    tellOpenSheet(watched)
    letPicturesLand(watched, [{ slot: 0, file: Promise.resolve('own-1.png') }])
    await until(() => !layoutOf(read(watched)).pendingSlots)
    // Nothing signals that a review did not start, so the test gives it a moment in which it
    // could.
    await setTimeout(20)
    assert.equal(isSocialCreationRunning(watched), false)
    if (ordersMore) {
      await bridge.socialRefine({ id: watched, format: 'portrait', instruction: 'Warmer' })
      await atRest({ id: watched })
    }
    // The refinement has sent messages of its own. Counting starts again just before the sheet
    // closes, so what follows is the review's.
    runs = 0
    tellOpenSheet(null)
    await setTimeout(20)
    await atRest({ id: watched })
    // Closing the sheet lets the waiting review run once. After an order it has been dropped,
    // because the refinement already went over the layout.
    assert.equal(runs, ordersMore ? 0 : 1)
  }
  // The target is shared by the whole process, and this counter must not go on listening in later
  // tests.
  setBroadcastTarget(() => [])
})

test('what a designer leaves out or spoils is said on the post', async () => {
  const cases: [reply: string | object, error: string][] = [
    ['Sorry, I can not do that.', 'The model returned an unreadable response.'],
    ['{"name": "Half an ans', 'The model returned an unreadable response.'],
    [{ name: 'Bread' }, 'The model returned an empty layout.'],
    [{ layers: [{ type: 'video' }] }, 'The model returned an empty layout.'],
  ]
  for (const [design, error] of cases) {
    scriptWriters(openRouter, { design })
    const { run, layouts } = await atRest(await create())
    assert.deepEqual([run?.error, layouts], [error, {}])
  }
})

test('a post that failed still knows what it was to be, and orders only the pictures that are missing', async () => {
  // One of two pictures fails and the design is unreadable, so the post fails although one picture
  // has been drawn and paid for.
  openRouter.answerOnce(IMAGES_ROUTE, { status: 400, body: { error: { message: 'Not this one.' } } })
  scriptWriters(openRouter, { design: 'Hm.', pictures: TWO_PICTURES })
  const wish = {
    text: 'Our loaf by @character-Maja',
    postType: 'product',
    fileNames: ['own-1.png'],
    imageCount: 2,
  }
  const failed = await atRest(await create({ ...wish, generateImage: true }))
  assert.ok(failed.run?.error)
  const answer = await bridge.socialGetOrder(failed.id)
  // Two pictures were ordered and one arrived, so the order now asks for 1 and lists the arrived
  // file behind the user's own.
  const { text, postType, fileNames = [], generateImage, imageCount } = (answer.ok && answer.order) || {}
  assert.deepEqual([text, postType, generateImage, imageCount], [wish.text, 'product', true, 1])
  assert.match(fileNames.join(), /^own-1\.png,post-[^,]+$/)

  const style = { status: 'done', directive: 'Dry brush', sheetFileName: 'own-4.png' } as const
  const { id: styleId } = insertStyle({ ...style, name: 'Gouache' })
  const painted = { brief: 'Our loaf', text: 'Our loaf @style-Gouache', generateImage: true, styleId }
  // The writers still answer "Hm.", so this post fails as well, and that is why it has an order to
  // read.
  const { id } = await atRest(await create(painted))
  const chosen = async () => {
    const later = await bridge.socialGetOrder(id)
    return later.ok && later.order && [later.order.text, later.order.styleId]
  }
  assert.deepEqual(await chosen(), [painted.text, styleId])
  deleteStyle(styleId)
  // With the style gone, its id becomes null and its mention is cut from the text, which leaves
  // the plain wish.
  assert.deepEqual(await chosen(), ['Our loaf', null], 'nobody understands the mention any more')

  scriptWriters(openRouter, { design: writtenLayout() })
  const written = await atRest(await create())
  // A post that was written successfully has nothing to try again, so it returns no order.
  assert.deepEqual(await bridge.socialGetOrder(written.id), { ok: true, order: null })
})

test('a post that a full disk takes only in part is not there at all, instead of busy for ever', async () => {
  const posts = listSocialCreations().length
  getDatabase().exec(
    "CREATE TEMP TRIGGER full BEFORE UPDATE ON social_creations BEGIN SELECT RAISE(ABORT, 'full'); END",
  )
  const answer = await bridge.socialCreate({ brandId: builtBrand(), formats: [], brief: 'Our loaf' })
  getDatabase().exec('DROP TRIGGER full')
  assert.deepEqual([answer.ok, listSocialCreations().length], [false, posts])
})

test('a studio without a key or without money says so', async () => {
  openRouter.answer(CHAT_ROUTE, refusal(402, INSUFFICIENT_CREDITS))
  const { run } = await atRest(await create())
  assert.match(run?.error ?? '', /credit/i)
  // Without a key the order is refused at once, whereas the lack of credit shows up only on the
  // post after its run.
  await deleteOpenRouterKey(listOpenRouterKeys()[0]?.id ?? '')
  const request = { brandId: builtBrand(), formats: [], brief: '' }
  assert.deepEqual(await bridge.socialCreate(request), { ok: false, error: 'No active OpenRouter API key.' })
  // The later tests use the same studio and need a key again.
  await addOpenRouterKey(MANAGEMENT_KEY)
})

test('a post remembers what was asked for, the latest wishes longest', () => {
  // Joined with " → ", the wishes would be 3000 + 3 + 2990 + 3 + 6 = 6002 characters long. That is
  // too much, so the oldest wish goes as a whole instead of being cut in the middle.
  const [first, second] = ['a'.repeat(3000), 'b'.repeat(2990)]
  const previous = { ...postLayout(), brief: `${first} → ${second}` }
  const { brief } = carrySocialTemplateIdentity(previous, postLayout(), ' Warmer ')
  assert.equal(brief, `${second} → Warmer`)
})

test('nothing more is bought for a brand that was deleted meanwhile', async () => {
  // The first decision is held back, so the brand can be deleted while the run is in the middle of
  // its work. The run must notice this once the answer comes and end without a chat request.
  const finish = openRouter.hold(DECISIONS_ROUTE)
  const post = await create()
  await until(() => openRouter.requestsTo(DECISIONS_ROUTE).length > 0)
  deleteBrand(post.brandId ?? '')
  finish()
  await until(() => !isSocialCreationRunning(post.id))
  assert.equal(chats().length, 0)
})

test('a refinement keeps the post, adds to its history and takes no disliked picture', async () => {
  const { id } = finishedPost(['portrait'])
  const refined = writtenLayout('Still warm')
  // The designer's empty pool is ignored, as it would otherwise remove the post's own picture. The
  // reply is passed on to the user.
  scriptWriters(openRouter, { refine: { ...refined, reply: 'Done.', pool: [] } })
  const request = { id, format: 'portrait', instruction: ' Warmer ', fileNames: ['own-2.png'] }
  const answer = await bridge.socialRefine(request)
  assert.equal(answer.ok && answer.creation.run?.kind, 'refine')
  const post = await atRest({ id })
  const { pool, brief } = layoutOf(post)
  // The instruction is trimmed and added to the brief behind an arrow, so the history reads from
  // the first wish to the latest.
  assert.deepEqual([post.reply, post.name, brief], ['Done.', refined.name, 'Our loaf → Warmer'])
  assert.deepEqual(pool, ['own-0.png', 'own-2.png'], 'borrowed pictures that nobody used stay with the board')
  assert.equal(chats()[0]?.images.length, 3, 'its own, the new one, and one of the board')
})

test('a picture that never came, or was deleted, holds up only the posts that would show it', async () => {
  const [headline] = writtenLayout().layers.slice(1)
  const missing = 'A post image could not be read. Replace the missing image before refining the post.'
  const pending = { pendingSlots: [0], pendingError: 'No picture.' }
  // Slot 0 is lost in all four cases, by a picture that never came or by a deleted file, and slot
  // 1 is intact. The first value says which slot the layer shows: a layout on slot 1 can be
  // refined, one on slot 0 can't.
  for (const [slot, lost, changes, error] of [
    [1, '', pending, undefined],
    [0, '', pending, missing],
    [1, 'deleted.png', {}, undefined],
    [0, 'deleted.png', {}, missing],
  ] as const) {
    const layers = [{ type: 'image', slot, frame: { x: 0, y: 0, w: 1, h: 0.5 } }, headline]
    const written = sanitizeSocialTemplate({ layers }, '', false)
    const { id } = finishedPost(['portrait'], { ...written, pool: [lost, 'own-1.png'], ...changes })
    scriptWriters(openRouter, { refine: writtenLayout('Still warm', { layers }) })
    await bridge.socialRefine({ id, format: 'portrait', instruction: 'Warmer' })
    const { run, layouts } = await atRest({ id })
    const { pool, pendingError } = layouts['portrait'] ?? {}
    assert.deepEqual(
      [run?.error, pendingError],
      [error, error && changes === pending ? 'No picture.' : undefined],
    )
    // After success the unused lost place holds own-1.png too, so the pool has no gap and slot 1
    // keeps its meaning. A refused refinement leaves the pool as it was.
    assert.deepEqual(pool, [error === undefined ? 'own-1.png' : lost, 'own-1.png'])
  }
})

test('a refinement that can not be made is refused before it is paid', async () => {
  const { id } = finishedPost(['portrait', 'square'])
  const waiting = finishedPost(['portrait'], { pool: [''], pendingSlots: [0] })
  // The post already holds own-0.png. With ten more it would have 11 pictures where 10 are
  // allowed, hence the room for 9.
  const many = Array.from({ length: 10 }, (_, index) => `own-${index + 1}.png`)
  const cases: [request: object, error: string | RegExp][] = [
    [{ instruction: ' ' }, 'Say what to change.'],
    [{ format: 'vertical' }, 'This format has not been laid out yet.'],
    [{ id: waiting.id }, 'Wait for the pictures to finish.'],
    [{ allFormats: true, fileNames: ['own-1.png'] }, 'Attach new pictures to one format at a time.'],
    [{ fileNames: many }, /^A post can hold 10 pictures, and there is room for 9 more/],
  ]
  // Each case changes one part of a valid request, so the refusal can be traced to that part.
  for (const [request, error] of cases) {
    const answer = await bridge.socialRefine({ id, format: 'portrait', instruction: 'Warmer', ...request })
    // Plain texts are anchored at both ends, so a longer message doesn't pass. An accepted request
    // gives an empty text and fails the match.
    assert.match(answer.ok ? '' : answer.error, typeof error === 'string' ? new RegExp(`^${error}$`) : error)
  }
  assert.equal(chats().length, 0)
})

test('formats are changed side by side, and one that fails leaves the others changed', async () => {
  const { id } = finishedPost(['portrait', 'square', 'vertical'])
  let asked = 0
  // The count goes on through all three attempts. Calls 1 to 3 belong to the first one, where call
  // 2 fails; call 4 fails on the second attempt, and call 5 succeeds on the third.
  const refine = () => ([2, 4].includes(++asked) ? 'Hm.' : writtenLayout('Still warm'))
  scriptWriters(openRouter, { refine })
  await bridge.socialRefine({ id, format: 'square', instruction: 'Warmer', allFormats: true })
  const { run, layouts } = await atRest({ id })
  assert.equal(run?.error, 'The model returned an unreadable response.')
  // The wish is stored with the failed run, so that the same request can be recognised when it
  // comes again.
  assert.deepEqual(run.wish, { instruction: 'Warmer', allFormats: true }, 'for another try')
  // A changed layout is known by its brief, which gained the instruction at its end. One that
  // failed still has the old brief.
  const changed = (post: Pick<SocialCreation, 'layouts'>) =>
    Object.values(post.layouts).filter(({ brief }) => brief?.endsWith('Our loaf → Warmer')).length
  assert.equal(changed({ layouts }), 2)

  const tryAgain = async () => {
    await bridge.socialRefine({ id, format: 'square', instruction: 'Warmer', allFormats: true })
    const post = await atRest({ id })
    return [post.run?.error, changed(post), asked]
  }
  // Two layouts already carry this wish and aren't asked for again, so the total rises from 3 to 4
  // instead of to 6.
  assert.deepEqual(await tryAgain(), [run.error, 2, 4], 'only the missing one is bought')
  assert.deepEqual(await tryAgain(), [undefined, 3, 5], 'also after it has failed again')
})

test('an approved post is laid out for its other formats', async () => {
  const { id } = finishedPost(['portrait'])
  // The text sent to the designer names the shape of the canvas, so this reply fails for the
  // vertical format alone.
  scriptWriters(openRouter, { adapt: (user: string) => (/9:16/.test(user) ? 'Hm.' : writtenLayout()) })
  const added = await bridge.socialAddFormats({ id, formats: ['square', 'vertical', 'square'] })
  assert.equal(added.ok && added.creation.run?.kind, 'formats')
  const post = await atRest({ id })
  // The vertical format stays on the post although its layout failed, and the repeated square is
  // added once. Approval below uses this list to find what is still to be laid out.
  assert.deepEqual(
    [post.formats, Object.keys(post.layouts)],
    [
      ['portrait', 'square', 'vertical'],
      ['portrait', 'square'],
    ],
  )
  assert.equal(post.run?.error, 'The model returned an unreadable response.')
  const { pool, format, brief } = layoutOf(post, 'square')
  // The new layout takes its pictures and brief from the post, not from the designer's reply.
  assert.deepEqual([pool, format, brief], [['own-0.png'], 'square', 'Our loaf'])

  scriptWriters(openRouter, { adapt: writtenLayout() })
  assert.ok((await bridge.socialApprove(id)).ok)
  // The approval lays out the vertical format that was missing, which also clears the error of the
  // run before it.
  const complete = await atRest({ id })
  assert.deepEqual([Object.keys(complete.layouts).length, complete.run, complete.approved], [3, null, true])
})

test('a post whose last exit came between its formats and the approval has failed at nothing once it is approved', async () => {
  const { id } = finishedPost(['portrait', 'square'])
  // The interrupted run was to add formats, but both layouts are there and just the approval is
  // missing. Nothing remains to be done, so approving removes the error as well.
  const run = { kind: 'formats' as const, format: null, startedAt: 1, error: SOCIAL_RUN_INTERRUPTED }
  updateSocialCreation(id, { approved: false, run })
  const answer = await bridge.socialApprove(id)
  assert.deepEqual(answer.ok && [answer.creation.approved, answer.creation.run], [true, null])
})

test('a refused request for more formats leaves the post as it was', async () => {
  const { id, formats } = finishedPost(['portrait'], { pool: [''], pendingSlots: [0] })
  const answer = await bridge.socialAddFormats({ id, formats: ['square'] })
  assert.equal(answer.ok || answer.error, 'Wait for the pictures to finish.')
  // The check comes before the new format is stored. In the other order, a refused request would
  // leave a format on the post that nobody lays out.
  assert.deepEqual(read(id).formats, formats)
})

test('a brand gets one post by itself, however many pictures arrive at once', async () => {
  const brandId = builtBrand()
  const posts = () => listSocialCreations().filter((post) => post.brandId === brandId)
  const brief = '"Baked before noon". The sourdough.'
  scriptWriters(openRouter, { opening: { posts: [{ postType: 'product', brief }] }, design: writtenLayout() })
  // Three calls overlap, as when pictures arrive together, and a fourth comes after them. One post
  // and one request for an opening prove that the claim on the brand is made before the first
  // wait.
  await Promise.all([1, 2, 3].map(() => maybeStartBrandDemoPost(brandId)))
  await maybeStartBrandDemoPost(brandId)
  const [post, ...others] = posts()
  assert.equal(others.length, 0)
  const { brief: written, postType } = layoutOf(await atRest(post ?? assert.fail('no post')))
  // The brief and the kind of post come from the scripted opening, and the brand remembers that
  // its post has been used.
  assert.deepEqual([written, postType, getBrand(brandId)?.socialFreeUsed], [brief, 'product', true])
  const preview = await bridge.socialBrandPreview(brandId)
  assert.deepEqual(preview.ok && [preview.creation?.id, preview.demoPending], [post?.id, false])
  assert.equal(chats().filter(({ user }) => writerAsked(user) === 'opening').length, 1)
})

test('an assistant is told what of a post was deleted, instead of getting the post without it', async (t) => {
  const { id } = finishedPost(['portrait'], { pool: ['deleted.png'] })
  // The export names the lost file instead of leaving a gap in the picture.
  await assert.rejects(exportSocialCreation(id), { message: 'Reference file not found: deleted.png' })

  const signed = finishedPost(['portrait'])
  // The logo's file was never written, so here the post is complete and it is the brand that lacks
  // something.
  updateBrand(signed.brandId!, { logoSvgFileName: 'brand-logo-deleted.svg' })
  await assert.rejects(exportSocialCreation(signed.id), { message: /^The brand's logo is no longer / })

  const unplug = (drive: string) => {
    // An empty drive empties both settings, while a name puts the media folder on a drive that
    // isn't there.
    setSetting('media_directory', drive && `${drive}/pictures`)
    setSetting('media_directory_mount', drive)
  }
  // The reset is registered before the settings change, so it also happens when the assertion
  // below fails.
  t.after(() => unplug(''))
  unplug('/unplugged')
  await assert.rejects(exportSocialCreation(signed.id), { message: /^The drive with the media folder / })
})
