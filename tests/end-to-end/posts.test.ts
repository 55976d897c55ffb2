/*
 * Sends requests for posts over the app's bridge from inside the page, and checks the stored
 * result instead of the screen. `ask` makes one call, `postWhen` repeats it until the post is as
 * wanted, and `atRest` waits for the end of a run. The OpenRouter service of the tests answers
 * from a script or holds its answers back, which lets a test act in the middle of a run. The
 * second test kills the studio and puts a new one in `studio`, which `ask` reads at each call.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { AppBridge } from '#bridge/bridge.ts'
import type { SocialPostAnswer } from '#bridge/social.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import {
  isWaitingForPictures,
  type SocialCreation,
  socialCreationFormats,
} from '#shared/social/social-posts.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { readChatRequest } from '../support/chat-requests.ts'
import { scriptWriters, writerAsked, writtenLayout } from '../support/post-writers.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const FORMATS = ['portrait', 'vertical', 'square', 'ad-728x90']
const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 180 90"><path d="M45 5L85 85H5Z" fill="#14532d"/></svg>'

const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const brandId = await addBrand()
/**
 * Both have only a portrait layout. The first needs no other format and counts as approved; the
 * second also lists square, so approving it later still has a layout to write. `brandId` must be
 * set before, since `finishedPost` reads it.
 */
const [changing, growing] = [finishedPost(['portrait']), finishedPost(['portrait', 'square'])]
let studio = await open()

async function addBrand(): Promise<string> {
  await writeGeneratedMediaFile('mark.svg', Buffer.from(LOGO))
  const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: '#e9c46a' } })
  await writeGeneratedMediaFile('loaf.png', await picture.png().toBuffer())
  const { id } = createBrand({ name: 'Salt & Rye', logoSvgFileName: 'mark.svg' })
  updateBrand(id, {
    colors: [
      { hex: '#14532d', name: 'Fern', role: 'dominant' },
      { hex: '#f5f0e6', name: 'Flour', role: 'supporting' },
    ],
  })
  return id
}

function finishedPost(formats: string[]): string {
  const layouts = { portrait: { ...postLayout(), pool: ['loaf.png'] } }
  return insertSocialCreation(socialPost({ brandId, formats, layouts, approved: formats.length === 1 })).id
}

/** What a page asks for a post: anything that answers with it. */
async function ask(action: keyof AppBridge, ...sent: unknown[]): Promise<SocialCreation> {
  // The function runs in the page and cannot see this scope, so the action and its arguments
  // travel as one serialised value. A refusal fails the test with the action's name and the
  // reason.
  const answer = await studio.page.evaluate(
    ([name, given]) =>
      (window.appBridge[name] as (...args: unknown[]) => Promise<SocialPostAnswer>)(...given),
    [action, sent] as const,
  )
  return answer.ok ? answer.creation : assert.fail(`${action}: ${answer.error}`)
}

async function postWhen(id: string, isSo: (post: SocialCreation) => boolean): Promise<SocialCreation> {
  // Fetched once up front and then only while the condition fails, so the post that is returned is
  // the very one that met it, not a later state.
  let post = await ask('socialGetCreation', id)
  await until(async () => {
    if (!isSo(post)) post = await ask('socialGetCreation', id)
    return isSo(post)
  })
  return post
}

/**
 * A run that failed stays on the post with its error and counts as rest too, so callers check
 * `run` for null when they expect success. A post whose run has not begun would also pass: await
 * the request first.
 */
const atRest = (id: string) => postWhen(id, ({ run }) => run === null || run.error !== null)
const questions = () => openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)

/** The model that was first asked for it. */
function modelOf(writer: string): unknown {
  const request = openRouter
    .requestsTo(CHAT_ROUTE)
    .find((asked) => writerAsked(readChatRequest(asked).user) === writer)
  return (request?.json as { model: unknown } | undefined)?.model
}

test('a sentence becomes a reviewed post with pictures, in every format it is needed in', async () => {
  const design = writtenLayout('Baked before noon', {
    layers: [
      ...writtenLayout().layers,
      { id: 'second', type: 'image', slot: 1, frame: { x: 0.6, y: 0.4, w: 0.35, h: 0.3 } },
      { id: 'mark', type: 'logo', color: 'ink', frame: { x: 0.05, y: 0.9, w: 0.2, h: 0.08 } },
    ],
  })
  const picture = { backgroundTreatment: 'scene', prompt: 'A loaf on linen', aspect: '1:1' }
  scriptWriters(openRouter, {
    pictures: { pictures: [picture, picture] },
    design,
    adapt: design,
    refine: { ...design, background: 'accent', reply: 'It is warmer now.' },
    // Only the square is sent back changed, recognised by the words in its question; the other
    // formats are approved without a layout and keep what they had.
    review: (user: string) =>
      /FEED SQUARE/.test(user)
        ? { ...design, background: 'supporting', verdict: 'fixed', reply: 'The square got more room.' }
        : { verdict: 'ok', reply: 'It reads at a glance.' },
  })
  // With the pictures held, the text run can end while both slots are still empty, which is the
  // state the next steps need.
  const finish = openRouter.hold(IMAGES_ROUTE)
  const wish = { brandId, formats: FORMATS, brief: 'Our sourdough', generateImage: true, imageCount: 2 }
  const { id } = await ask('socialCreate', wish)
  const { layouts } = await postWhen(
    id,
    ({ run, layouts: { portrait } }) => run === null && Boolean(portrait),
  )
  assert.deepEqual(layouts['portrait']?.pendingSlots, [0, 1])
  // Saved by hand before the pictures arrive. The ink background must outlast both their arrival
  // and the review.
  await ask('socialSaveLayout', {
    id,
    format: 'portrait',
    layout: { ...layouts['portrait'], background: 'ink' },
  })
  finish()

  // `run` was already null while the pictures were awaited, so that alone would match too early;
  // the reply is what shows that the review has answered.
  const reviewed = await postWhen(id, ({ run, reply }) => run === null && reply !== null)
  assert.deepEqual(
    [reviewed.reply, reviewed.layouts['portrait']?.background],
    ['OK. It reads at a glance.', 'ink'],
  )
  assert.equal(reviewed.layouts['portrait']?.pool?.length, 2)
  const review = questions().find(({ user }) => writerAsked(user) === 'review')
  // The first image is the rendered post as a data address, so the part after the comma is its
  // base64 content.
  const [render = ''] = review?.images ?? []
  const { width, height } = await sharp(Buffer.from(render.split(',')[1] ?? '', 'base64')).metadata()
  assert.deepEqual([width, height, review?.images.length], [1024, 1280, 3])
  const [writer, reviewer] = ['design', 'review'].map(modelOf)
  assert.equal(reviewed.layouts['portrait']?.modelId, writer)
  assert.notEqual(reviewer, writer, 'a second pair of eyes')

  await ask('socialApprove', id)
  const approved = await atRest(id)
  assert.deepEqual([approved.run, approved.approved, socialCreationFormats(approved)], [null, true, FORMATS])
  await ask('socialRefine', { id, format: 'vertical', instruction: 'Warmer' })
  const one = await atRest(id)
  const grounds = (post: SocialCreation) => FORMATS.map((format) => post.layouts[format]?.background)
  // One background for each way a format came about: portrait keeps the ink saved by hand,
  // vertical has the accent of its refinement, square the supporting colour from the review, and
  // the last the paper of the adapted design.
  assert.deepEqual([one.reply, grounds(one)], ['It is warmer now.', ['ink', 'accent', 'supporting', 'paper']])
  await ask('socialRefine', { id, format: 'portrait', instruction: 'Warmer', allFormats: true })
  assert.deepEqual(
    grounds(await atRest(id)),
    FORMATS.map(() => 'accent'),
  )
})

test('after a crash every post says what was lost, and can go on', async () => {
  const wish = { brandId, formats: ['portrait'], brief: 'Our sourdough' }
  const finishPictures = openRouter.hold(IMAGES_ROUTE)
  const { id: pictured } = await ask('socialCreate', { ...wish, generateImage: true, imageCount: 2 })
  await postWhen(pictured, ({ run, layouts }) => run === null && Boolean(layouts['portrait']))
  // Held only now, because the pictured post needed a chat answer to get its layout. From here on
  // the three requests below each leave one question open, and the kill waits for all three.
  const finishTexts = openRouter.hold(CHAT_ROUTE)
  const asked = questions().length
  const { id: written } = await ask('socialCreate', wish)
  await ask('socialRefine', { id: changing, format: 'portrait', instruction: 'Warmer' })
  await ask('socialApprove', growing)
  await until(() => questions().length === asked + 3)
  // SIGKILL gives the process no chance to tidy up, so whatever the posts say afterwards has to
  // come from the next start.
  studio.process.kill('SIGKILL')
  await studio.ended
  for (const finish of [finishPictures, finishTexts]) finish()

  studio = await open()
  const interrupted = 'Interrupted: the app was closed while this was running.'
  for (const id of [written, changing, growing]) {
    assert.equal((await ask('socialGetCreation', id)).run?.error, interrupted)
  }
  // This post's run had ended before the crash and only its pictures were missing, so the loss is
  // noted on the layout as `pendingError` and not on the run.
  const { layouts } = await ask('socialGetCreation', pictured)
  assert.ok(layouts['portrait'] && !isWaitingForPictures(layouts['portrait']))
  assert.equal(layouts['portrait'].pendingError, interrupted)

  for (const id of [changing, pictured]) {
    await ask('socialRefine', { id, format: 'portrait', instruction: 'Warmer' })
  }
  await ask('socialApprove', growing)
  for (const id of [changing, pictured, growing]) {
    const { run, formats, layouts: complete } = await atRest(id)
    assert.deepEqual([run, Object.keys(complete)], [null, formats])
  }
})
