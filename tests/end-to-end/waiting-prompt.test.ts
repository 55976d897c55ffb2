import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { addFinishedCharacter } from '../support/characters.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES = 'POST /api/v1/images'
const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
for (const name of ['Eileen', 'Ben']) await addFinishedCharacter(name)
const { page, consoleErrors } = await open()

const prompt = page.getByPlaceholder('What do you want to create?')
const reference = page.getByRole('button', { name: /remove reference/i })
const hasText = (text: string) => until(async () => (await prompt.inputValue()) === text)
const goTo = (name: string) => page.getByRole('link', { name, exact: true }).click()
const lastOrder = () =>
  openRouter.requestsTo(IMAGES).at(-1)?.json as { prompt: string; input_references?: unknown[] }

/** Pastes a picture and orders in the same moment, while it is still being taken in. */
async function pasteAndGenerate(): Promise<void> {
  // The picture is made before the paste event is sent, so nothing is awaited between the paste
  // and the click on Submit. The app can't have finished reading the file by then.
  await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(900, 700)
    canvas.getContext('2d')?.fillRect(0, 0, 500, 500)
    const data = new DataTransfer()
    data.items.add(new File([await canvas.convertToBlob()], 'cup.png', { type: 'image/png' }))
    window.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true }))
    document.querySelector<HTMLElement>('[aria-label="Submit"]')?.click()
  })
}

test('the model reads who is spoken of, and gets the picture that was still being taken in', async () => {
  await prompt.fill('An old man hands @character-Eileen this cup')
  await pasteAndGenerate()
  await until(() => openRouter.requestsTo(IMAGES).length === 1)
  assert.match(
    lastOrder().prompt,
    /^An old man hands Eileen this cup\n\nEileen is the CHARACTER\. CHARACTER refs 1/,
  )
  // The pasted cup is counted here along with the pictures of Eileen. An order that didn't wait
  // for the cup would have one fewer.
  assert.equal(lastOrder().input_references?.length, 3)
  await hasText('')
})

test('what waits in the prompt box stays when another character is used, and when that one is deleted', async () => {
  await prompt.fill('@character-Eileen feeds the gulls')
  await goTo('Characters')
  await page.getByRole('button', { name: 'Ben', exact: true }).click()
  await page.getByRole('button', { name: 'Use character' }).click()
  // Using Ben puts his mention in the place of Eileen's and leaves the rest of the sentence alone.
  await hasText('@character-Ben feeds the gulls')

  await goTo('Characters')
  await page.getByRole('article').filter({ hasText: 'Ben' }).hover()
  await page.getByRole('button', { name: 'Delete character: Ben' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByRole('button', { name: 'Ben', exact: true }).waitFor({ state: 'detached' })
  await goTo('Home')
  // A mention of a deleted character turns into the plain name, so the sentence stays readable.
  await hasText('Ben feeds the gulls')
})

test('an enriched prompt can be taken back, and comes too late for a box that was filled meanwhile', async () => {
  const wand = page.getByRole('button', { name: 'Enrich prompt' })
  const words = 'a pier with @character-Eileen'
  await prompt.fill(words)
  // Keeps the answer back until the returned function is called, so the box can be looked at while
  // the enrichment is under way.
  const answer = openRouter.hold(CHAT_ROUTE)
  await wand.click()
  // The box is read-only while it waits. Typing before that would change the text, and the next
  // check would fail.
  await until(async () => (await prompt.getAttribute('readonly')) !== null)
  await page.keyboard.type('lost')
  assert.equal(await prompt.inputValue(), words)
  answer()
  await until(async () => (await prompt.inputValue()) !== words)
  assert.match(await prompt.inputValue(), /@character-Eileen/)
  await page.keyboard.press('Control+z')
  await hasText(words)

  const lateAnswer = openRouter.hold(CHAT_ROUTE)
  await wand.click()
  await page.getByRole('button', { name: 'Open image details' }).first().click()
  await page.getByRole('button', { name: 'Image actions' }).click()
  await page.getByRole('menuitem', { name: 'Create similar' }).click()
  // The order itself said only "Eileen"; the box gets the mention back, as it was typed.
  const filled = 'An old man hands @character-Eileen this cup'
  await hasText(filled)
  lateAnswer()
  // The late answer should change nothing, so there is no event to wait for. The pause gives a
  // wrong replacement time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  assert.equal(await prompt.inputValue(), filled)
  assert.ok((await reference.count()) > 0)
  // One step back leads from the filled text straight to the words before it, so the late answer
  // has left no step of its own in between.
  await page.keyboard.press('Control+z')
  await hasText(words)
  assert.deepEqual(consoleErrors, [])
})
