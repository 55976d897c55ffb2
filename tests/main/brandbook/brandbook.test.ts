import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import {
  boostBrandbookCopy,
  cachedBrandbookCopy,
  isBrandbookBoosting,
} from '#main/brandbook/brandbook-copy.ts'
import {
  cleanPageHtml,
  editBrandbookPage,
  loadBrandbookState,
  saveBrandbookState,
} from '#main/brandbook/brandbook-pages.ts'
import { readBrandbookPages } from '#main/brands/brand-caches.ts'
import { createBrand, requireBrand, updateBrand } from '#main/brands/brand-store.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { sanitizeCopy } from '#shared/brandbook/brandbook-copy.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { until } from '../../support/until.ts'

const { openRouter, chats, events } = await openBrandStudio()
// The event list is emptied in place because the studio goes on pushing into this same array.
// Without it, a search by channel could find the broadcast of an earlier test.
beforeEach(() => {
  mock.method(console, 'error', () => {})
  events.length = 0
})

const PAGE = '<style>.a{color:red}</style><section class="a bb-page">Hello</section>'
/**
 * Two flaws are built in: the dash in the mission comes back as a comma, and the value without a
 * line is dropped, which leaves one of two.
 */
const COPY = {
  mission: 'We bake — slowly.',
  values: [{ name: 'Time', line: 'Dough rests for a day.' }, { name: 'Half' }],
}

test('texts are written once, told to every window, and count as long as the brand stays the same', async () => {
  const { id } = createBrand({ name: 'Rye' })
  // Holding the route keeps the first request open, so the second call overlaps with it and the
  // boosting flag can be seen while it is set.
  const release = openRouter.hold(CHAT_ROUTE)
  const boosts = [boostBrandbookCopy(requireBrand(id)), boostBrandbookCopy(requireBrand(id))]
  assert.ok(isBrandbookBoosting(id))
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(COPY))
  release()
  const [copy, same] = await Promise.all(boosts)
  // Strict equality means both callers receive the very same object, not two equal ones.
  assert.equal(copy, same)
  assert.deepEqual([copy?.mission, copy?.values.length], ['We bake, slowly.', 1])
  assert.equal(chats().length, 1)
  assert.deepEqual(
    events.filter(({ channel }) => channel === 'brandbook:boosted').map(({ payload }) => payload),
    [{ brandId: id, name: 'Rye', ok: true, isOutdated: false, error: null }],
  )

  // New mood images leave the stored texts valid, while a changed colour makes the cache answer
  // null.
  updateBrand(id, { moodImages: [moodImage('a')] })
  assert.deepEqual(cachedBrandbookCopy(requireBrand(id)), copy)
  updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
  assert.equal(cachedBrandbookCopy(requireBrand(id)), null)
})

test('whoever waits for texts hears that the brand has changed meanwhile', async () => {
  const { id } = createBrand({ name: 'Rye' })
  const release = openRouter.hold(CHAT_ROUTE)
  const boost = boostBrandbookCopy(requireBrand(id))
  // The brand changes after the request has started and before its answer is released. The texts
  // still count as a success, so ok stays true and only isOutdated tells the difference.
  updateBrand(id, { industry: 'bakery' })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(COPY))
  release()
  await boost
  const told = events.find(({ channel }) => channel === 'brandbook:boosted')
  assert.deepEqual(told?.payload, { brandId: id, name: 'Rye', ok: true, isOutdated: true, error: null })
})

test('texts that are of no use leave the old ones', async () => {
  const { id } = createBrand({ name: 'Rye' })
  // An empty values list is enough to reject the whole answer, whereas an incomplete direction is
  // merely left out of the sanitized copy.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...COPY, values: [] }))
  await assert.rejects(boostBrandbookCopy(requireBrand(id)), {
    message: 'The model returned incomplete brandbook copy.',
  })
  // The flag has to fall after a failure too, or the brand would look busy for good.
  assert.equal(isBrandbookBoosting(id), false)
  assert.equal(sanitizeCopy({ ...COPY, direction: { colorLogic: 'Green' } })?.direction, undefined)
})

test('whatever is saved, a valid state is read', () => {
  const { id } = createBrand({ name: 'Rye' })
  // The values run from 0 to 9 and are all acceptable, so only the limit of 80 entries shortens
  // this list.
  const many = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`page-${index}`, index % 10]))
  const state = saveBrandbookState(id, {
    dark: 'yes',
    variants: many,
    images: { cover: ['a', '', 7, 'b', 'c', 'd'], about: [''], 'Not a key': ['a'] },
    layout: { slots: { cover: 'file:', about: 'file:a.png' }, gallery: ['a.png', 'file:b.png'] },
  })
  assert.equal(Object.keys(state.variants).length, 80)
  // For cover, the empty string and the number go first, then the list stops at three, which cuts
  // 'd'. A page whose list ends up empty loses its key, and so does a key of the wrong form.
  assert.deepEqual(state.images, { cover: ['a', 'b', 'c'] })
  // A layout entry needs the file: prefix and a name after it, so both 'file:' and the bare
  // 'a.png' disappear.
  assert.deepEqual(state.layout, { slots: { about: 'file:a.png' }, gallery: ['file:b.png'] })
  assert.equal(state.dark, false)
  assert.deepEqual(loadBrandbookState(id), state)
  // Ten is out of range, 2.5 is no whole number and '3' is a string, so only d survives.
  assert.deepEqual(saveBrandbookState(id, { variants: { a: 10, b: 2.5, c: '3', d: 9 } }).variants, { d: 9 })
})

test('a page is rewritten only with what is one page', async () => {
  const brand = createBrand({ name: 'Rye' })
  const edit = { pageId: 'cover', html: PAGE, instruction: ' Larger ' }
  const rewritten = PAGE.replace('Hello', 'Hallo')
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(`\`\`\`html\n${rewritten}\n\`\`\``))
  assert.equal(await editBrandbookPage(brand, edit), rewritten)
  assert.match(chats().at(-1)?.user ?? '', /Instruction:\nLarger\n\nCurrent page:\n<style>/)
  // An answer in plain prose is refused, and the check below shows that the page stored by the
  // first edit is still there.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('I have changed the page.'))
  await assert.rejects(editBrandbookPage(brand, edit), {
    message: 'The model returned a page that could not be used. Try again.',
  })
  assert.deepEqual(readBrandbookPages(brand.id), { cover: rewritten })
  await assert.rejects(editBrandbookPage(brand, { ...edit, pageId: 'No Page' }), { message: 'Unknown page.' })

  // In order: a script element, a section whose class merely starts like bb-page, and a page that
  // is too long.
  const refused = [
    PAGE.replace('Hello', '<script>1</script>'),
    PAGE.replace('bb-page', 'bb-pages'),
    PAGE.replace('Hello', 'x'.repeat(300_000)),
  ]
  for (const html of refused) assert.equal(cleanPageHtml(html), null)
  assert.equal(cleanPageHtml(`Here is your page:\n\`\`\`html\n${PAGE}\n\`\`\`\nShall I go on?`), PAGE)
  // Addresses with and without a scheme both count as outside, and the whole url() gives way to
  // none while the rest of the page stays.
  const outside = (address: string) => PAGE.replace('red', `url(${address})`)
  assert.equal(cleanPageHtml(outside('"//else.where/a.png"')), PAGE.replace('red', 'none'))
  assert.equal(cleanPageHtml(outside('https://else.where/a.png')), PAGE.replace('red', 'none'))
})

test('what was written reaches the book also when the disk takes nothing for a while', async () => {
  const { id } = createBrand({ name: 'Rye' })
  const release = openRouter.hold(CHAT_ROUTE)
  const editing = editBrandbookPage(requireBrand(id), { pageId: 'cover', html: PAGE, instruction: 'Larger' })
  // The request must have arrived before the database is locked, so that the refusal meets the
  // saving of the answer and not the steps before it.
  await until(() => chats().at(-1)?.user.includes('Current page:') === true)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(PAGE))
  // With query_only set, SQLite refuses writes on this connection. The 50 ms give the first
  // attempt time to fail, so the page can only be stored by a later one.
  getDatabase().exec('PRAGMA query_only = 1')
  release()
  await setTimeout(50)
  getDatabase().exec('PRAGMA query_only = 0')
  assert.equal(await editing, PAGE)
  assert.deepEqual(readBrandbookPages(id), { cover: PAGE })
})

test('an answer that ran out of room is no page, and an imported brand offers its board', async () => {
  const { id } = createBrand({ name: 'Rye' })
  const board = [moodImage('a', { fileName: 'a.png' }), moodImage('b', { status: 'failed', fileName: null })]
  updateBrand(id, { moodImages: board })
  const answer = chatAnswer(PAGE)
  // The content remains a valid page and only the finish reason changes, so the rejection can come
  // from nothing else.
  const cut = JSON.parse(
    JSON.stringify(answer).replaceAll('"finish_reason":"stop"', '"finish_reason":"length"'),
  )
  openRouter.answerOnce(CHAT_ROUTE, cut)
  const before = chats().length
  const edit = { pageId: 'cover', html: PAGE, instruction: 'Larger' }
  await assert.rejects(editBrandbookPage(requireBrand(id), edit), /ran out of room/)
  // Exactly one more request shows that a cut answer is not asked for again.
  assert.equal(chats().length, before + 1)
  assert.match(chats().at(-1)?.user ?? '', /Images you may use:\n- a\.png/)
  assert.equal(readBrandbookPages(id)['cover'], undefined)
})
