import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import type { CutoutPayload } from '#bridge/cutout.ts'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { GENERATION_LOST_ERROR } from '#shared/generation/generation-rules.ts'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { chatAnswer, CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { dragImage } from './support/drag-image.ts'
import { readChatRequest } from '../support/chat-requests.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
/**
 * Not a constant, because the crash test kills this process and puts a newly opened one in its
 * place.
 */
let studio = await open()

const REQUEST: GenerationBatchRequest = {
  prompt: 'A green vase',
  modelId: 'google/gemini-3.1-flash-image',
  aspectRatio: '1:1',
}

/** Runs in the page: starts a job and waits for the records that come of it. */
async function finishedImages(request: GenerationBatchRequest | CutoutPayload) {
  // The function is sent to the page as source, so it can use only its argument and what the page
  // itself offers. A value from this module would be undefined there.
  const { appBridge } = window
  const answer = await ('prompt' in request
    ? appBridge.startGenerationBatch(request)
    : appBridge.startCutout(request))
  if (!answer.ok) throw new Error(answer.error)
  // A batch answers with a list of ids and a cutout with one. Both become a list, so the loop
  // below serves either.
  const ids = 'jobIds' in answer ? answer.jobIds : [answer.jobId]
  const images: GenerationRecord[] = []
  // The number of images collected is also the index of the job waited for, so records come back
  // in the order of the ids. With two ids, the second is first asked for when one record is in. A
  // failed record ends the wait for its id like a completed one.
  while (images.length < ids.length) {
    const answered = await appBridge.getGeneration(ids[images.length] ?? '')
    if (answered.ok && answered.image.status !== 'processing') images.push(answered.image)
    else await new Promise((resolve) => void setTimeout(resolve, 50))
  }
  return images
}

test('a page gets its images, and the background of one removed', async () => {
  const images = await studio.page.evaluate(finishedImages, { ...REQUEST, count: 2 })
  const [keyed] = await studio.page.evaluate(finishedImages, { ...REQUEST, transparentBgColor: 'green' })
  const source = { fileName: images[0]?.fileName ?? '', recipeId: 'test' }
  const [cutout] = await studio.page.evaluate(finishedImages, source)
  const outcomes = [...images, keyed, cutout].map((image) => [
    image?.status,
    image?.error,
    image?.outputFormat,
  ])
  // Without a count the keyed order gives one image. It and the cutout are png because jpg can't
  // hold transparency.
  assert.deepEqual(outcomes, [
    ['completed', null, 'jpg'],
    ['completed', null, 'jpg'],
    ['completed', null, 'png'],
    ['completed', null, 'png'],
  ])
})

test("a brand's logo becomes three mockup scenes in the brand's own world", async () => {
  const answer = await studio.page.evaluate(async () => {
    const { appBridge } = window
    const mark = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 8 5 1 8 8Z"/></svg>'
    const logo = await appBridge.saveLogoFile('mark.svg', new TextEncoder().encode(mark))
    // A refusal is returned instead of thrown, so that the assertion outside the page can show its
    // error.
    if (!logo.ok) return logo
    const brief = { name: 'Żuraw', industry: 'Bakery', imageryNote: 'flour on dark wood', avoidList: 'neon' }
    const created = await appBridge.createBrand({ ...brief, logoFileName: logo.fileName })
    if (!created.ok) return created
    const recipes = await appBridge.refreshAdminRecipes()
    const recipe = recipes.ok && recipes.recipes.find(({ analyzer }) => analyzer === 'mockup-maker')
    // A failed refresh, a missing recipe or a missing analysis task all end in an empty model id
    // here.
    const modelId = (recipe && recipe.tasks.find(({ kind }) => kind === 'analysis')?.modelId) || ''
    return appBridge.analyzeMockup({
      fileName: logo.fileName,
      modelId,
      brandId: created.brand.id,
      locale: 'pl',
    })
  })
  assert.ok(answer.ok, answer.ok ? '' : answer.error)
  const { generalPrompt, options } = answer.suggestions
  assert.match(generalPrompt, /: Bakery\. flour on dark wood$/)
  assert.equal(new Set(options.map(({ id }) => id)).size, 3)
  // The dot doesn't match a line break, so the opening about the reference has to be a single line
  // with a blank line after it.
  for (const { prompt } of options) assert.match(prompt, /^The reference artwork .*\n\nREFERENCE FIDELITY: /)
  const asked = services.openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)
  // The request is picked by a line of its system text, which also proves that the locale 'pl' got
  // as far as the model. If none matches, the empty string used below fails the match.
  const writer = asked.find(({ system }) => /^TITLE: in Polish/m.test(system))
  assert.match(
    writer?.user ?? '',
    /^BRAND WORLD:\nBrand: Żuraw \(Bakery\)\.\nflour on dark wood\nAvoid: neon$/m,
  )
  assert.match(writer?.images[0] ?? '', /^data:image\//)
})

/**
 * Leaves the prompt box and returns to it, so that whatever shows afterwards has outlasted the
 * change of page.
 */
async function visitLibrary(): Promise<void> {
  await studio.page.getByRole('link', { name: 'Library' }).click()
  await studio.page.getByRole('link', { name: 'Home' }).click()
}

test('an order shows while its scene is still thought through, and a refused one returns to the prompt', async () => {
  const { page } = studio
  await page.reload()
  const prompt = page.locator('#prompt-input')
  const reference = page.getByRole('img', { name: /^Reference / })
  const addReference = () =>
    dragImage(page.getByRole('img', { name: REQUEST.prompt }).last(), prompt, reference)
  const submit = () => page.getByRole('button', { name: 'Submit' }).click()
  // The answer stays open until the test resolves it. Only so can the order be seen as generating,
  // before and after the visit to the library, while its scene is not yet thought through.
  const thought = Promise.withResolvers<Answer>()
  services.openRouter.answerOnce(CHAT_ROUTE, () => thought.promise)
  await addReference()
  await page.getByRole('button', { name: /^Advanced settings/ }).click()
  await page.getByRole('switch', { name: 'Think' }).click()
  await page.keyboard.press('Escape')
  await prompt.fill('A vase, well thought out')
  await submit()
  await page.getByRole('status', { name: 'Generating' }).waitFor()
  await visitLibrary()
  await page.getByRole('status', { name: 'Generating' }).waitFor()
  thought.resolve(chatAnswer('Keep the vase.'))
  await page.getByRole('img', { name: 'A vase, well thought out' }).waitFor()

  const secondThought = Promise.withResolvers<Answer>()
  // The pattern in the prompt stands for two orders, each with its own thought. The first is
  // answered at once and the second is held back.
  services.openRouter.answerOnce(CHAT_ROUTE, chatAnswer('Keep the vase.'))
  services.openRouter.answerOnce(CHAT_ROUTE, () => secondThought.promise)
  const pause = (paused: boolean) =>
    page.evaluate((wanted) => window.appBridge.setGenerationPaused(wanted), paused)
  await addReference()
  await prompt.fill('A {{red|blue}} vase')
  await submit()
  // Which colour gets the first answer isn't fixed, so the finished image tells. If it is red,
  // blue has to come back to the prompt box.
  const started = await page.getByRole('img', { name: /^A (red|blue) vase$/ }).getAttribute('alt')
  // The pause has to be in force before the second thought arrives, since that order is to be
  // refused when it goes on from there.
  await pause(true)
  secondThought.resolve(chatAnswer('Keep the vase.'))
  await reference.waitFor()
  assert.equal(await prompt.inputValue(), started === 'A red vase' ? 'A blue vase' : 'A red vase')
  await pause(false)

  await prompt.fill('A {{red|blue}} vase')
  await visitLibrary()
  // The reference loses its file before either colour is submitted. Both are then refused, and the
  // box gets back the unexpanded pattern with one reference, not one for each colour.
  rmSync(join(dataFolder, 'media'), { recursive: true })
  await submit()
  await page.getByText('is no longer in the output folder').first().waitFor()
  await reference.waitFor()
  assert.equal(await prompt.inputValue(), 'A {{red|blue}} vase')
  assert.equal(await reference.count(), 1)
  await page.reload()
  await page.getByText('This file is not in the output folder.').first().waitFor()
})

test('a prompt goes on being enriched while another page is looked at', async () => {
  const { page } = studio
  const prompt = page.locator('#prompt-input')
  await prompt.fill('A harbour')
  const finish = services.openRouter.hold(CHAT_ROUTE)
  await page.getByRole('button', { name: 'Enrich prompt' }).click()
  await visitLibrary()
  await page.getByRole('status', { name: 'Enriching prompt' }).waitFor()
  await page.getByRole('link', { name: 'Library' }).click()
  // The answer is let go while the library is open, so the enriched text has to find its way
  // without the prompt box on screen.
  finish()
  await page.getByRole('link', { name: 'Home' }).click()
  await prompt.waitFor()
  // The flag s lets the added text contain line breaks. At least one character must follow the
  // original words.
  assert.match(await prompt.inputValue(), /^A harbour.+/s)
})

test('while generations are paused the prompt box says so and lets them go on', async () => {
  const { page } = studio
  await page.evaluate(() => window.appBridge.setGenerationPaused(true))
  await page.reload()
  await page.getByText('Generations are paused').waitFor()
  await page.getByRole('button', { name: 'Resume' }).click()
  await page.locator('#prompt-input').fill('A pier')
  // The page is expected to explain the status 401 in its own words, not to pass on the text of
  // the refusal.
  services.openRouter.answerOnce(CHAT_ROUTE, refusal(401, 'Nope'))
  await page.getByRole('button', { name: 'Enrich prompt' }).click()
  await page.getByText("OpenRouter didn't accept your API key.").waitFor()
})

test('images beyond those that can be made at once wait, and nobody is told that they stopped', async () => {
  // Three orders of eight make 24 images. None can finish while the route is held, so those beyond
  // the limit stay in line long enough to be seen.
  const finish = services.openRouter.hold('POST /api/v1/images')
  const orders = ['A fig', 'A plum', 'A pear'].map((prompt) =>
    studio.page.evaluate(finishedImages, { ...REQUEST, prompt, count: 8 }),
  )
  await studio.page.getByText('Waiting in line', { exact: true }).waitFor()
  finish()
  const images = (await Promise.all(orders)).flat()
  assert.ok(images.every(({ status }) => status === 'completed'))
})

test('an image that a crash interrupted has failed at the next start, with what it may have cost', async () => {
  // A delay of 600,000 ms is ten minutes, so the image is still unfinished when the process is
  // killed.
  services.openRouter.answerOnce('POST /api/v1/images', { delayMs: 600_000 })
  const request = { ...REQUEST, prompt: 'A vase that never came' }
  const started = await studio.page.evaluate(
    (wanted) => window.appBridge.startGenerationBatch(wanted),
    request,
  )
  assert.ok(started.ok)
  // SIGKILL leaves the process no chance to record anything on its way out. Its end is awaited
  // before the studio is opened anew.
  studio.process.kill('SIGKILL')
  await studio.ended
  studio = await open()
  const image = await studio.page.evaluate(async ([id = '']) => {
    for (;;) {
      const answered = await window.appBridge.getGeneration(id)
      if (!answered.ok) throw new Error(answered.error)
      // The wait is for the cost and not for the status, because the assertion below needs the
      // estimate too.
      if (answered.image.costUsd !== null) return answered.image
      await new Promise((resolve) => void setTimeout(resolve, 50))
    }
  }, started.jobIds)
  assert.deepEqual(
    [image.status, image.costSource, image.error],
    ['failed', 'estimated', GENERATION_LOST_ERROR],
  )
})
