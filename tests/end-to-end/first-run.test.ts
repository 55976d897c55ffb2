import assert from 'node:assert/strict'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { startServices } from '#stand-ins/services.ts'
import { openStudioWindow, privateFolder } from './support/studio-window.ts'

const services = await startServices()
const dataFolder = privateFolder()
const start = () => openStudioWindow({ dataFolder, variables: services.environment })
after(async () => {
  await services.close()
})

test('a new user gets from the first screen to a working key and the balance, once', async (context) => {
  const first = await start()
  // Closes the window when a check fails halfway. In a full run it has been closed by then, so
  // closing twice must do no harm.
  context.after(() => first.close())
  const { page } = first
  // The tour that follows would lie over the screen.
  await page.evaluate(() => window.appBridge.setAppSetting('tutorial.generating.complete', '1'))
  // Loads the page anew, so that it starts with the setting in place.
  await page.reload()
  const welcome = page.getByRole('dialog')
  // The exact name keeps a short label from also matching a longer one that contains it.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  await page.getByRole('heading', { name: 'Welcome to Vellumtide' }).waitFor()
  await welcome.getByRole('combobox').click()
  await page.getByRole('option', { name: 'Polski' }).click()
  await page.getByRole('heading', { name: 'Witaj w Vellumtide' }).waitFor()
  // The button stays off until both boxes below are ticked.
  assert.equal(await welcome.getByRole('button', { name: 'Dalej' }).isDisabled(), true)
  await welcome.getByRole('checkbox', { name: 'akceptuję regulamin' }).click()
  await welcome.getByRole('checkbox', { name: 'Rozumiem te ryzyka' }).click()
  // A hasty second click must not count for the next step. If it did, the folder screen expected
  // below would be skipped.
  await page.getByRole('button', { name: 'Dalej', exact: true }).dblclick()

  const folder = join(dataFolder, 'media')
  await welcome.getByText(folder).waitFor()
  mkdirSync(folder, { recursive: true })
  // The answer has to be ready before the button opens the dialog. It is the folder already in
  // use, so the program should say so and change nothing.
  first.answerDialogs(folder)
  await press('Wybierz własny folder…')
  await page.getByText('To już jest obecny folder.').first().waitFor()
  await press('Dalej')
  await page.getByRole('button', { name: 'Znam OpenRouter' }).click()
  await welcome.getByLabel('Nowy klucz').fill('a key that nobody knows')
  // The answer is held back until `refuse` is called, which leaves time to change the page while
  // the key is still being checked.
  const refuse = services.openRouter.hold('GET /api/v1/key')
  await press('Zapisz i zacznij')
  // With another program in front, nothing tells of a focus that moves.
  const away = await page.evaluateHandle(() => {
    // Listening on the document in the capture phase stops focus events before they reach what is
    // inside. The controller goes back to the test, which later removes both listeners with it.
    const controller = new AbortController()
    for (const type of ['focusin', 'focusout']) {
      const on = { capture: true, signal: controller.signal }
      document.addEventListener(type, (event) => event.stopPropagation(), on)
    }
    return controller
  })
  refuse()
  await page.getByText('jest chyba nieprawidłowy').waitFor()
  // The field must have the focus again after the refusal, although no focus event could be heard.
  await welcome.getByLabel('Nowy klucz').and(page.locator(':focus')).waitFor()
  await away.evaluate((controller) => {
    controller.abort()
    // Tells the page by hand where the focus is, as happens when the window comes to the front
    // again.
    document.activeElement?.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
  })
  await welcome.getByLabel('Nowy klucz').clear()
  // Goes to whatever has the focus, so the next check also proves that the field kept it while it
  // was cleared.
  await page.keyboard.insertText(STAND_IN_KEY)
  assert.equal(await welcome.getByLabel('Nowy klucz').inputValue(), STAND_IN_KEY)
  // Holds for the next request only. The key stays in the field through both failures, so pressing
  // again is enough, and the third try gets the normal answer.
  services.openRouter.answerOnce('GET /api/v1/key', { status: 503 })
  await press('Zapisz i zacznij')
  await page.getByText('OpenRouter jest przeciążony').waitFor()
  services.openRouter.answerOnce('GET /api/v1/key', { hangUp: true })
  await press('Zapisz i zacznij')
  await page.getByText('Brak połączenia.').waitFor()
  await press('Zapisz i zacznij')

  await page.getByRole('link', { name: 'Otwórz ustawienia API' }).getByText('Saldo nieznane').waitFor()
  // Only the start page has a prompt box that other things keep clear of.
  const fromBottom = () =>
    page
      .getByRole('region', { name: 'statystyk' })
      .evaluate((question) => innerHeight - question.getBoundingClientRect().bottom)
  // The question has to leave room for the prompt box here; in the library it may sit lower.
  assert.ok((await fromBottom()) > 100)
  await page.getByRole('link', { name: 'Biblioteka' }).click()
  await page.getByRole('heading', { name: 'Biblioteka' }).waitFor()
  assert.ok((await fromBottom()) < 100)
  // On a small window it lies over the end of a long screen, whose buttons stay in reach all the same.
  await page.setViewportSize({ width: 1280, height: 720 })
  // Changes the route without a reload, so the question stays open.
  await page.evaluate(() => (location.hash = '#/brands/new'))
  await press('2. Brief')
  // A click waits until nothing covers the button. If the question stayed over it, this would fail
  // after five seconds.
  await page.getByRole('button', { name: 'Dalej', exact: true }).click({ timeout: 5000 })
  // The complaint about the empty brief shows that the click arrived.
  await page.getByText('Najpierw uzupełnij brief').first().waitFor()
  await press('Nie tym razem')
  await first.close()

  const second = await start()
  context.after(() => second.close())
  // `count` does not wait, so this makes sure that the page is drawn before the two checks for
  // absence. Otherwise they could pass on an empty page.
  await second.page.getByRole('link', { name: 'Otwórz ustawienia API' }).getByText('Saldo nieznane').waitFor()
  assert.equal(await second.page.getByRole('dialog').count(), 0)
  assert.equal(await second.page.getByRole('region', { name: 'statystyk' }).count(), 0)
})

test("a copy without the maker's service leads straight to the first picture", async (context) => {
  // No data folder is handed over, so this does not build on the one from the first test.
  const { page, consoleErrors, output, close } = await openStudioWindow({
    variables: services.openRouter.environment,
  })
  context.after(close)
  await page.evaluate(() => window.appBridge.setAppSetting('tutorial.generating.complete', '1'))
  await page.reload()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  for (const risk of ['I have read', 'I understand']) {
    await page.getByRole('checkbox', { name: risk }).click()
  }
  await press('Continue')
  await page.getByRole('heading', { name: 'Where should we save your images?' }).waitFor()
  await press('Continue')
  await page.getByLabel('New key').fill(STAND_IN_KEY)
  await press('Save and get started')

  await page.getByRole('link', { name: 'Open API settings' }).getByText('Balance unknown').waitFor()
  await page.locator('#prompt-input').fill('A lighthouse')
  await press('Submit')
  // The picture is named after its prompt, so this finds the result of the request just sent.
  await page.getByRole('img', { name: 'A lighthouse' }).waitFor()
  assert.equal(await page.getByRole('button', { name: 'Send feedback' }).count(), 0)
  assert.deepEqual(consoleErrors, [])
  // Searches what the program itself printed, next to the console of the page.
  assert.doesNotMatch(output(), /failed|error/i)
})
