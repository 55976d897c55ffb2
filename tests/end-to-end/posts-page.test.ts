/*
 * Clicks through the post pages of one studio window, against brands, posts and a folder that are
 * written straight into the stores before the window opens. The three tests share that window and
 * run in order: the first opens the list of brands and the second goes on from there without a
 * link of its own, so both return to all brands at their end. The last follows a new post from its
 * sentence to the brand's page, while it holds the model's answer or takes the credits away.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { createSocialFolder } from '#main/social/social-folders.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)

function addBrand(name: string): string {
  const { id } = createBrand({ name })
  updateBrand(id, {
    colors: [
      { hex: '#14532d', name: 'Fern', role: 'dominant' },
      { hex: '#f5f0e6', name: 'Flour', role: 'supporting' },
    ],
  })
  setBrandStatus(id, 'done')
  return id
}

const brandId = addBrand('Salt & Rye')
const nordlys = addBrand('Nordlys')
// Nothing here writes these two files, so the brand has a logo by name only. Night bus lacks its
// picture too, and the picture is the reason expected for it; Day bus has an empty pool, which
// leaves the logo as its reason.
updateBrand(nordlys, { logoFileName: 'deleted.jpg', logoSvgFileName: 'deleted.svg' })
for (const [name, pool] of [
  ['Night bus', ['deleted.png']],
  ['Day bus', []],
] as const) {
  insertSocialCreation(
    socialPost({ brandId: nordlys, name, layouts: { portrait: postLayout({ pool: [...pool] }) } }),
  )
}
createSocialFolder('Spring', brandId)
const formats = ['portrait', 'square', 'vertical', 'landscape', 'widescreen', 'pin']
/**
 * Builds one layout per format, keyed by the format. First loaf thus has six to export and Older
 * loaf one, so the second export can be asked for while the first is still at work.
 */
const layouts = Object.fromEntries(formats.map((format) => [format, postLayout({ format })]))
insertSocialCreation(socialPost({ brandId, name: 'First loaf', formats, layouts }))
insertSocialCreation(socialPost({ brandId, name: 'Older loaf', layouts: { portrait: postLayout() } }))
const { page, dialogs } = await open()
const row = (name: string) => page.getByRole('row').filter({ hasText: name })
/**
 * Without `exact` a name would match every button that merely contains it, and Playwright refuses
 * to click when several match.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a post whose picture or logo was deleted is not exported without it', async () => {
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await button('Nordlys').click()
  for (const [name, reason] of [
    ['Night bus', '“deleted.png” is no longer in the output folder'],
    ['Day bus', "The brand's logo is no longer in the output folder"],
  ]) {
    await button(`More actions: ${name}`).click()
    await page.getByRole('menuitem', { name: 'Export' }).click()
    await page.getByText(reason!).first().waitFor()
  }
  await button('All brands').click()
})

test('posts that are exported in quick succession are all saved', async () => {
  await button('Salt & Rye').click()
  // Counted before the exports, so that dialogs from earlier on don't pass for the two expected
  // here.
  const before = dialogs().length
  for (const name of ['First loaf', 'Older loaf']) {
    await button(`More actions: ${name}`).click()
    await page.getByRole('menuitem', { name: 'Export' }).click()
  }
  await until(() => dialogs().length === before + 2)
  await button('All brands').click()
})

test('a sentence about a brand becomes a post in its list, which opens, moves and goes', async () => {
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await button('Salt & Rye').click()
  await row('Older loaf').waitFor()

  // A locator looks for its element anew at each use, so this one serves for every dialog the test
  // opens.
  const editor = page.getByRole('dialog')
  await button('New folder').click()
  await editor.getByRole('textbox').fill('Summer')
  await page.evaluate(() => (window.location.hash = '#/library'))
  await editor.waitFor({ state: 'hidden' })
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await button('Salt & Rye').click()
  await button('New folder').click()
  assert.equal(await editor.getByRole('textbox').inputValue(), 'Summer')
  // Playwright's keyboard cannot compose words, so the browser's own protocol does it. Enter
  // arrives while 夏 is still being composed and must not submit the name; the text is then
  // committed, which turns Summer into Summer夏 in an editor that is still open.
  const input = await page.context().newCDPSession(page)
  await input.send('Input.imeSetComposition', { text: '夏', selectionStart: 1, selectionEnd: 1 })
  await page.keyboard.press('Enter')
  await input.send('Input.insertText', { text: '夏' })
  assert.equal(await editor.getByRole('textbox').inputValue(), 'Summer夏', 'Enter has only ended the word')
  await editor.getByRole('button', { name: 'Cancel' }).click()
  await editor.waitFor({ state: 'hidden' })

  // Held before Generate is clicked, because the row that says the post is being created lasts
  // only until the answer comes.
  const finish = services.openRouter.hold('POST /api/v1/chat/completions')
  await button('New post').click()
  await editor.getByRole('textbox').fill('Our sourdough is ready at noon')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await editor.waitFor({ state: 'hidden' })
  await button('New post').click()
  assert.equal(await editor.getByRole('textbox').inputValue(), 'Our sourdough is ready at noon')
  // The button to close the editor comes to stand where the second click falls.
  await editor.getByRole('button', { name: 'Generate' }).dblclick()
  await row('Untitled').getByRole('img', { name: 'Creating the post…' }).waitFor()
  finish()
  await editor.getByRole('list').first().waitFor()
  const name = await editor.getByRole('heading').first().innerText()
  await editor.getByRole('button', { name: 'Close' }).first().click()
  await editor.waitFor({ state: 'hidden' })

  const made = row(name)
  await made.locator('img').first().waitFor()
  await made.click()
  await editor.getByRole('heading', { name }).waitFor()

  services.openRouter.setCredits(0)
  const instruction = editor.getByRole('textbox')
  await instruction.fill('A bigger headline')
  await editor.getByRole('button', { name: 'Refine' }).click()
  await editor.getByText("balance doesn't cover this").waitFor()
  assert.equal(await instruction.inputValue(), 'A bigger headline')
  // Closes twice and reopens once: the first round closes, opens the post again and finds the
  // refused instruction there, the second closes and breaks off, so the list is free for the steps
  // below.
  for (const isLeft of [false, true]) {
    await editor.getByRole('button', { name: 'Close' }).first().click()
    await editor.waitFor({ state: 'hidden' })
    if (isLeft) break
    await made.click()
    assert.equal(await instruction.inputValue(), 'A bigger headline', 'the words wait')
  }

  await button('Select').click()
  await page.getByRole('checkbox', { name: `Select ${name}` }).click()
  // Two clicks make three selected: with Shift held, the range from the new post to First loaf
  // takes in Older loaf between them.
  await page.getByRole('checkbox', { name: 'Select First loaf' }).click({ modifiers: ['Shift'] })
  await page.getByText('3 selected').waitFor()
  await page.getByRole('checkbox', { name: 'Select all posts' }).click()
  await page.getByText('0 selected').waitFor()
  await row('Older loaf').dragTo(page.getByRole('article').filter({ hasText: 'Spring' }))
  await row('Older loaf').waitFor({ state: 'detached' })
  await button('Spring').click()
  await button(`More actions: Older loaf`).click()
  await page.keyboard.press('Escape')
  await button('Select').click()
  await button('Cancel').click()
  // It would be out of reach if the menu had opened again by itself.
  await button(`More actions: Older loaf`).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByText('This folder is empty.').waitFor()
  assert.deepEqual(await accessibilityProblems(page), [])

  await page.getByRole('link', { name: 'Brands' }).click()
  await page.getByRole('link', { name: 'Salt & Rye' }).click()
  await page.locator('[data-social-layer]').first().waitFor()
  await page.getByRole('link', { name: 'Create posts' }).last().click()
  await editor.getByRole('heading', { name }).waitFor()
  // The `$` allows nothing after the brand's id, so an address that still named the opened post
  // would fail here.
  assert.match(page.url(), new RegExp(`#/social\\?brand=${brandId}$`), 'the way back does not open it again')
})
