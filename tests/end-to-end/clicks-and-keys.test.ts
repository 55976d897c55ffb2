/*
 * Presses buttons and keys twice, too long or at a bad moment, and checks that the studio does
 * just what was meant. The tests share one page over a library of sixty samples and run in order:
 * gen-9 is deleted first, gen-8 has to survive two tests that ask about it, and gen-16 goes later.
 * Since the page stays where a test leaves it, most tests first go to the page they need, by a
 * link or by setting the hash. Results are read from the page, from the media folder and from the
 * requests that arrived.
 */
import assert from 'node:assert/strict'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
// The samples are in place before the studio opens, so the library shows them from the start.
await fillSampleLibrary(60)
const { page } = await open()
page.setDefaultTimeout(15_000)
before(() => page.getByRole('link', { name: 'Library' }).click())

/**
 * The text may occur anywhere in the row. "gen-" before the number and ".jpg" behind it keep
 * images apart: "gen-9.jpg" does not occur in "gen-19.jpg".
 */
const row = (name: string) => page.getByRole('row').filter({ hasText: name })
/**
 * Looks at the folder itself, so a row that merely vanished from the page does not count as
 * deleted.
 */
const isOnDisk = (name: string) => existsSync(join(dataFolder, 'media', name))
const details = page.getByRole('dialog', { name: 'Image details' })

test('the image is deleted that was asked about, whatever keys are pressed meanwhile', async () => {
  await row('gen-9.jpg').click()
  await details.getByText('number 9').first().waitFor()
  await details.getByRole('button', { name: 'Delete forever' }).click()
  const question = page.getByRole('dialog', { name: 'Delete this image?' })
  await question.waitFor()
  // If these keys got past the question, the arrows would move on to a neighbour and the others
  // could delete or undo something behind it.
  for (const key of ['ArrowRight', 'ArrowDown', 'Delete', 'Backspace', 'Control+z'])
    await page.keyboard.press(key)
  await question.getByRole('button', { name: 'Delete forever' }).click()
  await details.waitFor({ state: 'detached' })
  await row('gen-9.jpg').waitFor({ state: 'detached' })
  // Numbers 8 and 10 are the neighbours that an arrow key could have reached; both files must
  // still be there.
  assert.deepEqual(['gen-8.jpg', 'gen-9.jpg', 'gen-10.jpg'].map(isOnDisk), [true, false, true])
})

test('a tooltip lets clicks through to what it covers', async () => {
  await page.getByRole('button', { name: 'More actions' }).hover()
  // The role sits on an element inside the positioned wrapper, and it is the whole wrapper that
  // must not catch a click.
  const tooltip = page
    .locator('[data-reka-popper-content-wrapper]')
    .filter({ has: page.getByRole('tooltip') })
  // Asks again until it holds, as the tooltip needs a moment to appear and take its place.
  await until(() =>
    tooltip.evaluate((shown) => {
      const { x, y, width, height } = shown.getBoundingClientRect()
      // The browser passes over elements that take no pointer events. A hit outside the wrapper
      // therefore means that a click in the middle of the tooltip reaches what lies beneath; null
      // means that the point is off the screen.
      const hit = document.elementFromPoint(x + width / 2, y + height / 2)
      return hit !== null && !shown.contains(hit)
    }),
  )
})

test('a tooltip leaves the buttons around its own in sight', async () => {
  await page.evaluate(() => (location.hash = '#/'))
  const prompt = page.getByRole('main')
  await prompt.getByRole('link', { name: 'No brands yet' }).hover()
  const tooltip = page.getByRole('tooltip', { name: 'No brands yet' }).locator('..')
  const above = prompt.getByRole('link', { name: 'No styles yet' })
  // A box is null while its element isn't shown, so the check is repeated until all three can be
  // measured.
  await until(async () => {
    const [shown, button, screen] = [
      await tooltip.boundingBox(),
      await above.boundingBox(),
      await prompt.boundingBox(),
    ]
    if (!shown || !button || !screen) return false
    // The tooltip has to begin below the lower edge of the link above and to the right of the main
    // area's left edge. With a link at y 100 that is 32 high, its top must be greater than 132.
    return shown.y > button.y + button.height && shown.x > screen.x
  })
  // Back to the library, where the next test looks for its row.
  await page.evaluate(() => (location.hash = '#/library'))
})

test('a double click counts once where something else has come up under it', async () => {
  // The first click opens the details, and the second falls on whatever has come up by then. The
  // details must still show number 8.
  await row('gen-8.jpg').dblclick()
  await details.getByText('number 8').first().waitFor()
  // Its question opens in the middle, and a click beside it would close it again.
  await details.getByRole('button', { name: 'Delete forever' }).dblclick()
  const question = page.getByRole('dialog', { name: 'Delete this image?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'detached' })
  await details.getByRole('button', { name: 'Close' }).click()
  await details.waitFor({ state: 'detached' })
})

test('a button that has become another one is pressed once by a double click, and by a key that is held', async () => {
  await page.getByRole('link', { name: 'Characters' }).click()
  await page.getByRole('button', { name: 'New character' }).first().click()
  const drawer = page.getByRole('dialog', { name: 'New character' })
  await drawer.getByRole('button', { name: "Let's start" }).click()
  await drawer.getByPlaceholder('E.g. Anna').fill('Zoe')
  // Create character follows Next, so a second click that counted would start the work. Back can
  // be used only while the form is still there.
  await drawer.getByRole('button', { name: 'Next' }).dblclick()
  await drawer.getByRole('button', { name: 'Back' }).click()
  await drawer.getByRole('button', { name: 'Next' }).focus()
  // Pressing a key again before it is let go sends a repeat, as a held key does. The first press
  // moves the form on, and the repeat must not press what came up.
  await page.keyboard.down('Enter')
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await drawer.getByRole('button', { name: 'Create character' }).waitFor()
  // The app itself is asked, since a character could have been made without the page showing it. A
  // failed answer gives false, which is not an empty list and fails the test too.
  const answer = await page.evaluate(() => window.appBridge.listCharacters())
  assert.deepEqual(answer.ok && answer.characters, [])

  // The work takes the form's place: the keyboard begins at its top, not at the one button that is left.
  await drawer.getByRole('button', { name: 'Back' }).click()
  await drawer.getByLabel('Describe this person').fill('A retired pilot')
  await drawer.getByRole('button', { name: 'Next' }).click()
  await drawer.getByRole('button', { name: 'Create character' }).focus()
  // While this route is held the work stays in its first stage, so the next Enter falls into it
  // for certain.
  const finish = services.openRouter.hold(CHAT_ROUTE)
  await page.keyboard.press('Enter')
  // The focus has to be on the section itself. If it were on the remaining button, the Enter that
  // follows would press it.
  await page.locator('[role=dialog] section:focus').waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').getByText('Working out the look…').waitFor()
  finish()
  await page.getByRole('dialog').getByRole('button', { name: 'Use character' }).waitFor()
})

test('a double click opens a list and leaves it open', async () => {
  await page.evaluate(() => (location.hash = '#/'))
  // The first click of the pair opens the list, and a second that counted would close it again.
  // Each round waits until its list is gone, so the next one can't find the old one open.
  for (const name of ['Add reference images', 'Advanced']) {
    await page.getByRole('main').getByRole('button', { name }).dblclick()
    await page.locator('[role=dialog][data-state=open]').waitFor()
    await page.keyboard.press('Escape')
    await page.locator('[role=dialog]').waitFor({ state: 'detached' })
  }
})

test('Escape closes a list, and not the drawer that it belongs to', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('tab', { name: 'Recipes' }).click()
  await page.getByRole('button', { name: 'New recipe' }).first().click()
  // The drawer is told by being modal, which keeps it apart from the list that opens out of it.
  const drawer = page.locator('[aria-modal=true]')
  await drawer.getByRole('textbox').first().fill('Ink')
  await drawer.locator('[aria-haspopup=listbox]').first().click()
  await page.getByRole('listbox').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  // Cancel can be clicked only if the drawer outlived the Escape that closed its list.
  await drawer.getByRole('button', { name: 'Cancel' }).click()
  await drawer.waitFor({ state: 'detached' })
})

test('details and their question go with the page that they came from', async () => {
  await page.evaluate(() => (location.hash = '#/library'))
  await row('gen-8.jpg').click()
  await details.getByRole('button', { name: 'Delete forever' }).click()
  const question = page.getByRole('dialog', { name: 'Delete this image?' })
  await question.waitFor()
  await page.evaluate(() => (location.hash = '#/'))
  await question.waitFor({ state: 'detached' })
  await details.waitFor({ state: 'detached' })
  // The details are opened anew from the other page; the question that was left unanswered must
  // not come back with them, and leaving it must not have deleted the file.
  await page.getByRole('button', { name: 'Open image details' }).last().click()
  await details.waitFor()
  assert.equal(await question.count(), 0)
  assert.equal(isOnDisk('gen-8.jpg'), true)
})

test('the keyboard goes on with the next image when one was deleted', async () => {
  await page.evaluate(() => (location.hash = '#/library'))
  // The image is opened from the keyboard, because this test is about where the focus goes after
  // the deletion.
  await row('gen-16.jpg').getByRole('button').first().focus()
  await page.keyboard.press('Enter')
  await details.getByRole('button', { name: 'Delete forever' }).press('Enter')
  const question = page.getByRole('dialog', { name: 'Delete this image?' })
  // Whoever presses Enter once more in that moment means the question, not the next image.
  const isSecondPressIgnored = page.evaluate(
    () =>
      new Promise<boolean>((resolve) => {
        // The listener is set before the deletion is confirmed, and its promise is not awaited
        // yet: it settles when the focus reaches the row of gen-17.
        window.addEventListener('focusin', ({ target }) => {
          if (!(target instanceof Element) || !target.closest('tr')?.textContent.includes('gen-17.jpg'))
            return
          const press = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
          // dispatchEvent returns false when a handler has prevented the default of a cancelable
          // event. The negation therefore gives true when the press was swallowed, right at the
          // moment the focus arrived.
          resolve(!target.dispatchEvent(press))
        })
      }),
  )
  await question.getByRole('button', { name: 'Delete forever' }).press('Enter')
  await row('gen-16.jpg').waitFor({ state: 'detached' })
  assert.equal(await isSecondPressIgnored, true)
})

test('a button that works keeps the focus, and takes no second press', async () => {
  const balance = 'GET /api/v1/key'
  const refresh = page.getByRole('button', { name: 'Refresh credits' })
  // The answer is held back so that the button is still at work while all three keys are pressed.
  const letAnswer = services.openRouter.hold(balance)
  const asked = services.openRouter.requestsTo(balance).length
  await refresh.focus()
  for (const key of ['Enter', 'Enter', 'Space']) await page.keyboard.press(key)
  // Both conditions have to hold for one element: it is the refresh button, and it has the focus
  // while marked as disabled. A truly disabled button could not be focused.
  await refresh.and(page.locator(':focus[aria-disabled=true]')).waitFor()
  letAnswer()
  await refresh.and(page.locator(':focus:not([aria-disabled])')).waitFor()
  // Counted from before the presses, so requests made at the start don't matter. Three presses may
  // add one request, not three.
  assert.equal(services.openRouter.requestsTo(balance).length, asked + 1)
})

test('a picture that is finished or failed is told to those who do not see it', async () => {
  await page.getByRole('link', { name: 'Home' }).click()
  const prompt = page.getByPlaceholder('What do you want to create?')
  // Messages in a log region are read out by screen readers without the focus moving there, so
  // success and failure are both looked for in it.
  const told = page.getByRole('log')
  await prompt.fill('a fox')
  await page.getByRole('button', { name: 'Submit' }).click()
  await told.getByText('Image finished: a fox').waitFor()
  services.openRouter.answerOnce('POST /api/v1/images', refusal(400, 'Refused by the safety system'))
  await prompt.fill('a wolf')
  await page.getByRole('button', { name: 'Submit' }).click()
  await told.getByText('Image could not be generated').waitFor()
})
