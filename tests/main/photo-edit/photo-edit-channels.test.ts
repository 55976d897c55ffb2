import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { PhotoEditHistoryAnswer, PhotoEditRequest, PhotoEditVersionRequest } from '#bridge/photo-edit.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { getGeneratedImage, readGeneratedImageRow } from '#main/generation/generation-records.ts'
import { writeFirstCopy } from '#main/generation/paid-pictures/first-copies.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { getMediaDirectory, resolveMediaFilePath, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { AS_IT_IS } from '#main/photo-edit/compositing/photo-edit-pixels.ts'
import { generatePhotoEditVersion, photoEditModels } from '#main/photo-edit/photo-edit-generation.ts'
import { migratePhotoEdits, reservePhotoEditVersion } from '#main/photo-edit/photo-edit-store.ts'
import { runPhotoEditTool } from '#main/photo-edit/photo-edit-tools.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { buyImage } from '#main/spending/models/paid-image.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import type { PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openBridge } from '../../support/bridge.ts'
import { openSpendingStudio } from '../../support/spending.ts'
import { until } from '../../support/until.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
migratePhotoEdits()
migrateMediaTags()
await addOpenRouterKey(STAND_IN_KEY)
const { bridge } = openBridge()
const IMAGES = 'POST /api/v1/images'
const CHAT = 'POST /api/v1/chat/completions'
const MODEL = 'google/gemini-3.1-flash-image'
/**
 * In a photo of 600 x 400 this covers 150 to 300 across and 100 to 300 down, so (225, 200) is its
 * middle.
 */
const box = { x: 0.25, y: 0.25, w: 0.25, h: 0.5, instruction: 'Put a pear here.' }

async function openPhoto(name: string, width = 600, height = 400): Promise<PhotoEditHistory> {
  // Noise gives neighbouring pixels different values, so a shifted or redrawn area can't pass for
  // the original.
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const
  const image = sharp({ create: { width, height, channels: 3, background: '#000', noise } })
  await writeGeneratedMediaFile(name, await image.png().toBuffer())
  return history(await bridge.openPhotoEdit(name))
}

function history(answer: PhotoEditHistoryAnswer): PhotoEditHistory {
  // A refusal carries its reason into the message of the failed test.
  assert.ok(answer.ok, JSON.stringify(answer))
  return answer.history
}

/**
 * Starts from the first version, the photo as it was opened. Each call makes a new request id, and
 * that id becomes the id of the version, so sending the same object twice is the same order.
 */
function orderFor(photo: PhotoEditHistory, order: Partial<PhotoEditRequest> = {}): PhotoEditRequest {
  const [root] = photo.versions
  return {
    editId: photo.id,
    parentVersionId: root?.id ?? '',
    requestId: randomUUID(),
    regions: [box],
    frame: null,
    modelId: MODEL,
    ...order,
  }
}

async function finished({ editId, requestId }: PhotoEditVersionRequest): Promise<PhotoEditVersion> {
  let version: PhotoEditVersion | undefined
  await until(async () => {
    version = history(await bridge.getPhotoEdit(editId)).versions.find(({ id }) => id === requestId)
    // A version that isn't in the history ends the waiting too, and the assertion after it fails
    // at once.
    return version?.status !== 'processing'
  })
  assert.ok(version)
  return version
}

async function pixels(fileName: string | null) {
  const path = await resolveMediaFilePath(fileName)
  assert.ok(path.ok)
  // With alpha ensured, each pixel takes four bytes: in a picture 600 wide, (225, 200) starts at
  // byte (200 * 600 + 225) * 4 = 480900. The spread below turns them into a plain array, which can
  // be compared with a literal.
  const { data, info } = await sharp(path.fullPath).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  const at = (x: number, y: number) => data.subarray((y * info.width + x) * 4, (y * info.width + x) * 4 + 4)
  return { at: (x: number, y: number) => [...at(x, y)], width: info.width, height: info.height }
}

function imageRequests(): { prompt: string; resolution?: string; input_references: unknown[] }[] {
  return openRouter.requestsTo(IMAGES).map(({ json }) => json as ReturnType<typeof imageRequests>[number])
}

const workingFiles = (id: string) =>
  readdirSync(getMediaDirectory())
    .filter((name) => name.includes(id))
    .toSorted()

test('an edit changes what was marked and keeps every other pixel', async () => {
  const photo = await openPhoto('photo.png')
  await openPhoto('pear.png', 50, 50)
  const order = orderFor(photo, {
    regions: [
      { ...box, reference: 'pear.png' },
      { x: 0.8, y: 0, w: 0.1, h: 0.1, instruction: 'Lighter.' },
    ],
  })
  // The second call repeats the request id, as a double click would. It has to return the same
  // history and must not order another picture, which the count of image requests confirms below.
  const [started, repeated] = [await bridge.startPhotoEdit(order), await bridge.startPhotoEdit(order)]
  assert.equal(history(started).versions.at(-1)?.status, 'processing')
  assert.deepEqual(repeated, started)

  const version = await finished(order)
  assert.deepEqual([version.error, version.drift], [null, false])
  const [before, now] = [await pixels('photo.png'), await pixels(version.fileName)]
  assert.notDeepEqual(now.at(225, 200), before.at(225, 200))
  // All three points are outside both marks; the second mark covers only 480 to 540 across and 0
  // to 40 down.
  for (const [x, y] of [
    [5, 395],
    [400, 200],
    [599, 399],
  ] as const) {
    assert.deepEqual(now.at(x, y), before.at(x, y))
  }

  // This works because no test before this one has ordered a picture. The three images are the
  // photo, the map of the regions and the pear, in that order, which is why the prompt calls the
  // pear Image 3.
  const [request, ...others] = imageRequests()
  assert.deepEqual([request?.input_references.length, others.length], [3, 0])
  const prompt = request?.prompt ?? ''
  assert.match(prompt, /Image 3 is the reference for R1:/)
  assert.match(
    prompt,
    /R2 \(blue outline\)\n- User feedback: "Lighter\."\n- Now: .+\n- Problem: .+\n- Target: /,
  )
  // Besides the map and the picture as the model returned it, no file may carry the id of the
  // request.
  const names = [`photo-edit-internal-${order.requestId}-map.png`, version.rawFileName]
  assert.deepEqual(workingFiles(order.requestId), names)
  // The record of the paid picture has to name the finished file, not the raw one, and list the
  // references in the order in which they were sent.
  const record = getGeneratedImage(version.generatedImageId ?? '')
  assert.deepEqual(
    [record?.status, record?.fileName, record?.taskKey],
    ['completed', version.fileName, 'photo-edit'],
  )
  assert.deepEqual(record?.referenceFileNames, ['photo.png', names[0], 'pear.png'])
  // The finished file belongs to the history of the photo, so opening it must not begin a new one.
  assert.equal(history(await bridge.openPhotoEdit(version.fileName ?? '')).id, photo.id)
})

test('an enlarged canvas is filled, or stays empty where nothing was marked', async () => {
  const photo = await openPhoto('view.png')
  // The frame says which part of the new canvas the photo takes. At 0.75 of the width, 600 pixels
  // become a canvas of 800, and the photo stays at the left, so its coordinates don't change.
  const frame = { x: 0, y: 0, w: 0.75, h: 1, fill: true }
  const filled = await finished(await start(orderFor(photo, { frame, regions: [] })))
  const whole = await pixels(filled.fileName)
  assert.deepEqual([whole.width, whole.height, whole.at(799, 10)[3]], [800, 400, 255])
  assert.deepEqual(whole.at(300, 200), (await pixels('view.png')).at(300, 200))

  // Regions are fractions of the enlarged canvas: this one covers 640 to 800 across and 200 to 400
  // down. So (799, 390) is painted, while (799, 10) lies outside and stays transparent.
  const corner = { x: 0.8, y: 0.5, w: 0.2, h: 0.5, instruction: '' }
  const partly = await finished(
    await start(orderFor(photo, { frame: { ...frame, fill: false }, regions: [corner] })),
  )
  const part = await pixels(partly.fileName)
  assert.deepEqual([part.at(799, 10)[3], part.at(799, 390)[3]], [0, 255])
})

async function start(order: PhotoEditRequest): Promise<PhotoEditRequest> {
  // A refused order fails here with its reason, and not later while waiting for a version.
  history(await bridge.startPhotoEdit(order))
  return order
}

test('a failed edit says why, and the photo can be edited again at once', async () => {
  const photo = await openPhoto('again.png')
  // The request succeeds but brings words and no picture; those words become the error of the
  // version.
  const silence = { status: 200, body: { choices: [{ message: { content: 'I would rather not.' } }] } }
  openRouter.answerOnce(IMAGES, silence)
  const refused = await finished(await start(orderFor(photo)))
  assert.deepEqual([refused.status, refused.error], ['failed', 'I would rather not.'])
  // Here only the analysis fails. The edit goes on with the wish as it was written, and the prompt
  // lacks the lines that an analysis would add.
  openRouter.answerOnce(CHAT, { status: 200, body: { choices: [{ message: { content: 'no JSON' } }] } })
  const retried = await finished(await start(orderFor(photo)))
  assert.equal(retried.status, 'completed')
  const prompt = imageRequests().at(-1)?.prompt ?? ''
  assert.ok(prompt.includes('"Put a pear here."') && !prompt.includes('- Target:'))
})

test('nobody reads the words of a mistake in the program', async (t) => {
  // Keeps the output quiet during this test; the mock ends with it.
  t.mock.method(console, 'error', () => {})
  const photo = await openPhoto('mistake.png')
  const model = photoEditModels()[0]
  assert.ok(model)
  // The cast gets a value past the types that breaks the code while it runs.
  const broken = { regions: null as unknown as PhotoEditRegion[] }
  const runs = [
    (version: PhotoEditVersion) => generatePhotoEditVersion({ ...version, ...broken }, 'mistake.png', model),
    (version: PhotoEditVersion) => runPhotoEditTool(version, 'mistake.png', 'unheard of' as 'cutout'),
  ]
  for (const run of runs) {
    const order = orderFor(photo)
    // The version is reserved directly and the functions are called without the bridge, whose
    // checks would refuse such an order. The failure shows up in the reserved version.
    await run(reservePhotoEditVersion({ ...order, regions: [] }).version)
    const { status, error } = await finished(order)
    // An empty error differs from `null`: the version did fail, but there is no message meant for
    // the reader.
    assert.deepEqual([status, error], ['failed', ''])
  }
})

test('what is drawn into a large photo is as sharp as the photo, at the price of that resolution', async () => {
  const photo = await openPhoto('large.png', 2400, 1600)
  // The connection breaks before an answer, so no price is reported and the record has to hold an
  // estimate.
  openRouter.answerOnce(IMAGES, { hangUp: true })
  const lost = await finished(await start(orderFor(photo)))
  assert.deepEqual(imageRequests().at(-1)?.resolution, '2K')
  // The id of the version is stored as the order id of the paid call, which links the two.
  const call = getDatabase().prepare('SELECT * FROM generated_images WHERE order_id = ?').get(lost.id)
  assert.deepEqual([call?.['cost_source'], call?.['cost_usd']], ['estimated', 0.105])
})

test('a picture that had arrived when the studio was killed still becomes the version', async () => {
  const photo = await openPhoto('killed.png')
  const { requestId: versionId, ...order } = orderFor(photo)
  const regions = [{ ...box, group: 0 }]
  // Reserved but never run, the version is left as it would be if the studio had stopped while
  // working on it.
  reservePhotoEditVersion({ ...order, requestId: versionId, regions })
  const call = await buyImage(
    { modelId: MODEL, source: 'ui', prompt: 'A pear', taskKey: 'photo-edit' },
    { aspectRatio: '3:2', outputFormat: 'png' },
  )
  assert.ok(call.ok)
  const drawn = await sharp({ create: { width: 600, height: 400, channels: 3, background: '#f00' } })
    .png()
    .toBuffer()
  // The picture is on disk with the id of its version, but not yet composited. These details are
  // all that the take-up has to finish the edit with.
  await writeFirstCopy(call.logRowId, drawn, {
    use: 'photo-edit',
    details: { versionId, shown: AS_IT_IS },
    stem: 'edit-of-before',
    ext: 'png',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: true,
    aspectRatio: '3:2',
    usage: null,
    bytes: drawn.length,
    record: readGeneratedImageRow(call.logRowId),
  })
  // The migration runs again, as at a start, and must leave the waiting version able to finish.
  // The take-up isn't awaited, so the photo is opened while it may still be at work, and the
  // answer must already show the completed version.
  migratePhotoEdits()
  void takeUpPaidPictures()
  // Whoever opens the photo right away doesn't order it once more.
  const version = history(await bridge.openPhotoEdit('killed.png')).versions.at(-1)
  assert.deepEqual(
    [version?.status, version?.error, version?.fileName],
    ['completed', null, 'edit-of-before.png'],
  )
  const [before, now] = [await pixels('killed.png'), await pixels('edit-of-before.png')]
  // The marked middle has the red of the drawn picture, and (500, 200), outside the mark, still
  // has the noise of the photo.
  assert.deepEqual([now.at(225, 200), now.at(500, 200)], [[255, 0, 0, 255], before.at(500, 200)])
})

test('cut-outs, upscales and effects are versions like any other', async () => {
  const hub = await startModelHub()
  after(async () => {
    stopWorker()
    await hub.close()
  })
  process.env['LUNET_LOCAL_MODELS'] = hub.setting
  const photo = await openPhoto('tools.png', 60, 40)
  const order = (tool: string) => ({ ...orderFor(photo), tool })

  const upscale = order('upscale-2')
  history(await bridge.runPhotoEditTool(upscale))
  const enlarged = await finished(upscale)
  // The order still carries the box from `orderFor`, but a tool works on the whole picture, so the
  // version keeps no regions.
  assert.deepEqual([enlarged.error, enlarged.tool, enlarged.regions], [null, 'upscale-2', []])
  assert.equal((await pixels(enlarged.fileName)).width, 120)
  assert.equal(getGeneratedImage(enlarged.generatedImageId ?? '')?.fileName, enlarged.fileName)

  const effect = { ...order('shader-led'), fileName: 'shader-a.png' }
  // The file of an effect has to be in the library before its version is added, as the bridge gets
  // only its name.
  await writeGeneratedMediaFile(
    effect.fileName,
    await sharp(await photoFile())
      .png()
      .toBuffer(),
  )
  // Sent twice with one request id, the effect gives the same answer both times and not a second
  // version.
  assert.deepEqual(await bridge.addPhotoEditShader(effect), await bridge.addPhotoEditShader(effect))
  assert.equal((await finished(effect)).fileName, 'shader-a.png')
  // With a new request id, the same file would belong to two versions. The order itself is
  // accepted, and its version then fails with the reason.
  const again = { ...effect, requestId: randomUUID() }
  history(await bridge.addPhotoEditShader(again))
  const { status, error } = await finished(again)
  assert.deepEqual([status, error], ['failed', 'This result already belongs to another version.'])

  // These are refused in the answer itself. 'shader-led' is a valid effect for
  // `addPhotoEditShader` but no recipe for `runPhotoEditTool`.
  const refused = [
    [await bridge.runPhotoEditTool(order('upscale-3')), 'Unknown recipe.'],
    [await bridge.runPhotoEditTool(order('shader-led')), 'Unknown recipe.'],
    [await bridge.addPhotoEditShader({ ...effect, fileName: 'edit-a.png' }), 'Shader result not found.'],
  ] as const
  for (const [answer, message] of refused) assert.deepEqual(answer, { ok: false, error: message })
})

async function photoFile(): Promise<string> {
  const path = await resolveMediaFilePath('tools.png')
  assert.ok(path.ok)
  return path.fullPath
}

test("what can't be edited is refused with a reason", async () => {
  // The name says PNG but the content is a vector drawing, so checking the extension alone would
  // let it through.
  const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  writeFileSync(join(getMediaDirectory(), 'drawing.png'), svg)
  // That makes 25,005,000 pixels. The message carries the size, so whoever shows it can name the
  // numbers.
  const huge = { create: { width: 5001, height: 5000, channels: 3, background: '#888' } } as const
  await writeGeneratedMediaFile('huge.png', await sharp(huge).png().toBuffer())
  const photo = await openPhoto('refused.png')
  const order = orderFor(photo)
  // Two references join the photo and the map, which makes four images. The files a.png and b.png
  // are never written, so the refusal over the count has to come before anything looks for them.
  const references = ['a', 'b'].map((name, group) => ({ ...box, group, reference: `${name}.png` }))
  getDatabase()
    .prepare('UPDATE admin_models SET supported_parameters = ? WHERE id = ?')
    .run('{"input_references": {"max": 3}}', 'openai/gpt-image-2')
  // All calls start while this list is built and are awaited one by one below. They can overlap
  // because a refused order adds no version.
  const cases = [
    [bridge.openPhotoEdit('drawing.png'), 'Select a raster image.'],
    [bridge.openPhotoEdit('drawing.svg'), 'Select a raster image from the library.'],
    [bridge.openPhotoEdit('photo-edit-internal-x.png'), 'Select a library image.'],
    [bridge.openPhotoEdit('huge.png'), 'photo-edit-too-many-pixels:5001x5000'],
    [bridge.getPhotoEdit('a b'), 'Invalid edit id.'],
    [bridge.getPhotoEdit('nobody'), 'Edit history is unavailable.'],
    [
      bridge.startPhotoEdit({ ...order, modelId: 'nobody' }),
      'Select an enabled model that accepts two image references.',
    ],
    [
      bridge.startPhotoEdit({ ...order, modelId: 'openai/gpt-image-2', regions: references }),
      'This edit needs 4 images (original, region map and references), but the model accepts 3. Choose another model or remove a reference.',
    ],
  ] as const
  for (const [answer, message] of cases) assert.deepEqual(await answer, { ok: false, error: message })
})
