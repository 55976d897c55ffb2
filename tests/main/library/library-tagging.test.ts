/*
 * Covers the tagging of library pictures, which joins colours measured locally with subjects and a
 * medium given by a model. measureColors works on the file alone; tagMediaFiles adds the model's
 * answer, stores both and counts what was tagged and what failed. The stored tags decide whether a
 * file is asked about again. An unanswered file has null subjects and is offered again, while an
 * unreadable one gets an empty list and is left alone. The tests share one media folder, so each
 * uses file names of its own.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { getDatabase } from '#main/core/database/database.ts'
import { measureColors, tagGeneratedMediaFile, tagMediaFiles } from '#main/library/library-tagging.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags, readMediaTags } from '#main/media/media-tags.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { decisionAnswer, DECISIONS_ROUTE, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const studio = await openSpendingStudio()
const { openRouter } = studio
// The table and the folder have to exist first, because addPicture writes straight into the media
// folder.
before(async () => {
  migrateMediaTags()
  await addOpenRouterKey(STAND_IN_KEY)
  mkdirSync(getMediaDirectory())
})
after(studio.close)

test('the colours of a picture are those that cover enough of it', async () => {
  // Draws vertical stripes side by side. x is moved on before the stripe is written, so x - width
  // is its left edge: widths 50, 45 and 5 start at 0, 50 and 95.
  const bands = (...shares: [string, number][]) => {
    let x = 0
    const stripes = shares.map(([color, width]) => {
      x += width
      return `<rect x="${x - width}" width="${width}" height="100" fill="${color}"/>`
    })
    return Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100">${stripes.join('')}</svg>`,
    )
  }
  const solid = (background: string) => sharp({ create: { width: 9, height: 9, channels: 4, background } })
  // Yellow covers 5 of 100 and is left out, and a fully transparent red has no colour at all. The
  // last three cases arrive as greyscale, 16-bit and CMYK, and must still be named like ordinary
  // RGB pictures.
  const cases: [Buffer, string[]][] = [
    [bands(['white', 50], ['blue', 45], ['yellow', 5]), ['white', 'blue']],
    [await solid('#f00').png().toBuffer(), ['red']],
    [await solid('#f000').png().toBuffer(), []],
    [await solid('#888').greyscale().png().toBuffer(), ['gray']],
    [await solid('#f00').toColourspace('rgb16').png().toBuffer(), ['red']],
    [await solid('#f00').removeAlpha().toColourspace('cmyk').jpeg().toBuffer(), ['red']],
  ]
  // The name has no extension, so the format has to be recognised from the bytes. Each case
  // overwrites the file of the one before.
  const path = join(studio.userData, 'sample')
  for (const [bytes, colors] of cases) {
    writeFileSync(path, bytes)
    assert.deepEqual(await measureColors(path), colors)
  }
})

test('a file is tagged once, also when two ask at the same moment', async () => {
  await addPicture('a.png')
  // Food at 0.6 becomes a subject and man at 0.59 does not. The medium "sketch" is stored as null.
  openRouter.answer(
    DECISIONS_ROUTE,
    decisionAnswer({ food: { noul: 0.6 }, man: { probability: 0.59 }, medium: { choice: 'sketch' } }),
  )
  // Not awaited on purpose: this run is still going when the next line asks for the same file.
  // Both share one request, which the single row below proves.
  tagGeneratedMediaFile('a.png')
  // The repeated name and the missing file add to neither count, so three names give one tagged
  // and none failed.
  assert.deepEqual(await tagMediaFiles(['a.png', 'a.png', 'missing.png']), { ok: true, tagged: 1, failed: 0 })
  assert.deepEqual(readMediaTags().get('a.png'), { colors: ['red'], subjects: ['food'], medium: null })
  assert.deepEqual(await tagMediaFiles(['a.png']), { ok: true, tagged: 0, failed: 0 })
  const rows = getDatabase().prepare('SELECT task_key, prompt, status FROM generated_images').all()
  assert.deepEqual(
    rows.map((row) => ({ ...row })),
    [{ task_key: 'library-tags', prompt: 'Library tags: a.png', status: 'completed' }],
  )
})

test('without an answer a file is offered again, an unreadable one never', async () => {
  await addPicture('b.png')
  // Two kinds of bad file: one has content that is no picture, the other is still empty. The first
  // is settled with empty tags, the second gets no entry, as its content may yet come.
  writeFileSync(join(getMediaDirectory(), 'broken.png'), 'hello')
  writeFileSync(join(getMediaDirectory(), 'being-written.png'), '')
  openRouter.answer(DECISIONS_ROUTE, { status: 500, body: {} })
  const names = ['b.png', 'broken.png', 'being-written.png']
  assert.deepEqual(await tagMediaFiles(names), { ok: true, tagged: 0, failed: 3 })
  const tags = readMediaTags()
  assert.deepEqual(
    names.map((name) => tags.get(name)),
    [
      { colors: ['red'], subjects: null, medium: null },
      { colors: [], subjects: [], medium: null },
      undefined,
    ],
  )
  // Now that the model answers, b.png is completed. broken.png is skipped without being counted,
  // so failed is 0 and not 1.
  openRouter.answer(DECISIONS_ROUTE, decisionAnswer({ medium: { choice: 'photo' } }))
  assert.deepEqual(await tagMediaFiles(names.slice(0, 2)), { ok: true, tagged: 1, failed: 0 })
})

test('an account that refuses is named, as it does so for every file', async () => {
  await addPicture('d.png')
  openRouter.answerOnce(DECISIONS_ROUTE, {
    status: 402,
    body: { error: { message: 'Insufficient credits' } },
  })
  // The refusal is taken out first, so that the counts can be compared exactly and the sentence by
  // pattern.
  const { refusal, ...counts } = await tagMediaFiles(['d.png'])
  assert.deepEqual(counts, { ok: true, tagged: 0, failed: 1 })
  assert.match(refusal ?? '', /credits/)
})

test('a picture that is replaced while the model looks at it is asked about again', async () => {
  await addPicture('c.png')
  // The answer is a function, so the file changes after the request was sent and before the reply
  // arrives. That reply describes the red picture and must not be stored for the blue one, so the
  // first run counts as failed.
  openRouter.answerOnce(DECISIONS_ROUTE, async () => {
    await addPicture('c.png', 'blue')
    return decisionAnswer({ medium: { choice: 'photo' } })
  })
  assert.deepEqual(await tagMediaFiles(['c.png']), { ok: true, tagged: 0, failed: 1 })
  assert.deepEqual(await tagMediaFiles(['c.png']), { ok: true, tagged: 1, failed: 0 })
  assert.deepEqual(readMediaTags().get('c.png')?.colors, ['blue'])
})

/**
 * Writing to a name that exists replaces the picture, which the test of a changed file relies on.
 */
async function addPicture(name: string, background = 'red'): Promise<void> {
  const image = sharp({ create: { width: 400, height: 400, channels: 3, background } })
  await image.png().toFile(join(getMediaDirectory(), name))
}
