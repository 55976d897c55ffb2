/*
 * Checks which folders can become the media folder and what happens to the files in the old and
 * the new one. The dialog and the opener are replaced: the first returns whatever path a test has
 * chosen, the second only notes what it was told to open. The tests build on each other, since the
 * folder in use at the end of one is where the next begins, so their order matters.
 */
import assert from 'node:assert/strict'
import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { setOpener } from '#desktop/shell.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { recolorLogoFile } from '#main/media/logo-recolouring.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { openLibraryFolder, pickAndChangeMediaFolder } from '#main/shell/media-folder-change.ts'
import { insertRow } from '../../support/generated-images.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateAppSettings()
migrateMediaTags()
migrateGeneratedImages()

let chosen: string | null = null
const opened: string[] = []
const unasked = async () => null
// The folder dialog reads `chosen` at the moment it is asked, so one provider serves all tests.
setDialogProvider({ message: unasked, save: unasked, open: async () => [], folder: async () => chosen })
setOpener({ open: async (path) => void opened.push(path), reveal: async () => {} })

/**
 * Can be called again for a folder that exists, and leaves its contents alone.
 */
function folder(name: string): string {
  const path = join(studio.userData, name)
  mkdirSync(path, { recursive: true })
  return path
}

/**
 * Null stands for a dialog that was closed without a choice.
 */
function choose(path: string | null) {
  chosen = path
  return pickAndChangeMediaFolder(null)
}

test('only an ordinary, empty, other folder takes the place of the media folder', async () => {
  const current = folder('media')
  const full = folder('full')
  // A hidden file is enough to make a folder count as not empty.
  writeFileSync(join(full, '.hidden'), '')
  const link = join(studio.userData, 'link')
  // The link has a path of its own but leads to the current folder, and has to be recognised as
  // that folder.
  symlinkSync(current, link)
  assert.deepEqual(await choose(null), { ok: false, canceled: true })
  const refusals: [path: string, error: RegExp][] = [
    [full, /Choose an empty folder\. No existing files were changed\./],
    [folder('Lunet.app'), /Choose an ordinary folder/],
    [link, /That is already the current folder\./],
    [join(studio.userData, 'gone'), /gone could not be reached\./],
  ]
  for (const [path, error] of refusals) {
    const answer = await choose(path)
    // An accepted folder would turn into an empty text here, which matches none of the patterns,
    // so the test would fail.
    assert.match((!answer.ok && answer.error) || '', error)
  }
  assert.equal(getMediaDirectory(), current)
})

test('files stay where they are, and the folder of before can still be opened', async () => {
  const before = getMediaDirectory()
  writeFileSync(join(before, 'a.png'), 'a')
  // Nothing has been changed yet, so there is no folder of before to open.
  assert.deepEqual(await openLibraryFolder(true), {
    ok: false,
    error: 'No previous folder is available.',
  })
  const target = folder('other')
  const answer = await choose(target)
  assert.deepEqual(answer, {
    ok: true,
    info: { currentPath: target, defaultPath: before, isCustom: true },
    previousPath: before,
  })
  assert.deepEqual([getMediaDirectory(), readdirSync(before), readdirSync(target)], [target, ['a.png'], []])
  // The current folder is opened even after it was removed from disk. A previous folder that is
  // missing gives an error instead, as the end of this test shows.
  rmSync(target, { recursive: true })
  await openLibraryFolder()
  await openLibraryFolder(true)
  assert.deepEqual(opened, [target, before])
  // Changed by mistake.
  assert.ok((await choose(before)).ok)
  assert.deepEqual([getMediaDirectory(), readdirSync(before)], [before, ['a.png']])
  assert.ok((await choose(target)).ok)

  rmSync(before, { recursive: true })
  assert.deepEqual(await openLibraryFolder(true), {
    ok: false,
    error: `The folder ${before} could not be reached.`,
  })
})

test('a folder that was the media folder once can be chosen again with its files', async () => {
  const once = folder('once')
  assert.ok((await choose(once)).ok)
  writeFileSync(join(once, 'a.png'), 'a')
  // Two other folders come between, so it is not enough to remember only the last one.
  for (const path of [folder('second'), folder('third'), once]) assert.ok((await choose(path)).ok)
  assert.deepEqual([getMediaDirectory(), readdirSync(once)], [once, ['a.png']])
})

test('a library that was moved by hand is found where it lies now', async () => {
  const usual = folder('usual')
  assert.ok((await choose(usual)).ok)
  // Each file gets a completed record, by which the library can be recognised in another place.
  for (const name of ['gen-1.png', 'gen-2.png', 'gen-3.png']) {
    writeFileSync(join(usual, name), name)
    insertRow(name, { status: 'completed', file_name: name })
  }
  const exports = folder('exports')
  // One of the three recorded files is not enough to take this folder for the library.
  writeFileSync(join(exports, 'gen-1.png'), 'gen-1.png')
  assert.equal((await choose(exports)).ok, false)
  const moved = join(studio.userData, 'moved')
  // The renamed folder is not empty and was never chosen under this path. It is accepted because
  // all three recorded files lie in it.
  renameSync(usual, moved)
  assert.ok((await choose(moved)).ok)
  assert.deepEqual([getMediaDirectory(), readdirSync(moved).length], [moved, 3])
})

test('the hidden masters of recoloured logos are in the new folder before anybody takes the logos there', async () => {
  const before = getMediaDirectory()
  const name = 'brand-logo-1.svg'
  writeFileSync(
    join(before, name),
    '<svg xmlns="http://www.w3.org/2000/svg"><path fill="#000000" d="M1 1h7v7z"/></svg>',
  )
  const recolor = (foreground: string) =>
    recolorLogoFile({ fileName: name, foreground, background: 'transparent' })
  // Recolouring leaves a master in .svg-masters beside the logo, and later recolourings depend on
  // it.
  await recolor('#ffffff')
  const target = folder('new')
  assert.ok((await choose(target)).ok)
  // Only the logo is copied by hand. The recolouring that follows relies on the master having come
  // along with the change of folder.
  copyFileSync(join(before, name), join(target, name))
  await recolor('#14532d')
  assert.match(readFileSync(join(target, name), 'utf8'), /fill="#14532d"/)

  // The logo that stayed there is still white.
  const master = () => readFileSync(join(before, '.svg-masters', name), 'utf8')
  // The master in the old folder must still fit the white logo lying there, so the green one from
  // the new folder may not replace it.
  assert.ok((await choose(before)).ok)
  assert.match(master(), /#ffffff/)
  assert.ok((await choose(target)).ok)
  // With the white logo gone nothing there needs the old master, and this time the green one takes
  // its place.
  rmSync(join(before, name))
  assert.ok((await choose(before)).ok)
  assert.match(master(), /#14532d/)
})
