import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { addReadyBrand } from '../support/brands.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { open, close } = await prepareStudio()
after(close)
// “Fern” is also the beginning of “Fern Oak”, so text typed after its mention can read like the
// longer name.
for (const name of ['Żubr', 'Fern Oak', 'Fern']) addReadyBrand(name)
const { page } = await open()
const field = page.getByPlaceholder('What do you want to create?')
before(() => page.getByRole('button', { name: 'Choose a brand' }).waitFor())

/** Types the trigger, and the name into the list that opens. */
async function mentionBrand(name: string): Promise<void> {
  await page.keyboard.type('@brand')
  await page.getByPlaceholder('Search brands').fill(name)
  await page.getByRole('option', { name, exact: true }).click()
  await page.getByPlaceholder('Search brands').waitFor({ state: 'detached' })
}

/**
 * The prompt bar keeps only an id in localStorage, so the name is looked up in the stored brands.
 * Null means that no brand is remembered, that its id is unknown or that the list couldn't be
 * read.
 */
const rememberedBrand = () =>
  page.evaluate(async () => {
    const answer = await window.appBridge.listBrands()
    const { brandId } = JSON.parse(localStorage.getItem('vellumtide.promptBar.v1') ?? '{}')
    return answer.ok ? (answer.brands.find(({ id }) => id === brandId)?.name ?? null) : null
  })

test('a mention stays whole and chooses its brand, whatever is typed and pasted around it', async () => {
  await field.click()
  await page.keyboard.type('for ')
  await mentionBrand('Fern')
  await page.keyboard.type('Oak trees')
  assert.equal(await field.inputValue(), 'for @brand-Fern Oak trees')
  assert.equal(await rememberedBrand(), 'Fern', 'not the brand whose name goes on like the text')

  await field.evaluate((area: HTMLTextAreaElement) => area.setSelectionRange(0, 3))
  await page.keyboard.press('Control+C')
  // The mention takes up 4 to 15, so 8 to 19 begins inside it and ends after “Oak”. Pasting “for”
  // replaces everything from 4 on, not just the selected part.
  await field.evaluate((area: HTMLTextAreaElement) => area.setSelectionRange(8, 19))
  await page.keyboard.press('Control+V')
  assert.equal(await field.inputValue(), 'for for trees')
  assert.equal(await rememberedBrand(), null)
  await page.keyboard.press('Control+Z')
  assert.equal(await field.inputValue(), 'for @brand-Fern Oak trees')
  assert.equal(await rememberedBrand(), 'Fern')

  // 15 is right behind the mention: one Backspace takes all of it, and one of the two spaces
  // around it.
  await field.evaluate((area: HTMLTextAreaElement) => area.setSelectionRange(15, 15))
  await page.keyboard.press('Backspace')
  assert.equal(await field.inputValue(), 'for Oak trees')
})

test('Enter chooses the marked name, also after the pointer has left the list', async () => {
  await field.fill('')
  await page.keyboard.type('@brand')
  await page.getByRole('option', { name: 'Żubr' }).hover()
  await field.hover({ position: { x: 5, y: 40 } })
  await page.keyboard.press('Enter')
  await page.getByPlaceholder('Search brands').waitFor({ state: 'detached' })
  assert.equal(await field.inputValue(), '@brand-Żubr ')
})

test('what an input method writes into a mention makes plain text of it', async () => {
  await field.fill('')
  await mentionBrand('Żubr')
  await field.evaluate((area: HTMLTextAreaElement) => area.setSelectionRange(9, 9))
  const input = await page.context().newCDPSession(page)
  await input.send('Input.imeSetComposition', { text: 'に', selectionStart: 1, selectionEnd: 1 })
  // Ends the composition: this character takes the place of the one composed before.
  await input.send('Input.insertText', { text: '日' })
  assert.equal(await field.inputValue(), '@brand-Żu日br ')
  assert.equal(await rememberedBrand(), null)
})

test('the picker rewrites the mention', async () => {
  await field.fill('')
  await mentionBrand('Fern')
  await page.keyboard.type('leaves')
  await page.getByRole('button', { name: 'Choose a brand' }).click()
  await page.getByRole('button', { name: 'Żubr' }).click()
  assert.equal(await field.inputValue(), '@brand-Żubr leaves')
  await page.getByRole('button', { name: 'Remove', exact: true }).click()
  // The space behind the mention goes too.
  assert.equal(await field.inputValue(), 'leaves')
})
