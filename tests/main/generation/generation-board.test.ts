/*
 * Exercises the generation board and log against a real database in a temporary studio, with rows
 * inserted directly instead of being generated. The tables are created once at load, before the
 * first test touches them, and each test starts from an empty generated_images table. Changes
 * reach the tests along two ways: through the functions that read records back, and through the
 * broadcast target, whose payloads gather in one shared list. The cases cover what the board
 * shows, how it pages, how images are found by brand or reference, the log, removal and lost
 * files.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import {
  deleteGeneratedImage,
  listBrandImageFileNames,
  listGeneratedImages,
  listImageFileNamesReferencing,
  markGenerationClientTimeout,
  markGenerationFileDeletedByFileName,
} from '#main/generation/generation-board.ts'
import { listGenerationLog } from '#main/generation/generation-log.ts'
import {
  getGeneratedImage,
  migrateGeneratedImages,
  runningLocalJobs,
} from '#main/generation/generation-records.ts'
import { isFavorite, migrateFavorites, setFavorite } from '#main/media/favorites.ts'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { insertRow } from '../../support/generated-images.ts'
import { until } from '../../support/until.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
for (const migrate of [migrateAppSettings, migrateGeneratedImages, migrateFavorites, migrateMediaTags])
  migrate()
const settled: unknown[] = []
// The comma expression records the payload and still returns an empty array. The channel is
// ignored, so a broadcast on another channel would also show up in the assertions about this list.
setBroadcastTarget((_channel, payload) => (settled.push(payload), []))
after(() => studio.close())
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  settled.length = 0
})

const DAY_MS = 24 * 60 * 60_000
/**
 * Joins the ids of a page in the order they were returned, so one string comparison checks both
 * the selection and the order.
 */
const ids = (page: { images: { id: string }[] }) => page.images.map(({ id }) => id).join(' ')

test('the board shows results and the failures of this run, not the work of other screens', () => {
  // One second ahead, so that a failure stamped with it counts as belonging to this run however
  // quickly the test starts. The other failure lies a full day earlier and must be hidden.
  const now = Date.now() + 1_000
  const rows: Record<string, Record<string, string | number>> = {
    working: {},
    done: { status: 'completed' },
    'failed-now': { status: 'failed', updated_at: now },
    'failed-before': { status: 'failed', updated_at: now - DAY_MS },
    open: { status: 'unsettled' },
    removed: { status: 'dismissed' },
    text: { kind: 'enrichment' },
    'cutout-elsewhere': { recipe_id: 'bundled-cutout' },
    'cutout-here': { recipe_id: 'bundled-cutout-board' },
    character: { task_key: 'character-maker' },
    logo: { telemetry_source: 'brand_logo' },
  }
  // The index becomes the creation time, which fixes the order: the expected string runs from the
  // oldest row to the newest.
  Object.entries(rows).forEach(([id, columns], index) => insertRow(id, { created_at: index, ...columns }))
  assert.equal(ids(listGeneratedImages()), 'working done failed-now cutout-here')
})

test('pages follow each other without gap or repeat, also within one moment', () => {
  // Rows a and b share moment 1, and c to g share moment 2, so page borders fall inside a group
  // with equal times and the id has to break the tie.
  for (const id of 'abcdefg') insertRow(id, { created_at: id < 'c' ? 1 : 2 })
  const seen: string[] = []
  let page = listGeneratedImages({ limit: 3 })
  while (true) {
    // Paging runs backwards in time, so each page goes in front. The first is e f g, the cursor
    // (2, e) then gives b c d, and the cursor (1, b) leaves only a.
    seen.unshift(ids(page))
    const [oldest] = page.images
    if (!page.hasMore || !oldest) break
    page = listGeneratedImages({ limit: 3, beforeCreatedAt: oldest.createdAt, beforeId: oldest.id })
  }
  assert.deepEqual(seen, ['a', 'b c d', 'e f g'])
  // A limit of zero is raised to one instead of giving an empty page.
  assert.equal(listGeneratedImages({ limit: 0 }).images.length, 1)
})

test('images are found by the brand and by the references they were made with', () => {
  const image = (id: string, columns: Record<string, string>) =>
    insertRow(id, { status: 'completed', file_name: `${id}.png`, ...columns })
  // The names b_1 and bx1 differ only where SQL LIKE treats the underscore as a wildcard, so a
  // pattern that did not escape it would return image b as well.
  image('a', { brand_ids: '["b_1"]', reference_file_names: '["ref_1.png"]' })
  image('b', { brand_ids: '["bx1"]', reference_file_names: '["refx1.png","a \\"b\\".png"]' })
  // This row carries the right brand but is a brand logo itself, and it must not appear among the
  // brand's images. Row d adds a brand column that is not JSON, which must not break the search,
  // and a deleted status, which hides it.
  image('brand-logo-c', { brand_ids: '["b_1"]' })
  image('d', { brand_ids: 'no list', reference_file_names: '["ref_1.png"]', status: 'deleted' })
  assert.deepEqual(listBrandImageFileNames('b_1'), ['a.png'])
  assert.deepEqual(listImageFileNamesReferencing(['ref_1.png', '']), ['a.png'])
  // The quotes are stored escaped inside the JSON column, so a plain text comparison with the name
  // as given would miss it.
  assert.deepEqual(listImageFileNamesReferencing(['a "b".png']), ['b.png'])
  assert.deepEqual(listImageFileNamesReferencing([]), [])
})

test('the log pages through the last ninety days, and knows every model ever used', () => {
  const now = Date.now()
  // Each row is one millisecond older than the one before, so row-0 is the newest and row-59 the
  // oldest.
  for (let index = 0; index < 60; index += 1) insertRow(`row-${index}`, { created_at: now - index })
  insertRow('tagging', { task_key: 'library-tags' })
  insertRow('old', { model_id: 'old/model', created_at: now - 91 * DAY_MS })
  insertRow('other', { model_id: 'c/d', status: 'odd' })
  const first = listGenerationLog(1)
  // The total is the 60 numbered rows plus the row named other. The tagging row and the one from
  // 91 days ago are left out, although the model of the latter stays in the list of models.
  assert.deepEqual([first.entries.length, first.total], [50, 61])
  assert.deepEqual(first.models, ['a/b', 'c/d', 'old/model'])
  assert.equal(listGenerationLog(2).entries.at(-1)?.id, 'row-59')
  // A page number that is not a number falls back to the first page, and the unknown status odd is
  // read as failed.
  const [only] = listGenerationLog(NaN, 'c/d').entries
  assert.deepEqual([only?.id, only?.status, only?.attempt], ['other', 'failed', 1])
})

test('removing a result takes its file, favourite and thumbnail along, and only once', async () => {
  const image = await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  await writeGeneratedMediaFile('gen-1.png', image)
  setFavorite('gen-1.png', true)
  insertRow('done', { status: 'completed', file_name: 'gen-1.png' })
  insertRow('working')
  assert.deepEqual(deleteGeneratedImage('done'), { ok: true })
  assert.deepEqual(settled, [{ id: 'done', status: 'dismissed' }])
  // The call answers before the favourite is gone, so the test polls for that and looks for the
  // file only afterwards.
  await until(() => !isFavorite('gen-1.png'))
  assert.equal(await mediaFileExists('gen-1.png'), false)
  // The row of a removed image survives as dismissed, which is how a second removal gets a
  // different answer from an id that never existed.
  const refusals = ['done', 'working', 'nobody'].map((id) => deleteGeneratedImage(id))
  assert.deepEqual(
    refusals.map((answer) => (answer.ok ? '' : answer.error)),
    ['Already removed.', 'Cannot delete while generation is in progress.', 'Image not found.'],
  )
})

test('a deleted file and a wait given up show in the records that they concern', () => {
  insertRow('a', { status: 'completed', file_name: 'x.png' })
  insertRow('b', { status: 'completed', file_name: 'x.png' })
  insertRow('late')
  insertRow('local', { model_id: 'local/x' })
  runningLocalJobs.add('local')
  markGenerationFileDeletedByFileName('x.png')
  // Two records share the file, so the first call broadcasts twice. The repeat finds nothing left
  // to change, and the count stays at two instead of four.
  markGenerationFileDeletedByFileName('x.png')
  assert.equal(settled.length, 2)
  assert.equal(markGenerationClientTimeout('late')?.status, 'failed')
  // A local job that is still listed as running is not failed by an impatient interface, unlike
  // the paid call above.
  assert.equal(markGenerationClientTimeout('local')?.status, 'processing')
  assert.equal(markGenerationClientTimeout('nobody'), null)
  assert.equal(getGeneratedImage('a')?.status, 'deleted')
})
