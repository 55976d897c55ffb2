/*
 * Saves, renames, deletes and looks up grade presets in a database of its own. The tests build on
 * each other: presets saved by the first are still there in the later ones, so their order
 * matters. Names are compared without regard to the case of A to Z, and values are brought into
 * range when they are saved.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { statement } from '#main/core/database/database.ts'
import {
  deleteGradePreset,
  gradePresetStart,
  listGradePresets,
  migrateGradePresets,
  renameGradePreset,
  saveGradePreset,
} from '#main/photo-edit/grade/grade-presets.ts'
import { gradePresetParams, isSamePresetName } from '#shared/photo-edit/grade-presets.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateGradePresets()

const names = () => listGradePresets().map(({ name }) => name)

test('saving a name in other letter case replaces the preset, as the form has announced', () => {
  const first = saveGradePreset({ name: ' warm film ', params: { contrast: 10 } })
  // The spaces around the first name were cut off, so both names are the same preset and its id
  // stays. 500 is limited to 100, 12.4 is rounded to 12, and the unknown key is dropped.
  const second = saveGradePreset({ name: 'Warm Film', params: { contrast: 500, redHue: 12.4, other: 1 } })
  assert.equal(second.id, first.id)
  assert.deepEqual(second.params, gradePresetParams({ contrast: 100, redHue: 12 }))
  assert.deepEqual(names(), ['Warm Film'])

  // Only the letters A to Z have two forms, for the form and for the database.
  saveGradePreset({ name: 'Żar', params: {} })
  assert.equal(isSamePresetName('Żar', 'żar'), false)
  saveGradePreset({ name: 'żar', params: {} })
  assert.equal(names().length, 3)
})

test('a preset keeps its values under a new name, but takes none from another', () => {
  const { id } = saveGradePreset({ name: 'apple', params: { tint: 7 } })
  // The name differs from its own old one only in case, which must not count as a clash with
  // itself.
  const renamed = renameGradePreset({ id, name: 'Apple' })
  assert.deepEqual([renamed.name, renamed.params['tint']], ['Apple', 7])
  assert.throws(() => renameGradePreset({ id, name: 'WARM FILM' }), /Another preset already has this name/)
  assert.throws(() => renameGradePreset({ id, name: 'x'.repeat(61) }), /1 to 60 characters/)
  assert.equal(names()[0], 'Apple')

  deleteGradePreset(id)
  assert.ok(!names().includes('Apple'))
  // Deleting a preset that is already gone passes quietly; only an id that can't be one throws.
  deleteGradePreset(id)
  assert.throws(() => deleteGradePreset('abc'), /Unknown preset/)
})

test('an agent starts from a preset by its name', () => {
  // An empty name means no preset and gives no values, while blanks count as a name and fail the
  // check of its length.
  assert.deepEqual(gradePresetStart(''), {})
  assert.equal(gradePresetStart('warm film')['contrast'], 100)
  assert.throws(() => gradePresetStart('  '), /1 to 60 characters/)
  assert.throws(() => gradePresetStart(' Cold '), {
    message: 'No grade preset is called "Cold". list_grade_presets shows the saved ones.',
  })
})

test('200 presets are enough, and damaged values are those of an untouched photo', () => {
  // Starts at 3, the presets left by the tests above, and ends with 'No. 199' as the 200th.
  for (let count = names().length; count < 200; count += 1)
    saveGradePreset({ name: `No. ${count}`, params: {} })
  assert.throws(() => saveGradePreset({ name: 'One more', params: {} }), /up to 200 presets/)
  // A lone brace can't be parsed as JSON, so reading falls back to the values of an untouched
  // photo.
  statement("UPDATE grade_presets SET params = '{' WHERE name = 'Warm Film'").run()
  assert.deepEqual(gradePresetStart('Warm Film'), gradePresetParams({}))
  // Replacing works even when the list is full, because it adds no row.
  assert.equal(saveGradePreset({ name: 'no. 199', params: {} }).name, 'no. 199')
})
