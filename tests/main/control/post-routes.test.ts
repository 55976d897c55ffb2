/*
 * Takes posts through the assistant's routes, from brief and first layout to other formats,
 * folders and refusals, with scripted answers in place of the paid models. Much of the work goes
 * on after the answer, so tests wait with `atRest` before they give the next order. Brand, photos,
 * keys and the count of recent requests are shared, and the order of the tests matters: one counts
 * the requests of the first, and a later one deletes the keys, after which only free actions
 * follow.
 */
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writerLabel } from '#main/control/post-requests.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { finishRun, startRun } from '#main/social/creation-runs.ts'
import { editingPaused, tellOpenSheet } from '#main/social/open-sheet.ts'
import { saveSocialCreationLayout } from '#main/social/save-layout.ts'
import { getSocialCreation, insertSocialCreation } from '#main/social/social-creations.ts'
import { createSocialFolder, listSocialFolders } from '#main/social/social-folders.ts'
import { deleteOpenRouterKey, listOpenRouterKeys } from '#main/spending/account/openrouter-keys.ts'
import { peekMcpRate, recordKnownBalance, recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import type { AgentPost } from '#shared/control/agent-posts.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { openAssistantStudio } from '../../support/assistant-studio.ts'
import { addReadyBrand, moodImage } from '../../support/brands.ts'
import { scriptWriters, writtenLayout } from '../../support/post-writers.ts'
import { postLayout, socialPost } from '../../support/social.ts'
import { until } from '../../support/until.ts'

const { ask, events, openRouter, userData } = await openAssistantStudio()
const brandId = addReadyBrand('Salt')
/**
 * Twelve photos are two more than a post takes, which a later test needs to see some dropped.
 */
const names = Array.from({ length: 12 }, (_, index) => `photo-${index}.jpg`)
for (const [index, name] of names.entries()) {
  // Red runs from 0 to 220 in steps of 20, so each photo has different content and stays within
  // the range of a colour.
  const background = { r: index * 20, g: 90, b: 60 }
  const photo = sharp({ create: { width: 90, height: 60, channels: 3, background } })
  await writeGeneratedMediaFile(name, await photo.jpeg().toBuffer())
}
updateBrand(brandId, { moodImages: [moodImage('1', { fileName: 'photo-0.jpg', title: 'The counter' })] })
// The scripts are set anew before each test. The refined headline differs from the first one, so a
// test can tell whose text a post holds.
beforeEach(() => {
  scriptWriters(openRouter, {
    design: writtenLayout(),
    adapt: writtenLayout(),
    refine: writtenLayout('Baked at six'),
    review: { verdict: 'ok', reply: 'It reads well.' },
  })
})

const postIn = (body: object) => (body as { creation: AgentPost }).creation
/**
 * Waits for null itself: an id that does not exist gives undefined and never counts as at rest.
 */
const atRest = (id: string) => until(() => getSocialCreation(id)?.run === null)

test('a post that an assistant writes goes all the way to its other formats', async () => {
  // The brief hands the assistant what a post model would get, and `contract` is a part of the
  // system text. Only the brand's single mood image is offered, not all twelve photos.
  const brief = await ask('/brand/social-brief', { brandId, brief: 'Our loaf', format: 'square' })
  const { system, user, fileNames, contract } = brief.body
  assert.match(String(system), /art director/)
  assert.match(String(user), /Our loaf/)
  assert.ok(String(system).includes(String(contract)))
  assert.deepEqual(fileNames, ['photo-0.jpg'])

  const written = { brandId, template: writtenLayout(), format: 'square', fileNames, folder: 'Launch' }
  // The signature becomes a model id: lower case, with hyphens for what is neither letter nor
  // digit and none left at the end, behind `mcp/`.
  const { status, body } = await ask('/brand/social-write', { ...written, writtenBy: 'Agent One 4!' })
  assert.equal(status, 200)
  const { id, name, folder, formats, texts } = postIn(body)
  assert.deepEqual([name, folder?.name], ['Bread before noon', 'Launch'])
  assert.deepEqual(texts, [{ role: 'headline', text: 'Baked before noon' }])
  assert.deepEqual(
    formats.map(({ laidOut, modelId }) => [laidOut, modelId]),
    [[true, 'mcp/agent-one-4']],
  )
  assert.ok((body['checks'] as string[]).length > 0)
  assert.deepEqual(events.findLast(({ channel }) => channel === 'brand:open')?.payload, brandId)
  // The assistant did the writing itself, so no chat request may have gone out by now.
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 0, 'it costs nothing')

  const post = { brandId, templateId: id }
  // 202 means accepted but not finished. The export right after it meets the running work and must
  // be turned away.
  const laidOut = await ask('/brand-social-format/lay-out', { ...post, formats: ['vertical', 'ad-300x250'] })
  assert.equal(laidOut.status, 202)
  const early = await ask('/brand-social-format/export', post)
  assert.deepEqual(early, {
    status: 409,
    body: { ok: false, error: 'This post is being worked on. Wait for it to finish.' },
  })
  // A post takes one piece of work at a time; without this wait the refinement would be refused
  // like the export above.
  await atRest(id)
  const refined = await ask('/brand-social-format/refine', {
    ...post,
    format: 'square',
    instructions: 'Later',
  })
  assert.equal(postIn(refined.body).run?.kind, 'refine')
  await atRest(id)
  await ask('/brand-social-format/review', { ...post, format: 'square', allFormats: true })
  await atRest(id)

  // `brief=1` adds the instructions for adapting the post to the format that is asked for.
  const read = await ask(`/brand-social-format/${id}?brand=${brandId}&format=vertical&brief=1`)
  assert.deepEqual(
    postIn(read.body).formats.map((format) => [format.id, format.laidOut]),
    [
      ['square', true],
      ['vertical', true],
      ['ad-300x250', true],
    ],
  )
  assert.match(JSON.stringify(read.body['adaptation']), /THE APPROVED POST.*"pictures":\["photo-0\.jpg"\]/)
  // The post was written in the square format, so there is nothing to adapt it from and the
  // adaptation is null.
  const first = await ask(`/brand-social-format/${id}?brand=${brandId}&format=square&brief=1`)
  assert.equal(first.body['adaptation'], null)
  const overview = await ask(`/brand-social/${brandId}?template=${id}`)
  assert.match(JSON.stringify(overview.body['template']), /Baked at six/)
  assert.deepEqual(overview.body['pictures'], [
    { fileName: 'photo-0.jpg', title: 'The counter', aspect: '1:1', used: true },
  ])
})

test('an assistant replaces no layout that somebody has changed since it read it', async () => {
  const { id } = insertSocialCreation(socialPost({ brandId, layouts: { portrait: postLayout() } }))
  const address = `/brand-social-format/${id}?brand=${brandId}&format=portrait`
  // Keeping only the text layers leaves a layout that needs no picture files.
  const template = {
    ...writtenLayout(),
    layers: writtenLayout().layers.filter(({ type }) => type === 'text'),
  }
  const post = { brandId, templateId: id, format: 'portrait', template }
  // The version says which state of the layout the assistant has seen; each test step below passes
  // a different one.
  const write = (layoutVersion: unknown) => ask('/brand-social-format/write', { ...post, layoutVersion })
  const { body: read } = await ask(address)
  // A successful write returns the new version, so an assistant could go on writing without
  // reading again.
  const { body: written } = await write(read['layoutVersion'])
  const layout = getSocialCreation(id)!.layouts['portrait']!
  // The user's save outdates the version just returned. The late write must leave this colour
  // alone and send the assistant back to reading, after which writing works again.
  saveSocialCreationLayout(id, 'portrait', { ...layout, background: '#123456' })
  const late = await write(written['layoutVersion'])
  assert.match(late.body.error ?? '', /Nothing was saved\. get_format_brief/)
  assert.equal(getSocialCreation(id)?.layouts['portrait']?.background, '#123456')
  assert.equal((await write((await ask(address)).body['layoutVersion'])).status, 200)
})

test('an assistant waits until nobody types in the post that it wants to have changed', async (t) => {
  const { id } = insertSocialCreation(socialPost({ brandId, layouts: { portrait: postLayout() } }))
  // Saving a layout is what counts as typing here.
  const type = () => saveSocialCreationLayout(id, 'portrait', postLayout())
  // Only `setTimeout` is simulated. `setImmediate` stays real, because `afterAWhile` uses it to
  // let pending promises run after the clock has moved.
  t.mock.timers.enable({ apis: ['setTimeout'] })
  tellOpenSheet(id)
  let isPaused = false
  const paused = editingPaused(id).then((answer) => (isPaused = answer))
  const afterAWhile = async (work: () => void) => {
    work()
    t.mock.timers.tick(5_000)
    await new Promise(setImmediate)
  }
  // Each round moves the clock by five seconds. A save at the start of a round keeps the wait
  // going through that round; the third round brings no save, and the wait ends.
  await afterAWhile(type)
  await afterAWhile(type)
  assert.equal(isPaused, false)
  await afterAWhile(() => {})
  assert.equal(await paused, true)
  // With no post open in the window nobody can be typing, so the answer comes at once. The
  // simulated clock does not move here, and a wait would hang.
  tellOpenSheet(null)
  assert.equal(await editingPaused(id), true)
})

test('each post model writes a post of its own, for one request of the assistant', async () => {
  // Another brand already has a folder of this name. The order below must not put Salt's posts
  // into it but make a second one.
  createSocialFolder('Spring', createBrand({ name: 'Rye' }).id)
  const overview = await ask(`/brand-social/${brandId}`)
  const { post: models } = overview.body['models'] as { post: string[] }
  // Two models and twelve pictures: each model yields one post, the first ten pictures are used
  // and the last two are reported as dropped.
  const order = { brandId, copy: 'Back on track', modelIds: models.slice(0, 2), fileNames: names }
  const { status, body } = await ask('/brand/social', { ...order, folder: 'Spring' })
  assert.equal(status, 202)
  const creations = body['creations'] as AgentPost[]
  assert.equal(creations.length, 2)
  assert.deepEqual(body['dropped'], names.slice(10))
  assert.equal(listSocialFolders().filter(({ name }) => name === 'Spring').length, 2, 'one for each brand')
  await Promise.all(creations.map(({ id }) => atRest(id)))
  assert.match(
    getSocialCreation(creations[0]!.id)!.layouts['portrait']!.brief!,
    /^Copy, word for word: Back on track$/,
  )

  // Laying out, refining and reviewing in the first test made three requests, and the order above
  // one more despite its two models: 30 less 4 leaves 26. The loop also fills the window for what
  // follows.
  let free = 0
  for (; peekMcpRate().ok; free += 1) recordMcpRequest()
  assert.equal(free, 26, 'one request, after the three of the test before')
  const template = writtenLayout('Now')
  // Writing is free, so it succeeds with a full window. Only the review that it asks for is
  // refused, and the answer says so beside the stored post instead of failing as a whole.
  const post = { brandId, templateId: creations[0]!.id, format: 'square', template, review: true }
  const stored = await ask('/brand-social-format/write', post)
  assert.equal(stored.status, 200)
  assert.equal(stored.body['reviewing'], false)
  assert.match(String(stored.body['reviewError']), /^Request limit reached.*Wait \d+s/)
  assert.equal((await ask('/brand/social', order)).status, 429)
})

test('without credit a post can be approved whose formats are all laid out', async () => {
  const layouts = { portrait: postLayout() }
  const { id } = insertSocialCreation(socialPost({ brandId, layouts, approved: false }))
  const post = { brandId, templateId: id }
  // Nine bought and nine used make a balance of zero. The remembered balance is set to zero too,
  // so both sources agree.
  openRouter.answerOnce('GET /api/v1/credits', { body: { data: { total_credits: 9, total_usage: 9 } } })
  recordKnownBalance({ usd: 0, of: 'account' })
  // The one format is laid out already, so approving leaves nothing to pay for. Laying out a
  // further one does cost and gets 402.
  const approved = await ask('/brand-social-format/approve', post)
  const paid = await ask('/brand-social-format/lay-out', { ...post, formats: ['square'] })
  // Forgotten before the assertions, so that a failing one does not leave later tests without
  // credit.
  recordKnownBalance(null)
  assert.deepEqual([approved.status, postIn(approved.body).approved, paid.status], [202, true, 402])
  // The refused order must not leave the square format on the post.
  assert.deepEqual(getSocialCreation(id)?.formats, ['portrait'])
})

test('what cannot be done with a post is refused in words that help', async () => {
  // A brand that was only created, not made ready, may not get posts yet.
  const draft = createBrand({ name: 'Draft' }).id
  const { id } = insertSocialCreation(socialPost({ brandId, layouts: { portrait: postLayout() } }))
  const foreign = insertSocialCreation(socialPost({ brandId: draft })).id
  const post = { brandId, templateId: id }
  // The file is never written: the ending alone decides, in upper case as well.
  const svg = join(userData, 'LOGO.SVG')
  // One path more than allowed, and none of them exists, so the number is checked before the files
  // are opened.
  const paths = Array.from({ length: 11 }, (_, index) => `/photo-${index}.png`)
  // Most patterns are tied to the start, so the reason has to come first. The format "a" is given
  // twice, once with spaces, and is named once. The overlong instructions come without brand or
  // post, which shows that their length is checked before the ids.
  const cases: [path: string, body: object | undefined, status: number, error: RegExp][] = [
    ['/brand/social-write', { brandId }, 400, /^template is required — a complete post/],
    ['/brand/social-write', { brandId: draft, template: {}, folder: 'Early' }, 400, /has not been built yet/],
    ['/brand/social-write', { brandId: 'x', template: {} }, 404, /^Brand not found\.$/],
    [
      '/brand/social-write',
      { brandId, template: {}, fileNames: ['a.png'] },
      400,
      /do not exist: a\.png\. Pass/,
    ],
    ['/brand/social-brief', { brandId, format: 'poster' }, 400, /^format must be one of the format ids/],
    [
      '/brand/social-brief',
      { brandId, paths: [svg] },
      400,
      /is an svg; a post needs a png\/jpg\/webp\/gif\.$/,
    ],
    ['/brand/social-brief', { brandId, paths }, 400, /^A post takes at most 10 picture paths/],
    ['/brand/social', { brandId, formats: ['a', ' a '] }, 400, /^Unknown format\(s\): a\. Use ids/],
    ['/brand/social', { brandId, modelIds: ['a/b'] }, 400, /^Unknown post model\(s\): a\/b\. Available: /],
    [`/brand-social/${brandId}?template=${foreign}`, undefined, 404, /^Post not found on this brand\.$/],
    [`/brand-social-format/${id}`, undefined, 400, /^brand is required\.$/],
    [`/brand-social-format/${id}?brand=${brandId}&format=a`, undefined, 400, /^Unknown format\.$/],
    ['/brand-social-format/approve', { brandId }, 400, /^brandId and templateId are required/],
    ['/brand-social-format/approve', { brandId, templateId: foreign }, 404, /Call get_brand_posts/],
    ['/brand-social-format/refine', { ...post, format: 'portrait' }, 400, /^instructions is required\.$/],
    ['/brand-social-format/refine', { instructions: 'x'.repeat(2001) }, 400, /at most 2000 characters\.$/],
    ['/brand-social-format/export', { ...post, formats: ['a'] }, 400, /^Unknown format\(s\): a\./],
  ]
  for (const [path, body, status, error] of cases) {
    const answer = await ask(path, body)
    assert.equal(answer.status, status, `${path} ${answer.body.error}`)
    assert.match(answer.body.error ?? '', error)
  }
  // The refused post for the draft brand named this folder; it must not have been created on the
  // way.
  assert.ok(!listSocialFolders().some(({ name }) => name === 'Early'))
  // Nothing usable is left of this signature, so the label is `mcp` alone, without a slash.
  assert.equal(writerLabel('-- '), 'mcp')

  // Comes last in this test because the keys do not return.
  for (const key of listOpenRouterKeys()) await deleteOpenRouterKey(key.id)
  const keyless = await ask('/brand-social-format/review', { ...post, format: 'portrait' })
  assert.deepEqual(
    [keyless.status, keyless.body.error?.slice(0, 32)],
    [401, 'No OpenRouter API key is set up '],
  )
})

test('posts and folders are put in order, and nothing is lost with a folder', async () => {
  const { id } = insertSocialCreation(socialPost({ brandId }))
  const organize = async (request: object) =>
    (await ask('/brand-social-posts/organize', { brandId, ...request })).body
  const post = { templateId: id }
  // Moving a post into a folder that does not exist yet creates it.
  await organize({ action: 'move', ...post, folder: 'Summer' })
  // The copy's name is cut from 80 characters to 60, and the copy lands in the folder of its
  // original.
  const copy = postIn(await organize({ action: 'duplicate', ...post, name: 'x'.repeat(80) }))
  assert.deepEqual([copy.name.length, copy.folder?.name], [60, 'Summer'])
  // The run marks the copy as being worked on, which protects it from deletion until `finishRun`
  // ends it.
  startRun(copy.id, 'refine', 'portrait')
  assert.match((await organize({ action: 'delete', templateId: copy.id })).error ?? '', /being worked on/)
  finishRun(copy.id, null)
  // Folder names match without regard to case. The two posts are the original and its copy; a
  // folder that holds posts is not deleted.
  assert.equal(
    (await organize({ action: 'delete-folder', folder: 'SUMMER' })).error,
    'The folder still holds 2 post(s). Move them out first; deleting only empties a folder.',
  )
  assert.equal((await organize({ action: 'delete', templateId: copy.id }))['deleted'], copy.id)
  // A move without a folder takes the post out of the one it is in. That empties the folder, so it
  // can be deleted after its renaming.
  assert.equal(postIn(await organize({ action: 'move', ...post })).folder, null)
  await organize({ action: 'rename-folder', folder: 'summer', name: 'Autumn' })
  assert.equal((await organize({ action: 'delete-folder', folder: 'Autumn' })).ok, true)
  // Every plain object inherits `toString`, so looking an action up by name without care would
  // find a function instead of refusing.
  assert.match((await organize({ action: 'toString' })).error ?? '', /^action must be duplicate/)
})

test("the user's own formats come and go; the built-in ones are only switched off", async () => {
  const change = async (request: object) => (await ask('/brand-social-formats', request)).body
  const { added } = (await change({ action: 'add', name: 'Window', width: 1000, height: 700 })) as never as {
    added: { id: string }
  }
  // Without a body the same route reads the formats. A new format is switched on from the start.
  const { formats } = (await ask('/brand-social-formats')).body as never as { formats: { enabled: string[] } }
  assert.ok(formats.enabled.includes(added.id))
  assert.equal((await change({ action: 'rename', id: added.id, name: 'Shop window' })).ok, true)
  assert.equal(
    (await change({ action: 'rename', id: 'portrait', name: 'A' })).error,
    'Only a custom format can be renamed.',
  )
  assert.equal((await change({ action: 'delete', id: added.id })).ok, true)
  assert.equal((await change({ action: 'enable', id: added.id })).error, 'Unknown format id.')
  // The custom format is gone by now, so after these three only portrait is still on, and
  // switching off the last one is refused.
  for (const id of ['vertical', 'square', 'landscape']) await change({ action: 'disable', id })
  assert.equal((await change({ action: 'disable', id: 'portrait' })).error, 'Keep at least one format on.')
  assert.ok(events.some(({ channel, payload }) => channel === 'social:changed' && payload === ''))
})
