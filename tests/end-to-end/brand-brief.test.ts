/*
 * Types into brand briefs, ends the studio in different ways and checks what was stored and what
 * was held back. `openAgain` replaces `studio`, and `field`, `button` and `goTo` look it up at
 * each call, so they follow to the new window. The tests need their order: the second leaves the
 * page of the brand Salt open for the third, which renames the brand, and the fourth deletes it.
 * The last one makes a brand of its own.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand } from '#main/brands/brand-store.ts'
import { until } from '../support/until.ts'
import { createBrand as requestBrand } from './support/brand-requests.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { open, close } = await prepareStudio()
after(close)
const { id } = createBrand({ name: 'Salt', companyDescription: 'We bake bread.' })
let studio = await open()

const field = (name: string) => studio.page.getByRole('textbox', { name })
const button = (name: string) => studio.page.getByRole('button', { name })
const goTo = (path: string) => studio.page.evaluate((to) => void (location.hash = to), `#${path}`)

/**
 * The old process has to end before the next one starts, so that the new studio reads what the old
 * one stored on its way out.
 */
async function openAgain(leave: () => Promise<void>): Promise<void> {
  await leave()
  await studio.ended
  studio = await open()
}

/**
 * Playwright skips the page's `beforeunload` handlers on a plain close; with this option they run,
 * as when a user closes the window.
 */
const closeWindow = () => studio.page.close({ runBeforeUnload: true })
/** The window can be gone before the key is up again. */
const quit = () => studio.page.keyboard.press('Control+q').catch(() => {})
const logOut = async () => void studio.process.kill('SIGTERM')

test('what was typed last in a brief is there after the window was closed, and after the studio was quit', async () => {
  await goTo(`/brands/${id}`)
  await field('Avoid').fill('wheat ears')
  await goTo('/brands/new')
  await button('Start').click()
  await field('Industry').fill('pottery')
  await openAgain(closeWindow)
  await goTo('/brands/new')
  await field('Industry').waitFor()
  assert.equal(await field('Industry').inputValue(), 'pottery')

  await goTo(`/brands/${id}`)
  await field('Avoid').waitFor()
  assert.equal(await field('Avoid').inputValue(), 'wheat ears')
  // Two changes are under way when the studio quits. The empty name must not be stored, and must
  // not keep `gulls` from being stored either.
  await field('Brand name').last().fill('')
  await field('Avoid').fill('gulls')
  await openAgain(quit)
  await goTo(`/brands/${id}`)
  await field('Avoid').waitFor()
  assert.equal(await field('Avoid').inputValue(), 'gulls')
  assert.equal(
    await field('Brand name').last().inputValue(),
    'Salt',
    'an emptied name waits for the next one',
  )
})

test('a name that is typed last creates no brand at the window’s end, and an emptied one renames none', async () => {
  /** What is tried with elsewhere never loses the focus, as a window does that closes. */
  async function focusAsUsual(): Promise<void> {
    const session = await studio.page.context().newCDPSession(studio.page)
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  }
  const names = async () => {
    const answer = await studio.page.evaluate(() => window.appBridge.listBrands())
    return answer.ok ? answer.brands.map(({ name }) => name) : assert.fail(answer.error)
  }

  await focusAsUsual()
  await goTo(`/brands/${id}`)
  await field('Avoid').waitFor()
  await field('Brand name').first().fill('')
  await openAgain(closeWindow)
  assert.deepEqual(await names(), ['Salt'])

  await goTo('/brands/new')
  // These fields are filled first, so that the name is what was typed last in each of the rounds
  // below.
  await field('Company description').fill('We throw pots. '.repeat(40))
  await field('Target audience').fill('Neighbours')
  for (const leave of [closeWindow, quit, logOut]) {
    // Each round starts with a new page, which needs the setting again.
    await focusAsUsual()
    await goTo('/brands/new')
    // The function's own name makes the text differ, as in `Clay, quit`, so the value found after
    // the loop shows that the last round was kept and not an earlier one.
    await field('Brand name').first().fill(`Clay, ${leave.name}`)
    await openAgain(leave)
    assert.deepEqual(await names(), ['Salt'])
  }
  await goTo('/brands/new')
  await field('Industry').waitFor()
  assert.equal(await field('Brand name').first().inputValue(), 'Clay, logOut')
  await button('Next').click()
  // Only the click on Next turns the draft into a brand, so the list grows from one to two.
  await until(async () => (await names()).length === 2)
  // The next test types into this page without opening it.
  await goTo(`/brands/${id}`)
  await field('Avoid').waitFor()
})

test('what is typed is stored soon, without being asked; an emptied name waits for the next one', async () => {
  const stored = async () => {
    const answer = await studio.page.evaluate((brandId) => window.appBridge.getBrand(brandId), id)
    return answer.ok ? answer.brand : assert.fail(answer.error)
  }
  // The name is emptied before the other field is typed in. Once `geese` has been stored, the save
  // has passed the empty name by, and the old one can be checked without a further wait.
  await field('Brand name').first().fill('')
  await field('Avoid').fill('geese')
  await until(async () => (await stored()).avoidList === 'geese')
  assert.equal((await stored()).name, 'Salt')
  await field('Brand name').last().fill('Pepper')
  await until(async () => (await stored()).name === 'Pepper')
})

test('an assistant’s pictures stay beside what the user has typed, and a deleted brand takes no brief', async () => {
  const theirs = { industry: 'mill', referenceFileNames: ['theirs.png'] }
  // This change goes past the form, which was already open with the older values. If Save wrote
  // back all that the form was opened with, `mill` and `theirs.png` would be lost.
  await studio.page.evaluate(([brandId, changes]) => window.appBridge.updateBrand(brandId, changes), [
    id,
    theirs,
  ] as const)
  await field('Avoid').fill('cats')
  await button('Save').click()
  // Without `exact`, longer texts that contain the word would match too.
  await studio.page.getByText('Saved', { exact: true }).waitFor()
  assert.equal(await field('Industry').inputValue(), 'mill')
  const answer = await studio.page.evaluate((brandId) => window.appBridge.getBrand(brandId), id)
  const { avoidList, referenceFileNames } = answer.ok ? answer.brand : assert.fail(answer.error)
  assert.deepEqual([avoidList, referenceFileNames], ['cats', ['theirs.png']])

  await studio.page.evaluate((brandId) => window.appBridge.deleteBrand(brandId), id)
  await studio.page.getByText('This brand has been deleted.').waitFor()
  assert.equal(await field('Avoid').count(), 0)
})

test('a double click removes one of two equal colours', async () => {
  const brief = { industry: 'Bakery', targetAudience: 'Neighbours' }
  await goTo(`/brands/${await requestBrand(studio.page, brief)}`)
  await button('3. Visuals').click()
  for (let added = 0; added < 3; added += 1) await button('Add color').click()
  // Names match in part, so this finds the remove button of each colour, whatever its value.
  const remove = button('Remove: #')
  await remove.nth(2).waitFor()
  // Three colours were added. The first click moves the next one under the pointer, and a second
  // click that counted would leave 1 and not 2.
  await remove.first().dblclick({ delay: 100 })
  assert.equal(await remove.count(), 2)
})
