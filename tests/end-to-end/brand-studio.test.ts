import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { BRAND_POLL_MS } from '#interface/brand-studio/brand-polling.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { moodImage } from '../support/brands.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
/**
 * These brands are written from the test's own process before `open()`, so the studio finds them
 * in its data at the start.
 */
const unlucky = createBrand({ name: 'Unlucky' })
const model = 'google/gemini-3.1-flash-image'
// A picture with the status `failed` and no file is what gives the board something to try again.
updateBrand(unlucky.id, { moodImages: [moodImage('lost', { model, status: 'failed', fileName: null })] })
setBrandBuildState(unlucky.id, emptyBuild('guided', 'error'))
setBrandStatus(unlucky.id, 'error', 'All moodboard images failed to generate.')
const [inter, lora] = ['Inter', 'Lora'].map((family) => ({
  family,
  category: 'serif',
  source: 'google' as const,
  reason: '',
}))
/**
 * The brief prefers Inter while the board also knows Lora; a later test chooses Lora there and
 * expects the brief to follow.
 */
const typographer = createBrand({ name: 'Typographer', preferredFonts: inter })
const mark = sharp({ create: { width: 40, height: 40, channels: 3, background: '#224466' } })
// The file is written before the brand refers to it.
await writeGeneratedMediaFile('mark.png', await mark.png().toBuffer())
updateBrand(typographer.id, {
  logoFileName: 'mark.png',
  colors: [{ hex: '#224466', name: 'Sea', role: 'dominant' }],
  fonts: [inter, lora],
})
const { page, consoleErrors } = await open()
/**
 * A locator looks the button up anew at each use. A name given as a string also matches inside
 * longer names, regardless of case, which is why a few places ask for `exact` instead.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name })

test('a brand is built by hand, from the empty list to its board', async () => {
  await page.getByRole('link', { name: 'Brands', exact: true }).click()
  await page.getByRole('link', { name: 'New brand' }).first().click()
  await button('Start').click()
  // The brief is still empty, so this click must bring the hint instead of the next step.
  await button('Next').click()
  await page.getByText('Fill in the brief first', { exact: true }).waitFor()

  await page
    .getByRole('textbox', { name: 'Company description' })
    .fill('We bake sourdough bread. '.repeat(21))
  await page.getByRole('textbox', { name: 'Industry / category' }).fill('bakery')
  await page.getByRole('textbox', { name: 'Target audience' }).fill('people who love bread')
  await page.getByRole('textbox', { name: 'Brand name' }).last().fill('Salt & Rye')
  await button('Next').click()
  // The brand is stored now, and the page opens anew where the user was going.
  await page.getByRole('heading', { name: 'Visuals' }).waitFor()
  // The address is `#/brands/new` until the brand is stored; the lookahead refuses that one and
  // accepts the address with an id.
  await until(() => /#\/brands\/(?!new)/.test(page.url()))
  await button('Next').click()
  await button('Next').click()
  await button('Generate brand').click()

  await button('Accept colors').waitFor()
  // The reload falls in the middle of the build: the colours must be offered for acceptance again.
  await page.reload()
  await button('Accept colors').click()
  await button('Accept logo').waitFor()
  await page.locator('[role=dialog] button[aria-pressed]').first().click()
  await button('Accept logo').click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /moodboard/ })
    .click()
  await page.getByRole('heading', { name: 'Mood board' }).waitFor()
  // The pictures arrive over time, so their number is polled. The accessibility check then sees
  // the full board.
  await until(async () => (await page.locator('main img[draggable=true]').count()) === 12)
  assert.deepEqual(await accessibilityProblems(page), [])
})

test('what is changed on the board is there after the next opening', async () => {
  const tile = page.locator('main img[draggable=true]').first()
  await tile.hover()
  await button('Unlike image').first().click()
  await page.getByRole('textbox', { name: 'Dominant', exact: true }).fill('Night')
  // Tab takes the focus out of the field, which finishes the edit.
  await page.getByRole('textbox', { name: 'Dominant', exact: true }).press('Tab')
  await page.getByText('Hide unliked').click()
  // Of the 12 pictures one was unliked, which leaves 11.
  await until(async () => (await page.locator('main img[draggable=true]').count()) === 11)

  // The brief's typefaces: one that comes in a single weight is refused with all others at first.
  const typefaces = await page.evaluate(() => [...document.fonts].map(({ family }) => family))
  assert.ok(typefaces.some((family) => family.includes('Abril Fatface')))

  // Nothing held only in the page's memory survives this, so what is found below was stored.
  await page.reload()
  await page.getByRole('heading', { name: 'Mood board' }).waitFor()
  assert.equal(await page.getByRole('textbox', { name: 'Dominant', exact: true }).inputValue(), 'Night')
  await page.getByText('Hide unliked').waitFor()
  assert.deepEqual(
    // The font service refuses weights that a family lacks; the page then asks otherwise.
    consoleErrors.filter((text) => !/fonts\.googleapis\.com|\/css2\?/.test(text)),
    [],
  )
})

test('a page opens at its top, however far the last one was scrolled', async () => {
  // It is the `main` element that scrolls, not the window.
  const scrollTop = () => page.getByRole('main').evaluate((main) => main.scrollTop)
  const board = page.url()
  await page.locator('main img[draggable=true]').last().scrollIntoViewIfNeeded()
  // Without this, a zero on the next page would prove nothing, as the board might never have been
  // scrolled.
  assert.ok((await scrollTop()) > 0)
  await page.getByRole('link', { name: 'Settings' }).first().click()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()
  assert.equal(await scrollTop(), 0)
  // The next test starts on the brand's page.
  await page.goto(board)
})

test('what was typed in the brief is there after a look at another page', async () => {
  await button('Change brief').click()
  // Save is not pressed: it is the unsaved text that must outlast the visit to the library.
  await page.getByRole('textbox', { name: 'Avoid' }).fill('wheat ears')
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('heading', { name: 'Library' }).waitFor()
  await page.goBack()
  await button('Change brief').click()
  assert.equal(await page.getByRole('textbox', { name: 'Avoid' }).inputValue(), 'wheat ears')
})

test('a picture of a board that failed is there as soon as it is drawn again', async () => {
  // The route is in the hash, so replacing what follows `#` leads to another brand without loading
  // the page anew.
  await page.goto(page.url().replace(/#.*/, `#/brands/${unlucky.id}`))
  const finish = services.openRouter.hold('POST /api/v1/images')
  // The first one belongs to the whole build.
  await button('Try again').last().click()
  // One and a half polling intervals let the page ask at least once while the picture is still
  // being drawn. It has to go on asking after that to notice the finished one.
  await pause(1.5 * BRAND_POLL_MS)
  finish()
  // There is no `first()` here: the locator insists on a single match, and this board has one
  // picture.
  await page.locator('main img[draggable=true]').waitFor()
  await page.getByText('failed to generate').waitFor({ state: 'detached' })
})

test('a picture that is drawn again appears after a look at another page, too', async () => {
  await page.locator('main img[draggable=true]').hover()
  const finish = services.openRouter.hold('POST /api/v1/images')
  await button('Regenerate image').click()
  await page.getByRole('menuitemcheckbox').first().click()
  // The old picture leaves the board while its replacement is held back, so the one awaited at the
  // end can only be the new one.
  await page.locator('main img[draggable=true]').waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('heading', { name: 'Library' }).waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Mood board' }).waitFor()
  // Released only after the return, so that the newly opened page has to pick up an order it did
  // not place itself.
  finish()
  await page.locator('main img[draggable=true]').waitFor()
})

test('what was chosen on the board, or by an assistant, stays when the brief is saved', async () => {
  await page.goto(page.url().replace(/#.*/, `#/brands/${typographer.id}`))
  await button('Next font').click()
  await button('Choose').click()
  await page.getByText('Chosen', { exact: true }).waitFor()
  await button('Change brief').click()
  await page.getByRole('textbox', { name: 'Avoid' }).fill('wheat ears')
  // The brand changes behind the open form, which still holds the industry it was opened with.
  // Saving must send the new avoid list without writing the old industry back.
  await page.evaluate((id) => window.appBridge.updateBrand(id, { industry: 'printing' }), typographer.id)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Saved', { exact: true }).first().waitFor()
  const answer = await page.evaluate((id) => window.appBridge.getBrand(id), typographer.id)
  // `assert.fail` never returns, so the expression has the type of the brand alone.
  const { preferredFonts, industry, avoidList } = answer.ok ? answer.brand : assert.fail(answer.error)
  // One value comes from the board, one from the assistant and one from the form; all three have
  // to survive the same save.
  assert.deepEqual([preferredFonts?.family, industry, avoidList], ['Lora', 'printing', 'wheat ears'])
})

test('what was asked for on a brand’s page is there after a look at another one', async () => {
  // Closes whatever dialog is open and waits for it to go before leaving for the library and
  // coming back. With no dialog open, Escape and the wait do no harm.
  const lookAway = async () => {
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await page.getByRole('link', { name: 'Library' }).click()
    await page.getByRole('heading', { name: 'Library' }).waitFor()
    await page.goBack()
    await page.getByRole('heading', { name: 'Mood board' }).waitFor()
  }
  const changeLogo = async () => {
    await page.getByRole('heading', { name: 'Logo', exact: true }).hover()
    await button('Change logo').click()
  }
  await lookAway()
  await changeLogo()
  // The locator isn't tied to one element, so it also finds the field of the dialog that is opened
  // later.
  const logoWish = page.getByRole('dialog').getByRole('textbox')
  await logoWish.fill('Thinner lines')
  await lookAway()
  await changeLogo()
  assert.equal(await logoWish.inputValue(), 'Thinner lines')

  await lookAway()
  // Held back so that the page is left and reopened while the suggestions are still being made.
  const propose = services.openRouter.hold(CHAT_ROUTE)
  await button('Brand pattern').click()
  await button('Suggest patterns').click()
  await lookAway()
  await button('Brand pattern').click()
  await page.getByRole('status', { name: 'Generating' }).first().waitFor()
  propose()
  // Counted from zero, so this waits for the third suggestion.
  await page.getByRole('checkbox').nth(2).waitFor()

  await lookAway()
  const answer = services.openRouter.hold(CHAT_ROUTE)
  await button('Refine with AI').click()
  await page.getByRole('textbox', { name: 'Refine with AI' }).fill('Warmer colours')
  await page.keyboard.press('Enter')
  await lookAway()
  // With another logo there would be no use for the answer.
  await page.getByRole('heading', { name: 'Logo', exact: true }).hover()
  assert.ok(await button('Change logo').isDisabled())
  await button('Refine with AI').click()
  // The wish stays readable in its field as long as the answer is outstanding.
  assert.equal(await page.getByRole('textbox', { name: 'Refine with AI' }).inputValue(), 'Warmer colours')
  answer()
  await page.getByRole('dialog').getByRole('status').waitFor()
})

test('pictures that an assistant has ordered appear on the open page of the brand', async () => {
  // Closes the dialog that the previous test left open.
  await page.keyboard.press('Escape')
  // The order goes through the bridge and no button is pressed, so the page has to find out about
  // the new pictures by itself.
  await page.evaluate((id) => window.appBridge.generateMoreBrand(id), typographer.id)
  await page.locator('main img[draggable=true]').nth(3).waitFor()
})

test('a board that could not be drawn again is offered once more, without another refinement', async () => {
  const openWishes = () => button('Refine with AI').click()
  const redo = button(/^Redo moodboard/)
  await openWishes()
  await page.getByRole('textbox', { name: 'Refine with AI' }).fill('Cooler colours')
  await page.keyboard.press('Enter')
  await redo.waitFor()
  // Set only once the redo button is there: the refinement has succeeded by then, and just the
  // redrawing fails.
  services.openRouter.setBadDay('busy')
  await redo.click()
  await page.getByRole('main').getByText('too busy or down').first().waitFor()
  services.openRouter.setBadDay(null)
  await openWishes()
  // The offer has outlived the failure, so it can be taken up without typing another wish.
  await redo.click()
  await page.getByRole('main').getByText('Ready', { exact: true }).waitFor()
  await openWishes()
  // Shows that the dialog has been drawn. Otherwise the missing button below could just mean that
  // nothing was open yet.
  await page.getByRole('dialog').getByRole('status').waitFor()
  await redo.waitFor({ state: 'detached' })
})

test('what AI or the user has replaced on a brand can be undone step by step, also after a look at another page', async () => {
  // Reads the brand through the bridge and leaves out `updatedAt`, which would differ after a
  // change and its undoing even when all else is equal again.
  const stored = async () => {
    const answer = await page.evaluate((id) => window.appBridge.getBrand(id), typographer.id)
    const { updatedAt: _, ...brand } = answer.ok ? answer.brand : assert.fail(answer.error)
    return brand
  }
  // The state that both rounds of undoing have to lead back to.
  const before = await stored()
  const answer = services.openRouter.hold(CHAT_ROUTE)
  await page.getByRole('textbox', { name: 'Refine with AI' }).fill('Warmer colours, and a rounder logo')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await page.getByRole('link', { name: 'Library' }).click()
  await page.getByRole('heading', { name: 'Library' }).waitFor()
  await page.goBack()
  answer()
  // The answer was released after the return to the page, so a changed logo shows that the
  // refinement has been stored.
  await until(async () => (await stored()).logoFileName !== before.logoFileName)

  const dominant = page.getByLabel(/^Dominant: /)
  // Setting `value` from a script sends no events, so the two that an edit by hand would cause are
  // dispatched here.
  await dominant.evaluate((input: HTMLInputElement) => {
    input.value = '#123456'
    for (const type of ['input', 'change']) input.dispatchEvent(new Event(type))
  })
  // Limited to `main`, because the dialog for refinements has an Undo of its own.
  const undoColor = page.getByRole('main').getByRole('button', { name: 'Undo' })
  await undoColor.waitFor()
  await button('Refine with AI').click()
  // The refinement before it stays.
  await page.getByRole('dialog').getByRole('button', { name: 'Undo' }).dblclick()
  await until(async () => (await stored()).logoFileName === before.logoFileName)
  await page.keyboard.press('Escape')
  // Undoing the refinement must not touch the colour that was picked by hand after it.
  assert.equal((await stored()).colors?.[0]?.hex, '#123456')
  await undoColor.click()
  await undoColor.waitFor({ state: 'detached' })
  // Both steps are undone now, so the whole brand has to match, not just the logo and the colour.
  // It is polled because the page may show the result before it is stored.
  await until(async () => isDeepStrictEqual(await stored(), before))

  // Whoever goes back leaves the field, too.
  await page.getByRole('textbox', { name: 'Dominant', exact: true }).fill('Ink')
  // No Tab this time: leaving the page must be enough to store the name.
  await page.goBack()
  await until(async () => (await stored()).colors?.[0]?.name === 'Ink')
  await page.goForward()
  // The undo is still offered although the page was left right after the edit.
  await undoColor.click()
  await undoColor.waitFor({ state: 'detached' })
  await until(async () => isDeepStrictEqual(await stored(), before))
})

test('an order that fails for a finished brand is told on every page, by the brand’s name', async () => {
  // The brand's page is left first, so the message has to reach the user elsewhere.
  await page.getByRole('link', { name: 'Library' }).click()
  services.openRouter.setBadDay('busy')
  await page.evaluate((id) => window.appBridge.generateMoreBrand(id, 'Bread', 1), typographer.id)
  await page.getByText('“Typographer” could not be updated', { exact: true }).waitFor()
  // The trouble lasts until it is taken back.
  services.openRouter.setBadDay(null)
})
