/*
 * Sends styles and characters through a pack and back: a record is exported over the bridge, the
 * media folder is switched to an empty one, and the same zip is imported there. All tests share
 * one studio, one database and one pack path, so an import reads whatever was last exported or
 * rewritten. The media folder is shared state too, which is why tests point it at the home folder
 * before an export and elsewhere before an import. The last test plays through the clean-up after
 * an import that broke off.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { setMediaDirectory } from '#main/media/media-folder.ts'
import { noteArrivingFiles } from '#main/packs-export/arriving-files.ts'
import { clearCutShortImport } from '#main/packs-export/pack-import.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { insertStyle } from '#main/styles/style-store.ts'
import { emptyCharacterFields } from '#shared/characters/character-rules.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
runMigrations(migrateStores)
const { bridge } = openBridge()

const packPath = join(studio.userData, 'pack.zip')
const unasked = async () => null
setDialogProvider({
  message: unasked,
  folder: unasked,
  // Opening and saving answer with the same path, so an export is picked up by the next import
  // without copying.
  open: async () => [packPath],
  save: async () => packPath,
})

const FILES = ['style-1.png', 'a.png', 'b.png', 'character-face-1.png', 'character-body-1.png', 'front.png']
const home = newMediaFolder('home')
// The red value follows the index (0, 40, 80 and so on), so the pictures differ in their bytes.
// The clean-up test needs this, because it puts the content of b.png under a name noted with the
// content of a.png.
for (const [index, name] of FILES.entries()) {
  const background = { r: 40 * index, g: 90, b: 120 }
  const image = sharp({ create: { width: 8, height: 8, channels: 3, background } })
  writeFileSync(join(home, name), await image.png().toBuffer())
}

/**
 * Besides making the folder it becomes the current media folder, so a call also redirects the
 * exports and imports after it. A name can be used once, since mkdirSync throws when the folder
 * exists.
 */
function newMediaFolder(name: string): string {
  const folder = join(studio.userData, name)
  mkdirSync(folder)
  setMediaDirectory(folder)
  return folder
}

/** The pack with another manifest. */
function rewritePack(change: (manifest: { character: { current: object; input: object } }) => object): void {
  const entries = unzipSync(readFileSync(packPath))
  const manifest = JSON.parse(Buffer.from(entries['manifest.json'] ?? []).toString())
  // The merge is shallow: a key that the change returns replaces the whole value. Whoever changes
  // one part of the character has to spread the rest back in, as the callers do.
  entries['manifest.json'] = Buffer.from(JSON.stringify({ ...manifest, ...change(manifest) }))
  writeFileSync(packPath, zipSync(entries))
}

test('a style arrives with its sheet and the sources that are still there', async () => {
  setMediaDirectory(home)
  const { id } = insertStyle({
    status: 'done',
    name: 'Ink & Wash',
    directive: 'Ink',
    sheetFileName: 'style-1.png',
    sourceFileNames: ['a.png', 'gone.png', 'b.png'],
  })
  const exported = await bridge.exportStyle(id)
  assert.deepEqual(exported, { ok: true, exportedPath: packPath, missingFiles: ['gone.png'] })
  const elsewhere = newMediaFolder('styles')
  const imported = await bridge.importStyle()
  assert.ok(imported.ok, JSON.stringify(imported))
  const { name, status, sheetFileName, sourceFileNames, dna } = imported.style
  // The first style is still in the database, hence the added "(imported)". The source that was
  // missing at export is dropped from the list instead of leaving a dead name.
  assert.deepEqual(
    [name, status, sheetFileName, sourceFileNames, dna],
    ['Ink & Wash (imported)', 'done', 'style-1.png', ['a.png', 'b.png'], null],
  )
  assert.deepEqual(readdirSync(elsewhere).toSorted(), ['a.png', 'b.png', 'style-1.png'])

  // Both a later number and the text "1" count as a foreign version. Thirteen empty file records
  // fail on their count, not on their content.
  const refusals: [change: object, error: string][] = [
    [{ version: '1' }, 'This pack was made by a newer version of the app.'],
    [{ version: 2 }, 'This pack was made by a newer version of the app.'],
    [
      { style: { name: 'X', directive: '', sheetFileName: '../x.png' } },
      'The pack does not contain a style.',
    ],
    [{ files: [] }, 'The pack is incomplete, missing style-1.png, a.png, b.png.'],
    [{ files: Array.from({ length: 13 }, () => ({})) }, 'The pack contains an unexpected number of files.'],
  ]
  const pack = readFileSync(packPath)
  for (const [change, error] of refusals) {
    // Puts the untouched pack back first. Otherwise the changes would add up, and the wrong
    // version of an earlier round would hide the later errors.
    writeFileSync(packPath, pack)
    rewritePack(() => change)
    assert.deepEqual(await bridge.importStyle(), { ok: false, error })
  }
  // The pack still has its thirteen broken file records here, so the answer shows that the kind of
  // pack is checked before its files.
  assert.deepEqual(await bridge.importCharacter(), { ok: false, error: 'Not a character pack.' })

  setMediaDirectory(home)
  // A missing source is merely reported, but without its sheet a style cannot be exported. The
  // file stays deleted; the tests below do not use it.
  rmSync(join(home, 'style-1.png'))
  const error = 'The style sheet image is missing from the media folder.'
  assert.deepEqual(await bridge.exportStyle(id), { ok: false, error })
})

test('a character arrives as often as one likes, with the same files', async () => {
  setMediaDirectory(home)
  const fields = { ...emptyCharacterFields(), hair: 'grey' }
  const sheets = { faceFileName: 'character-face-1.png', bodyFileName: 'character-body-1.png' }
  const about = { id: 'v1', createdAt: 1, summary: 'grey', modelId: 'maker/model', instruction: '' }
  const { id } = characterStore().insertImported(
    {
      name: 'Anna',
      fields,
      faceReferences: ['front.png', 'old.avif'],
      itemReferences: [{ fileName: 'gone.png', role: 'top' }],
    },
    { ...about, ...sheets, fields },
  )
  const exported = await bridge.exportCharacter(id)
  assert.deepEqual(exported, { ok: true, exportedPath: packPath, missingFiles: ['gone.png', 'old.avif'] })
  // A reference that is no picture of the pack is left out on import, and the rest of the
  // character still arrives.
  rewritePack(({ character }) => ({
    character: { ...character, input: { ...character.input, faceReferences: ['notes.txt', 'front.png'] } },
  }))
  const elsewhere = newMediaFolder('characters')
  for (const name of ['Anna 2', 'Anna 3']) {
    const imported = await bridge.importCharacter()
    assert.ok(imported.ok, JSON.stringify(imported))
    const { input, current, versions } = imported.character
    assert.deepEqual([imported.character.name, versions.length], [name, 1])
    assert.deepEqual([input.faceReferences, input.itemReferences], [['front.png'], []])
    assert.deepEqual([current?.faceFileName, current?.fields.hair], ['character-face-1.png', 'grey'])
  }
  // Two imports leave three files, namely face, body and front. Had the second import written
  // copies of its own, there would be six.
  assert.equal(readdirSync(elsewhere).length, 3)

  // The picture front.png is in the pack, so this is not refused for a missing file but because
  // that name is not accepted for a face sheet.
  rewritePack(({ character }) => ({
    character: { ...character, current: { ...character.current, faceFileName: 'front.png' } },
  }))
  assert.deepEqual(await bridge.importCharacter(), {
    ok: false,
    error: 'The pack does not contain a character.',
  })
  // Once another version has begun, the character no longer counts as finished.
  characterStore().begin(id, 'older')
  assert.deepEqual(await bridge.exportCharacter(id), {
    ok: false,
    error: 'Only a finished character can be exported.',
  })
})

test('the next start takes away what a crash has left of an import, and nothing else', async () => {
  const folder = newMediaFolder('cut-short')
  const bytes = readFileSync(join(home, 'a.png'))
  const names = ['arrived.png', 'not-yet.png', 'replaced.png']
  // Notes three files as an import does before writing. One then arrives with the noted bytes and
  // is removed, one never arrives and must not disturb the clean-up, and one holds other bytes and
  // is therefore kept. The file mine.png was never noted.
  noteArrivingFiles({ remap: new Map(), toWrite: names.map((name) => ({ source: name, name, bytes })) })
  writeFileSync(join(folder, 'arrived.png'), bytes)
  writeFileSync(join(folder, 'mine.png'), bytes)
  writeFileSync(join(folder, 'replaced.png'), readFileSync(join(home, 'b.png')))
  await clearCutShortImport()
  assert.deepEqual(readdirSync(folder).toSorted(), ['mine.png', 'replaced.png'])

  setMediaDirectory(home)
  const { id } = insertStyle({
    status: 'done',
    name: 'Chalk',
    directive: 'Chalk',
    sheetFileName: 'b.png',
    sourceFileNames: ['a.png'],
  })
  const exported = await bridge.exportStyle(id)
  assert.ok(exported.ok, JSON.stringify(exported))
  setMediaDirectory(folder)
  const imported = await bridge.importStyle()
  assert.ok(imported.ok, JSON.stringify(imported))
  const files = readdirSync(folder)
  // An import that went through must leave nothing to clean up, or the next start would delete the
  // pictures it brought.
  await clearCutShortImport()
  assert.deepEqual(readdirSync(folder), files)
})
