/*
 * Checks how long unsent input is kept: entries are stored by place and subject, overwritten by
 * later ones and removed with the record their subject names. Some removals happen in the deletion
 * itself, others wait until the migrations run again, as they do at a start. The tests share one
 * studio and run in order, so entries left by an earlier test show up in the lists of later ones.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand, deleteBrand } from '#main/brands/brand-store.ts'
import { createOrchestration, updateOrchestration } from '#main/canvas/orchestrations.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { keepUnsent, listUnsent } from '#main/core/database/unsent.ts'
import { deleteGradePreset, saveGradePreset } from '#main/photo-edit/grade/grade-presets.ts'
import {
  deletePhotoEditHistory,
  finishPhotoEditVersion,
  openPhotoEditHistory,
  reservePhotoEditVersion,
} from '#main/photo-edit/photo-edit-store.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { socialPost } from '../../../support/social.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
runMigrations(migrateStores)

const subjects = () => listUnsent().map(({ subject }) => subject)
const keep = (...names: string[]) =>
  keepUnsent(names.map((subject) => ({ place: 'words', subject, value: '"typed"' })))

test('what was begun is kept as it was last, until it is sent', async () => {
  await keep('', 'other')
  // The same place and subject replaces the earlier value, and null removes the entry.
  await keepUnsent([
    { place: 'words', subject: '', value: '"typed on"' },
    { place: 'words', subject: 'other', value: null },
  ])
  assert.deepEqual(listUnsent(), [{ place: 'words', subject: '', value: '"typed on"' }])
  // A value has to be text or null, so a number rejects the call.
  await assert.rejects(keepUnsent([{ place: 'words', subject: 'other', value: 3 }]))
})

test('what was begun for a record goes with it, however that is deleted', async () => {
  const brand = createBrand({ name: 'Fern' })
  const other = createBrand({ name: 'Moss' })
  const post = socialPost({ brandId: brand.id })
  insertSocialCreation(post)
  const photo = openPhotoEditHistory('photo.png')
  const version = photo.versions[0]?.id ?? ''
  const preset = saveGradePreset({ name: 'Film', params: {} })
  // The subjects cover the forms an entry can take for a record: the bare id, the id with a suffix
  // after a colon or slash, and the id after a prefix. The other brand's entry is there to show
  // that deletion does not reach too far.
  await keep(
    brand.id,
    `${brand.id}:cover`,
    `new/${brand.id}`,
    post.id,
    photo.id,
    `${version}/grade`,
    preset.id,
    other.id,
  )
  deleteBrand(brand.id)
  deleteGradePreset(preset.id)
  // The post belonged to the brand, so its entry is gone too. The empty subject comes from the
  // first test and names no record.
  assert.deepEqual(subjects(), ['', photo.id, `${version}/grade`, other.id])
  // Deleting the history also removes the entry kept under the id of one of its versions.
  await deletePhotoEditHistory(photo.id)
  assert.deepEqual(subjects(), ['', other.id])
})

test('what was begun for a node of a canvas waits as long as the node can come back', async () => {
  const [node, removed] = ['node-1', 'node-2'].map((id) => ({ id, type: 'function', data: {} }))
  const { id } = createOrchestration({ nodes: [node, removed] })
  await keep('node-1', 'node-2')
  // Saving the canvas without node-2 keeps its entry, since the node may be put back while the
  // studio runs.
  updateOrchestration(id, { nodes: [node] })
  assert.equal(subjects().includes('node-2'), true)
  // The second run finds no canvas with node-2 and drops its entry, while node-1 still has its
  // node.
  runMigrations(migrateStores)
  assert.deepEqual(
    ['node-1', 'node-2'].map((subject) => subjects().includes(subject)),
    [true, false],
  )
})

test('what a photo was marked with goes once the edit is there, and waits for the next try of one that failed', async () => {
  const result = { fileName: 'kite.png', rawFileName: null, drift: false, generatedImageId: null }
  const outcomes = { made: result, failed: { error: 'busy' } }
  // The keys serve as request ids, so one edit ends with a picture and the other with an error.
  for (const [requestId, outcome] of Object.entries(outcomes)) {
    const { id: editId, versions } = openPhotoEditHistory(`${requestId}.png`)
    reservePhotoEditVersion({ editId, parentVersionId: versions[0]?.id ?? '', requestId })
    finishPhotoEditVersion(requestId, outcome)
  }
  // JSON.stringify leaves out an undefined orderId, so photo 3 is stored as marks that were never
  // ordered.
  const marked = (subject: string, orderId?: string) => ({
    place: 'photoEdit.marks',
    subject,
    value: JSON.stringify({ regions: [], frame: null, orderId }),
  })
  await keepUnsent([
    marked('photo 1', 'made'),
    marked('photo 2', 'failed'),
    marked('photo 3'),
    { place: 'words', subject: 'photo 4', value: 'not JSON' },
  ])
  runMigrations(migrateStores)
  assert.deepEqual(
    subjects().filter((subject) => subject.startsWith('photo')),
    ['photo 2', 'photo 3', 'photo 4'],
  )
})
