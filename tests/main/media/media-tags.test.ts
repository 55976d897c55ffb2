import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import {
  isFavorite,
  listFavoriteFileNames,
  migrateFavorites,
  pruneFavorites,
  setFavorite,
} from '#main/media/favorites.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { deleteMediaTags, migrateMediaTags, readMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(() => {
  migrateAppSettings()
  migrateMediaTags()
  migrateFavorites()
})
after(() => studio.close())

test('tags come back as written, unreadable ones as untagged', () => {
  writeMediaTags('a.png', { colors: ['red'], subjects: null, medium: null })
  writeMediaTags('a.png', { colors: ['blue', 'white'], subjects: [], medium: 'graphic' })
  writeMediaTags('old.png', { colors: [], subjects: ['man'], medium: null })
  writeMediaTags('odd.png', { colors: ['red'], subjects: ['man'], medium: null })
  writeMediaTags('gone.png', { colors: ['red'], subjects: ['man'], medium: null })
  deleteMediaTags('gone.png')
  getDatabase().exec(
    `UPDATE media_tags SET version = 2 WHERE file_name = 'old.png';
     UPDATE media_tags SET colors = '{', subjects = 'x', medium = 'fresco' WHERE file_name = 'odd.png'`,
  )
  assert.deepEqual(
    [...readMediaTags()],
    [
      ['a.png', { colors: ['blue', 'white'], subjects: [], medium: 'graphic' }],
      ['odd.png', { colors: [], subjects: null, medium: null }],
    ],
  )
})

test('a favourite is given up when its file leaves the folder, not when the folder changes', () => {
  const names = ['kept.png', 'moved.png', 'late.png', 'deleted.png']
  for (const name of names) setFavorite(name, true)
  setFavorite('kept.png', true)
  assert.deepEqual(listFavoriteFileNames(), names.toReversed(), 'marking again keeps the place')

  pruneFavorites(getMediaDirectory(), (name) => name !== 'deleted.png')
  assert.equal(isFavorite('deleted.png'), false)

  pruneFavorites('/another/folder', (name) => name === 'moved.png')
  assert.deepEqual(listFavoriteFileNames(), ['late.png', 'moved.png', 'kept.png'])

  pruneFavorites('/another/folder', () => false)
  assert.deepEqual(listFavoriteFileNames(), ['late.png', 'kept.png'], 'the moved file is now gone from here')
})
