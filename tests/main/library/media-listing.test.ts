/*
 * Runs listMediaFiles against the media folder and database of a test studio and checks which
 * files come back, in what order, on which page and with which counts. The tables are made once,
 * and before each test three of them and the folder are emptied. addFiles gives every file a later
 * modification time than the one before, so the order of its arguments decides which file counts
 * as newest. The tests then ask through list, or through names where file names are enough.
 */
import assert from 'node:assert/strict'
import { mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import type { MediaListPayload } from '#bridge/media.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { listMediaFiles } from '#main/library/media-listing.ts'
import { migrateFavorites, setFavorite } from '#main/media/favorites.ts'
import { getMediaDirectory, setMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { insertRow } from '../../support/generated-images.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(() => {
  migrateAppSettings()
  migrateMediaTags()
  migrateFavorites()
  migrateGeneratedImages()
})
beforeEach(() => {
  getDatabase().exec('DELETE FROM media_tags; DELETE FROM favorites; DELETE FROM generated_images')
  rmSync(getMediaDirectory(), { recursive: true, force: true })
  mkdirSync(getMediaDirectory(), { recursive: true })
})
after(() => studio.close())

test('the library shows the media files of the folder, the newest first', async () => {
  addFiles('old.png', 'new.JPG', 'logo.svg')
  addFiles(
    'photo-edit-internal-1.png',
    'character-face-1.png',
    'brand-pattern-v1.png',
    '.hidden.png',
    'a.txt',
  )
  // An empty file counts as one still being written and is left out. The folder and the link below
  // have an image's extension and are left out all the same.
  writeFileSync(inFolder('being-written.png'), '')
  mkdirSync(inFolder('folder.png'))
  symlinkSync(inFolder('old.png'), inFolder('link.png'))

  assert.deepEqual(await names(), ['logo.svg', 'new.JPG', 'old.png'])
  // The prefix is given with a leading space and still finds old.png, so spaces around it don't
  // count.
  assert.deepEqual(await names({ rasterOnly: true, namePrefix: ' old' }), ['old.png'])
  assert.deepEqual(await names({ rasterOnly: true }), ['new.JPG', 'old.png'])
})

test('pages stay within the list', async () => {
  addFiles(...Array.from({ length: 250 }, (_, index) => `${index}.png`))
  // With 250 files, no payload at all gives everything on one page, while an empty one gives pages
  // of 200. Page 5 of 100 falls back to page 3, the last, with 50 files; page -2 becomes 1. A page
  // size of 500 is cut to 200, and 0 is taken as 200, which leaves 50 files for page 2.
  const cases: [MediaListPayload | undefined, object][] = [
    [undefined, { page: 1, pageSize: 250, count: 250, hasMore: false }],
    [{}, { page: 1, pageSize: 200, count: 200, hasMore: true }],
    [
      { page: 5, pageSize: 100 },
      { page: 3, pageSize: 100, count: 50, hasMore: false },
    ],
    [
      { page: -2, pageSize: 500 },
      { page: 1, pageSize: 200, count: 200, hasMore: true },
    ],
    [
      { page: 2, pageSize: 0 },
      { page: 2, pageSize: 200, count: 50, hasMore: false },
    ],
  ]
  for (const [payload, expected] of cases) {
    const { files, page, pageSize, hasMore, total } = await list(payload)
    assert.deepEqual({ page, pageSize, count: files.length, hasMore }, expected)
    assert.equal(total, 250)
  }
})

test('a search looks at names and at what the user typed', async () => {
  addFiles('e\u0301te\u0301-1.png', 'gen-1.png', 'gen-2.png', 'gen-3.png')
  insertRow('1', { file_name: 'gen-1.png', prompt: 'Un Été à la mer' })
  insertRow('2', { file_name: 'gen-2.png', prompt: 'été, composed by a recipe', recipe_id: 'r' })
  insertRow('3', { file_name: 'gen-3.png', prompt: 'composed', recipe_id: 'r', user_prompt: 'notre ÉTÉ' })
  // The first file name spells its accents as separate characters, yet the composed, upper-case
  // search finds it. gen-2.png is missing because a recipe wrote its prompt and no user_prompt is
  // stored; gen-3.png matches by its user_prompt.
  assert.deepEqual(await names({ search: ' ÉTÉ ' }), ['gen-3.png', 'gen-1.png', 'e\u0301te\u0301-1.png'])
  assert.equal((await list({ search: 'ét' })).total, 4, 'two letters are no search')
})

test('tags filter the list, files without them are offered for tagging', async () => {
  addFiles('a.png', 'b.png', 'c.png', 'other.png')
  writeMediaTags('a.png', { colors: ['red'], subjects: ['man'], medium: 'photo' })
  writeMediaTags('b.png', { colors: ['red'], subjects: null, medium: null })
  writeFileSync(inFolder('being-written.png'), '')
  const { files, untaggedTotal, untaggedNext } = await list({
    rasterOnly: true,
    tagFilter: { colors: ['red'], subjects: ['man'] },
  })
  assert.deepEqual(
    files.map(({ name, tags }) => [name, tags]),
    [['a.png', { colors: ['red'], subjects: ['man'], medium: 'photo' }]],
  )
  // The untagged files are counted apart from the tag filter. b.png is among them because its
  // subjects and medium are null, and the empty file isn't.
  assert.deepEqual([untaggedTotal, untaggedNext.toSorted()], [3, ['b.png', 'c.png', 'other.png']])
})

test('the files of a brand come first', async () => {
  // No migration above makes this table, and beforeEach doesn't empty it, so the test creates and
  // drops it itself.
  getDatabase().exec(
    `CREATE TABLE brands (id TEXT, reference_file_names TEXT, mood_images TEXT, logo_file_name TEXT,
       logo_svg_file_name TEXT);
     INSERT INTO brands VALUES ('b1', '["ref.png"]', '[{"fileName":"mood.png"}]', 'logo.png', NULL)`,
  )
  addFiles('ref.png', 'mood.png', 'logo.png', 'made.png', 'newer.png')
  insertRow('1', { file_name: 'made.png', brand_ids: '["b2","b1"]' })
  const { files } = await list({ prioritizeBrandId: 'b1' })
  // made.png belongs to the brand through its row, the other three through the brand's own lists.
  // Within the brand the newest comes first, and newer.png stands last although it is the newest
  // of all.
  assert.deepEqual(
    files.map(({ name, brandIds }) => [name, ...brandIds]),
    [['made.png', 'b2', 'b1'], ['logo.png', 'b1'], ['mood.png', 'b1'], ['ref.png', 'b1'], ['newer.png']],
  )
  getDatabase().exec('DROP TABLE brands')
})

test('favourites keep their order, and their stars while their files are away', async () => {
  addFiles('a.png', 'b.png', 'c.png')
  for (const name of ['b.png', 'away.png', 'a.png', 'b.png']) setFavorite(name, true)
  // The order runs from the last star to the first, and starring b.png twice neither repeats nor
  // moves it. away.png has a star but no file yet, so it is skipped.
  assert.deepEqual(await names({ favoritesOnly: true }), ['a.png', 'b.png'])
  addFiles('away.png')
  assert.deepEqual(await names({ favoritesOnly: true }), ['a.png', 'away.png', 'b.png'])

  setMediaDirectory(join(studio.userData, 'second'))
  assert.deepEqual(await names({ favoritesOnly: true }), [])
  setMediaDirectory('')
  assert.deepEqual(await names({ favoritesOnly: true }), ['a.png', 'away.png', 'b.png'])
})

async function list(payload?: MediaListPayload) {
  const result = await listMediaFiles(payload)
  assert.ok(result.ok, JSON.stringify(result))
  return result
}

async function names(payload?: MediaListPayload): Promise<string[]> {
  return (await list(payload)).files.map((file) => file.name)
}

/**
 * Counts in seconds, as utimesSync does, and goes on across tests. Files written within the same
 * moment would otherwise have no certain order.
 */
let clock = 1000
function addFiles(...fileNames: string[]): void {
  for (const name of fileNames) {
    writeFileSync(inFolder(name), 'x')
    clock += 1
    utimesSync(inFolder(name), clock, clock)
  }
}

function inFolder(name: string): string {
  return join(getMediaDirectory(), name)
}
