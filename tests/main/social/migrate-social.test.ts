/*
 * Checks how migrateSocial brings stored posts, folders and templates into their present form and
 * cleans up after a crash. Rows are written straight into the tables, since the stores would not
 * produce such old data, and the results are read back through the stores. The steps done once are
 * recorded in social_meta; migrateAnew erases those marks first, while a plain migrateSocial runs
 * as on a later start. The tests share one database.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand, getBrand } from '#main/brands/brand-store.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateSocial } from '#main/social/migrate-social.ts'
import { getSocialCreation, listSocialCreations } from '#main/social/social-creations.ts'
import { listSocialFolders } from '#main/social/social-folders.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { migrateBrandStores } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

after(openTestStudio().close)
migrateBrandStores()

function insertRow(table: string, row: Record<string, string | number | null>): void {
  const names = Object.keys(row)
  // The values are bound, but the table and column names become part of the statement, so they
  // have to be names written in this file.
  getDatabase()
    .prepare(`INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`)
    .run(...Object.values(row))
}

function insertPost(id: string, columns: Record<string, string | number | null> = {}): void {
  // The columns come last and can replace a default, as folder_id does for posts in a folder.
  insertRow('social_creations', { id, folder_id: '', created_at: 1, updated_at: 1, ...columns })
}

/** As an earlier version left the database: nothing is marked as done yet. */
function migrateAnew(): void {
  getDatabase().exec("DELETE FROM social_meta WHERE key <> 'enabled-formats'")
  migrateSocial()
}

function requirePost(id: string): SocialCreation {
  return getSocialCreation(id) ?? assert.fail(id)
}

/**
 * The radius is converted into a share of the shape's side: 0.05 / 0.5 = 0.1. On a 4:5 canvas, 0.5
 * of the width and 0.4 of the height are equally long, so this shape is a square.
 */
const rounded = { type: 'shape', radius: 0.05, frame: { x: 0, y: 0, w: 0.5, h: 0.4 } }
const radiusOf = (post: SocialCreation, format: string) => {
  const [layer] = post.layouts[format]?.layers ?? []
  return layer?.type === 'shape' ? layer.radius : null
}

test('posts of earlier versions are carried forward once', () => {
  const { id: brand } = createBrand({ name: 'Salt' })
  insertRow('social_formats', { id: 'custom-1', name: 'Wide', width: 1000, height: 500, created_at: 1 })
  // Of two folders for one brand the later one remains. The post in the first then has no folder,
  // and neither has the post without a brand that lay in the second.
  for (const [id, time] of [
    ['first', 1],
    ['second', 2],
  ] as const) {
    insertRow('social_folders', { id, name: id, brand_id: brand, created_at: time, updated_at: time })
  }
  const layouts = JSON.stringify({ 'custom-1': { layers: [rounded] } })
  insertPost('dissolved', { brand_id: brand, folder_id: 'first', layouts })
  insertPost('kept', { brand_id: brand, folder_id: 'second' })
  insertPost('astray', { folder_id: 'second' })
  const template = {
    name: 'Old',
    layers: [rounded],
    pool: ['a.png', ''],
    pendingSlots: [1],
    format: 'square',
  }
  // The unreadable template must not stop the migration. It yields no post, which is why one copy
  // is expected from two rows.
  for (const [id, content] of [
    ['old', JSON.stringify(template)],
    ['broken', '{'],
  ] as const) {
    const row = { id, brand_id: brand, template: content, created_at: 7, updated_at: 8 }
    insertRow('brand_social_templates', row)
  }

  migrateAnew()
  // The second pass would add another copy of the template if its mark were ignored.
  migrateSocial()

  assert.deepEqual(
    listSocialFolders().map(({ id }) => id),
    ['second'],
  )
  assert.deepEqual(
    ['dissolved', 'kept', 'astray'].map((id) => requirePost(id).folderId),
    [null, 'second', null],
  )
  const copies = listSocialCreations().filter(({ sourcePostId }) => sourcePostId)
  assert.equal(copies.length, 1)
  const [copy = assert.fail()] = copies
  // The square template becomes an approved post in portrait format, and keeps the creation time 7
  // of its row.
  assert.deepEqual(
    [copy.sourcePostId, copy.name, copy.approved, copy.formats, copy.createdAt],
    ['old', 'Old', true, ['portrait'], 7],
  )
  const { portrait } = copy.layouts
  // Slot 1 was still pending and nothing can fill it now, so the copy carries an error instead of
  // waiting for ever.
  assert.deepEqual([portrait?.id, portrait?.pendingError], [copy.id, 'This picture was never finished.'])
  assert.equal(getBrand(brand)?.socialFreeUsed, true)
})

test('the corners of old layouts keep their look, and are converted once', () => {
  insertPost('round', { layouts: JSON.stringify({ portrait: { layers: [rounded] } }) })
  migrateAnew()
  assert.equal(radiusOf(requirePost('round'), 'portrait'), 0.1)
  // Without the mark, this pass would divide again and make 0.1 / 0.5 = 0.2.
  migrateSocial()
  assert.equal(radiusOf(requirePost('round'), 'portrait'), 0.1)
})

test('after a crash, posts say what was lost', () => {
  const run = { kind: 'generate', format: 'portrait', startedAt: 1, error: null }
  const pending = { pool: ['a.png', ''], pendingSlots: [1] }
  const lost = 'Interrupted: the app was closed while this was running.'
  insertPost('written', {
    run: JSON.stringify(run),
    layouts: JSON.stringify({ portrait: pending, square: {} }),
  })
  insertPost('reviewed', { run: JSON.stringify({ ...run, kind: 'refine', format: null }) })
  insertPost('new', { run: JSON.stringify({ ...run, unasked: true }) })
  insertPost('failed', { run: JSON.stringify({ ...run, error: 'No credit.' }) })
  migrateSocial()
  // An undefined error means that the run itself is gone, as an unfinished one would give null.
  // The refinement without a format and the unasked run are dropped, and a run that had already
  // failed keeps its own error.
  assert.deepEqual(
    ['written', 'reviewed', 'new', 'failed'].map((id) => requirePost(id).run?.error),
    [lost, undefined, undefined, 'No credit.'],
  )
  const { layouts, updatedAt } = requirePost('written')
  // The error goes to the layout that was waiting for a picture, not to its finished neighbour.
  assert.deepEqual([layouts['portrait']?.pendingError, layouts['square']?.pendingError], [lost, undefined])
  // The repair leaves the time of the last change alone, so it doesn't pass for an edit.
  assert.equal(updatedAt, 1)
})
