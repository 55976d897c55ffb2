/*
 * Orders images the way an assistant does, through `/generate`, and compares the answer with the
 * stored row and with the events sent to the window. `generate` returns after the ordered jobs
 * have finished, so a test reads final rows. The tests share one studio and its count of recent
 * requests, which is why the limit test first moves past the earlier ones. `fitImageSettings` is
 * tested directly, without the server.
 */
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { test } from 'node:test'
import sharp from 'sharp'
import { updateBrand } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { fitImageSettings } from '#main/control/image-settings.ts'
import { readGeneratedImageRow } from '#main/generation/generation-records.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { peekMcpRate, recordMcpRequest, setGenerationPaused } from '#main/spending/account/spend-guard.ts'
import { insertStyle } from '#main/styles/style-store.ts'
import { MCP_REQUEST_LIMIT, MCP_REQUEST_WINDOW_MS } from '#shared/account/spend-limits.ts'
import { openAssistantStudio } from '../../support/assistant-studio.ts'
import { addReadyBrand } from '../../support/brands.ts'
import { finishedRecords } from '../../support/generations.ts'

const { ask, events, openRouter, userData } = await openAssistantStudio()

/**
 * The ending of the name picks the encoder: png for names that end so, jpeg for all others.
 * Different backgrounds give files with different content. The name is returned so that a call can
 * stand where a file name is needed.
 */
async function picture(name: string, background = '#4f39f6'): Promise<string> {
  const image = sharp({ create: { width: 64, height: 48, channels: 3, background } })
  await writeGeneratedMediaFile(name, await image.toFormat(name.endsWith('png') ? 'png' : 'jpeg').toBuffer())
  return name
}

/**
 * Fields of `body` win over the default prompt because they are spread after it. A refused order
 * has no job ids, so there is nothing to wait for and `row` is null; otherwise `row` belongs to
 * the first job only.
 */
async function generate(body: object) {
  const answer = await ask('/generate', { prompt: 'A cat on a chair', ...body })
  const { jobIds } = answer.body as unknown as { jobIds?: string[] }
  await finishedRecords(jobIds ?? [])
  return { ...answer, row: jobIds?.[0] ? readGeneratedImageRow(jobIds[0]) : null, jobIds }
}

test('what a model does not offer becomes the nearest that it does, and is told', () => {
  // Builds the part of a model description that the fitting reads: each parameter becomes an enum
  // of the given values.
  const model = (parameters: Record<string, string[]>) => ({
    supportedParameters: Object.fromEntries(
      Object.entries(parameters).map(([name, values]) => [name, { type: 'enum', values }]),
    ),
  })
  const fit = (body: object, parameters: Record<string, string[]>) =>
    fitImageSettings({ ...body }, model(parameters))

  // 16:9 is about 1.78, which is 0.22 away from 2:1 and 0.28 away from 3:2, so 2:1 is taken. The
  // change names the wish, the result and the choices.
  const wide = fit({ aspectRatio: '16:9' }, { aspect_ratio: ['3:2', '2:1'] })
  assert.deepEqual(wide, {
    settings: { aspectRatio: '2:1' },
    changes: { aspectRatioChange: { requested: '16:9', used: '2:1', supported: ['3:2', '2:1'] } },
  })
  // A model that lists no ratios gets the wish as it is, and no change is told.
  assert.deepEqual(fit({ aspectRatio: '16:9' }, {}), { settings: { aspectRatio: '16:9' }, changes: {} })
  // A model without `auto` gets a real ratio in its place; one that offers `auto` keeps it,
  // wherever it stands in the list.
  assert.equal(fit({ aspectRatio: 'auto' }, { aspect_ratio: ['4:5', '16:9'] }).settings.aspectRatio, '4:5')
  assert.equal(fit({ aspectRatio: 'auto' }, { aspect_ratio: ['4:5', 'auto'] }).settings.aspectRatio, 'auto')

  // The wish is read without regard to case, and 2K is the nearest to 4K on offer.
  assert.equal(fit({ resolution: '4k' }, { resolution: ['1K', '2K'] }).settings.resolution, '2K')
  // Unlike a ratio, a resolution that the model does not list is not passed on: `used` is null. A
  // value outside the known three is an error even then, not something to fit.
  const none = fit({ resolution: '4K' }, {})
  assert.deepEqual(none.changes.resolutionChange, { requested: '4K', used: null, supported: [] })
  assert.throws(() => fit({ resolution: '8K' }, {}), /resolution must be one of 1K, 2K, 4K\./)

  const quality = { quality: ['auto', 'high', 'max'] }
  assert.equal(fit({ quality: 'XHIGH' }, quality).settings.quality, 'high')
  // A quality that cannot be ranked has no nearest neighbour, so the setting is left out and the
  // change reports `auto`.
  const unknown = fit({ quality: 'ultra' }, quality)
  assert.equal(unknown.settings.quality, undefined)
  assert.equal(unknown.changes.qualityChange?.used, 'auto')
})

test('images are ordered in the name of the assistant, and the window hears of them', async () => {
  // The count comes as text with a fraction: "2.7" is read as a number and cut down to 2, not
  // rounded to 3.
  const { status, body, jobIds, row } = await generate({ count: '2.7', aspectRatio: '4:5' })
  assert.equal(status, 200)
  assert.equal(jobIds?.length, 2)
  assert.deepEqual([body['count'], body['modelId']], [2, 'google/gemini-3.1-flash-image'])
  assert.deepEqual([row?.source, row?.status, row?.output_format], ['mcp', 'completed', 'jpg'])
  // The window hears of each job once, in the order in which the answer lists the ids.
  const announced = events.filter(({ channel }) => channel === 'generation:external-started')
  assert.deepEqual(
    announced.map(({ payload }) => (payload as { id: string }).id),
    jobIds,
  )

  // The count is now the number 2 instead of the text "2.7". It still matches, so orders are
  // compared after their values were read, not as they were sent.
  const again = await generate({ count: 2, aspectRatio: '4:5' })
  assert.deepEqual(again.jobIds, jobIds, 'the same order within seconds is the same order')
  assert.deepEqual([body['deduplicated'], again.body['deduplicated']], [undefined, true], 'and says so')

  const followed = await ask(`/generation/${jobIds?.[0]}`)
  const { image, fullPath } = followed.body as unknown as { image: { fileName: string }; fullPath: string }
  assert.equal(fullPath, join(getMediaDirectory(), image.fileName))
  assert.equal((await ask('/generation/')).body.error, 'Missing generation id.')
})

test('brand, style, character and files of the assistant come together in one order', async () => {
  const brandId = addReadyBrand('Fern & Sons')
  updateBrand(brandId, { logoFileName: await picture('brand-logo-fern.jpg') })
  const sheet = await picture('style-sheet.jpg', '#123456')
  const style = insertStyle({ name: 'Ink', status: 'done', sheetFileName: sheet, directive: 'Draw in ink.' })
  const character = characterStore().insertImported(
    { name: 'Ada', fields: {} as never, faceReferences: [], itemReferences: [] },
    {
      id: 'version-1',
      createdAt: 1,
      fields: {} as never,
      summary: 'A tall woman',
      faceFileName: await picture('character-face-ada.jpg', '#aaaaaa'),
      bodyFileName: await picture('character-body-ada.jpg', '#bbbbbb'),
      modelId: 'm',
      instruction: '',
    },
  )
  // This file lies outside the media folder and is given by its full path; the style sheet is
  // given by its bare media name.
  const outside = join(userData, 'chair.png')
  await sharp({ create: { width: 32, height: 32, channels: 3, background: '#ff0000' } }).toFile(outside)

  const look = { brandId, attachLogo: true, styleId: style.id, characterId: character.id }
  // The list mixes a media name, a path, white space, a number and the same path again. White
  // space and the number drop out, and the repeated path counts once, which leaves two references.
  const { body, row } = await generate({ ...look, referenceImages: [sheet, outside, ' ', 7, outside] })
  assert.deepEqual(body['brand'], { id: brandId, name: 'Fern & Sons', logoAttached: true })
  assert.deepEqual(body['style'], { id: style.id, name: 'Ink' })
  assert.deepEqual(body['character'], { id: character.id, name: 'Ada' })
  const [named, chair, ...others] = body['references'] as string[]
  assert.equal(named, sheet)
  assert.equal(others.length, 0, 'the same file is taken in once')
  const references: string[] = JSON.parse(row?.reference_file_names ?? '[]')
  // The order of the pictures is part of the result: face and body of the character lead, then
  // come the assistant's file, the logo and, at the very end, the style sheet.
  assert.deepEqual(references.slice(-3), [chair, 'brand-logo-fern.jpg', sheet])
  assert.deepEqual(references.slice(0, 2), ['character-face-ada.jpg', 'character-body-ada.jpg'])
  assert.match(row?.full_prompt ?? '', /A cat on a chair\n\n[^]*Draw in ink\./)

  const unknown = await generate({ modelId: 'no/model', referenceImages: [outside] })
  assert.match(unknown.body.error ?? '', /no\/model.*list_models/)
  // Nine references, the logo, the style sheet and two character pictures make 13. The nine are
  // the same path, so this count is taken before repeated files are merged.
  const tooMany = await generate({ ...look, referenceImages: Array.from({ length: 9 }, () => outside) })
  assert.match(tooMany.body.error ?? '', /takes at most \d+ reference image\(s\), and this request has 13 \(/)
})

test('the limit of an assistant cuts no order short that was accepted', async () => {
  // What was ordered until now is long ago by then.
  peekMcpRate(Date.now() + 2 * MCP_REQUEST_WINDOW_MS)
  // Starting at 2 records 28 requests of the 30 allowed and leaves room for two, one less than the
  // order has pictures. All three must complete, and the refusal after them shows that the order
  // took up the rest of the window.
  for (let request = 2; request < MCP_REQUEST_LIMIT; request += 1) recordMcpRequest()
  const { jobIds = [] } = await generate({ prompt: 'Three boats', count: 3 })
  const statuses = jobIds.map((id) => readGeneratedImageRow(id)?.status)
  assert.deepEqual(statuses, ['completed', 'completed', 'completed'])
  assert.equal((await generate({ prompt: 'A fourth' })).status, 429)
})

test('an order that the studio would refuse costs nothing before', async () => {
  const brandId = addReadyBrand('Costly')
  const order = { brandId, transparentBackground: true }
  // `undo` runs before the assertions, so a failing one does not leave generation paused.
  const refusals: [prepare: () => void, undo: () => void, status: number, error: RegExp][] = [
    [() => setGenerationPaused(true), () => setGenerationPaused(false), 409, /paused by the user in the app/],
    [
      () => {
        // Fills the window up to the limit, whatever it held before. Nothing takes these requests
        // back, which is why this case stands last in the list.
        while (peekMcpRate().ok) recordMcpRequest()
      },
      () => {},
      429,
      /^Request limit reached: 30 generations per 5 minutes\. Wait \d+s/,
    ],
  ]
  for (const [prepare, undo, status, error] of refusals) {
    prepare()
    const answer = await generate(order)
    undo()
    assert.equal(answer.status, status)
    assert.match(answer.body.error ?? '', error)
  }
  // The refusals must come before the first call to OpenRouter; a check made after some paid
  // preparation would leave a request here.
  assert.equal(openRouter.requests.length, 0)
})
