/*
 * Takes posts from one brand to another through a pack: exporting writes the zip, inspecting reads
 * it and hands out a token, and importing redeems that token for a brand and, if wanted, a folder.
 * The tests share the studio, the pack path and the two brands, while the media folder is switched
 * between the home folder for exports and new ones for arrivals. Most refusals are provoked by
 * exporting a good pack and rewriting its manifest before it is inspected. Posts pile up in the
 * database from test to test, so later checks look at the first post of the list or at
 * differences.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, mock, test } from 'node:test'
import { unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { setMediaDirectory } from '#main/media/media-folder.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { insertSocialCreation, listSocialCreations } from '#main/social/social-creations.ts'
import { createSocialFolder } from '#main/social/social-folders.ts'
import { getSocialFormatConfig } from '#main/social/social-formats.ts'
import { activeSocialFormats } from '#shared/social/social-formats.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { socialPost } from '../../support/social.ts'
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
  open: async () => [packPath],
  save: async () => packPath,
})

const home = newMediaFolder('home')
// Different reds (0, 90, 180) give the three pictures different content.
for (const [index, name] of ['a.png', 'b.png', 'board.png'].entries()) {
  const background = { r: index * 90, g: 20, b: 45 }
  const picture = sharp({ create: { width: 8, height: 8, channels: 3, background } })
  writeFileSync(join(home, name), await picture.png().toBuffer())
}

function newMediaFolder(name: string): string {
  const folder = join(studio.userData, name)
  mkdirSync(folder)
  setMediaDirectory(folder)
  return folder
}

const source = createBrand({ name: 'Salt' }).id
// Only the third picture of the board exists in the home folder. Its position matters: posts with
// a pool of two arrive with board.png in third place.
updateBrand(source, {
  moodImages: [moodImage('x'), moodImage('y'), moodImage('z', { fileName: 'board.png' })],
})
const target = createBrand({ name: 'Rye' }).id
/**
 * Sends the sketchy objects of the tests through the sanitizer, so that the stored posts have
 * complete layouts.
 */
const layout = (given: object) => sanitizeSocialTemplate(given, 'Salt', false)

/**
 * The changes are spread last and can override the brand, the name or the layouts.
 */
function addPost(name: string, given: object, changes: object = {}): string {
  const post = socialPost({ brandId: source, name, layouts: { portrait: layout(given) }, ...changes })
  return insertSocialCreation(post).id
}

const spring = addPost('Spring', {
  pool: ['a.png', 'gone.png'],
  layers: [{ type: 'image', fileName: 'b.png' }],
})
/**
 * Both posts wait for a picture in slot 1. The error makes the first a finished, if failed, post
 * that can travel; without one the second counts as still generating.
 */
const failed = addPost('Failed', { pool: ['a.png', ''], pendingSlots: [1], pendingError: 'No credit.' })
const busy = addPost('Busy', { pool: ['a.png', ''], pendingSlots: [1] })

/**
 * Goes back to the home folder first, because an earlier test may have left the media folder
 * elsewhere. A refused export ends the test with its message.
 */
async function exportPosts(...ids: string[]) {
  setMediaDirectory(home)
  const exported = await bridge.socialExportPack(ids)
  return exported.ok ? exported : assert.fail(exported.error)
}

async function inspect(): Promise<string> {
  const answer = await bridge.socialInspectPack()
  return answer.ok ? answer.token : assert.fail(answer.error)
}

interface Pack {
  manifest: Record<string, unknown>
  social: { posts: Post[]; folders: unknown[]; customFormats: unknown[] }
  files: Record<string, unknown>[]
}
type Post = Record<string, unknown> & { layouts: Record<string, Record<string, unknown>> }

/** Somebody else may have written into the pack. */
function changePack(change: (pack: Pack) => void): void {
  const { 'manifest.json': text, ...entries } = unzipSync(readFileSync(packPath))
  const manifest = JSON.parse(new TextDecoder().decode(text)) as Pack['manifest'] & Omit<Pack, 'manifest'>
  // The parts are handed over as references into one manifest, so a change to any of them ends up
  // in the text written below. What the callback returns is ignored, which lets callers pass a
  // bare assignment.
  change({ manifest, social: manifest.social, files: manifest.files })
  const changed = zipSync({ ...entries, 'manifest.json': new TextEncoder().encode(JSON.stringify(manifest)) })
  writeFileSync(packPath, changed)
}

test('posts arrive in the chosen folder with their pictures, those of their board among them', async () => {
  const exported = await exportPosts(spring, failed, busy)
  // Among finished posts a busy one is skipped and named; the next test shows that alone it makes
  // the export fail.
  assert.deepEqual(exported.skippedPosts, ['Busy'])
  assert.deepEqual(exported.missingFiles, ['gone.png'])
  const elsewhere = newMediaFolder('elsewhere')
  const { id: folderId } = createSocialFolder('Campaign', target)

  const inspected = await bridge.socialInspectPack()
  assert.deepEqual(inspected.ok && [inspected.count, inspected.names], [2, ['Spring', 'Failed']])
  const token = inspected.ok ? inspected.token : ''
  assert.deepEqual(await bridge.socialImportPack({ token, brandId: target, folderId }), {
    ok: true,
    count: 2,
  })

  // The originals of the source brand are in the same list and have to be left out.
  const arrived = listSocialCreations().filter(({ brandId }) => brandId === target)
  assert.deepEqual(
    arrived.map((post) => [post.name, post.folderId, post.layouts['portrait']?.pool]),
    [
      ['Spring', folderId, ['a.png', '', 'board.png']],
      ['Failed', folderId, ['a.png', '', 'board.png']],
    ],
  )
  const [image] = arrived[0]?.layouts['portrait']?.layers ?? []
  assert.equal(image?.type === 'image' && image.fileName, 'b.png')
  assert.deepEqual(readdirSync(elsewhere).toSorted(), ['a.png', 'b.png', 'board.png'])
  // A successful import uses up the token, so the same pack cannot arrive twice by repeating the
  // call.
  const again = await bridge.socialImportPack({ token, brandId: target })
  assert.deepEqual(again, { ok: false, error: 'Pick the post pack again.' })
})

test('posts that are still being made, or too rich to travel, are refused before a file is written', async () => {
  const generating = 'These posts are still generating. Export them once they finish.'
  assert.deepEqual(await bridge.socialExportPack([busy]), { ok: false, error: generating })
  assert.deepEqual(await bridge.socialExportPack([]), { ok: false, error: 'Invalid request.' })
  assert.deepEqual(await bridge.socialExportPack(['gone']), { ok: false, error: 'Post not found.' })
  // The stored layout counts one layer more than the fifteen shapes given here, which takes it
  // just past the maximum.
  const rich = addPost('Rich', { layers: Array.from({ length: 15 }, () => ({ type: 'shape' })) })
  // One post that cannot travel stops the whole export, even beside a good one, and the answer
  // says which post and format it was.
  assert.deepEqual(await bridge.socialExportPack([spring, rich]), {
    ok: false,
    error: 'The pack has an invalid layout.',
    post: { name: 'Rich', format: 'portrait', layers: { count: 16, max: 15 } },
  })
})

test('a pack is taken in as it was looked at, for half an hour', async () => {
  await exportPosts(spring)
  const changed = await inspect()
  // The pack is rewritten after it was inspected, so the token no longer matches what lies at the
  // path.
  changePack(({ social }) => (social.posts[0]!['name'] = 'Other'))
  assert.deepEqual(await bridge.socialImportPack({ token: changed, brandId: target }), {
    ok: false,
    error: 'The file changed since it was checked. Pick it again.',
  })
  const token = await inspect()
  const wrongBrand = await bridge.socialImportPack({ token, brandId: 'gone' })
  assert.deepEqual(wrongBrand, { ok: false, error: 'Brand not found.' })
  const expired = { ok: false, error: 'Pick the post pack again.' }
  const now = Date.now()
  // Replaces the Date alone, so real timers go on working. The clock stands 31 minutes ahead, one
  // more than a token lasts.
  mock.timers.enable({ apis: ['Date'], now: now + 31 * 60_000 })
  assert.deepEqual(await bridge.socialImportPack({ token, brandId: target }), expired)
  // The real time has to be back before the next token is made, so that what follows depends on
  // the cancelling and not on the moved clock.
  mock.timers.reset()
  const canceled = await inspect()
  await bridge.socialCancelPack(canceled)
  assert.deepEqual(await bridge.socialImportPack({ token: canceled, brandId: target }), expired)
})

const custom = (key: string, width: number, height: number) => ({ key, name: key, width, height })
/**
 * Returns the layout itself and not a copy, so that assignments to it reach the manifest.
 */
const portrait = ({ social }: Pack) => social.posts[0]!.layouts['portrait']!

const REFUSED: [change: (pack: Pack) => void, error: string][] = [
  [({ manifest }) => (manifest['version'] = 2), 'Unsupported post pack version.'],
  [({ manifest }) => (manifest['format'] = 'corvane.brand-pack'), 'Not a post pack.'],
  [({ manifest }) => (manifest['social'] = []), 'The pack has an invalid social section.'],
  [({ files }) => files.pop(), 'The pack is incomplete — missing b.png.'],
  [({ files }) => delete files[0]!['sha256'], 'Invalid media metadata for a.png.'],
  [({ social }) => delete social.posts[0]!['folderKey'], 'The pack has an invalid post.'],
  [({ social }) => (social.posts[0]!['formats'] = ['cinema']), 'The pack has an invalid post.'],
  [
    ({ social }) => social.customFormats.push(custom('square', 99, 99)),
    'The pack has an invalid custom format.',
  ],
  [
    ({ social }) => social.customFormats.push(custom('x', 4000, 300)),
    'The pack has invalid custom format dimensions.',
  ],
  [({ social }) => social.folders.push({ key: ' ', name: 'x' }), 'The pack has an invalid folder.'],
  [(pack) => (portrait(pack)['pool'] = ['../a.png']), 'The pack has an invalid layout.'],
  [(pack) => (portrait(pack)['format'] = 'square'), 'The pack has an invalid layout.'],
  [
    (pack) => (portrait(pack)['layers'] = [{ type: 'image', fileName: '/etc/passwd' }]),
    'The pack has an unsafe image name.',
  ],
]

test('a pack that is damaged, foreign or made to do harm is refused', async () => {
  for (const [change, error] of REFUSED) {
    // Every change starts from a new export, so that one defect at a time is tested.
    await exportPosts(spring)
    changePack(change)
    const answer = await bridge.socialInspectPack()
    // If the pack were accepted, the left side would be false and the comparison would fail.
    assert.equal(!answer.ok && answer.error, error)
  }
})

test('formats of another studio become those of the same size here, or new ones as long as there is room', async () => {
  await exportPosts(spring)
  // The first custom format has the size of portrait and turns into it here. The post then has
  // portrait twice, and the layout that comes first, named "First", is kept. The other two sizes
  // are unknown in this studio.
  changePack(({ social }) => {
    social.customFormats = [
      custom('custom-a', 1080, 1350),
      custom('custom-b', 901, 902),
      custom('custom-c', 903, 904),
    ]
    const [post] = social.posts
    const design = post!.layouts['portrait']!
    post!['formats'] = ['custom-a', 'portrait', 'custom-b']
    post!.layouts = { 'custom-a': { ...design, name: 'First' }, portrait: design, 'custom-b': design }
  })
  // With 23 formats in place there is room for one more, but the pack brings two new sizes: 23 + 2
  // = 25, above the limit of 24. The format that no post uses counts as well. None of the sizes
  // made here matches one of the pack.
  for (let index = 0; index < 23; index++) {
    await bridge.socialAddCustomFormat({ name: `${index}`, width: 100 + index, height: 100 })
  }
  const elsewhere = newMediaFolder('formats')
  // A function, so that the same state can be read again after the refused import. Formats, posts
  // and the media folder must all be unchanged then.
  const known = () => [getSocialFormatConfig(), activeSocialFormats(), listSocialCreations().length]
  const before = known()
  const token = await inspect()
  assert.deepEqual(await bridge.socialImportPack({ token, brandId: target }), {
    ok: false,
    error: 'You can have at most 24 custom formats. Delete one before adding another.',
  })
  assert.deepEqual([known(), readdirSync(elsewhere)], [before, []])

  // Now 22 + 2 = 24 just fits. The same token still works, because a refused import does not use
  // it up.
  await bridge.socialDeleteCustomFormat(getSocialFormatConfig().custom[0]?.id ?? '')
  assert.deepEqual(await bridge.socialImportPack({ token, brandId: target }), { ok: true, count: 1 })
  const [arrived] = listSocialCreations()
  // The new format is found by its width, since it gets an id of this studio instead of the key
  // from the pack.
  const { id = '' } = getSocialFormatConfig().custom.find(({ width }) => width === 901) ?? {}
  assert.deepEqual([arrived?.formats, arrived?.layouts['portrait']?.name], [['portrait', id], 'First'])
  // The layout must carry the new id too, not just be filed under it.
  assert.equal(arrived?.layouts[id]?.format, id)
})

test('a post arrives with a name as short as the others have here', async () => {
  await exportPosts(spring)
  changePack(({ social }) => (social.posts[0]!['name'] = 'Spring'.repeat(100)))
  newMediaFolder('names')
  assert.deepEqual(await bridge.socialImportPack({ token: await inspect(), brandId: target }), {
    ok: true,
    count: 1,
  })
  // The 600 characters are cut to 60, which is ten times "Spring".
  assert.equal(listSocialCreations()[0]?.name, 'Spring'.repeat(10))
})
