/*
 * Plays the main process for the page that lists social posts, and checks that its lists, brand
 * groups and small pictures keep up. The bridge answers from plain variables: a test replaces
 * `stored`, `folders` or `brands` and then calls `announce` with an id, as a change elsewhere
 * would. Renders stay open in `renders` until a test finishes them, so their order and number can
 * be seen. The variables are reset before a test, but the loaded modules stay the same throughout,
 * which is why the picture tests use keys of their own.
 */
import assert from 'node:assert/strict'
import { afterEach, beforeEach, test } from 'node:test'
import { type EffectScope, effectScope } from 'vue'
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'
import { postLayout, socialPost } from '../../support/social.ts'
import { until } from '../../support/until.ts'

/** The main process, as far as it knows posts. */
let stored: SocialCreation[] = []
let folders: SocialFolder[] = []
let brands: { id: string }[] = []
let announce: (id: string) => void = () => {}
/** Renders under way, with what ends each. */
let renders: { request: SocialRenderRequest; finish: (isDrawn: boolean) => void }[] = []

const appBridge = {
  socialFormats: async () => ({ ok: true, config: { enabled: [], custom: [] } }),
  listBrands: async () => ({ ok: true, brands }),
  socialList: async () => ({ ok: true, folders, creations: stored }),
  socialGetCreation: async (id: string) => {
    const creation = stored.find((post) => post.id === id)
    return creation ? { ok: true, creation } : { ok: false, error: 'Post not found.' }
  },
  // The latest listener replaces the one before it, so announce speaks to the page of the current
  // test.
  onSocialChanged: (listener: typeof announce) => {
    announce = listener
    return () => {}
  },
  socialRender: (request: SocialRenderRequest) =>
    new Promise((resolve) => {
      const finish = (ok: boolean) => resolve(ok ? { ok, data: new Uint8Array(3) } : { ok, error: 'No.' })
      renders.push({ request, finish })
    }),
  socialSaveThumb: async () => ({ ok: true }),
}
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
const { usePostLists } = await import('#interface/social/posts/use-post-lists.ts')
const { brandGroups, NO_BRAND } = await import('#interface/social/posts/brand-groups.ts')
const { requestSocialThumb } = await import('#interface/social/posts/social-thumb-queue.ts')
const { socialThumbKey } = await import('#interface/social/posts/social-thumb-key.ts')

/**
 * The changes go in twice: the second time they win over the two dates.
 */
const post = (id: string, changes: Partial<SocialCreation> = {}): SocialCreation => ({
  ...socialPost({ id, ...changes }),
  createdAt: 1,
  updatedAt: 1,
  ...changes,
})
const folder = (id: string, brandId: string | null) => ({ id, name: id, brandId, createdAt: 1, updatedAt: 1 })
const settled = () => new Promise(setImmediate)

let screen: EffectScope
beforeEach(() => {
  screen = effectScope()
  stored = [post('b'), post('a')]
  folders = []
  brands = []
  renders = []
})
afterEach(() => screen.stop())

test('the page follows what happens to posts elsewhere', async () => {
  const lists = screen.run(() => usePostLists((cause) => assert.fail(String(cause))))!
  const shown = () => lists.posts.value.map(({ id, name }) => `${id}:${name}`).join(' ')
  await lists.load()

  stored = [post('b', { name: 'New', updatedAt: 2 }), post('a')]
  announce('b')
  await settled()
  // This copy still has updatedAt 1 and must lose to the 2 that is shown.
  lists.upsert(post('b', { name: 'Late copy' }))
  assert.equal(shown(), 'b:New a:Post')

  // The id belongs to no post, so nothing may come or go because of it.
  announce('a brand')
  stored = stored.slice(1)
  announce('b')
  await settled()
  assert.equal(shown(), 'a:Post')

  folders = [folder('spring', null)]
  // The post lies in a folder the page has not heard of, so the folders have to be read again too.
  stored = [post('c', { folderId: 'spring' }), ...stored]
  announce('c')
  await settled()
  assert.deepEqual([shown(), lists.folders.value], ['c:Post a:Post', folders])

  folders = [folder('summer', null), ...folders]
  announce('')
  await settled()
  assert.deepEqual(lists.folders.value, folders, 'an assistant has made a folder')

  // A list that was read before the post existed arrives after it.
  const reading = lists.load()
  // A new array keeps d out of the list that the reading has already been given.
  stored = [post('d'), ...stored]
  announce('d')
  await reading
  await settled()
  assert.equal(shown(), 'd:Post c:Post a:Post')
})

test('a brand that is deleted elsewhere takes its posts and folders along', async () => {
  brands = [{ id: 'rye' }]
  folders = [folder('spring', 'rye')]
  const lists = screen.run(() => usePostLists((cause) => assert.fail(String(cause))))!
  await lists.load()
  brands = folders = stored = []
  // One announcement with the id of the brand has to clear all three lists.
  announce('rye')
  await settled()
  assert.deepEqual([lists.brands.value, lists.folders.value, lists.posts.value], [[], [], []])
})

test('brands stand in the order of their latest posts, and posts without one are not lost', () => {
  const brand = (id: string, changes: Partial<Brand> = {}) =>
    ({ id, name: id, status: 'done', colors: [{ hex: '#14532d' }], ...changes }) as Brand
  // busy leads with a post from 9. The post of a deleted brand and the one without a brand share a
  // group, placed by its latest, 5. begun is a draft but owns a folder and stays, while draft has
  // neither posts nor folders and is left out.
  const groups = brandGroups({
    brands: [
      brand('quiet'),
      brand('draft', { status: 'draft' }),
      brand('begun', { status: 'draft' }),
      brand('busy'),
    ],
    folders: [folder('spring', 'begun')],
    posts: [
      post('1', { brandId: 'busy', createdAt: 9 }),
      post('2', { brandId: 'deleted', createdAt: 5 }),
      post('3', { brandId: null }),
    ],
    titleOf: (known) => known?.name ?? 'No brand',
  })
  assert.deepEqual(
    groups.map(({ key, brandId, posts }) => [key, brandId, posts.length]),
    [
      ['busy', 'busy', 1],
      [NO_BRAND, null, 2],
      ['begun', 'begun', 0],
      ['quiet', 'quiet', 0],
    ],
  )
})

const look = {
  colors: [],
  displayFont: null,
  bodyFont: null,
  brandName: 'Rye',
  logoSvgFileName: null,
  logoVariants: null,
  pool: ['loaf.png'],
}

test('a small picture is named after all that shows in it', async () => {
  const layout = postLayout()
  const key = await socialThumbKey(layout, look)
  assert.match(key, /^[\da-f]{32}$/)
  // Neither the brand name nor a second photograph shows in this layout, so the key may not depend
  // on them.
  const alike = { ...look, brandName: 'Fern', pool: ['loaf.png', 'new.png'] }
  assert.equal(await socialThumbKey({ ...layout }, alike), key)
  const changed = [
    await socialThumbKey(postLayout({ background: 'ink' }), look),
    await socialThumbKey(layout, { ...look, pool: ['crust.png'] }),
    await socialThumbKey(layout, { ...look, logoSvgFileName: 'mark.svg' }),
    await socialThumbKey(layout, { ...look, colors: [{ hex: '#14532d', name: '', role: 'dominant' }] }),
  ]
  assert.equal(new Set([key, ...changed]).size, 5)
})

test('missing pictures are drawn two at a time, in order, and each once', async () => {
  // The key is the last character of the background, so drawn can read the order off the requests.
  const ask = (key: string) => requestSocialThumb(key, postLayout({ background: `#00000${key}` }), look)
  const answers = ['1', '2', '1', '3', '4'].map(ask)
  const drawn = () => renders.map(({ request }) => request.template.background.at(-1)).join('')
  await until(() => drawn() === '12')
  // A failed render gives null and still frees its place, which key 3 then takes.
  renders[1]?.finish(false)
  assert.equal(await answers[1], null)
  await until(() => drawn() === '123')
  renders[0]?.finish(true)
  assert.match((await answers[0]) ?? '', /1\.jpg\?drawn=\d+$/)
  // The second request for key 1 gets the answer of the first, with the same drawn stamp.
  assert.equal(await answers[2], await answers[0])
  await until(() => drawn() === '1234')
  // Finishing those that are done has no effect, since a promise settles once.
  for (const { finish } of renders) finish(true)
  await Promise.all(answers)
  assert.equal(drawn(), '1234')
})

test('a small picture without one of its photographs is drawn once, and again when that is back', async (t) => {
  // While the photograph answers 404, the picture is handed out as a blob and kept for the next
  // visit. With 200 it is drawn again and gets its lasting name.
  let status = 404
  t.mock.method(globalThis, 'fetch', async () => new Response(null, { status }))
  async function visit(): Promise<string | null> {
    const answer = requestSocialThumb('5', postLayout(), look)
    await settled()
    for (const { finish } of renders) finish(true)
    return answer
  }
  const first = await visit()
  assert.match(first ?? '', /^blob:/)
  assert.deepEqual([await visit(), renders.length], [first, 1])
  status = 200
  assert.match((await visit()) ?? '', /5\.jpg\?drawn=\d+$/)
})
