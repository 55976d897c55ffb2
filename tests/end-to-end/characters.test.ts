import assert from 'node:assert/strict'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

/**
 * Method and path in one string are the key by which a route is held, refused once, or asked for
 * its requests.
 */
const IMAGES = 'POST /api/v1/images'
const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const studio = await open()
const { page, consoleErrors } = studio

/**
 * Locators search anew at each use, so these can be made before a dialog exists and still hold
 * when the drawer has closed and opened again. This one matches whichever dialog is open, so an
 * action through it fails while there are two.
 */
const drawer = page.getByRole('dialog')
/**
 * Without exact, a name would also match as a part of a longer one and in other letter case.
 */
const button = (name: string) => drawer.getByRole('button', { name, exact: true })
const face = drawer.getByRole('img', { name: 'The face from the front' })
const card = page.getByRole('article')
/**
 * Each body becomes one text, so a pattern can search it without knowing where in the request the
 * prompt stands.
 */
const picturesAsked = () => openRouter.requestsTo(IMAGES).map(({ json }) => JSON.stringify(json))

/**
 * Waits until the dialog has left the page, because a step that came sooner could still meet it.
 */
async function closeDrawer(): Promise<void> {
  await page.keyboard.press('Escape')
  await until(async () => (await drawer.count()) === 0)
}

test('a person who was described is there, can be changed, and stands in the next picture', async () => {
  await page.getByRole('link', { name: 'Characters' }).click()
  await page.getByText('No characters yet').waitFor()
  await page.getByRole('button', { name: 'New character' }).first().click()
  await button("Let's start").click()

  const name = drawer.getByLabel('Name')
  // Five characters are within the allowed length, so it is the exclamation mark that keeps Next
  // disabled.
  await name.fill('Anna!')
  await drawer.getByText('Use 1–50 letters').waitFor()
  assert.ok(await button('Next').isDisabled())
  await name.fill('Anna')
  await drawer.getByText('In prompts you write @character-Anna.').waitFor()
  await drawer.getByLabel('Describe this person').fill('A retired pilot with a silver plait')
  // Neither the key nor a slip of the pointer throws away what was written.
  await page.keyboard.press('Escape')
  await page.mouse.click(20, 400)
  assert.equal(
    await drawer.getByLabel('Describe this person').inputValue(),
    'A retired pilot with a silver plait',
  )
  // Enter in the name field moves the form on as Next would; the button clicked further down
  // belongs to the following step.
  await name.press('Enter')
  assert.deepEqual(await accessibilityProblems(page), [])

  // Both routes are held before the click. Otherwise the work could run past a progress text
  // before the test has seen it. Each call returns the function that lets its route answer.
  const answerAnalysis = openRouter.hold(CHAT_ROUTE)
  const drawSheets = openRouter.hold(IMAGES)
  await button('Create character').click()
  await drawer.getByText('Working out the look…').waitFor()
  answerAnalysis()
  await drawer.getByText('Drawing the face…').waitFor()
  // The work goes on without its drawer.
  await closeDrawer()
  drawSheets()
  // The label on the card is the sign that the drawing came to its end with the drawer closed.
  await card.getByText('Drawing').waitFor({ state: 'detached' })
  await card.getByRole('button', { name: 'Anna', exact: true }).click()
  assert.deepEqual(await accessibilityProblems(page), [])
  // The address of the picture serves as its identity: it has to differ after the change and be
  // the same again after Restore.
  const firstFace = await face.getAttribute('src')

  await button('Edit').click()
  await drawer.getByLabel('What should change?').fill('shorter hair')
  await button('Apply changes').click()
  // This button is waited for first, as it comes with the finished change; the address is then
  // compared just once.
  await button('Use character').waitFor()
  assert.notEqual(await face.getAttribute('src'), firstFace)
  await button('Edit').click()
  await button('Restore').click()
  await until(async () => (await face.getAttribute('src')) === firstFace)
  await button('Cancel').click()

  await button('Use character').click()
  const prompt = page.getByPlaceholder('What do you want to create?')
  await until(async () => (await prompt.inputValue()) === '@character-Anna ')
  await prompt.press('End')
  await page.keyboard.type('waters her tomatoes')
  // The face and body sheets went through the same route, so the count before the click tells when
  // the new request is there, and the last one is then the right one.
  const asked = picturesAsked().length
  await page.getByRole('button', { name: 'Submit' }).click()
  await until(() => picturesAsked().length > asked)
  const request = picturesAsked().at(-1) ?? ''
  // JSON writes a line break as an escape, so the body is a single line and the dot can span all
  // that lies between the typed words and the note on the references. The mention itself must not
  // be sent.
  assert.match(request, /waters her tomatoes.*CHARACTER refs 1 \(face\), 2 \(body\): same person/)
  assert.doesNotMatch(request, /@character/)
  await page.getByRole('button', { name: 'Open image details' }).waitFor()

  await prompt.click()
  await page.keyboard.type('@character')
  await page.getByPlaceholder('Search characters').fill('ann')
  await page.getByRole('option', { name: 'Anna' }).click()
  await until(async () => (await prompt.inputValue()) === '@character-Anna ')

  // Where the picture is found again.
  await page.getByRole('link', { name: 'Characters' }).click()
  await card.getByRole('button', { name: 'Anna', exact: true }).click()
  await button('Recent images with this character').click()
  await page.getByRole('dialog', { name: 'Image details' }).getByRole('link', { name: 'Anna' }).click()
  await face.waitFor()
  // Errors are gathered from the opening of the studio onwards, so this one check covers all the
  // steps above.
  assert.deepEqual(consoleErrors, [])
})

test('a character that was shared comes back from its file after it was deleted', async () => {
  await closeDrawer()
  const pack = join(dataFolder, 'anna.zip')
  // The file dialogs are answered in advance and in order: one path for saving the export, then a
  // list of paths for picking the import.
  studio.answerDialogs(pack, [pack])
  await card.hover()
  await page.getByRole('button', { name: 'Share: Anna' }).click()
  await page.getByText('Character exported', { exact: true }).waitFor()
  // The notice stays for five seconds, clear of the page's own buttons.
  await page.getByRole('button', { name: 'New character' }).click({ trial: true, timeout: 2_000 })
  await page.getByRole('button', { name: 'Delete character: Anna' }).click()
  await button('Delete').click()
  // The list has to be empty first, or the import below could be mistaken for the character that
  // was there before.
  await page.getByText('No characters yet').waitFor()

  await page.getByRole('button', { name: 'Import' }).click()
  // The page's button opens the drawer, and the one inside it starts the import.
  await drawer.getByRole('button', { name: 'Import' }).click()
  await button('Use character').waitFor()
  await closeDrawer()
})

test('a person whose picture failed is described anew, and finished by trying again', async () => {
  await page.getByRole('button', { name: 'New character' }).click()
  await button("Let's start").click()
  await drawer.getByLabel('Name').fill('Ben')
  await button('Next').click()
  await drawer.getByText('we make up the look').waitFor()
  // The refusal is used up by the next image request, so later ones are answered normally again.
  openRouter.answerOnce(IMAGES, refusal(400, 'Refused by the safety system'))
  await button('Create character').click()
  await drawer.getByRole('alert').getByText('safety system').waitFor()

  await button('Edit').click()
  assert.equal(await drawer.getByLabel('Name').inputValue(), 'Ben')
  await drawer.getByLabel('Name').fill('Benno')
  await button('Next').click()
  openRouter.answerOnce(IMAGES, refusal(402, 'Insufficient credits'))
  await button('Create character').click()
  await drawer.getByRole('alert').getByText("balance doesn't cover this").waitFor()
  // The refusal for missing credits has been used up as well, so the same work now goes through
  // without the form being filled in again.
  await button('Try again').click()
  await button('Use character').waitFor()
  await button('Edit').click()

  // A change that nobody draws takes nothing from the person, and can be given up.
  await drawer.getByLabel('What should change?').fill('green hair')
  openRouter.answerOnce(IMAGES, refusal(400, 'Refused by the safety system'))
  await button('Apply changes').click()
  await drawer.getByRole('alert').getByText('safety system').waitFor()
  await button('Use character').click()
  const prompt = page.getByPlaceholder('What do you want to create?')
  // The beginning is enough here, since the prompt may still hold what the first test put into it.
  await until(async () => (await prompt.inputValue()).startsWith('@character-Benno '))
  await until(async () => (await drawer.count()) === 0)
  await page.getByRole('link', { name: 'Characters' }).click()
  await card.getByRole('button', { name: 'Benno', exact: true }).click()
  // The refused change outlives the closing of the drawer, and Restore is what gives it up.
  await button('Restore').click()
  await button('Use character').waitFor()
  assert.deepEqual(consoleErrors, [])
})
