/*
 * Checks two rules of the Drive upload: which category a file name belongs to, and which folder
 * names are accepted.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { driveCategoryForFileName, validateDriveFolderName } from '#shared/drive/drive-sync.ts'

test('only files of the studio are uploaded, each in its category', () => {
  // The beginning of the name decides: ref-gen-1.png contains "gen-", but further in, and gets no
  // category.
  const cases: [fileName: unknown, category: string | null][] = [
    ['gen-1.png', 'generations'],
    ['brand-logo-upload-1.svg', 'brand'],
    ['post-1.png', 'brand'],
    ['cutout-1.png', 'cutouts'],
    ['upscale-1.png', 'upscales'],
    ['ref-gen-1.png', null],
    [undefined, null],
  ]
  for (const [fileName, category] of cases) assert.equal(driveCategoryForFileName(fileName), category)
})

test('a folder name holds no path and no control character', () => {
  assert.deepEqual(validateDriveFolderName('  Studio 2 '), { ok: true, name: 'Studio 2' })
  assert.equal(validateDriveFolderName('x'.repeat(100)).ok, true)
  // A name of 100 characters passes and one of 101 does not; blanks alone count as empty.
  for (const name of ['', '   ', 'a/b', String.raw`a\b`, 'a\u0007b', 'x'.repeat(101), 7]) {
    assert.deepEqual(validateDriveFolderName(name), { ok: false }, String(name))
  }
})
