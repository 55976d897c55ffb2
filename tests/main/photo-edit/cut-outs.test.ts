import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { after, describe, test } from 'node:test'
import sharp from 'sharp'
import { resolveMediaFilePath, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { createRegionMask } from '#main/photo-edit/compositing/photo-edit-masks.ts'
import { compositePhotoEdit } from '#main/photo-edit/compositing/photo-edit-pixels.ts'
import { parseAnalysis } from '#main/photo-edit/photo-edit-analysis.ts'
import { migratePhotoEdits } from '#main/photo-edit/photo-edit-store.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { CUT_OUT_EDITS, type CutOutEdit, drawCutOut } from '#stand-ins/cut-out-edits.ts'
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

/** From here on, the edges in the stand-in's pictures are softer than those of the photo. */
const SIZE = { width: 520, height: 520 }
const draw = (content: string, ground?: string) =>
  sharp(drawCutOut(content, SIZE, ground))
    .png()
    .toBuffer()
const regionFor = ({ wish, marked }: CutOutEdit) => {
  // Without a mark the region is the whole picture, as spreading `undefined` adds nothing. A mark
  // replaces the four fractions and can bring `invert`.
  return { x: 0, y: 0, w: 1, h: 1, ...marked, instruction: wish, group: 0 }
}

describe('an edit of a cut-out gives what was wished for', { concurrency: true }, () => {
  for (const cutOut of CUT_OUT_EDITS) {
    // These run at the same time, so each edit stores its photo under a name of its own.
    test(cutOut.wish, async () => {
      const result = await edit(cutOut)
      const wrong = await wrongPixels(result, await draw(cutOut.edited))
      // With 520 x 520 pixels, 1622 misses over both grounds still pass: 1622 * 500 / 270400 is
      // 2.999.
      assert.ok(wrong < 3, `${wrong} in a thousand pixels are wrong`)
      assert.equal((await sharp(result).metadata()).hasAlpha, true)
      if (!cutOut.marked?.invert) await assertKeptAround(cutOut, result)
    })
  }
})

/** Orders the edit as the photo editor does. */
async function edit(cutOut: CutOutEdit): Promise<Buffer> {
  const name = `${randomUUID()}.png`
  await writeGeneratedMediaFile(name, await draw(cutOut.cutOut))
  const opened = await bridge.openPhotoEdit(name)
  assert.ok(opened.ok)
  const { id: editId, versions } = opened.history
  const started = await bridge.startPhotoEdit({
    editId,
    parentVersionId: versions[0]?.id ?? '',
    requestId: randomUUID(),
    regions: [regionFor(cutOut)],
    frame: null,
    modelId: 'google/gemini-3.1-flash-image',
  })
  assert.ok(started.ok)
  let fileName: string | null = null
  // This photo gets a single order, so the last version is the ordered one. An answer that isn't
  // ok counts as not finished yet.
  await until(async () => {
    const answer = await bridge.getPhotoEdit(editId)
    const version = answer.ok ? answer.history.versions.at(-1) : undefined
    assert.equal(version?.error ?? null, null)
    fileName = version?.fileName ?? null
    return version?.status === 'completed'
  })
  const path = await resolveMediaFilePath(fileName)
  assert.ok(path.ok)
  return readFile(path.fullPath)
}

/** In a thousand, on grounds that show what is transparent and what isn't. */
async function wrongPixels(result: Uint8Array, expected: Uint8Array): Promise<number> {
  let wrong = 0
  // One ground alone would hide mistakes of its own colour: an opaque #2e8b57 where nothing should
  // be looks right on the first, but is off by 146 in red on the second.
  for (const background of ['#2e8b57', '#c03080']) {
    const flat = (image: Uint8Array) => sharp(image).flatten({ background }).raw().toBuffer()
    const [now, truth] = await Promise.all([flat(result), flat(expected)])
    // Flattening drops the alpha channel, which leaves three bytes for each pixel.
    for (let at = 0; at < truth.length; at += 3) {
      // One channel that is off by more than 30 makes the pixel wrong; exactly 30 still passes.
      const isWrong = [at, at + 1, at + 2].some(
        (level) => Math.abs((now[level] ?? 0) - (truth[level] ?? 0)) > 30,
      )
      if (isWrong) wrong += 1
    }
  }
  // 500 is a thousand divided by the two grounds, as each pixel was counted on both.
  return (wrong * 500) / SIZE.width / SIZE.height
}

async function assertKeptAround(cutOut: CutOutEdit, result: Uint8Array): Promise<void> {
  const mask = createRegionMask(SIZE.width, SIZE.height, [regionFor(cutOut)])
  const [before, now] = await Promise.all(
    [await draw(cutOut.cutOut), result].map((image) => sharp(image).raw().toBuffer()),
  )
  // The mask has one byte for each pixel and the raw picture four, so bytes 4 to 7 belong to pixel
  // 1. This needs an alpha channel in both pictures, which the caller has checked for the result.
  // What is left must be equal to the byte, transparency included.
  const around = (pixels?: Buffer) => pixels?.filter((_, at) => mask[at >> 2] === 0)
  assert.deepEqual(around(now), around(before))
}

test('edits that were sent on white or black still lose that ground', async () => {
  const wishes = ['Make the logo red', 'Take away the handle', 'Add a photograph beside it']
  for (const cutOut of CUT_OUT_EDITS.filter(({ wish }) => wishes.includes(wish))) {
    for (const ground of [255, 17]) {
      // The answer is drawn on the same grey level that `shown` reports to the compositing, which
      // has to take it out again.
      const answer = await draw(cutOut.edited, `rgb(${ground},${ground},${ground})`)
      const shown = { ratio: null, ground }
      const photo = await draw(cutOut.cutOut)
      const { buffer } = await compositePhotoEdit(photo, answer, [regionFor(cutOut)], null, shown)
      const wrong = await wrongPixels(buffer, await draw(cutOut.edited))
      assert.ok(wrong < 3, `${cutOut.wish}, ${ground}: ${wrong}`)
    }
  }
})

test('a reading model may spell the ground as it likes', () => {
  const groundIn = (ground: string) =>
    parseAnalysis(JSON.stringify({ style: '', ground, regions: [] }))?.ground
  // Had the whole answer been rejected, 'blue' would give `undefined`; `null` shows that only the
  // ground was dropped.
  assert.deepEqual(['gray', 'Grey', ' White', 'blue'].map(groundIn), ['grey', 'grey', 'white', null])
})

test('when nobody could tell whether a wish has the colour of the ground, all that was painted stays', async () => {
  const [cutOut] = CUT_OUT_EDITS
  assert.ok(cutOut)
  // Tests at the top level run one after another, so no other edit can use up this answer. Its
  // content can't be parsed, which leaves the edit without an analysis.
  openRouter.answerOnce('POST /api/v1/chat/completions', {
    status: 200,
    body: { choices: [{ message: { content: 'no JSON' } }] },
  })
  // The expected picture has the grey painted in, because without an analysis nothing is cut away.
  const wrong = await wrongPixels(await edit(cutOut), await draw(cutOut.edited, '#828282'))
  assert.ok(wrong < 3, `${wrong}`)
})
