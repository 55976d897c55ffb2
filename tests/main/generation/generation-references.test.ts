/*
 * Checks the two steps that turn a list of references from outside into files. The first cleans
 * the names and enforces the limit without requiring that the files exist, and the second resolves
 * them to paths in the media folder and refuses what is missing or is no image.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { normalizeReferencePayload, resolveReferencePaths } from '#main/generation/generation-references.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()
const media = getMediaDirectory()
mkdirSync(media, { recursive: true })
// The files are empty, since only their names and their presence matter here.
for (const name of ['żółty kot.png', 'plain.png']) writeFileSync(join(media, name), '')

test('a library file works as a reference whatever its name', () => {
  // The blanks around the first name are trimmed, the path shrinks to plain.png and is dropped as
  // a repeat, and the empty text and the number vanish. The last name matches no file, so its
  // blank becomes an underscore, while the existing name keeps its own.
  const payload = [' żółty kot.png ', 'plain.png', '/elsewhere/plain.png', '', 7, 'no such.png']
  const references = normalizeReferencePayload(payload)
  assert.deepEqual(references, { ok: true, names: ['żółty kot.png', 'plain.png', 'no_such.png'] })
  assert.deepEqual(resolveReferencePaths(['żółty kot.png']), {
    ok: true,
    paths: [join(media, 'żółty kot.png')],
  })
})

test('references that cannot be used are refused with their name', () => {
  const many = Array.from({ length: 11 }, (_, index) => `${index}.png`)
  // The third list starts with a file that exists, so one missing reference is enough to refuse
  // them all.
  const answers = [
    normalizeReferencePayload('plain.png'),
    normalizeReferencePayload(many),
    resolveReferencePaths(['plain.png', 'no_such.png']),
    resolveReferencePaths(['notes.txt']),
  ]
  assert.deepEqual(
    answers.map((answer) => !answer.ok && answer.error),
    [
      'referenceFileNames must be an array.',
      'Maximum 10 reference images are allowed.',
      'Reference file not found: no_such.png',
      'Invalid reference file: notes.txt',
    ],
  )
  // Eleven entries but only ten different names, so the limit is applied after repeats are
  // removed.
  assert.deepEqual(normalizeReferencePayload([...many.slice(1), '1.png']), {
    ok: true,
    names: many.slice(1),
  })
})
