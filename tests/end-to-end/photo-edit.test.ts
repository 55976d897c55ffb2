/*
 * Takes photos through the editor on one page: regions are marked and given words, edits and
 * effects add versions, and recent edits are opened again and removed. The tests build on each
 * other and need their order. The first makes versions 1 and 2 of the sky photo and the effect
 * test adds the third, whose file later tests replace and then delete. The last two tests go on
 * with another photo. Tests that mark regions remove them at their end, so the next one starts
 * without any.
 */
import assert from 'node:assert/strict'
import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { INSUFFICIENT_CREDITS } from '#stand-ins/openrouter-answers.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const { page, consoleErrors } = await open()
const button = (name: string | RegExp) => page.getByRole('button', { name })
const versions = page.getByRole('navigation', { name: 'Photo versions' })
const media = join(dataFolder, 'media')
/**
 * Works only once the effect test has applied its effect, as nothing before that writes such a
 * file.
 */
const findEffect = () =>
  readdirSync(media).find((name) => name.startsWith('shader-')) ?? assert.fail('There is no effect.')

/** Pulls the pointer over the photo, in parts of its size, and keeps it pressed. */
async function hold(from: number, to: number): Promise<void> {
  const shown = page.getByRole('img', { name: 'Photo editor' })
  const { x, y, width, height } = (await shown.boundingBox()) ?? assert.fail('The photo has no place.')
  await page.mouse.move(x + width * from, y + height * from)
  await page.mouse.down()
  // Moves in four steps, so that the page sees a drag under way and not just its end. The button
  // stays pressed for the caller to release or to interrupt.
  await page.mouse.move(x + width * to, y + height * to, { steps: 4 })
}

async function mark(from: number, to: number, words: string): Promise<void> {
  await hold(from, to)
  await page.mouse.up()
  // The words go where the user has just drawn.
  await page.keyboard.type(words)
  // A region's button is named by its number and its words, as in “1 A red kite”.
  await button(new RegExp(`^\\d ${words}`)).waitFor()
}

test('a photo is changed where it was marked, and every version stays', async () => {
  const photo = await sharp({ create: { width: 800, height: 600, channels: 3, background: '#7fb3d5' } })
    .png()
    .toBuffer()
  await page.getByRole('link', { name: 'Photo editor' }).click()
  await page
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'sky.png', mimeType: 'image/png', buffer: photo })
  await page.getByRole('img', { name: 'Photo editor' }).waitFor()
  await mark(0.2, 0.5, 'A red kite')
  // Checked while a region and its words are on screen, not only on the empty editor.
  assert.deepEqual(await accessibilityProblems(page), [])
  await button('Edit photo').click()
  await versions.getByText('2 / 2').waitFor()
  assert.equal(services.openRouter.requestsTo('POST /api/v1/images').length, 1)
})

test('Escape gives up a drag, and a region deleted while it is held takes only its own words along', async () => {
  const marked = page.getByRole('button', { name: /^Region \d$/ })
  await hold(0.1, 0.3)
  // Escape comes while the button is still pressed, so the release after it must not create the
  // region.
  await page.keyboard.press('Escape')
  await page.mouse.up()
  assert.equal(await marked.count(), 0)

  for (const [from, words] of [
    [0.1, 'A kite'],
    [0.6, 'A boat'],
  ] as const) {
    await mark(from, from + 0.2, words)
    // Closes the words, so that the next drag and keys don't belong to them.
    await page.keyboard.press('Escape')
  }
  const before = await marked.first().boundingBox()
  // Starts at 0.2, inside the first region, which reaches from 0.1 to 0.3. This drag therefore
  // moves that region and draws no new one, and Escape has to put it back where it was.
  await hold(0.2, 0.4)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  assert.deepEqual(await marked.first().boundingBox(), before)
  await hold(0.2, 0.4)
  await page.keyboard.press('Delete')
  // The pointer goes on moving and is released after its region has gone, which must neither bring
  // it back nor touch the boat.
  await page.mouse.move(0, 0)
  await page.mouse.up()
  await button(/A kite/).waitFor({ state: 'detached' })

  // With the keyboard on another region, the one whose words are open isn't meant.
  await mark(0.1, 0.3, 'A gull')
  // The kite is gone, so the first region is now the boat, while the words of the gull are open.
  // These keys have to remove the boat and leave the gull, which is clicked next.
  await marked.first().focus()
  await page.keyboard.press('Delete')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Delete')
  await button(/A boat/).waitFor({ state: 'detached' })
  await button(/A gull/).click()
  await page.keyboard.press('Delete')
  await marked.waitFor({ state: 'detached' })
})

test('after anything was chosen for a region, the keys write its words again', async () => {
  await mark(0.1, 0.3, 'A kite')
  await page.keyboard.press('Escape')
  await mark(0.6, 0.8, 'A boat')
  await button('Insert from an image').click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Select ref-/ })
    .first()
    .click()
  // No click comes before the typing: choosing the picture must have given the focus back to the
  // words by itself. The same holds after each of the choices below.
  await writeOn(' with sails')

  await button('Remove reference').click()
  await writeOn(' and oars')
  await button('Invert the selection').click()
  await writeOn(' on a lake')
  const dialogs = page.getByRole('dialog')
  await dialogs.getByRole('button', { name: 'Change the colour to join another region' }).click()
  // Joins the boat's region to the one whose words end in “A kite”.
  await dialogs.getByRole('button', { name: /A kite$/ }).click()
  await writeOn(' in the wind')
  await page.keyboard.press('Escape')
  // The click needs exactly one match, so the joined regions have a single button that removes
  // them together.
  await button(/^Remove region/).click()
})

async function writeOn(words: string): Promise<void> {
  // Keys typed before the focus is back would go to whatever holds it then.
  await page.locator('textarea:focus').waitFor()
  await page.keyboard.type('s')
  // Backspace has to take the letter just typed and not the region. If the region went, no
  // numbered button would show the words that follow.
  await page.keyboard.press('Backspace')
  await page.keyboard.type(words)
  await button(new RegExp(`^\\d .*${words}`)).waitFor()
}

test('what was marked waits on its version while others are compared, and when its edit has failed elsewhere', async () => {
  await mark(0.6, 0.8, 'A boat')
  await page.keyboard.press('Escape')
  await button('Select AI model').click()
  await page.getByRole('listbox').waitFor()
  // With the list of models open, the arrow belongs to the list: the version has to be 2 still
  // once the list has closed.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await versions.getByText('2 / 2').waitFor()
  await page.keyboard.press('ArrowLeft')
  await versions.getByText('1 / 2').waitFor()
  // The region was drawn on version 2, so version 1 doesn't show it.
  assert.equal(await button(/A boat/).count(), 0)
  await page.keyboard.press('ArrowRight')

  // Set before the click, and for one request only. Later orders are answered as usual.
  services.openRouter.answerOnce('POST /api/v1/images', {
    status: 402,
    body: { error: { message: INSUFFICIENT_CREDITS } },
  })
  await button('Edit photo').click()
  // Leaves the photo while its edit is under way, so that the failure arrives when the photo isn't
  // open.
  await button('Choose another photo').click()
  await button(/^ref-.* [AP]M$/).click()
  await page.getByRole('alert').getByText("balance doesn't cover this").waitFor()
  // The failed edit has used up neither the region nor its words.
  await button(/A boat/).click()
  await page.keyboard.press('Delete')
  await button(/A boat/).waitFor({ state: 'detached' })
})

test('an effect that is being tried becomes a version, and the arrow keys lead back', async () => {
  await page.getByRole('tab', { name: 'Recipes' }).click()
  await button(/^Retro pixels/).click()
  const slider = page.getByRole('slider').first()
  const before = await slider.getAttribute('aria-valuenow')
  await slider.press('ArrowRight')
  const set = await slider.getAttribute('aria-valuenow')
  assert.notEqual(set, before)
  // Leaves the editor with the effect set but not applied. The slider has to be gone before the
  // way back, or the old one could be taken for the new one.
  await page.getByRole('link', { name: 'Library' }).click()
  await slider.waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'Photo editor' }).click()
  await slider.waitFor()
  assert.equal(await slider.getAttribute('aria-valuenow'), set, 'what was set waits')
  await button('Apply').click()
  await versions.getByText('3 / 3').waitFor()
  // One file in all: trying the effect and moving its slider have written none, only “Apply” has.
  assert.equal(readdirSync(media).filter((name) => name.startsWith('shader-')).length, 1)
  await page.keyboard.press('ArrowLeft')
  await versions.getByText('2 / 3').waitFor()
  // The page is the same for all tests, so this also covers the errors of those before.
  assert.deepEqual(consoleErrors, [])
})

test('“Undo” brings back what “Defaults” took from a colour correction', async () => {
  await button(/^Colour correction/).click()
  const slider = page.getByRole('slider').first()
  await slider.press('End')
  const set = await slider.getAttribute('aria-valuenow')
  // A second press has nothing left to take.
  await button('Defaults').dblclick()
  assert.equal(await slider.getAttribute('aria-valuenow'), '0')
  // One step back has to be enough after two presses, so the second press must not count as a step
  // of its own.
  await button('Undo').last().click()
  assert.equal(await slider.getAttribute('aria-valuenow'), set)
  // Goes back without applying the correction: the next test still finds three versions.
  await page.getByRole('button', { name: 'Back', exact: true }).click()
})

test('a recent edit that has outgrown the editor leads to its versions all the same', async () => {
  // Replaces the effect's picture under its own name, so the third version now leads to one of
  // 25.2 million pixels.
  await sharp({ create: { width: 6000, height: 4200, channels: 3, background: '#7fb3d5' } })
    .png()
    .toFile(join(media, findEffect()))
  await button('Choose another photo').click()
  await button(/^ref-/).click()
  // The edit opens at its first version instead of being refused because of the third.
  await versions.getByText('1 / 3').waitFor()
  await page.keyboard.press('ArrowRight')
  await versions.getByText('2 / 3').waitFor()
})

test('a version whose file was deleted says so, and the others stay', async () => {
  rmSync(join(media, findEffect()))
  // A page may show a picture again that it has shown before.
  await page.reload()
  await versions.getByText('1 / 3').waitFor()
  // The effect is the third version, so two steps from the first lead to the missing file.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await page.getByText('This file is not in the output folder.').waitFor()
  await page.keyboard.press('ArrowLeft')
  await page.getByText('This file is not in the output folder.').waitFor({ state: 'detached' })
})

test('that a photo is too large stays on screen until another one is opened, which says what an effect costs it', async () => {
  const choose = async (name: string, width: number, height: number) => {
    const plain = sharp({ create: { width, height, channels: 3, background: '#7fb3d5' } })
    await page
      .locator('input[type=file]')
      .first()
      .setInputFiles({ name, mimeType: 'image/png', buffer: await plain.png().toBuffer() })
  }
  await button('Choose another photo').click()
  // 30 million pixels are refused, while the 18 million of the next photo are accepted.
  await choose('poster.png', 6000, 5000)
  const notice = page.getByText('The photo has 6000 × 5000 pixels.').first()
  await notice.waitFor()
  // Other notices go after five seconds.
  await page.waitForTimeout(5_500)
  assert.equal(await notice.isVisible(), true)
  await choose('wall.png', 6000, 3000)
  await notice.waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: 'Recipes' }).click()
  await button(/^Retro pixels/).click()
  // The longer side is brought to 4096 and the shape is kept: 3000 × 4096 / 6000 = 2048.
  await page.getByText('After this the photo has 4096 × 2048.').waitFor()
})

test('a recent edit goes with all that belongs to it, once that was confirmed', async () => {
  // Goes on with the effect that the test before has left open, which makes the second version of
  // the wall photo.
  await button('Apply').click()
  await versions.getByText('2 / 2').waitFor()
  await button('Choose another photo').click()
  const remove = button(/^Remove from recent edits/)
  await remove.click()
  await page.getByText('All marks, words and versions').waitFor()
  await button('Cancel').click()
  // Works only if “Cancel” has left the edit in the list.
  await remove.click()
  await button('Delete').click()
  await remove.waitFor({ state: 'detached' })
})
