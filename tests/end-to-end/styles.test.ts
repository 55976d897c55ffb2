import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES = 'POST /api/v1/images'
const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const studio = await open()
const { page, consoleErrors } = studio
const drawer = page.getByRole('dialog', { name: /style|Paper|Film/i })
/**
 * Without `exact`, 'Use' would match any button whose name contains these letters, in either case.
 */
const button = (name: string) => drawer.getByRole('button', { name, exact: true })

async function addPictures(count: number): Promise<void> {
  for (let index = 0; index < count; index += 1) {
    const { b64_json: picture, media_type: type } = await drawAnswer({
      model: 'maker/model',
      prompt: `Picture ${index}`,
    })
    await page.evaluate(
      async ([name, text]) => {
        // `atob` gives one character per byte, so each character code is a byte from 0 to 255. The
        // picture crosses into the page as base64 because `evaluate` gets its arguments
        // serialized.
        const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
        await window.appBridge.saveMediaFile(name, bytes.buffer)
      },
      [`picture-${index}.${type.slice('image/'.length)}`, picture] as const,
    )
  }
}

test('a style is read from images, drawn, changed, and used for the next picture', async () => {
  await addPictures(4)
  await page.getByRole('link', { name: 'Styles', exact: true }).click()
  await page.getByText('You have no styles yet').waitFor()
  await page.getByRole('button', { name: 'New style' }).first().click()
  await button("Let's start").click()

  await button('Add images').click()
  // The library stays open from one picture to the next.
  const pictures = page.locator('[data-reka-popper-content-wrapper] button:has(img)')
  // One picture chosen and "Add 2 more" make three; the fourth stays unchosen.
  await pictures.first().click()
  await drawer.getByText('Add 2 more').waitFor()
  for (const index of [1, 2]) await pictures.nth(index).click()
  await page.keyboard.press('Escape')
  assert.deepEqual(await accessibilityProblems(page), [])

  // Held before the click, or the answer could come before the drawing message was seen. Calling
  // `drawSheet` lets it go.
  const drawSheet = openRouter.hold(IMAGES)
  await button('Generate style').click()
  await drawer.getByText('Drawing the moodboard…').waitFor()
  drawSheet()
  await button('Use').waitFor()
  assert.deepEqual(await accessibilityProblems(page), [])

  await button('Edit').click()
  // The first style stays beside the changed one, hence the two that are counted below.
  await drawer.getByLabel('Save as a new style').check()
  await button('Regenerate').click()
  await button('Use').click()
  const style = await page.evaluate(async () => {
    const answer = await window.appBridge.listStyles()
    return answer.ok ? answer.styles.map(({ sheetFileName }) => sheetFileName) : []
  })
  assert.equal(style.length, 2)

  // Forgets the requests for the sheets, so that the first one found below is the new picture's.
  openRouter.requests.length = 0
  // The prompt is written next.
  await page.locator('textarea:focus').fill('A lighthouse')
  await page.getByRole('button', { name: 'Submit' }).click()
  await page
    .getByRole('img', { name: /lighthouse/i })
    .first()
    .waitFor()
  const [request] = openRouter.requestsTo(IMAGES).map(({ json }) => json as { input_references?: unknown[] })
  // A single reference goes along, not the three pictures that the style was read from.
  assert.equal(request?.input_references?.length, 1)
  assert.deepEqual(consoleErrors, [])
})

test('a style whose sheet was deleted from the library gets a new one', async () => {
  // Asks anew at each call, so it gives the name before the loss and the one after.
  const sheetOf = () =>
    page.evaluate(async () => {
      const answer = await window.appBridge.listStyles()
      return answer.ok ? String(answer.styles[0]?.sheetFileName) : ''
    })
  const lost = await sheetOf()
  await page.evaluate((name) => window.appBridge.deleteMediaFile(name), lost)
  await page.getByRole('link', { name: 'Styles', exact: true }).click()
  await page.getByRole('article').first().getByRole('heading').getByRole('button').click()
  await drawer.getByText('This file is not in the output folder.').waitFor()
  await button('Try again').click()
  await button('Use').waitFor()
  assert.notEqual(await sheetOf(), lost)
})

test('a finished style that cannot be made anew stays in use, and is taken up where it failed', async () => {
  const sheet = drawer.getByRole('img', { name: /Paper|Film/ })
  const finished = await sheet.getAttribute('src')
  // Refuses one drawing only, so that the retry further down can succeed.
  openRouter.answerOnce(IMAGES, refusal(402, 'Insufficient credits'))
  await button('Edit').click()
  await drawer.getByLabel('What do you care about most?').fill('The grain')
  await button('Regenerate').click()
  await drawer.getByText("balance doesn't cover this").waitFor()
  assert.equal(await sheet.getAttribute('src'), finished)
  assert.ok(await button('Use').isVisible())
  assert.deepEqual(await accessibilityProblems(page), [])

  // From here on the log tells what the retry alone sends.
  openRouter.requests.length = 0
  await button('Edit').click()
  assert.equal(await drawer.getByLabel('What do you care about most?').inputValue(), 'The grain')
  await button('Cancel').click()
  await button('Try again').click()
  // The count comes first: `getAttribute` would wait for an image that is missing while the sheet
  // is replaced.
  await until(async () => (await sheet.count()) === 1 && (await sheet.getAttribute('src')) !== finished)
  // The style had been read before the drawing failed, so the retry draws without asking the chat
  // route again.
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 0)
})

test('a style that is read again after a failure says so', async () => {
  openRouter.answer(CHAT_ROUTE, refusal(402, 'Insufficient credits'))
  await button('Edit').click()
  await button('Regenerate').click()
  await drawer.getByText("balance doesn't cover this").waitFor()
  // Keeps the retry waiting, so that its message stays long enough to be seen.
  const fail = openRouter.hold(CHAT_ROUTE)
  await button('Try again').click()
  await drawer.getByText('Reading the style…').waitFor()
  fail()
})
