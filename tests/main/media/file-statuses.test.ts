/*
 * Checks that statMediaFiles returns size and modification time for regular files only, leaving
 * out folders, links and missing names without failing, for short and long lists alike.
 */
import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { statMediaFiles } from '#main/media/file-statuses.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-test-'))
after(() => rmSync(folder, { recursive: true }))

test('few and many files are read alike, whatever lies between them', async () => {
  writeFileSync(join(folder, 'first.png'), 'x')
  writeFileSync(join(folder, 'last.png'), 'four')
  utimesSync(join(folder, 'last.png'), 5, 5)
  mkdirSync(join(folder, 'folder.png'))
  symlinkSync(join(folder, 'first.png'), join(folder, 'link.png'))
  const gone = (count: number) => Array.from({ length: count }, (_, index) => `gone-${index}.png`)

  // The missing names lie between the real ones, so last.png is found only if the whole list is
  // worked through. Two calls at once must not disturb each other.
  for (const count of [2, 9_999]) {
    const names = ['first.png', 'folder.png', ...gone(count), 'link.png', 'last.png']
    const [few, again] = await Promise.all([statMediaFiles(folder, names), statMediaFiles(folder, names)])
    assert.deepEqual([...few.keys()].toSorted(), ['first.png', 'last.png'])
    // Five seconds given to utimesSync come back as 5000 milliseconds.
    assert.deepEqual(few.get('last.png'), { size: 4, modifiedAt: 5_000 })
    assert.deepEqual(few, again)
  }
})
