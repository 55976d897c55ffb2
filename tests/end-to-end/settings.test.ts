/*
 * Works through the settings in one studio and compares what the window shows with what the main
 * process answers over the bridge. The tests build on each other: the fourth changes language and
 * theme and restarts the studio, so the last one looks for Polish labels. `studio` and `page` are
 * reassigned at that restart, and `openTab` follows because it reads `page` at each call.
 */
import assert from 'node:assert/strict'
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { MANAGEMENT_KEY } from '#stand-ins/openrouter.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
let studio = await open()
let { page } = studio

/**
 * Goes by address and panel id instead of by label, so it works in either language. The active
 * panel must also carry the tab's own id, otherwise the wait could end on the panel that was open
 * before.
 */
async function openTab(tab: string): Promise<void> {
  const openPanel = page.locator('[role=tabpanel][data-state=active]')
  // Until the first screen stands, the page doesn't follow its address. The splash over it is a page of its own.
  await page.locator('#app main > *').first().waitFor()
  await page.evaluate((hash) => (location.hash = hash), `#/settings?tab=${tab}`)
  await openPanel.and(page.locator(`[id$="-content-${tab}"]`)).waitFor()
}

test('switches change what the main process does', async () => {
  await openTab('models')
  // Asks over the bridge, so it tells what the main process holds and not how the switch looks.
  const isOn = () =>
    page.evaluate(async () => {
      const answer = await window.appBridge.listAdminModels()
      return answer.ok && answer.models.find((model) => model.name === 'GPT Image 2')?.isEnabled
    })
  await page.getByRole('switch', { name: 'GPT Image 2' }).click()
  await page.getByText('The model list is curated').waitFor()
  assert.equal(await isOn(), false)
  await page.getByRole('switch', { name: 'GPT Image 2' }).click()
  await page.getByText('The model list is curated').waitFor({ state: 'hidden' })
  assert.equal(await isOn(), true)

  await page.getByRole('button', { name: 'OpenRouter API key' }).click()
  await page.getByRole('switch', { name: 'Pause generations' }).click()
  await page.getByRole('link', { name: 'Paused' }).waitFor()
  // Called directly, past the form, to show that the main process itself refuses while paused. The
  // pause is lifted again below, as the studio is shared.
  const refused = await page.evaluate(() =>
    window.appBridge.startGenerationBatch({
      prompt: 'A hill',
      modelId: 'openai/gpt-image-2',
      aspectRatio: '1:1',
    }),
  )
  assert.equal(refused.ok, false)
  await page.getByRole('switch', { name: 'Pause generations' }).click()
  await page.getByRole('link', { name: 'Paused' }).waitFor({ state: 'detached' })
})

test('the balance belongs to the key: without one it is gone, with a new one it is back', async () => {
  await openTab('models')
  await page.getByRole('button', { name: /^Delete key ending in/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click()
  await page.getByRole('link', { name: 'Go to API settings' }).waitFor()
  await page.getByLabel('New key').fill(MANAGEMENT_KEY)
  await page.getByRole('button', { name: 'Save key' }).click()
  await page.getByRole('link', { name: 'Open API settings' }).getByText('5,000').waitFor()
})

test('links lead to the system browser, and an empty new folder takes the library', async () => {
  await openTab('models')
  // Clicked twice in a row, yet the list of openings at the end holds the address just once.
  await page.getByRole('button', { name: 'Top up account' }).dblclick()
  await openTab('general')
  const folder = mkdtempSync(join(dataFolder, 'library-'))
  // The answer has to be ready before the button that brings up the system's folder dialog is
  // clicked.
  studio.answerDialogs(folder)
  await page.getByRole('button', { name: 'Change…' }).click()
  await page.getByRole('button', { name: 'Choose folder…' }).click()
  await page.getByRole('dialog').getByText(folder).waitFor()
  await page.getByRole('button', { name: 'Done' }).click()
  const info = await page.evaluate(() => window.appBridge.getMediaFolderInfo())
  assert.equal(info.ok && info.info.currentPath, folder)
  assert.deepEqual(studio.openings(), [{ open: 'https://openrouter.ai/settings/credits' }])
})

test('language and theme are chosen once, and every tab is readable and named in both', async () => {
  // Besides accessibility problems it reports translation keys that show up as raw text.
  // `settings.models.title` would be caught whole, while a sentence that ends in `settings.` is
  // not, since a word must follow the dot. `match` gives null when there are none.
  const findProblems = async (): Promise<string[]> => {
    const texts = await page.locator('body').innerText()
    return [
      ...(await accessibilityProblems(page)),
      ...(texts.match(/\b(?:settings|common|terms|telemetry)\.\w+[\w.]*/g) ?? []),
    ]
  }
  const checkTabs = async () => {
    for (const tab of ['general', 'models', 'integrations', 'logs']) {
      await openTab(tab)
      assert.deepEqual(await findProblems(), [], tab)
    }
  }

  await checkTabs()
  await openTab('general')
  await page.getByRole('button', { name: 'Appearance' }).click()
  await page.getByRole('option', { name: 'Dark' }).click()
  await page.getByRole('combobox', { name: 'App language' }).click()
  await page.getByRole('option', { name: 'Polski' }).click()
  await page.getByRole('heading', { name: 'Ustawienia' }).waitFor()
  await checkTabs()

  // Errors are read after closing, so those from the shutdown count as well. The new studio must
  // then show the language and theme without being told again.
  await studio.close()
  assert.deepEqual(studio.consoleErrors, [])
  studio = await open()
  page = studio.page
  await page.getByRole('link', { name: 'Ustawienia', exact: true }).waitFor()
  assert.equal(await page.evaluate(() => document.documentElement.className), 'dark')
  assert.deepEqual(studio.consoleErrors, [])
})

test("the maker's message shows what it may hold and nothing else, until it is dismissed", async () => {
  const content = `<h1>News</h1><p class="x" onclick="alert(1)">A <b>new</b> model.</p>
    <a href="https://lunet.invalid/news" target="_top" onclick="alert(1)">Read</a><a href="javascript:alert(1)">not this</a>
    <script>alert(1)</script><style>body { display: none }</style><img src="x" onerror="alert(1)"><iframe src="x"></iframe>`
  services.admin.answer('GET /api/messages/latest', {
    body: { success: true, message: { id: 'news-2', content, createdAt: '', version: null } },
  })
  await page.reload()
  const message = page.getByRole('status').filter({ hasText: 'model.' })
  await message.waitFor()
  // Wherever the page is scrolled to, nothing of it lies under the message.
  await page.waitForFunction(() => {
    const shown = document.querySelector('.message-content')?.getBoundingClientRect()
    const screen = document.querySelector('#app main')?.getBoundingClientRect()
    return shown && screen && screen.top > shown.bottom
  })
  const elements = await message
    .locator('.message-content *')
    .evaluateAll((all) =>
      all.map(({ tagName, attributes }) =>
        [tagName, ...Array.from(attributes, ({ name }) => name)].join(' '),
      ),
    )
  // Traced from the content above: the heading, script, style, image and frame are gone, the
  // paragraph has lost its class and handler, the first link keeps only `href`, and the second,
  // whose address is a script, keeps no attribute at all.
  assert.deepEqual(elements, ['P', 'B', 'A href', 'A'])

  await message.getByText('not this').click()
  await message.getByText('Read').click()
  await message.getByRole('button').click()
  // With the page's storage emptied, the dismissal has to be remembered somewhere else to survive
  // the reload.
  await page.evaluate(() => localStorage.clear())
  await page.reload()
  // Waits for the loaded page first, since a count of zero would also hold on a blank one. The
  // label is Polish because of the language chosen in the test before.
  await page.getByRole('link', { name: 'Otwórz ustawienia API' }).waitFor()
  assert.equal(await message.count(), 0)

  const opened = studio.openings().map((opening) => JSON.stringify(opening))
  assert.equal(opened.filter((opening) => opening.includes('lunet.invalid')).length, 1)
  assert.equal(
    opened.some((opening) => opening.includes('javascript')),
    false,
  )
})
