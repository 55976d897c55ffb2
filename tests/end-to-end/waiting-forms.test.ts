/*
 * Drives the dialogs for characters, styles and recipes, and checks that half-filled input
 * survives Escape, and in part visits to other pages, but is gone after Cancel or once the change
 * was made. The tests share one studio and one page and run in order, so each leaves the drawer
 * closed for the next. Locators such as drawer and button are looked up anew at each use, so the
 * constants stay valid while dialogs come and go. The last test orders a character while its photo
 * is still being saved, then looks at the collected console errors.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { addFinishedCharacter } from '../support/characters.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
await addFinishedCharacter('Eileen')
// Written before the page opens, so that the style test has at least two pictures to choose from.
// The slice drops the #, which gives names like picture-a33.png.
for (const background of ['#a33', '#3a3', '#33a']) {
  const picture = sharp({ create: { width: 40, height: 30, channels: 3, background } })
  await writeGeneratedMediaFile(`picture-${background.slice(1)}.png`, await picture.png().toBuffer())
}
const { page, consoleErrors } = await open()
const drawer = page.getByRole('dialog')
const button = (name: string) => drawer.getByRole('button', { name, exact: true })
const goTo = (name: string) => page.getByRole('link', { name, exact: true }).click()

/** The first one only leaves the field. */
async function escapeTwice(): Promise<void> {
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  // A link behind the drawer can't be clicked while the drawer still covers it, so callers may go
  // on only when no dialog is left.
  await until(async () => (await drawer.count()) === 0)
}

test('a new character waits through two Escapes and a look at another page, until it is cancelled', async () => {
  await goTo('Characters')
  const begin = () => page.getByRole('button', { name: 'New character' }).first().click()
  await begin()
  await button("Let's start").click()
  await drawer.getByLabel('Name').fill('Ben')
  await button('Next').click()
  // This is the first text box of whatever step is showing. When it is read again after reopening,
  // the drawer must have come back to this step, not only have kept the text.
  const outfit = drawer.getByRole('textbox').first()
  await outfit.fill('A long green coat')
  await escapeTwice()
  await goTo('Library')
  await goTo('Characters')
  await begin()
  assert.equal(await outfit.inputValue(), 'A long green coat')
  await button('Back').click()
  assert.equal(await drawer.getByLabel('Name').inputValue(), 'Ben')
  await button('Cancel').click()
  await begin()
  // The introduction shows again only because Cancel threw the form away; a waiting form would
  // have reopened at its own step.
  await button("Let's start").click()
  assert.equal(await drawer.getByLabel('Name').inputValue(), '')
  await escapeTwice()
})

test('what shall change in a character waits with it until it is made', async () => {
  // The Characters page is still open from the test before, so no link is clicked here.
  const card = page.getByRole('button', { name: 'Eileen', exact: true })
  const wish = drawer.getByLabel('What should change?')
  await card.click()
  await button('Edit').click()
  await wish.fill('shorter hair')
  await escapeTwice()
  await card.click()
  // Edit isn't pressed this time: with a wish waiting, the card opens straight on the form.
  assert.equal(await wish.inputValue(), 'shorter hair')
  // Only one image request is refused. The second press of Apply changes further down gets an
  // ordinary answer.
  services.openRouter.answerOnce('POST /api/v1/images', refusal(402, 'Insufficient credits'))
  await button('Apply changes').click()
  await drawer.getByRole('alert').waitFor()
  // As it was before the order.
  await button('Restore').click()
  await button('Edit').click()
  assert.equal(await wish.inputValue(), 'shorter hair')
  await button('Apply changes').click()
  await button('Use character').waitFor()
  await button('Edit').click()
  // The change was made, so the wish is used up and must not be offered again.
  assert.equal(await wish.inputValue(), '')
  await button('Cancel').click()
  await page.keyboard.press('Escape')
})

test('a new style waits with its pictures', async () => {
  await goTo('Styles')
  const begin = () => page.getByRole('button', { name: 'New style' }).first().click()
  await begin()
  await button("Let's start").click()
  await button('Add images').click()
  // The picker floats outside the drawer, in the wrapper that Reka UI puts around such content, so
  // it is searched for from the page.
  const pictures = page.locator('[data-reka-popper-content-wrapper] button:has(img)')
  for (const index of [0, 1]) await pictures.nth(index).click()
  // One Escape closes only the picker; the drawer must stay, as its text field is filled next.
  await page.keyboard.press('Escape')
  await drawer.getByLabel('What do you care about most?').fill('The grain')
  await escapeTwice()
  await goTo('Home')
  await goTo('Styles')
  await begin()
  // The text depends on the pictures already chosen: two were kept, so one more is asked for.
  await drawer.getByText('Add 1 more').waitFor()
  assert.equal(await drawer.getByLabel('What do you care about most?').inputValue(), 'The grain')
  await button('Cancel').click()
  await begin()
  await button("Let's start").waitFor()
  await page.keyboard.press('Escape')
})

test('a recipe of one’s own waits too', async () => {
  // Changing the hash switches the view without loading the document again.
  await page.evaluate(() => (location.hash = '#/orchestrate?tab=recipes'))
  const begin = () => page.getByRole('button', { name: 'New recipe' }).first().click()
  const prompt = drawer.getByLabel('Prompt', { exact: true })
  await begin()
  await prompt.fill('Draw it as a linocut')
  await escapeTwice()
  await begin()
  assert.equal(await prompt.inputValue(), 'Draw it as a linocut')
  await button('Cancel').click()
  await begin()
  assert.equal(await prompt.inputValue(), '')
  await button('Cancel').click()
})

test('a character is created with the photo that was still being saved', async () => {
  await goTo('Characters')
  await page.getByRole('button', { name: 'New character' }).first().click()
  await button("Let's start").click()
  await drawer.getByLabel('Name').fill('Ada')
  await button('Add a face photo').click()
  // At 2600 by 2600 pixels the photo takes longer to handle than a tiny one, which leaves time to
  // press on before it is saved.
  const photo = sharp({ create: { width: 2600, height: 2600, channels: 3, background: '#b98' } })
  const buffer = await photo.png().toBuffer()
  await page
    .locator('input[type=file]')
    .last()
    .setInputFiles({ name: 'ada.png', mimeType: 'image/png', buffer })
  // The picker goes with its step, before it is done.
  await page.evaluate(() => {
    // These clicks go through the DOM and wait for nothing. The buttons are looked up again for
    // each name, and a name without a button is passed over.
    for (const name of ['Next', 'Create character']) {
      const buttons = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')]
      buttons.find(({ textContent }) => textContent?.trim() === name)?.click()
    }
  })
  // Unlike the clicks above, this one waits until the button is there and can be pressed.
  await button('Create character').click()
  // Gives null as long as Ada isn't listed, and otherwise the number of her photos. A character
  // created without the photo therefore ends the waiting with 0 and fails the comparison with 1.
  const photosOf = () =>
    page.evaluate(async () => {
      const answer = await window.appBridge.listCharacters()
      const ada = answer.ok && answer.characters.find(({ name }) => name === 'Ada')
      return ada ? ada.input.faceReferences.length : null
    })
  await until(async () => (await photosOf()) !== null)
  assert.equal(await photosOf(), 1)
  assert.deepEqual(consoleErrors, [])
})
