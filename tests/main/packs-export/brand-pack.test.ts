/*
 * Sends brands through export and import over the bridge and compares what arrives with what left.
 * The dialogs answer with one fixed path, so every export overwrites the same pack and an import
 * reads whatever was written there last. The media folder is a global setting: a test usually
 * exports from `home`, then switches to a new folder that plays the other computer. Most tests use
 * one finished brand that is made once and later gains posts, so their order matters.
 */
import assert from 'node:assert/strict'
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, listBrands, updateBrand } from '#main/brands/brand-store.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { recolorLogoFile } from '#main/media/logo-recolouring.ts'
import { getSvgMasterDirectory, setMediaDirectory } from '#main/media/media-folder.ts'
import { clearCutShortImport } from '#main/packs-export/pack-import.ts'
import { planPackMedia, sha256 } from '#main/packs-export/pack-media.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { insertSocialCreation, listSocialCreations } from '#main/social/social-creations.ts'
import { createSocialFolder, getSocialFolder } from '#main/social/social-folders.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { socialPost } from '../../support/social.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
// The tables must exist before the bridge opens and the first brand is stored.
runMigrations(migrateStores)
const { bridge } = openBridge()

const home = newMediaFolder('home')
const packPath = join(studio.userData, 'pack.zip')
/**
 * While this is false the dialogs behave as if they were closed: opening yields no path and saving
 * yields null.
 */
let answersDialogs = true
const unasked = async () => null
setDialogProvider({
  message: unasked,
  folder: unasked,
  open: async () => (answersDialogs ? [packPath] : []),
  save: async () => (answersDialogs ? packPath : null),
})

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 1h7v7z"/></svg>'
/**
 * Each picture has its own colour and the two SVG files differ in their path, so a mix-up of files
 * would show in the bytes.
 */
const FILES = {
  'logo-1.jpg': await picture('#14532d', 'jpeg'),
  'logo-1.svg': Buffer.from(SVG),
  'brand-logo-variant-1.svg': Buffer.from(SVG.replace('M1 1', 'M0 0')),
  'ref-1.png': await picture('#e9c46a', 'png'),
  'gen-1.png': await picture('#ff0000', 'png'),
  'gen-2.png': await picture('#00ff00', 'png'),
}
for (const [name, bytes] of Object.entries(FILES)) writeFileSync(join(home, name), bytes)

/**
 * Also makes the new folder the current media folder. `mkdirSync` is not recursive here, so a name
 * can be used once and its parent must exist.
 */
function newMediaFolder(name: string): string {
  const folder = join(studio.userData, name)
  mkdirSync(folder)
  setMediaDirectory(folder)
  return folder
}

function picture(background: string, format: 'png' | 'jpeg'): Promise<Buffer> {
  return sharp({ create: { width: 8, height: 8, channels: 3, background } })
    .toFormat(format)
    .toBuffer()
}

function addFinishedBrand(): Brand {
  const { id } = createBrand({
    name: 'Rye & Fern',
    logoFileName: 'logo-1.jpg',
    logoSvgFileName: 'logo-1.svg',
    productFileNames: ['ref-1.png'],
  })
  // `logo-1.svg` serves as both the logo and its negative, and `ref-1.png` as both product picture
  // and source of a mood image. A file with two uses must still travel as one.
  updateBrand(id, {
    logoVariants: {
      negative: 'logo-1.svg',
      colored: ['brand-logo-variant-1.svg'],
      names: { 'brand-logo-variant-1.svg': 'Winter' },
    },
    colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
    moodImages: [
      moodImage('a', { fileName: 'gen-1.png', productFileName: 'ref-1.png' }),
      moodImage('b', { fileName: 'gen-2.png' }),
    ],
  })
  setBrandStatus(id, 'done')
  // Reads the brand back from the store, so that later comparisons start from what was really
  // saved.
  return listBrands().find((brand) => brand.id === id) ?? assert.fail()
}

/** What the brand calls its files. */
function filesOf({ logoFileName, logoSvgFileName, logoVariants, productShots, moodImages }: Brand) {
  const pictures = moodImages?.map(({ fileName, productFileName }) => [fileName, productFileName])
  return { logoFileName, logoSvgFileName, logoVariants, shots: productShots.map((s) => s.fileName), pictures }
}

const original = addFinishedBrand()

async function exportBrand(): Promise<string[]> {
  const exported = await bridge.exportBrand(original.id)
  // A refusal ends the test with the whole answer as its message; otherwise the names of the files
  // that could not be packed are passed on.
  assert.ok(exported.ok, JSON.stringify(exported))
  return exported.missingFiles
}

async function importBrand(): Promise<Brand> {
  const imported = await bridge.importBrand()
  assert.ok(imported.ok, JSON.stringify(imported))
  return imported.brand
}

test('a brand arrives with all its files, which a second import at the same time uses too', async () => {
  setMediaDirectory(home)
  assert.deepEqual(await exportBrand(), [])
  const elsewhere = newMediaFolder('elsewhere')
  const brands = await Promise.all([importBrand(), importBrand()])
  // Either of the two imports may be the one that gets the number, so the names are sorted before
  // they are compared.
  const names = brands.map(({ name }) => name).toSorted()
  assert.deepEqual(names, ['Rye & Fern (imported)', 'Rye & Fern (imported) 2'])
  for (const brand of brands) assert.deepEqual(filesOf(brand), filesOf(original))
  for (const [name, bytes] of Object.entries(FILES)) {
    assert.deepEqual(readFileSync(join(elsewhere, name)), bytes)
  }
  // Two imports of the same files leave one copy of each: the count stays that of `FILES`, with no
  // renamed duplicates.
  assert.equal(readdirSync(elsewhere).length, Object.keys(FILES).length)
})

test('a logo that was recoloured can be given other colours where it arrives', async () => {
  setMediaDirectory(home)
  const name = 'brand-logo-7.svg'
  const neutral = SVG.replace('<path', '<path fill="#000000"')
  writeFileSync(join(home, name), neutral)
  const colors = (foreground: string) => ({ fileName: name, foreground, background: 'transparent' })
  // The logo is recoloured before the export, so the pack holds a file whose black fill has
  // already been replaced by `#14532d`.
  await recolorLogoFile(colors('#14532d'))
  const { id } = createBrand({ name: 'Recoloured', logoSvgFileName: name })
  setBrandStatus(id, 'done')
  await bridge.exportBrand(id)

  const elsewhere = newMediaFolder('coloured')
  const { logoSvgFileName } = await importBrand()
  assert.equal(logoSvgFileName, name)
  assert.match(readFileSync(join(elsewhere, name), 'utf8'), /fill="#14532d"/)
  // Colouring it again must work from what the pack brought along, since the new folder held
  // nothing before the import.
  await recolorLogoFile(colors('#e9c46a'))
  assert.match(readFileSync(join(elsewhere, name), 'utf8'), /fill="#e9c46a"/)
})

test('a damaged master stays behind, and the brand arrives', async () => {
  setMediaDirectory(home)
  const name = 'brand-logo-8.svg'
  writeFileSync(join(home, name), SVG)
  await recolorLogoFile({ fileName: name, foreground: '#14532d', background: 'transparent' })
  // Only the master is emptied. The coloured logo in the media folder stays sound, so the brand
  // still has a logo to arrive with.
  writeFileSync(join(getSvgMasterDirectory(), name), '')
  const { id } = createBrand({ name: 'Damaged', logoSvgFileName: name })
  setBrandStatus(id, 'done')
  await bridge.exportBrand(id)
  newMediaFolder('undamaged')
  assert.equal((await importBrand()).logoSvgFileName, name)
})

test('a name that another file has taken is left to it', async () => {
  setMediaDirectory(home)
  await exportBrand()
  const elsewhere = newMediaFolder('taken')
  const own = await picture('#0000ff', 'png')
  const variant = 'brand-logo-variant-1.svg'
  // Three names are occupied by a blue picture that matches none of the packed files. The other
  // names are free and can be kept.
  for (const name of ['ref-1.png', 'gen-1.png', variant]) writeFileSync(join(elsewhere, name), own)

  const { logoVariants, moodImages } = await importBrand()
  assert.deepEqual(readFileSync(join(elsewhere, 'gen-1.png')), own)
  const [image] = moodImages ?? []
  // The arriving picture moves to a new name with its own bytes, and the brand refers to it there;
  // the blue one keeps `gen-1.png`.
  assert.match(image?.fileName ?? '', /^ref-\w+\.png$/)
  assert.deepEqual(readFileSync(join(elsewhere, image?.fileName ?? '')), FILES['gen-1.png'])
  assert.deepEqual(readFileSync(join(elsewhere, image?.productFileName ?? '')), FILES['ref-1.png'])
  const [colored = ''] = logoVariants.colored ?? []
  assert.match(colored, /^brand-logo-variant-\w+\.svg$/)
  assert.notEqual(colored, variant)
  // The names of variants are keyed by file name, so the key has to change together with the file
  // or "Winter" would be lost.
  assert.deepEqual(logoVariants.names, { [colored]: 'Winter' })
})

test('files of a pack that would get the same name are kept apart, unless they are the same', async () => {
  newMediaFolder('planned')
  const [one, other] = [Buffer.from('one'), Buffer.from('other')]
  // The first three names all come down to `ref_1.png`. The first takes it, the second has other
  // bytes and needs a new name, and the third has the same bytes as the first and shares its file.
  // The fourth differs only in its capitals, which is no difference on many disks.
  const pack = new Map([
    ['ref 1.png', one],
    ['ref_1.png', other],
    ['ref+1.png', one],
    ['REF_1.png', other],
  ])
  const { remap, toWrite } = await planPackMedia([...pack.keys()], pack)
  const renamed = remap.get('ref_1.png') ?? ''
  const inCapitals = remap.get('REF_1.png') ?? ''
  assert.deepEqual([...remap.values()], ['ref_1.png', renamed, 'ref_1.png', inCapitals])
  assert.match(renamed, /^ref-\w+\.png$/)
  assert.match(inCapitals, /^ref-\w+\.png$/, 'many disks take it for the first one')
  // Four names in the pack lead to three files on disk, as the shared one is written once.
  assert.deepEqual(
    toWrite.map(({ name, bytes }) => [name, bytes]),
    [
      ['ref_1.png', one],
      [renamed, other],
      [inCapitals, other],
    ],
  )
})

test('a brand travels without the files that are gone or are not what their name says', async () => {
  const folder = newMediaFolder('incomplete')
  for (const [name, bytes] of Object.entries(FILES)) writeFileSync(join(folder, name), bytes)
  for (const name of ['logo-1.svg', 'gen-2.png']) rmSync(join(folder, name))
  // The name says PNG but the bytes are a JPEG, so the file is reported like the two that were
  // deleted.
  writeFileSync(join(folder, 'ref-1.png'), FILES['logo-1.jpg'])
  assert.deepEqual(await exportBrand(), ['logo-1.svg', 'ref-1.png', 'gen-2.png'])
  // The import goes into the same folder. The files that did travel lie there unchanged, so they
  // are found again under their names.
  const arrived = await importBrand()
  // Every reference to a lost file goes as well: the negative logo disappears with `logo-1.svg`,
  // and the first mood image loses its product picture but keeps its own.
  assert.deepEqual(filesOf(arrived), {
    logoFileName: 'logo-1.jpg',
    logoSvgFileName: null,
    logoVariants: { colored: ['brand-logo-variant-1.svg'], names: { 'brand-logo-variant-1.svg': 'Winter' } },
    shots: [],
    pictures: [
      ['gen-1.png', undefined],
      [null, undefined],
    ],
  })
  // A mood image without its file keeps its place on the board and is marked as failed, with the
  // reason.
  const [, lost] = arrived.moodImages ?? []
  assert.deepEqual([lost?.status, lost?.error], ['failed', 'Image file was missing at export.'])
})

test('a brand with a large board travels whole, also without its posts', async () => {
  setMediaDirectory(home)
  const names = Array.from({ length: 90 }, (_, index) => `gen-large-${index}.png`)
  // All 90 pictures have the same bytes under different names, and each must still arrive as an
  // entry of its own.
  for (const name of names) writeFileSync(join(home, name), FILES['gen-1.png'])
  const { id } = createBrand({ name: 'Large' })
  updateBrand(id, { moodImages: names.map((fileName) => moodImage(fileName, { fileName })) })
  setBrandStatus(id, 'done')
  insertSocialCreation(socialPost({ name: 'Private', brandId: id }))
  // Posts travel only when `includePosts` asks for them, so the one stored just above must not
  // turn up with the new brand.
  assert.ok((await bridge.exportBrand(id)).ok)
  newMediaFolder('large')
  const arrived = await importBrand()
  assert.equal(arrived.moodImages?.filter(({ fileName }) => fileName).length, names.length)
  assert.ok(!listSocialCreations().some(({ brandId }) => brandId === arrived.id))
})

test('only a finished brand travels, and closing the dialog is no mistake', async () => {
  setMediaDirectory(home)
  const { id } = createBrand({ name: 'Draft' })
  const error = 'Only a finished brand can be exported. Wait for generation to complete.'
  assert.deepEqual(await bridge.exportBrand(id), { ok: false, error })
  assert.deepEqual(await bridge.exportBrand('gone'), { ok: false, error: 'Brand not found.' })
  assert.deepEqual(await bridge.exportBrand(''), { ok: false, error: 'Invalid id.' })
  answersDialogs = false
  const canceled = { ok: false, error: 'Canceled.', canceled: true }
  // The two calls run one after the other, and both report `canceled` so that a closed dialog can
  // be told from a failure.
  assert.deepEqual([await bridge.exportBrand(original.id), await bridge.importBrand()], [canceled, canceled])
  answersDialogs = true
})

/**
 * The parts of an unpacked pack that a test may alter. `brand` and `files` are the same objects as
 * those inside `manifest`, so they must be changed in place to have an effect.
 */
interface Pack {
  manifest: Record<string, unknown>
  brand: Record<string, unknown>
  files: Record<string, unknown>[]
  entries: Record<string, Uint8Array>
}

/** Imports the exported brand as somebody else may have changed it. */
async function importChanged(change: (pack: Pack) => void): ReturnType<typeof bridge.importBrand> {
  const { 'manifest.json': text, ...entries } = unzipSync(readFileSync(packPath))
  const manifest = JSON.parse(new TextDecoder().decode(text)) as Pack['manifest'] & Omit<Pack, 'manifest'>
  change({ manifest, brand: manifest.brand, files: manifest.files, entries })
  const changed = zipSync({ ...entries, 'manifest.json': new TextEncoder().encode(JSON.stringify(manifest)) })
  // The changed pack replaces the exported one. Whoever wants an untouched pack afterwards has to
  // export again.
  writeFileSync(packPath, changed)
  return bridge.importBrand()
}

/**
 * Each entry spoils a sound pack in one way and names the message expected for it. Flipping one
 * bit at byte 40 leaves the length as it was, so only the checksum can tell. Messages that name a
 * file rely on the order in the pack: `logo-1.jpg` comes first and `gen-2.png` last.
 */
const REFUSED: [change: (pack: Pack) => void, error: string][] = [
  [({ entries }) => (entries['media/gen-1.png']![40]! ^= 1), 'gen-1.png is corrupted (checksum mismatch).'],
  [({ entries }) => delete entries['media/gen-1.png'], 'The pack is missing gen-1.png.'],
  [({ files }) => files.pop(), 'The pack is incomplete — missing gen-2.png.'],
  [({ files }) => delete files[0]!['sha256'], 'Invalid media metadata for logo-1.jpg.'],
  [
    ({ files }) => (files[0]!['name'] = '../../logo-1.jpg'),
    'The pack contains an unsafe file name: ../../logo-1.jpg',
  ],
  [
    ({ files }) => files.push(...Array.from({ length: 75 }, () => files[0]!)),
    'The pack contains an unexpected number of files.',
  ],
  [({ brand }) => (brand['name'] = ' '), 'The pack does not contain a brand.'],
  [({ manifest }) => (manifest['format'] = 'corvane.style-pack'), 'Not a brand pack.'],
  [({ manifest }) => (manifest['version'] = 4), 'This pack was made by a newer version of the app.'],
  [
    ({ entries, files }) => {
      // Length and checksum are made to fit the script, so those checks pass and only reading it
      // as a picture can refuse it.
      const script = new TextEncoder().encode('#!/bin/sh')
      entries['media/gen-1.png'] = script
      Object.assign(
        files.find(({ name }) => name === 'gen-1.png')!,
        {
          bytes: script.length,
          sha256: sha256(script),
        },
      )
    },
    'Input buffer contains unsupported image format',
  ],
]

test('a pack that is damaged, foreign or made to do harm leaves nothing behind', async () => {
  const folder = newMediaFolder('refusing')
  const brands = listBrands().length
  for (const [change, error] of REFUSED) {
    // Every case starts from a fresh export out of `home`, because the one before has overwritten
    // the pack. Then the empty folder is set, where anything left behind would be seen.
    setMediaDirectory(home)
    await exportBrand()
    setMediaDirectory(folder)
    assert.deepEqual(await importChanged(change), { ok: false, error })
  }
  // The first content is only the two letters a zip begins with; the second is a proper archive
  // that has no manifest.
  for (const content of ['PK', zipSync({ 'readme.txt': new Uint8Array(9) })]) {
    writeFileSync(packPath, content)
    const answer = await bridge.importBrand()
    assert.match(answer.ok ? '' : answer.error, /not a readable zip archive|no manifest\.json/)
  }
  // `truncateSync` also lengthens a file, here to 500,000,001 bytes, without the test having to
  // hold that much in memory.
  truncateSync(packPath, 500_000_001)
  const tooLarge = 'That file is too large to be a brand pack.'
  assert.deepEqual(await bridge.importBrand(), { ok: false, error: tooLarge })
  // Checked once after all the refusals: as many brands as before and not a single file in the
  // folder.
  assert.deepEqual([listBrands().length, readdirSync(folder)], [brands, []])
})

test('a brand that cannot be stored takes its files away again, but none that were there', async () => {
  setMediaDirectory(home)
  await exportBrand()
  const folder = newMediaFolder('failing')
  // This file is there beforehand with the same bytes, so the import can use it without writing
  // it. Taking back the import must therefore spare it.
  writeFileSync(join(folder, 'gen-1.png'), FILES['gen-1.png'])
  // The trigger makes the database refuse the brand itself, and its text comes back as the error.
  // It has to be dropped again, or every later brand would be refused too.
  getDatabase().exec(
    "CREATE TEMP TRIGGER full BEFORE INSERT ON brands BEGIN SELECT RAISE(ABORT, 'full'); END",
  )
  assert.deepEqual(await bridge.importBrand(), { ok: false, error: 'full' })
  getDatabase().exec('DROP TRIGGER full')
  assert.deepEqual(readdirSync(folder), ['gen-1.png'])
})

test('a brand that comes back while the drive with its pictures is away costs it none of them', async () => {
  const drive = join(studio.userData, 'drive')
  mkdirSync(drive)
  const folder = newMediaFolder('drive/pictures')
  for (const [name, bytes] of Object.entries(FILES)) writeFileSync(join(folder, name), bytes)
  // The pack is made while the pictures can still be read; the next line takes them out of reach.
  await exportBrand()
  renameSync(drive, `${drive} in a pocket`)
  // Names the place where the drive should be. With the folder renamed nothing is there, so the
  // import is refused instead of starting a new folder in its place.
  setSetting('media_directory_mount', drive)
  const error = 'The drive with the media folder is not connected.'
  assert.deepEqual(await bridge.importBrand(), { ok: false, error })
  renameSync(`${drive} in a pocket`, drive)
  setSetting('media_directory_mount', '')
  // The clean-up runs once the pictures are in reach again. Had the refused import claimed any of
  // them as its own, they would be missing from the list below.
  await clearCutShortImport()
  assert.deepEqual(readdirSync(folder).toSorted(), Object.keys(FILES).toSorted())
})

test('packs of older versions and packs with posts bring their brand', async () => {
  setMediaDirectory(home)
  await exportBrand()
  const older = await importChanged(({ manifest, files }) => {
    manifest['version'] = 2
    for (const file of files) delete file['sha256']
  })
  // Works on the pack that the call before has left, so it still has version 2 and no checksums
  // when the posts are added.
  const withPosts = await importChanged(({ manifest, entries, files }) => {
    manifest['social'] = { posts: [], folders: [], customFormats: [] }
    // A hundred files that the brand does not use get through here, next to a `social` part, while
    // 75 surplus entries without one are refused above.
    for (let post = 0; post < 100; post++) {
      entries[`media/post-${post}.png`] = FILES['gen-1.png']
      files.push({ name: `post-${post}.png` })
    }
  })
  assert.ok(older.ok && withPosts.ok, JSON.stringify([older, withPosts]))
  // No post refers to these pictures, so they are not written to the folder.
  assert.ok(!readdirSync(home).includes('post-0.png'))
})

test('the posts of a brand come along, in their folders and in their order', async () => {
  setMediaDirectory(home)
  writeFileSync(join(home, 'post.png'), FILES['gen-1.png'])
  const folder = createSocialFolder('Spring', original.id).id
  // `gone.png` was never written. It is reported by the export, and its place in the pool arrives
  // as an empty name, so the other entries keep their positions.
  const layouts = { portrait: sanitizeSocialTemplate({ pool: ['post.png', 'gone.png'] }, '', false) }
  for (const [name, folderId] of [
    ['Older', null],
    ['Newer', folder],
  ] as const) {
    // "Older" is stored first, and the list shows the newest first. The same order after the
    // import means that it did not turn the posts round.
    insertSocialCreation(socialPost({ name, folderId, layouts, brandId: original.id }))
  }
  const exported = await bridge.exportBrand(original.id, { includePosts: true })
  assert.deepEqual(exported.ok && [exported.missingFiles, exported.skippedPosts], [['gone.png'], []])
  const elsewhere = newMediaFolder('with-posts')
  const { id } = await importBrand()
  // The posts of the original brand lie in the same store, so only those with the new brand's id
  // count.
  const posts = listSocialCreations().filter(({ brandId }) => brandId === id)
  assert.deepEqual(
    posts.map((post) => [
      post.name,
      post.folderId && getSocialFolder(post.folderId)?.name,
      post.layouts['portrait']?.pool,
    ]),
    [
      ['Newer', 'Spring', ['post.png', '']],
      ['Older', null, ['post.png', '']],
    ],
  )
  assert.ok(readdirSync(elsewhere).includes('post.png'))
})

test('a post keeps the version of the logo that it shows, also when its file gets another name', async () => {
  setMediaDirectory(home)
  const variant = 'brand-logo-variant-1.svg'
  const logo = { type: 'logo', variant, frame: { x: 0, y: 0, w: 0.2, h: 0.1 } }
  const layouts = { portrait: sanitizeSocialTemplate({ layers: [logo] }, '', false) }
  insertSocialCreation(socialPost({ name: 'Wintry', layouts, brandId: original.id }))
  await bridge.exportBrand(original.id, { includePosts: true })
  // The new folder already has another drawing under the name of the variant, which forces the
  // import to rename the one it brings.
  writeFileSync(join(newMediaFolder('recoloured'), variant), SVG.replace('M1 1', 'M2 2'))
  const { id, logoVariants } = await importBrand()
  const arrived = listSocialCreations().find(({ brandId, name }) => brandId === id && name === 'Wintry')
  const [layer] = arrived?.layouts['portrait']?.layers ?? []
  // Makes sure that the file really was renamed; without that the next check would prove nothing
  // about the layer following it.
  assert.notEqual(logoVariants.colored?.[0], variant)
  assert.equal(layer?.type === 'logo' && layer.variant, logoVariants.colored?.[0])
})

test('posts from when they were a part of their brand arrive too, with the corners they had', async () => {
  const layers = [{ type: 'shape', radius: 0.05, frame: { x: 0, y: 0, w: 0.5, h: 0.4 } }]
  const socialTemplates = [
    { name: 'First', layers, pool: ['gen-1.png', 'gone.png'] },
    { name: 'Second', layers },
  ]
  // The same radius of 0.05 is read in two ways: a pack of version 1 arrives with 0.1, one of
  // version 2 with 0.05 unchanged.
  for (const [version, radius] of [
    [1, 0.1],
    [2, 0.05],
  ]) {
    setMediaDirectory(home)
    // Without a new export the second round would start from the pack that the first one has
    // changed.
    await exportBrand()
    const imported = await importChanged(({ manifest, brand }) => {
      manifest['version'] = version
      // The posts are put inside the brand, where these versions kept them, and must come out as
      // posts of their own in the same order.
      brand['socialTemplates'] = socialTemplates
    })
    const { id, socialFreeUsed } = imported.ok ? imported.brand : assert.fail(imported.error)
    assert.equal(socialFreeUsed, true)
    const [first, second] = listSocialCreations().filter(({ brandId }) => brandId === id)
    assert.deepEqual([first?.name, second?.name], ['First', 'Second'])
    const { pool, layers: arrived } = first?.layouts['portrait'] ?? {}
    const [shape] = arrived ?? []
    // `gone.png` is dropped from the pool here and leaves no empty place, unlike in a pack that
    // brings its posts separately.
    assert.deepEqual([pool, shape?.type === 'shape' && shape.radius], [['gen-1.png'], radius])
  }
})
