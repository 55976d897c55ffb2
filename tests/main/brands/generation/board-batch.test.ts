/*
 * Plans batches of pictures for a brand and draws single packshots, with scripted answers in place
 * of the models. The planning tests compare the jobs with the plan they came from. They depend on
 * the sequence of the decision requests, because each answerOnce serves a single one. The packshot
 * tests share preparePackshot, which orders the same job anew for each drawing and reports the
 * models that were asked. The logo and the product photo are made once and used by every brand.
 */
import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { before, mock, test } from 'node:test'
import sharp from 'sharp'
import { prependBrandMoodImages } from '#main/brands/brand-board.ts'
import { createBrand, deleteBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writePlannedBatch } from '#main/brands/generation/board-batch.ts'
import { runPanelJob } from '#main/brands/generation/image-panel.ts'
import { buildPatternJobs, packshotObjects } from '#main/brands/generation/packshots.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { writeProductAnalysis } from '#main/brands/product-shots.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { savePreparedBrandLogoSvg } from '#main/media/brand-logos.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { replyToChat } from '#stand-ins/model-replies.ts'
import { CHAT_ROUTE, chatAnswer, decisionAnswer, DECISIONS_ROUTE } from '#stand-ins/openrouter.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { readChatRequest } from '../../../support/chat-requests.ts'
import { until } from '../../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { chats, openRouter } = await openBrandStudio()

const MARK = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 90"><path d="M9 9h72v72H9z"/></svg>'
let logoFileName: string
before(async () => {
  for (const channel of ['warn', 'error'] as const) mock.method(console, channel, () => {})
  const logo = await savePreparedBrandLogoSvg(MARK)
  assert.ok(logo.ok)
  logoFileName = logo.fileName
  const jar = sharp({ create: { width: 40, height: 30, channels: 3, background: '#00ff00' } })
  await writeGeneratedMediaFile('jar.png', await jar.png().toBuffer())
  // The analysis is written by hand, so the jar has its name and description from the start.
  writeProductAnalysis('jar.png', { name: 'Jar', description: 'A jar', modelId: 'maker/model', version: 2 })
})
/** A brand with a logo, a product photo and a kept pattern. */
function furnishedBrand(): Brand {
  const { id } = createBrand({ name: 'Salt', productFileNames: ['jar.png'] })
  const colors = [{ hex: '#14532d', name: 'Fern', role: 'dominant' as const }]
  // The language matters to the tests below: the titles of the packshots are expected in Polish.
  updateBrand(id, { logoFileName, colors, language: 'Polski' })
  const recipe = { motif: 'dots', size: 40, gap: 1, background: '#14532d', colors: ['#ffffff'] }
  selectBrandPatterns(id, [createBrandPattern(id, recipe, 'Crumbs').id])
  return getBrand(id) ?? assert.fail('no brand')
}

const batch = { slotCount: 12, request: null, styleLayer: 'BRAND STYLE LAYER' }

test('a build plans its board and one packshot on each of two objects', async () => {
  const { id } = furnishedBrand()
  // The first request for decisions takes this answer and the second takes the failure after it,
  // so their order must stay as it is.
  openRouter.answerOnce(
    DECISIONS_ROUTE,
    decisionAnswer({ world: { choice: 'packaged_product' }, patternObject: { choice: 'can' } }),
  )
  openRouter.answerOnce(DECISIONS_ROUTE, { status: 500, body: {} })
  const {
    jobs: images,
    plan,
    directions,
  } = await writePlannedBatch({ ...batch, brandId: id, purpose: 'build' })
  // Jobs follow the directions one to one, with slots counted from 1: the first direction is slot
  // 1, the twelfth slot 12.
  assert.deepEqual(
    images.slice(0, 12).map(({ slot, prompt }) => [slot, prompt]),
    directions.map(({ prompt }, index) => [index + 1, prompt]),
  )
  // Everything after the twelve board pictures is a packshot. The can is the object chosen above,
  // and the gift box is added as the second one.
  assert.deepEqual(
    images.slice(12).map(({ title, objectId }) => [title, objectId]),
    [
      ['Crumbs · Puszka', 'can'],
      ['Crumbs · Pudełko prezentowe', 'gift_box'],
    ],
  )
  assert.match(images[12]?.prompt ?? '', /about 21 × 11 cm and each motif about 2 cm/)
  // Job and slot share an index, so the plan tells which jobs show a product. A packshot without a
  // slot drops out through the optional chaining.
  const products = images.filter((_image, index) => plan.slots[index]?.kind === 'product')
  // Without this the loop below could pass by checking nothing.
  assert.ok(products.length > 0)
  for (const { kind, productFileName, useLogo } of products) {
    assert.deepEqual([kind, productFileName, useLogo], ['applied', 'jar.png', false])
  }
  // The gate could not be asked, which the stored plan tells.
  const stored = getBrand(id)?.boardPlan?.slots.map(({ flags }) => flags.at(-1))
  // The last flag of every slot goes into a set, so a single slot with another ending would add a
  // second value and fail.
  assert.deepEqual(new Set(stored), new Set(['ungated']))
})

test('the desks are not paid for a brand that was deleted while its art direction was written', async () => {
  const { id } = furnishedBrand()
  const release = openRouter.hold(CHAT_ROUTE)
  const written = writePlannedBatch({ ...batch, brandId: id, purpose: 'build' })
  // The brand may be deleted only once the first chat request is under way and held. Deleted
  // earlier, it would test a brand missing from the start.
  await until(() => chats().length === 1)
  deleteBrand(id)
  release()
  await assert.rejects(written, { message: 'Brand not found.' })
  // A desk is recognised by the opening words of its system prompt. None may appear among the
  // chats, even after the held answer was released.
  assert.ok(chats().every(({ system }) => !/^You are the .* desk/.test(system)))
})

test('a wish for the logo puts it into every picture that may show it', async () => {
  openRouter.answer(CHAT_ROUTE, (request) => {
    const { system, user } = readChatRequest(request)
    const reply = replyToChat({
      model: '',
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
    })
    // Every logo the writer asks for is turned off, so a true in the jobs can come only from the
    // wish. The replacement relies on JSON without a space after the colon.
    return chatAnswer(reply.replaceAll('"useLogo":true', '"useLogo":false'))
  })
  // One value on each side of 0.5: with 0.1 no picture gets the logo, with 0.9 each one that is
  // allowed to.
  for (const wantsLogo of [0.1, 0.9]) {
    const { id } = furnishedBrand()
    openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'place' } }))
    const wish = { count: { score: 3 }, dept_D: { score: 3 }, wantsLogo: { noul: wantsLogo } }
    openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer(wish))
    const request = 'Our signs in the street'
    const { jobs, plan } = await writePlannedBatch({ ...batch, brandId: id, purpose: 'request', request })
    // If no slot allowed the logo, both sides below would be false throughout and prove nothing.
    assert.ok(plan.slots.some(({ useLogoAllowed }) => useLogoAllowed))
    assert.deepEqual(
      jobs.map(({ useLogo }) => useLogo),
      plan.slots.map(({ useLogoAllowed }) => useLogoAllowed && wantsLogo > 0.5),
    )
  }
})

test('a wish for a product shows it, though the plan had no place for it', async () => {
  const { id } = furnishedBrand()
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ world: { choice: 'place' } }))
  // A count score of 0 still has to give one picture, and it goes to the department with the high
  // score.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ count: { score: 0 }, dept_M: { score: 3 } }))
  const request = 'Our jar on the market stall'
  const { jobs, plan } = await writePlannedBatch({ ...batch, brandId: id, purpose: 'request', request })
  // The 0 is the place of the product in the brand's list and not a missing value; the job below
  // resolves it to jar.png.
  assert.deepEqual(
    plan.slots.map(({ department, product }) => [department, product]),
    [['M', 0]],
  )
  assert.deepEqual(
    jobs.map(({ kind, productFileName }) => [kind, productFileName]),
    [['applied', 'jar.png']],
  )
})

test('a packshot moves to the next model, unless the first was paid or no model could be', async () => {
  const { brand, draw } = await preparePackshot()
  const [first, second] = ['openai/gpt-image-2', 'google/gemini-3.1-flash-image']
  // Each scripted answer meets only the first model. After a 500 the second one draws the picture.
  // After a broken connection the first may already have been paid, and without credits no other
  // model could be paid either, so both cases stop there.
  const cases: [Answer, string[], string][] = [
    [{ status: 500, body: { error: { message: 'On fire' } } }, [first, second], 'completed'],
    [{ hangUp: true }, [first], 'failed'],
    [{ status: 402, body: { error: { message: 'Insufficient credits' } } }, [first], 'failed'],
  ]
  for (const [answer, tried, status] of cases) {
    openRouter.answerOnce(IMAGES_ROUTE, answer)
    const { image, models } = await draw()
    // The picture names the model that was tried last, also when it failed.
    assert.deepEqual([models, image?.status, image?.model], [tried, status, tried.at(-1)])
    // The references are the pattern first and then the logo, and they are recorded whatever the
    // outcome.
    assert.deepEqual(image?.referenceFileNames, [image?.patternReferenceFileName, brand.logoFileName])
  }
})

test('the pattern of a packshot is drawn again when its file is gone, as long as the brand has it', async () => {
  const { brand, reference, draw } = await preparePackshot()
  // Only the file goes; the pattern is still in the database, from which it can be drawn again
  // under the same name.
  rmSync(join(getMediaDirectory(), reference))
  const { image } = await draw()
  assert.deepEqual([image?.status, image?.referenceFileNames], ['completed', [reference, brand.logoFileName]])

  rmSync(join(getMediaDirectory(), reference))
  // Now the stored pattern is removed as well, so there is nothing left to draw the file from.
  getDatabase().prepare('DELETE FROM brand_patterns WHERE brand_id = ?').run(brand.id)
  const gone = await draw()
  // The empty list matters as much as the error: no model may be asked for a packshot that lacks
  // its pattern.
  assert.deepEqual(
    [gone.image?.error, gone.models],
    ['The pattern of this packshot is no longer available.', []],
  )
})

/** A packshot that can be drawn any number of times. */
async function preparePackshot() {
  const brand = furnishedBrand()
  const [job] = await buildPatternJobs(brand, packshotObjects(['can'], null))
  assert.ok(job?.patternReferenceFileName)
  const draw = async () => {
    // Emptied for each drawing, so that the models reported are those of this one alone.
    openRouter.requests.length = 0
    // The job is the same each time, so every picture needs an id of its own to be told apart on
    // the board.
    prependBrandMoodImages(brand.id, [{ ...job, id: randomUUID() }])
    // New pictures are put at the front, so the first one is the picture just ordered.
    const [ordered] = getBrand(brand.id)?.moodImages ?? []
    assert.ok(ordered)
    // The fields of the stored picture win over those of the job, so the result is written to the
    // picture on the board.
    await runPanelJob({ ...brand, styleLayer: '' }, { ...job, ...ordered }, brand.logoFileName)
    const models = openRouter.requestsTo(IMAGES_ROUTE).map(({ json }) => (json as { model: string }).model)
    // Read once more from the store, because the picture taken above is from before the drawing.
    return { image: getBrand(brand.id)?.moodImages?.[0], models }
  }
  return { brand, reference: job.patternReferenceFileName, draw }
}
