/*
 * Writes tags to the test studio's database, damages some rows by SQL and checks what reading
 * makes of them.
 */
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { deleteMediaTags, migrateMediaTags, readMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(migrateMediaTags)
after(() => studio.close())

test('tags come back as written, unreadable ones as untagged', () => {
  writeMediaTags('a.png', { colors: ['red'], subjects: null, medium: null })
  // The second write replaces the whole row and merges nothing. Its empty list of subjects must
  // come back as a list, distinct from null.
  writeMediaTags('a.png', { colors: ['blue', 'white'], subjects: [], medium: 'graphic' })
  writeMediaTags('old.png', { colors: [], subjects: ['man'], medium: null })
  writeMediaTags('odd.png', { colors: ['red'], subjects: ['man'], medium: null })
  writeMediaTags('gone.png', { colors: ['red'], subjects: ['man'], medium: null })
  deleteMediaTags('gone.png')
  // A row with another version vanishes from the result, so its picture counts as untagged. A row
  // with broken values stays, and each value falls back by itself: colours to an empty list,
  // subjects and medium to null.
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
