import assert from 'node:assert/strict'
import { after, before, mock, test } from 'node:test'
import sharp from 'sharp'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { finishRun, startRun } from '#main/social/creation-runs.ts'
import { getSocialCreation } from '#main/social/social-creations.ts'
import { createSocialFolder } from '#main/social/social-folders.ts'
import { materializeSocialCutouts } from '#main/social/writing/cut-outs.ts'
import { describePoolEntries } from '#main/social/writing/pool-entries.ts'
import {
  buildNewSocialCreationBrief,
  insertWrittenSocialCreation,
  type WrittenPost,
  writeSocialCreationFormat,
} from '#main/social/writing/written-posts.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { writtenLayout } from '../../support/post-writers.ts'

await openBrandStudio()
const hub = await startModelHub()
process.env['LUNET_LOCAL_MODELS'] = hub.setting
after(async () => {
  // The worker is stopped before the hub is closed, so nothing is still talking to the hub when it
  // goes away.
  stopWorker()
  await hub.close()
})
const { id: brandId } = createBrand({ name: 'Salt' })

before(async () => {
  mock.method(console, 'warn', () => {})
  // A small dark square off the centre of a plain light wall gives the cut-out a clear subject.
  // The picture's full size, 300 x 200, is what the last test expects to find again.
  const jar = { create: { width: 60, height: 60, channels: 3, background: '#a02010' } } as const
  const wall = sharp({ create: { width: 300, height: 200, channels: 3, background: '#a0c8f0' } })
  const bytes = await wall
    .composite([{ input: jar, left: 150, top: 90 }])
    .png()
    .toBuffer()
  for (const name of ['jar.png', 'board.png']) await writeGeneratedMediaFile(name, bytes)
  const moodImages = [moodImage('1', { fileName: 'board.png', title: 'The counter at six' })]
  updateBrand(brandId, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }], moodImages })
})

/**
 * Valid as it stands, so a test overrides just the field it is about. The spaces around the brief
 * are deliberate: it has to be stored trimmed.
 */
function written(changes: Partial<WrittenPost> = {}): WrittenPost {
  return {
    brandId,
    folderId: null,
    format: 'portrait',
    template: writtenLayout(),
    brief: ' Our loaf ',
    postType: 'any',
    fileNames: ['jar.png'],
    writtenBy: 'mcp/somebody',
    ...changes,
  }
}

test("an assistant gets the studio's own briefing, and what it writes is a post like any other", async () => {
  const request = { brandId, format: 'square', brief: 'Our loaf', postType: 'product', fileNames: [] }
  const { system, user, fileNames } = await buildNewSocialCreationBrief(request)
  // The request names no pictures, so the brief offers the brand's mood image. These names are
  // passed on below, because slots in the layout are positions in this list.
  assert.deepEqual(fileNames, ['board.png'])
  assert.match(system, /art director/i)
  for (const part of [/^THE BRAND$/m, /The counter at six/, /^STRUCTURES FOR THIS POST/m, /^Our loaf$/m]) {
    assert.match(user, part)
  }

  const { creation, layout, notes } = await insertWrittenSocialCreation(
    written({ format: 'square', fileNames }),
  )
  assert.deepEqual([creation.name, creation.approved, creation.formats], [layout.name, true, ['square']])
  // The post type 'any' is no restriction and is stored as undefined.
  assert.deepEqual([layout.pool, layout.brief, layout.postType], [fileNames, 'Our loaf', undefined])
  assert.deepEqual([layout.id, layout.modelId], [creation.id, 'mcp/somebody'])
  assert.ok(Array.isArray(notes))

  // The banner brings neither pictures nor a brief; both are taken over from the creation. While a
  // run is open on that creation the write is refused, and the same call succeeds once the run is
  // finished.
  const banner = { id: creation.id, format: 'ad-728x90', template: writtenLayout('Now'), writtenBy: 'mcp' }
  startRun(creation.id, 'refine', 'square')
  await assert.rejects(writeSocialCreationFormat(banner), /This post is being worked on/)
  finishRun(creation.id, null)
  const { layout: second } = await writeSocialCreationFormat(banner)
  assert.deepEqual([second.pool, second.brief, second.format], [fileNames, 'Our loaf', 'ad-728x90'])
  assert.deepEqual(getSocialCreation(creation.id)?.formats, ['square', 'ad-728x90'])
})

test('what an assistant writes wrongly is refused in words that help it', async () => {
  // This folder exists, but belongs to another brand than the post, and is reported as not found.
  const foreign = createSocialFolder('Elsewhere', createBrand({ name: 'Rye' }).id).id
  const cases: [changes: Partial<WrittenPost>, error: string][] = [
    [{ format: 'poster' }, 'Unknown format.'],
    [{ folderId: foreign }, 'Folder not found.'],
    [{ template: { layers: [] } }, 'The layout has nothing in it.'],
    [{ template: writtenLayout(' ') }, 'The layout has nothing in it.'],
    [{ fileNames: [] }, 'Slot out of range on "photo": this post has 0 picture(s), so slots run 0-0.'],
    [
      { fileNames: ['gone.png'] },
      'A picture could not be read. Pass the fileNames the brief came back with.',
    ],
  ]
  for (const [changes, message] of cases) {
    // An object with a message compares the whole text, so a changed word in these sentences fails
    // here.
    await assert.rejects(insertWrittenSocialCreation(written(changes)), { message })
  }
})

test('pictures lose their background where the designer wants it, and stay as they are where that fails', async () => {
  const pool = [
    ...(await describePoolEntries(null, ['jar.png'])),
    { fileName: 'gone.png', title: '', width: 1, height: 1 },
    { fileName: '', title: 'A loaf', width: 1000, height: 1000, pending: true },
  ]
  // Slot 0 is the one that can be cut out, and naming it twice does no harm. Slot 1 has no file on
  // disk, slot 2 is still pending, 3 lies past the end, and 0.5 and '0' are not whole numbers.
  // None of these throws; their entries come back unchanged.
  const cutOut = await materializeSocialCutouts({ cutoutSlots: [1, 0, 0, 2, 0.5, 3, '0'] }, pool)
  assert.match(cutOut[0]?.fileName ?? '', /^cutout-/)
  // The result keeps the frame of the whole picture instead of shrinking to the 60 x 60 subject,
  // so a layout that places it needs no correction.
  assert.deepEqual([cutOut[0]?.width, cutOut[0]?.height], [300, 200], 'its place in the picture is kept')
  assert.deepEqual(cutOut.slice(1), pool.slice(1))
})
