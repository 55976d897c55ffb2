/*
 * Drives social posts, folders and formats through the bridge and the store functions, then
 * compares whole answers or reads the post back. The setup runs at import time and in order: the
 * studio opens, migrations run, then the bridge opens and two brands are created. All tests share
 * that state, so their order matters: the formats test ends with no custom formats and `square`
 * switched on, and the last test counts up from there.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { SocialFormatsAnswer } from '#bridge/social.ts'
import { createBrand } from '#main/brands/brand-store.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import {
  getSocialCreation,
  insertSocialCreation,
  updateSocialCreation,
  writeSocialCreationLayout,
} from '#main/social/social-creations.ts'
import { resolveSocialImportFormat } from '#main/social/social-formats.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { socialPost } from '../../support/social.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

// `openTestStudio()` runs right here, before the migrations; only its `close` waits until the
// tests are over.
after(openTestStudio().close)
runMigrations(migrateStores)
const { bridge } = openBridge()
const brandId = createBrand({ name: 'Salt' }).id
const otherBrandId = createBrand({ name: 'Rye' }).id

/**
 * Compared with strict `deepEqual`, so a refusal must match in wording and carry no extra fields.
 */
const refused = (error: string) => ({ ok: false, error })

async function addFolder(name: string, brand = brandId): Promise<string> {
  const answer = await bridge.socialSaveFolder({ name, brandId: brand })
  return answer.ok ? answer.folder.id : assert.fail(answer.error)
}

test('posts move between the folders of their brand, and stay when a folder goes', async () => {
  const folder = await addFolder(' Spring ')
  const foreign = await addFolder('Rye', otherBrandId)
  const [one, two] = [
    insertSocialCreation(socialPost({ brandId })).id,
    insertSocialCreation(socialPost({ brandId })).id,
  ]
  const stranger = insertSocialCreation(socialPost({ brandId: otherBrandId })).id
  // Reads the post again on each call. A missing post gives `undefined` and a post outside any
  // folder gives `null`, so the `null` checks below also prove that the post still exists.
  const folderOf = (id: string) => getSocialCreation(id)?.folderId

  // A repeated id is accepted and does not make the move fail.
  assert.deepEqual(await bridge.socialMove({ ids: [one, one, two], folderId: folder }), { ok: true })
  assert.deepEqual([folderOf(one), folderOf(two)], [folder, folder])
  const otherBrand = refused('That folder belongs to another brand.')
  // One post of another brand is enough to refuse the request; the check on `stranger` below
  // confirms it was not moved.
  assert.deepEqual(await bridge.socialMove({ ids: [one, stranger], folderId: folder }), otherBrand)
  assert.deepEqual(await bridge.socialMove({ ids: [one], folderId: foreign }), otherBrand)
  assert.deepEqual(await bridge.socialMove({ ids: [] }), refused('Invalid request.'))
  assert.deepEqual(await bridge.socialMove({ ids: [one, 'gone'] }), refused('Post not found.'))
  assert.deepEqual(await bridge.socialMove({ ids: [one], folderId: 'gone' }), refused('Folder not found.'))
  assert.equal(folderOf(stranger), null)

  // A rename passes only the folder id, without a brand. The 100 characters are cut to 80 rather
  // than refused, and a refusal would yield `false` and fail the comparison.
  const renamed = await bridge.socialSaveFolder({ id: folder, name: 'x'.repeat(100) })
  assert.equal(renamed.ok && renamed.folder.name.length, 80)
  assert.deepEqual(await bridge.socialSaveFolder({ id: folder, name: ' ' }), refused('Name the folder.'))
  assert.deepEqual(
    await bridge.socialSaveFolder({ name: 'Spring', brandId: 'gone' }),
    refused('Brand not found.'),
  )
  assert.deepEqual(await bridge.socialDeleteFolder(folder), { ok: true })
  assert.deepEqual(await bridge.socialDeleteFolder(folder), refused('Folder not found.'))
  assert.deepEqual([folderOf(one), folderOf(two)], [null, null])
})

test('a copy gives up the pictures that are still being drawn, and a busy post is left alone', async () => {
  const waiting = { pool: ['a.png', '', 'b.png'], pendingSlots: [1] }
  const layouts = { portrait: sanitizeSocialTemplate(waiting, '', false) }
  const post = insertSocialCreation(
    socialPost({ brandId, name: 'Spring', formats: ['portrait', 'pin'], layouts }),
  )
  const copied = await bridge.socialDuplicate({ id: post.id, name: ' ' })
  const copy = copied.ok ? copied.creation : assert.fail(copied.error)
  // A blank name falls back to the name of the source post. `pin` is listed on the source but has
  // no layout, and the copy does not list it.
  assert.deepEqual([copy.name, copy.formats, copy.approved], ['Spring', ['portrait'], post.approved])
  const { portrait } = copy.layouts
  // The layout carries the id of the copy, not of the source, and the pool keeps its three entries
  // in order although slot 1 was pending.
  assert.deepEqual([portrait?.id, portrait?.pool], [copy.id, waiting.pool])
  assert.equal(portrait?.pendingError, 'This picture was never finished.')

  // A run whose `error` is null counts as still going, which blocks both copying and deleting.
  const run = { kind: 'refine', format: 'portrait', startedAt: 1, error: null } as const
  updateSocialCreation(post.id, { run })
  const busy = refused('This post is still being worked on.')
  assert.deepEqual(await bridge.socialDuplicate({ id: post.id, name: '' }), busy)
  assert.deepEqual(await bridge.socialDeleteCreation(post.id), busy)
  // The same run with an error set no longer holds the post, so the deletion goes through.
  updateSocialCreation(post.id, { run: { ...run, error: 'No credit.' } })
  assert.deepEqual(await bridge.socialDeleteCreation(post.id), { ok: true })
  assert.deepEqual(await bridge.socialGetCreation(post.id), refused('Post not found.'))
})

test('a change of a part of a layout starts from what is stored, and keeps the places in the pool', () => {
  const { id, updatedAt } = insertSocialCreation(socialPost({ brandId, layouts: {} }))
  writeSocialCreationLayout(id, 'square', sanitizeSocialTemplate({ name: 'Edited' }, '', false))
  // The function form receives the stored layout. Spreading it is what carries `Edited` over from
  // the first write while only the pool is replaced.
  const landed = writeSocialCreationLayout(id, 'square', (stored) => ({
    ...(stored as SocialCreation['layouts'][string]),
    pool: ['', 'b.png'],
  }))
  const { square } = landed?.layouts ?? {}
  // Neither input sets `format`; the stored layout still reads `square`, the key it was written
  // under.
  assert.deepEqual([square?.name, square?.format, square?.pool], ['Edited', 'square', ['', 'b.png']])
  // An updater that returns null changes nothing: the answer equals the earlier one, `updatedAt`
  // included. An unknown id gives null instead.
  assert.deepEqual(
    writeSocialCreationLayout(id, 'square', () => null),
    landed,
  )
  assert.equal(
    writeSocialCreationLayout('gone', 'square', () => null),
    null,
  )
  // Equality is allowed because both writes can fall on the same clock tick.
  assert.ok((landed?.updatedAt ?? 0) >= updatedAt)
})

test('what a post cannot use of its row reads as nothing', () => {
  const { id } = insertSocialCreation(socialPost({ brandId }))
  // Plain SQL bypasses the store functions, so the row can hold values such as the broken JSON
  // `{`.
  getDatabase()
    .prepare("UPDATE social_creations SET formats = '[]', layouts = ?, look = ?, run = '{' WHERE id = ?")
    .run(JSON.stringify({ cinema: {}, square: null }), JSON.stringify({ colors: ['x'] }), id)
  const post = getSocialCreation(id) ?? assert.fail()
  // An empty format list reads as `portrait`, the `cinema` key is dropped, and `square` survives
  // even though its stored layout is null.
  assert.deepEqual(
    [post.formats, Object.keys(post.layouts), post.look, post.run],
    [['portrait'], ['square'], null, null],
  )
  // Rules out fallback values that differ per read, such as a fresh id or time.
  assert.deepEqual(getSocialCreation(id), post, 'it reads the same each time')
})

/**
 * Also serves as a check: a call wrapped in it fails the test when refused, even if the config is
 * ignored.
 */
const configOf = (answer: SocialFormatsAnswer) => (answer.ok ? answer.config : assert.fail(answer.error))

test('the user makes formats within bounds, and one always stays on', async () => {
  const add = (name: string, width: number, height: number) =>
    bridge.socialAddCustomFormat({ name, width, height })
  const sides = refused('Width and height must be between 50 and 4000 px.')
  assert.deepEqual(await add(' ', 100, 100), refused('Name the format.'))
  // 49 and 4001 lie just outside the bounds. NaN needs its own case because every `<` or `>`
  // comparison with it is false.
  assert.deepEqual(
    [await add('a', 49, 100), await add('a', 100, 4001), await add('a', NaN, 100)],
    [sides, sides, sides],
  )
  // 1001 / 100 is 10.01 and is refused; the next call uses 1000 / 100, exactly 10, and passes.
  assert.deepEqual(await add('a', 100, 1001), refused('The ratio cannot exceed 10:1.'))

  const { enabled, custom } = configOf(await add('x'.repeat(50), 100, 1000))
  // The default is evaluated only when the list is empty, so it fails the test there and otherwise
  // narrows the type.
  const [format = assert.fail()] = custom
  assert.equal(format.name.length, 40)
  assert.deepEqual(enabled, ['portrait', 'vertical', 'square', 'landscape', format.id])
  const post = insertSocialCreation(socialPost({ brandId, formats: [format.id] }))

  // Leaves the custom format as the only one on, so neither deleting it nor switching it off is
  // allowed until `square` returns.
  for (const id of ['vertical', 'square', 'landscape', 'portrait']) {
    await bridge.socialSetFormatEnabled({ id, enabled: false })
  }
  const lastOne = refused('Keep at least one format on.')
  assert.deepEqual(await bridge.socialDeleteCustomFormat(format.id), lastOne)
  assert.deepEqual(await bridge.socialSetFormatEnabled({ id: format.id, enabled: false }), lastOne)
  await bridge.socialSetFormatEnabled({ id: 'square', enabled: true })
  assert.deepEqual(configOf(await bridge.socialDeleteCustomFormat(format.id)).enabled, ['square'])
  assert.deepEqual(await bridge.socialDeleteCustomFormat(format.id), refused('Format not found.'))
  // A built-in id is refused as invalid, while a custom id that is already deleted is reported as
  // not found.
  assert.deepEqual(await bridge.socialDeleteCustomFormat('square'), refused('Invalid id.'))
  const enableAgain = await bridge.socialSetFormatEnabled({ id: format.id, enabled: true })
  assert.deepEqual(enableAgain, refused('Invalid request.'))
  assert.deepEqual(getSocialCreation(post.id)?.formats, [format.id], 'posts keep a deleted format')
  assert.equal(resolveSocialImportFormat(format), format.id)
})

test('deleted formats make room for new ones', async () => {
  const add = (index: number) =>
    bridge.socialAddCustomFormat({ name: `${index}`, width: 200 + index, height: 200 })
  // Indexes 0 to 23 give widths 200 to 223 at height 200, all within the size and ratio bounds, so
  // only the count can refuse the 25th.
  for (let index = 0; index < 24; index++) configOf(await add(index))
  const full = refused('You can have at most 24 custom formats. Delete one before adding another.')
  assert.deepEqual(await add(24), full)
  const { custom } = configOf(await bridge.socialFormats())
  configOf(await bridge.socialDeleteCustomFormat(custom.at(-1)?.id ?? ''))
  configOf(await add(24))
})
