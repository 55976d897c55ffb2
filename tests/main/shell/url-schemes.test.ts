/*
 * Checks how addresses of the app's own schemes become files or refusals. The files are laid out
 * once in the test studio's data folder, and the tests then ask serveMedia and serveInterface for
 * an answer, which holds a file path, a text with headers or a status. The host picks the folder,
 * and the name in the path is checked before a file is handed out.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { resolveAppMediaFilePath, serveInterface, serveMedia } from '#main/shell/url-schemes.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()

const media = join(studio.userData, 'media')
mkdirSync(join(media, '.svg-masters'), { recursive: true })
/**
 * At 900 pixels the picture is wider than the 600 of a thumbnail, so the test can tell the two
 * apart by width.
 */
const png = await sharp({ create: { width: 900, height: 30, channels: 3, background: 'red' } })
  .png()
  .toBuffer()
writeFileSync(join(media, 'a b.png'), png)
// Both drawings lie in the media folder, but only logo.svg also has a master, which shows the
// fallback for plain.svg.
for (const name of ['logo.svg', 'plain.svg', join('.svg-masters', 'logo.svg')]) {
  writeFileSync(join(media, name), '<svg xmlns="http://www.w3.org/2000/svg"/>')
}

// This folder has the name of a picture, so its extension alone must not be enough to serve it.
mkdirSync(join(media, 'folder.png'))
mkdirSync(join(studio.userData, 'social-thumbs'))
writeFileSync(join(studio.userData, 'social-thumbs', `${'0a'.repeat(16)}.jpg`), '')

async function answerTo(address: string): Promise<unknown> {
  const answer = await serveMedia(new URL(address))
  // The path is cut after the data folder and its separator, which leaves for example
  // "media/logo.svg".
  return 'file' in answer ? answer.file.slice(studio.userData.length + 1) : answer.status
}

test('media are answered by host and name, and nothing else is', async () => {
  // An encoded slash that would lead out of the folder gives 403, and a malformed escape 400, but
  // an unknown host gives 404 even with that same malformed name. The names under social-thumb
  // must be written literally: %30 stands for 0, yet the address with it is refused.
  const expected: Record<string, unknown> = {
    'app-media://media/a%20b.png': join('media', 'a b.png'),
    'app-media://thumb/logo.svg': join('media', 'logo.svg'),
    'app-media://svg-master/logo.svg?v=2': join('media', '.svg-masters', 'logo.svg'),
    'app-media://svg-master/plain.svg': join('media', 'plain.svg'),
    'app-media://media/..%2Fvellumtide.db': 403,
    'app-media://media/notes.txt': 403,
    'app-media://media/gone.png': 404,
    'app-media://media/folder.png': 403,
    'app-media://media/a%2': 400,
    'app-media://other/a%2': 404,
    [`app-media://social-thumb/${'0a'.repeat(16)}.jpg`]: join('social-thumbs', `${'0a'.repeat(16)}.jpg`),
    [`app-media://social-thumb/${'0A'.repeat(16)}.jpg`]: 403,
    [`app-media://social-thumb/%30a${'0a'.repeat(15)}.jpg`]: 403,
  }
  for (const [address, answer] of Object.entries(expected))
    assert.equal(await answerTo(address), answer, address)
})

test('a thumbnail is served small, but stands for the full image', async () => {
  const thumbnail = await serveMedia(new URL('app-media://thumb/a%20b.png'))
  assert.ok('file' in thumbnail)
  const { format, width } = await sharp(thumbnail.file).metadata()
  assert.deepEqual([format, width], ['webp', 600])
  // Other code asks for the source picture behind a thumbnail's address, not for the small WebP
  // copy.
  assert.equal(await resolveAppMediaFilePath('app-media://thumb/a%20b.png'), join(media, 'a b.png'))
  assert.equal(await resolveAppMediaFilePath('app-media://svg-master/logo.svg'), null)
})

test('the interface is served from its own folder only, its page with a policy', async () => {
  const folder = join(studio.userData, 'interface')
  mkdirSync(folder)
  writeFileSync(join(folder, 'index.html'), '<script>1</script>')
  const page = await serveInterface(new URL('app://./?x#/library'), folder)
  assert.ok('text' in page)
  assert.match(page.headers?.['content-security-policy'] ?? '', /sha256-/)
  // Nothing was written at this path. The answer names the file all the same, so its existence
  // isn't checked here.
  assert.deepEqual(await serveInterface(new URL('app://./assets/a.js'), folder), {
    file: join(folder, 'assets', 'a.js'),
  })
  for (const address of ['app://./..%2Fvellumtide.db', 'app://other/index.html', 'app://me@./index.html']) {
    const answer = await serveInterface(new URL(address), folder)
    assert.equal('status' in answer && answer.status, 403, address)
  }
})
