/*
 * Sends uploads, reads, size queries and deletions to the media folder of a test studio whose
 * database holds settings, tags and favourites. The tests share that studio and files stay in the
 * folder from one test to the next, so the counts of names rely on prefixes and on the order of
 * the tests. Results are mostly compared whole, including the sentence given for a failure.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings, setSetting } from '#main/core/database/settings.ts'
import { listMediaFiles } from '#main/library/media-listing.ts'
import { isFavorite, migrateFavorites, setFavorite } from '#main/media/favorites.ts'
import {
  deleteMediaFile,
  mediaFileSizes,
  mediaImageInfo,
  readMediaFileBytes,
} from '#main/media/media-files.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags, readMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { saveMediaFile, savePoseUpload, saveReferenceUpload } from '#main/media/uploads.ts'
import { failureSentence } from '#shared/failures.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const red = await solid('red')
const blue = await solid('blue')
// Deleting a file touches tags and favourites and the folder is looked up in the settings, so all
// three are migrated before the first test.
before(() => {
  migrateAppSettings()
  migrateMediaTags()
  migrateFavorites()
})
// Some tests write or list files here directly, and those calls don't create a missing folder.
beforeEach(() => mkdirSync(getMediaDirectory(), { recursive: true }))
after(() => studio.close())

test('dropping the same photograph again answers the reference that is there', async () => {
  const first = await saveReferenceUpload('Holiday.PNG', red)
  const sameSize = Buffer.from(red)
  // Flipping one bit of the last byte keeps the length, so a search for duplicates that compared
  // sizes alone would take this for the first picture.
  sameSize[sameSize.length - 1]! ^= 1
  const other = await saveReferenceUpload('Holiday.PNG', sameSize)
  assert.ok(first.ok && other.ok)
  assert.match(first.fileName, /^ref-[a-z0-9]+\.png$/)
  assert.notEqual(other.fileName, first.fileName)
  // The uploaded name plays no part. Equal bytes answer the earlier result, and the folder still
  // holds two references.
  assert.deepEqual(await saveReferenceUpload('copy.png', red), first)
  assert.equal(mediaNames('ref-').length, 2)
  assert.equal((await saveReferenceUpload('logo.svg', Buffer.from('<svg/>'))).ok, false)
})

test('a picture whose name tells another format is taken for what it is', async () => {
  const webp = await sharp(red).webp().toBuffer()
  const saved = await saveReferenceUpload('from-the-web.jpg', webp)
  // A failed save puts its error into the match, so the failing assertion shows the reason.
  assert.match(saved.ok ? saved.fileName : saved.error, /^ref-[a-z0-9]+\.webp$/)
})

test('formats that only other programs read are refused by what goes', async () => {
  // AVIF uses the same HEIF container as HEIC photographs, so these bytes are a real picture that
  // is still refused.
  const saved = await saveReferenceUpload('phone.heic', await sharp(red).avif().toBuffer())
  assert.deepEqual(saved, { ok: false, error: failureSentence('errors.file.pictureFormats') })
})

test('a photo made for print is stored in the colours that it has on paper, once', async () => {
  const tile = sharp({ create: { width: 40, height: 20, channels: 3, background: '#a0a0c0' } })
  // This JPEG has CMYK colours, its own profile and a quarter turn in its orientation. The stored
  // file must be sRGB and upright, so 40 × 20 becomes 20 × 40.
  const print = await tile
    .toColourspace('cmyk')
    .withMetadata({ orientation: 6, icc: 'cmyk' })
    .jpeg({ quality: 100 })
    .toBuffer()
  const saved = await saveReferenceUpload('print.jpg', print)
  // The stored file differs from the uploaded bytes, yet the same print must still be recognised.
  assert.deepEqual(await saveReferenceUpload('again.jpg', print), saved)
  const stored = sharp(join(getMediaDirectory(), saved.ok ? saved.fileName : ''))
  const { space, width, height } = await stored.metadata()
  assert.deepEqual([space, width, height], ['srgb', 20, 40])
  const [first] = await stored.raw().toBuffer()
  // Conversion and JPEG shift the colour a little, so the first channel may lie between 153 and
  // 167 around 160. A missing byte becomes NaN, which fails the comparison too.
  assert.ok(Math.abs((first ?? NaN) - 0xa0) < 8, `${first}`)
})

test('a pose slot holds the latest upload, poses without one pile up', async () => {
  // The slot name loses its space and slash. Its two uploads share one file, while the two uploads
  // without a slot get a file each, which makes 3.
  for (const image of [red, blue]) {
    assert.deepEqual(await savePoseUpload('a.png', image, 'front view/1'), {
      ok: true,
      fileName: 'pose-frontview1.png',
    })
    await savePoseUpload('a.png', image)
  }
  assert.equal(mediaNames('pose-').length, 3)
  const kept = await readMediaFileBytes('pose-frontview1.png')
  assert.ok(kept.ok)
  // Blue was uploaded second, so a comparison of 0 shows that the slot holds the latest picture.
  assert.deepEqual([kept.mimeType, Buffer.compare(kept.data, blue)], ['image/png', 0])
})

test('a saved image keeps its own name behind the time', async () => {
  // The spread turns the buffer into a plain array of numbers, which is accepted as well as a
  // buffer.
  const saved = await saveMediaFile('../my picture.png', [...red])
  assert.ok(saved.ok)
  // The dot matches the path separator and the 13 digits are the time in milliseconds. The climb
  // out of the folder is gone and the space has become an underscore.
  assert.match(saved.savedPath.slice(getMediaDirectory().length), /^.\d{13}-my_picture\.png$/)
  assert.equal((await saveMediaFile(undefined, red)).ok, false)
  assert.deepEqual(await saveMediaFile('a.png', 'text'), { ok: false, error: 'Invalid binary payload' })
})

test('what is no ordinary media file is not read', async () => {
  const large = join(getMediaDirectory(), 'large.png')
  writeFileSync(large, '')
  // This stretches the empty file to 30 MB without the test holding that much in memory.
  truncateSync(large, 30_000_000)
  const cases = [
    ['large.png', 'Invalid or oversized media file.'],
    ['../vellumtide.db', 'Invalid file name.'],
  ] as const
  for (const [name, error] of cases) assert.deepEqual(await readMediaFileBytes(name), { ok: false, error })
  // Asking for sizes has no such limit. Names that are missing or invalid are left out of the
  // answer and don't make the whole query fail.
  assert.deepEqual(await mediaFileSizes(['large.png', 'missing.png', '../vellumtide.db']), {
    'large.png': 30_000_000,
  })
})

test('a photograph stored sideways reports the size it is shown in', async () => {
  const photo = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  await writeGeneratedMediaFile('portrait.jpg', photo)
  await writeGeneratedMediaFile(
    'logo.svg',
    Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'),
  )
  // Orientation 6 means a quarter turn, so the stored 40 × 30 is reported as 30 × 40. The size is
  // still the number of bytes in the file.
  assert.deepEqual(await mediaImageInfo('portrait.jpg'), {
    ok: true,
    width: 30,
    height: 40,
    size: photo.length,
  })
  const logo = await mediaImageInfo('logo.svg')
  assert.ok(logo.ok)
  // An SVG succeeds with null for both sides, even though this one states 9 × 9.
  assert.deepEqual([logo.width, logo.height], [null, null])
})

test('deleting a file clears its favourite and tags, also when the file was gone already', async () => {
  await writeGeneratedMediaFile('a.png', red)
  // The second round finds no file and answers a failure, but the favourite and tags that were set
  // again must be cleared all the same.
  for (const expected of [{ ok: true }, { ok: false, error: 'File not found.' }]) {
    setFavorite('a.png', true)
    writeMediaTags('a.png', { colors: ['red'], subjects: [], medium: null })
    assert.deepEqual(await deleteMediaFile('a.png'), expected)
    assert.deepEqual([isFavorite('a.png'), readMediaTags().has('a.png')], [false, false])
  }
  assert.deepEqual(await deleteMediaFile('../a.png'), { ok: false, error: 'Invalid file name.' })
})

test('while the drive with the folder is away, no file counts as deleted', async () => {
  setFavorite('away.png', true)
  writeMediaTags('away.png', { colors: ['red'], subjects: [], medium: null })
  const folder = join(studio.userData, 'drive', 'pictures')
  setSetting('media_directory', folder)
  // The parent of the folder is noted as the place of the drive. It doesn't exist in the first
  // round; in the second it is an ordinary directory, which must not pass for the drive.
  setSetting('media_directory_mount', dirname(folder))
  const away = { ok: false, error: failureSentence('errors.folder.driveGone') }
  try {
    // Some systems leave the folder where the drive was mounted, others take it away.
    for (const isLeft of [false, true]) {
      if (isLeft) mkdirSync(folder, { recursive: true })
      // The listing is wrapped so that it doesn't receive the file name as an argument.
      for (const ask of [deleteMediaFile, readMediaFileBytes, () => listMediaFiles()]) {
        assert.deepEqual(await ask('away.png'), away)
      }
      // This call answers a plain record of sizes with no place for an error, so it has to reject.
      await assert.rejects(mediaFileSizes(['away.png']), { message: away.error })
    }
    // Deleting a missing file normally clears both. Here they must survive, because the file may
    // still be on the absent drive.
    assert.deepEqual([isFavorite('away.png'), readMediaTags().has('away.png')], [true, true])
  } finally {
    // Later tests use the same studio, so the choice is cleared even when an assertion above
    // throws.
    setSetting('media_directory', '')
    setSetting('media_directory_mount', '')
  }
})

test('whoever asks for a file that is gone reads a sentence, not the words of the system', async () => {
  for (const ask of [readMediaFileBytes, mediaImageInfo]) {
    assert.deepEqual(await ask('gone.png'), { ok: false, error: 'File not found.' })
  }
})

function solid(background: string): Promise<Buffer> {
  return sharp({ create: { width: 8, height: 8, channels: 3, background } })
    .png()
    .toBuffer()
}

function mediaNames(prefix: string): string[] {
  return readdirSync(getMediaDirectory()).filter((name) => name.startsWith(prefix))
}
