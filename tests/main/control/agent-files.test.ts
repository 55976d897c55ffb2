/*
 * Checks how images that are given by path or by name get into the media library, as references or
 * as brand attachments. The source files lie in a folder of their own, and an import is judged by
 * its answer and by what the media folder then holds. The tests share one studio and depend on
 * their order: the first expects its own picture to be the only one in the library, so tests that
 * add files have to follow it.
 */
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { importReferenceImage, saveBrandAttachment } from '#main/control/agent-files.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateAppSettings()
migrateMediaTags()

const outside = join(studio.userData, 'outside')
mkdirSync(outside)
const at = (name: string) => join(outside, name)
const png = await sharp({ create: { width: 40, height: 30, channels: 3, background: '#4f39f6' } })
  .png()
  .toBuffer()
const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10"><path d="M0 0h9v9z"/></svg>'
writeFileSync(at('photo.png'), png)
writeFileSync(at('logo.svg'), drawing)

test('an image from the computer is copied into the library once', async () => {
  const first = await importReferenceImage(` ${at('photo.png')} `)
  assert.ok(first.ok)
  assert.match(first.fileName, /^ref-.*\.png$/)
  // Where the test folder lies outside the home folder, this path climbs out of it with .. steps
  // and must still resolve.
  const fromHome = `~/${relative(homedir(), at('photo.png'))}`
  assert.deepEqual(await importReferenceImage(fromHome), await importReferenceImage(first.fileName))
  assert.deepEqual(readdirSync(getMediaDirectory()), [first.fileName])
})

test('what is no ordinary image is refused by name', async () => {
  writeFileSync(at('secret.txt'), 'key')
  writeFileSync(at('text.png'), 'key')
  writeFileSync(at('huge.png'), png)
  // Lengthens the small PNG to 31,260,000 bytes, reported as 31.3MB: a megabyte counts as a
  // million bytes here, rounded to one decimal.
  truncateSync(at('huge.png'), 31_260_000)
  mkdirSync(at('folder.png'))
  // Opening a pipe that nobody writes to blocks, so it has to be refused by its file type; reading
  // it would hang the test.
  execFileSync('mkfifo', [at('pipe.png')])
  // Links are followed before the extension is looked at, which is why the expected messages name
  // the target and not the .png link.
  symlinkSync(at('secret.txt'), at('innocent.png'))
  symlinkSync(at('logo.svg'), at('drawing.png'))
  // Passes the check of the extension and has to be caught by its content.
  writeFileSync(at('disguised.png'), drawing)
  const refusals: Record<string, string> = {
    '': 'Each image is a file name from the app or an absolute path.',
    'gen-gone.png': '"gen-gone.png" is not in the app\'s media folder.',
    '../outside/photo.png': '"../outside/photo.png" is not in the app\'s media folder.',
    [at('gone.png')]: `No readable file at "${at('gone.png')}".`,
    [at('folder.png')]: `No readable file at "${at('folder.png')}".`,
    [at('pipe.png')]: `No readable file at "${at('pipe.png')}".`,
    [at('innocent.png')]: `"${at('secret.txt')}" is not a png/jpg/webp/gif/svg.`,
    [at('text.png')]: `"${at('text.png')}" is not a readable image.`,
    [at('huge.png')]: `"${at('huge.png')}" is 31.3MB — over the 25MB limit.`,
    [at('logo.svg')]: `"${at('logo.svg')}" is an svg; a reference must be a png/jpg/webp/gif.`,
    [at('drawing.png')]: `"${at('logo.svg')}" is an svg; a reference must be a png/jpg/webp/gif.`,
    [at('disguised.png')]: `"${at('disguised.png')}": Choose a PNG, JPG, WebP or GIF image.`,
  }
  for (const [given, error] of Object.entries(refusals)) {
    assert.deepEqual(await importReferenceImage(given), { ok: false, error })
  }
  const product = await saveBrandAttachment({ path: at('logo.svg') }, 'product')
  assert.equal(product.ok, false, 'no model could read it')
})

test('a logo keeps its drawing, wherever it comes from', async () => {
  const logo = await saveBrandAttachment({ path: at('logo.svg') }, 'logo')
  // An SVG logo yields two files: a JPG under fileName and the unchanged drawing under
  // logoSvgFileName.
  assert.ok(logo.ok && logo.logoSvgFileName)
  assert.match(logo.fileName, /\.jpg$/)
  assert.equal(readFileSync(join(getMediaDirectory(), logo.logoSvgFileName), 'utf8'), drawing)

  await writeGeneratedMediaFile('gen-mark.png', png)
  const variant = await saveBrandAttachment({ fileName: 'gen-mark.png' }, 'logo', 'negative')
  assert.ok(variant.ok)
  assert.match(variant.fileName, /variant-.*\.svg$/)
  // A variant made from a PNG is itself an SVG, so both names point to one file.
  assert.equal(variant.logoSvgFileName, variant.fileName)
})
