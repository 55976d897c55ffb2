/*
 * Drives the media functions through the bridge, as a window would call them, with real files in a
 * temporary studio. The save dialog and the file manager are replaced by small functions that hand
 * out a chosen name and note what they were asked. A test sets savedAs to play the user's choice
 * and reads suggested to see what was offered. The database and the media folder live through the
 * whole run, so what one test leaves is there for the next. Covered are storing, exporting, shader
 * pictures, upscale requests, logo colours and listing.
 */
import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { setOpener } from '#desktop/shell.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { getGeneratedImage, migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { migrateFavorites } from '#main/media/favorites.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { openBridge } from '../../support/bridge.ts'
import { insertRow } from '../../support/generated-images.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
// The tables have to exist before a call through the bridge reads or writes them.
for (const migrate of [migrateAppSettings, migrateGeneratedImages, migrateFavorites, migrateMediaTags])
  migrate()
const { bridge } = openBridge()

const exports = join(studio.userData, 'exports')
mkdirSync(exports)
/**
 * Null means that the user cancels the dialog; a name means that this file inside the exports
 * folder is chosen.
 */
let savedAs: string | null = null
let suggested = ''
const unasked = async () => null
setDialogProvider({
  message: unasked,
  folder: unasked,
  open: async () => [],
  // The suggestion is noted before the answer is given, so it can be checked for a cancelled
  // dialog too.
  save: async ({ suggestedPath }) => {
    suggested = suggestedPath
    return savedAs && join(exports, savedAs)
  },
})
const revealed: string[] = []
// push returns the new length, and void turns that into undefined, as the opener promises no
// value.
setOpener({ open: async () => {}, reveal: async (path) => void revealed.push(path) })
// A test starts with a dialog that cancels. A name left by the previous test would otherwise let
// an export write a file unasked.
beforeEach(() => {
  savedAs = null
})

const png = await picture(40, 30)

/**
 * Copying into a new Uint8Array gives a buffer with exactly the picture's bytes. The .buffer of a
 * Node Buffer can be a larger shared pool, and then byteLength would be wrong.
 */
async function picture(width: number, height: number, format: 'png' | 'webp' = 'png'): Promise<ArrayBuffer> {
  const image = sharp({ create: { width, height, channels: 4, background: '#6c5ce7' } })
  return new Uint8Array(await image.toFormat(format).toBuffer()).buffer
}

/**
 * The same bytes give the same name, so tests that call this share one file, which is stored anew
 * after a deletion.
 */
async function saveReference(): Promise<string> {
  const saved = await bridge.saveReferenceFile('Photo.PNG', png)
  assert.ok(saved.ok)
  return saved.fileName
}

test('a file lives in the library from its upload to its deletion', async () => {
  const name = await saveReference()
  assert.equal(await saveReference(), name, 'the same image is kept once')
  // Ties a record to the file. Deleting the file later must mark this record as deleted, not
  // remove it.
  insertRow('made-it', { file_name: name, status: 'completed' })
  await bridge.setMediaFavorite(name, true)
  const listed = await bridge.listMediaFiles({ favoritesOnly: true, pageSize: 5 })
  // When the call fails, the expression is false and differs from the expected list, so one
  // assertion covers both the outcome and the content.
  assert.deepEqual(listed.ok && listed.files.map((file) => [file.name, file.isFavorite]), [[name, true]])
  assert.deepEqual(await bridge.mediaImageInfo(name), {
    ok: true,
    width: 40,
    height: 30,
    size: png.byteLength,
  })
  const read = await bridge.readMediaFileBytes(name)
  assert.ok(read.ok && Buffer.from(png).equals(read.data))
  // The answer holds sizes for files in the library. A missing name and one that points outside
  // are left out and do not fail the call.
  const { sizes } = await bridge.mediaFileSizes([name, 'missing.png', '../outside.png'])
  assert.deepEqual(sizes, { [name]: png.byteLength })
  await bridge.showMediaFileInFolder(name)
  assert.deepEqual(revealed, [join(studio.userData, 'media', name)])

  assert.deepEqual(await bridge.deleteMediaFile(name), { ok: true })
  assert.deepEqual(await bridge.mediaFileExists(name), { exists: false })
  assert.equal(getGeneratedImage('made-it')?.status, 'deleted')
  assert.deepEqual(await bridge.copyMediaImage(name), { ok: false, error: 'File not found.' })
})

test('an export goes where the user wants it, in the wanted form or as it is', async () => {
  const name = await saveReference()
  // savedAs is still null, so the export is cancelled, although the file's own name was already
  // suggested.
  assert.deepEqual(await bridge.exportMediaFile({ fileName: name }), { ok: false, error: 'Canceled.' })
  assert.match(suggested, new RegExp(`/${name}$`))

  // The letter takes two bytes in UTF-8, so the name has 120 × 2 + 4 = 244 bytes. That is close to
  // the 255 many file systems allow and leaves little room for a longer temporary name.
  savedAs = `${'ż'.repeat(120)}.png`
  assert.deepEqual(await bridge.exportMediaFile({ fileName: name }), {
    ok: true,
    exportedPath: join(exports, savedAs),
  })
  // No format was asked for and the extension fits the file, so the bytes are copied without
  // encoding them again.
  assert.ok(readFileSync(join(exports, savedAs)).equals(Buffer.from(png)))

  savedAs = 'drawn.webp'
  // The type forbids gif, hence the cast below. The export falls back to webp, and from the
  // suggested name the folder part and the last extension go, which leaves "Post 1.final.webp".
  const drawing = { data: png, suggestedName: '../Post 1.final.png', format: 'gif', quality: 50 }
  const drawn = await bridge.exportImageBuffer(
    drawing as unknown as Parameters<typeof bridge.exportImageBuffer>[0],
  )
  assert.ok(drawn.ok)
  assert.match(suggested, /\/Post 1\.final\.webp$/)
  assert.equal((await sharp(drawn.exportedPath).metadata()).format, 'webp')

  // The extension typed by the user wins over the webp that was asked for, and capital letters do
  // not matter.
  savedAs = 'typed.JPEG'
  const typed = await bridge.exportMediaFile({ fileName: name, format: 'webp', quality: 85 })
  assert.ok(typed.ok)
  assert.equal((await sharp(typed.exportedPath).metadata()).format, 'jpeg')

  // No format is given here, yet the typed .jpg differs from the stored PNG, so the picture is
  // converted and not just copied.
  savedAs = 'copy.jpg'
  const copied = await bridge.exportMediaFile({ fileName: name })
  assert.ok(copied.ok)
  assert.equal((await sharp(copied.exportedPath).metadata()).format, 'jpeg')

  // pdf is no picture format here, so .webp is added to the name and "poster.pdf.webp" is written.
  // The dialog asked about "poster.pdf" alone, which is why a second export must not overwrite the
  // longer name.
  savedAs = 'poster.pdf'
  const poster = () => bridge.exportImageBuffer({ data: png, suggestedName: 'Poster', format: 'webp' })
  const written = await poster()
  assert.equal(written.ok && written.exportedPath, join(exports, 'poster.pdf.webp'))
  // Nobody has agreed to replace that one.
  assert.deepEqual(await poster(), { ok: false, error: 'Canceled.' })

  // The entry without bytes is skipped, and the others take the extension of the new format.
  // files.slice(2) leaves that empty entry alone, so nothing remains to be packed.
  savedAs = 'all.zip'
  const files = [
    { name: 'one.png', data: png },
    { name: 'two.png', data: png },
    { name: 'none.png', data: new ArrayBuffer(0) },
  ]
  const zipped = await bridge.exportImagesZip({ files, suggestedName: 'Posts', format: 'jpg', quality: 85 })
  assert.ok(zipped.ok)
  assert.deepEqual(Object.keys(unzipSync(readFileSync(zipped.exportedPath))), ['one.jpg', 'two.jpg'])
  const empty = await bridge.exportImagesZip({ files: files.slice(2), suggestedName: 'Posts' })
  assert.deepEqual(empty, { ok: false, error: 'Nothing to export.' })
})

test('what the shader renderer hands over is a picture of a sensible size', async () => {
  const written = await bridge.writeShader({ data: png, effect: 'glass' })
  assert.ok(written.ok && existsSync(join(studio.userData, 'media', written.fileName)))
  // The first picture is valid but WebP, which shows that PNG is expected here. The second is
  // refused for its width of 4097, although its height is only 10.
  const refused: [data: ArrayBuffer, error: string][] = [
    [await picture(10, 10, 'webp'), 'Invalid image data.'],
    [await picture(4097, 10), 'Image too large.'],
    [new ArrayBuffer(0), 'Invalid image data.'],
  ]
  for (const [data, error] of refused) {
    assert.deepEqual(await bridge.writeShader({ data, effect: 'glass' }), { ok: false, error })
  }
})

test('a local job starts only with everything that it needs', async () => {
  const name = await saveReference()
  // The cast lets incomplete payloads through the type check, as the bridge has to judge them at
  // run time.
  const start = (payload: object) => bridge.startUpscale(payload as Parameters<typeof bridge.startUpscale>[0])
  const refused: [payload: object, error: string][] = [
    [{ recipeId: 'r', scale: 2 }, 'Invalid file name.'],
    [{ fileName: name, scale: 2 }, 'Invalid recipe.'],
    [{ fileName: name, recipeId: 'r', scale: '2' }, 'Invalid scale.'],
    [{ fileName: '../outside.png', recipeId: 'r', scale: 2 }, 'Source image not found.'],
  ]
  for (const [payload, error] of refused) assert.deepEqual(await start(payload), { ok: false, error })
  // The one row is "made-it" from the first test, so the refused starts have added none. This
  // count depends on that test having run before.
  assert.equal(getDatabase().prepare('SELECT count(*) AS n FROM generated_images').get()?.['n'], 1)
})

test('a logo takes new colours from its neutral drawing, as often as the user likes', async () => {
  const media = join(studio.userData, 'media')
  const logo = '<svg viewBox="0 0 9 9"><path fill="#000000" d="M0 0h9"/></svg>'
  writeFileSync(join(media, 'brand-logo-a.svg'), logo)
  writeFileSync(join(media, 'brand-logo-b.svg'), logo)
  writeFileSync(join(media, 'brand-logo-upload-c.svg'), logo)
  const recolor = (fileName: string, foreground: string, background = '#ffffff') =>
    bridge.recolorSvg({ fileName, foreground, background })

  // One logo is coloured twice and the other once with the final colours. The files can only be
  // equal if the second change starts from the neutral drawing; started from the red version, it
  // would find no black left to replace.
  await recolor('brand-logo-a.svg', '#ff0000', '#000000')
  await recolor('brand-logo-a.svg', '#00ff00')
  const direct = await recolor('brand-logo-b.svg', '#00ff00')
  assert.equal(direct.ok && direct.foreground, '#00ff00')
  const [twice, once] = ['a', 'b'].map((name) => readFileSync(join(media, `brand-logo-${name}.svg`), 'utf8'))
  assert.equal(twice, once)
  assert.match(twice ?? '', /path fill="#00ff00"/)

  // Index 0 to 29 plus 10 gives #000010 to #000039, so the last choice can be told from the others
  // by its number.
  const quickChoices = Array.from({ length: 30 }, (_, index) => `#0000${index + 10}`)
  // The calls overlap but must take effect in the order they were made. The copy in .svg-masters
  // is checked as well, since it carries the chosen colour too.
  await Promise.all(quickChoices.map((color) => recolor('brand-logo-a.svg', color)))
  for (const file of ['brand-logo-a.svg', '.svg-masters/brand-logo-a.svg']) {
    assert.match(
      readFileSync(join(media, file), 'utf8'),
      /data-ostrivel-fg="#000039"/,
      'the last choice counts',
    )
  }

  // Not awaited, so the recolouring is still under way when the deletion is asked for. Neither the
  // logo nor its master may be written back afterwards.
  const lastWish = recolor('brand-logo-b.svg', '#ff0000')
  assert.deepEqual(await bridge.deleteMediaFile('brand-logo-b.svg'), { ok: true })
  await lastWish
  assert.deepEqual(
    ['brand-logo-b.svg', '.svg-masters/brand-logo-b.svg'].filter((file) => existsSync(join(media, file))),
    [],
    'deleted for good',
  )

  // The uploaded logo is a valid SVG and exists, so its name alone makes the difference. The saved
  // reference is a PNG and is refused for its kind.
  const refused: [fileName: string, error: string][] = [
    ['brand-logo-upload-c.svg', "The brand's own logo is kept as supplied."],
    [await saveReference(), 'Not an SVG file.'],
    ['brand-logo-gone.svg', 'File not found.'],
  ]
  for (const [fileName, error] of refused) {
    assert.deepEqual(await recolor(fileName, '#00ff00'), { ok: false, error })
  }
})

test('a list asked for in nonsense answers with a sentence', async () => {
  // The cast allows a payload that is no object. That is refused with a sentence, whereas a single
  // field of the wrong type, such as search: 7, does not stop the list.
  const ask = bridge.listMediaFiles as (payload: unknown) => Promise<object>
  assert.deepEqual(await ask('all'), { ok: false, error: 'Invalid payload.' })
  assert.equal((await bridge.listMediaFiles({ search: 7 as never })).ok, true)
})
