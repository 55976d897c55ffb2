/*
 * Fills a media folder with 20,000 tiny files, with tags, favourites and database rows, and times
 * the listing of one page of 200 against reading the status of every file. The listing may take
 * 1.5 times as long.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { inTransaction } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { listMediaFiles } from '#main/library/media-listing.ts'
import { migrateFavorites, setFavorite } from '#main/media/favorites.ts'
import { MEDIA_STAT_CONCURRENCY } from '#main/media/file-statuses.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { insertRow } from '../support/generated-images.ts'
import { openTestStudio } from '../support/studio.ts'
import { ratioOfTimes, report } from './limits.ts'

const FILES = 20_000
const studio = openTestStudio()
for (const migrate of [migrateAppSettings, migrateGeneratedImages, migrateMediaTags, migrateFavorites])
  migrate()
const folder = getMediaDirectory()
mkdirSync(folder)
// One transaction around all the rows, as a commit for each would make the filling far slower.
inTransaction(fillLibrary)

const ratio = await ratioOfTimes(15, () => listMediaFiles({ page: 1, pageSize: 200 }), readStatuses)
report('a page out of 20,000 files against a bare read of their statuses', ratio, 1.5)
studio.close()

function fillLibrary(): void {
  for (let index = 0; index < FILES; index += 1) {
    // Both lists turn with the same remainder, so a prefix keeps its extension: 4 gives gen-4.png,
    // 5 gives ref-5.jpg.
    const name = `${['gen', 'ref', 'cutout', 'edit'][index % 4]}-${index}.${['png', 'jpg', 'webp', 'svg'][index % 4]}`
    writeFileSync(join(folder, name), 'x')
    writeMediaTags(name, { colors: ['red', 'white'], subjects: ['object', 'food'], medium: 'photo' })
    // Only the gen files get a row, and every second one of those has brands: gen-8.png does,
    // gen-4.png has null.
    if (index % 4 === 0) {
      insertRow(name, { file_name: name, brand_ids: index % 8 === 0 ? '["b1","b2"]' : null })
    }
    if (index % 50 === 0) setFavorite(name, true)
  }
}

async function readStatuses(): Promise<void> {
  // One iterator shared by all the workers, so each entry is read once. With the array itself,
  // every worker would go through all the files.
  const entries = (await readdir(folder, { withFileTypes: true })).values()
  await Promise.all(
    Array.from({ length: MEDIA_STAT_CONCURRENCY }, async () => {
      for (const entry of entries) await lstat(join(folder, entry.name))
    }),
  )
}
