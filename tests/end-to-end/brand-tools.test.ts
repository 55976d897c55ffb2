/*
 * Works with the tools on a finished brand: patterns in the drawer, logo variants, ordered
 * pictures, the prompt box and single retries. The brand is stored with colours, a logo and the
 * status `done` before the studio opens, so no build has to run. The tests share this brand and
 * one page and depend on their order: the patterns kept in the first are drawn in the third, and
 * later counts include those pictures. `storedBrand` asks the bridge for what was really saved,
 * where the page alone would not prove it.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { SAMPLE_LOGOS } from '#interface/dev/sample-logos.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { until } from '../support/until.ts'
import { dragImage } from './support/drag-image.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)

/**
 * The upload comes first, since the brand needs the file names it returns.
 */
const logo = await saveBrandLogoUpload('logo.svg', Buffer.from(SAMPLE_LOGOS.accentsAndDescenders))
if (!logo.ok) assert.fail(logo.error)
const { id } = createBrand({ name: 'Gęgaj' })
updateBrand(id, {
  colors: [
    { hex: '#14532d', name: 'Fern', role: 'dominant' },
    { hex: '#f6efe2', name: 'Oat', role: 'secondary' },
    { hex: '#e2725b', name: 'Coral', role: 'accent' },
  ],
  logoFileName: logo.fileName,
  logoSvgFileName: logo.logoSvgFileName,
})
setBrandStatus(id, 'done')
const { page } = await open()
// Changing the hash moves the open page to the brand without a reload.
await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)

const storedBrand = async () => {
  const answer = await page.evaluate((brandId) => window.appBridge.getBrand(brandId), id)
  return answer.ok ? answer.brand : assert.fail(answer.error)
}

test('patterns are proposed, picked, changed and picked again in the drawer', async () => {
  await page.getByRole('button', { name: 'Brand pattern' }).click()
  const drawer = page.getByRole('dialog', { name: 'Brand pattern' })
  await drawer.getByRole('button', { name: 'Suggest patterns' }).click()
  // The third checkbox shows that the suggestions are there; the patterns picked below are among
  // them.
  await drawer.getByRole('checkbox').nth(2).waitFor()
  await drawer.getByRole('checkbox', { name: 'Even Rows' }).click()
  await drawer.getByRole('checkbox', { name: 'Slow Swell' }).click()

  await drawer
    .getByRole('listitem')
    .filter({ has: page.getByRole('checkbox', { name: 'Even Rows' }) })
    .hover()
  // Counted from zero: the second button, that of Even Rows.
  await drawer.getByRole('button', { name: 'Edit pattern' }).nth(1).click()
  const editor = page.getByRole('dialog', { name: 'Edit pattern' })
  await editor.getByRole('button', { name: 'Logo', exact: true }).click()
  await editor.getByLabel('Name').fill('Drops')
  // Closes the editor without saving. The changes have to wait as a draft and be there when the
  // same pattern is opened again.
  await page.keyboard.press('Escape')
  await editor.waitFor({ state: 'detached' })
  await drawer.getByRole('button', { name: 'Edit pattern' }).nth(1).click()
  await editor.getByRole('button', { name: 'Logo', exact: true, pressed: true }).waitFor()
  assert.equal(await editor.getByLabel('Name').inputValue(), 'Drops', 'what was changed waits')
  await editor.getByRole('button', { name: 'Save as a new version' }).click()
  await drawer.getByRole('checkbox', { name: 'Drops', checked: true }).waitFor()
  const { patterns, patternSelection } = await storedBrand()
  // The selection holds ids, which are turned into names here. Even Rows was picked first, and its
  // new version takes over that first place ahead of Slow Swell.
  assert.deepEqual(
    patternSelection?.map((kept) => patterns.find((pattern) => pattern.id === kept)?.name),
    ['Drops', 'Slow Swell'],
  )
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })
})

test('a logo in its own colours gets others, and opens again in those of the palette', async () => {
  const own = await page.evaluate(
    async ([brandId, svg]) => {
      const saved = await window.appBridge.saveLogoFile('logo.svg', new TextEncoder().encode(svg).buffer)
      if (!saved.ok) return saved
      const { fileName: logoFileName, logoSvgFileName } = saved
      // Both names come from the same upload and are replaced together, so that the drawing
      // belongs to the picture.
      return window.appBridge.updateBrand(brandId, { logoFileName, logoSvgFileName })
    },
    [id, SAMPLE_LOGOS.gradient] as const,
  )
  if (!own.ok) assert.fail(own.error)
  await page.reload()
  await page.getByRole('heading', { name: 'Logo' }).hover()
  await page.getByRole('button', { name: 'Add variant' }).click()
  const drawer = page.getByRole('dialog', { name: 'New variant' })
  await drawer.getByRole('button', { name: 'Symbol' }).click()
  await drawer.getByRole('combobox').click()
  await page.getByRole('option', { name: 'Coral' }).click()
  await drawer.getByRole('textbox', { name: 'Name' }).fill('Evening')
  // The first Escape leaves the choice of a colour, the second closes the drawer. The variant is
  // not saved yet, so the next opening relies on the draft.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })

  await page.getByRole('heading', { name: 'Logo' }).hover()
  await page.getByRole('button', { name: 'Add variant' }).click()
  await drawer.getByRole('button', { name: 'Symbol' }).click()
  // The draft brings back Coral by its name in the palette.
  await page.getByRole('dialog', { name: 'Colour', exact: true }).getByText('Coral').waitFor()
  // Two of that name can't be told apart.
  await drawer.getByRole('button', { name: 'Save variant' }).dblclick({ delay: 150 })
  // The locator insists on a single match, so this also fails if the double click above saved the
  // variant twice.
  await page.getByRole('button', { name: 'Edit variant “Evening”' }).click()
  await page.getByRole('button', { name: 'Symbol' }).click()
  await page.getByRole('dialog', { name: 'Colour', exact: true }).getByText('Coral').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: 'Edit variant' }).getByText('Select parts').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: 'Edit variant' }).waitFor({ state: 'detached' })
})

test('pictures of the kept patterns are ordered, and the drawer makes room for them', async () => {
  await page.getByRole('button', { name: 'Brand pattern' }).click()
  // Keeps the order pending through the closing of the drawer and the reload, until `begin` lets
  // it go on.
  const begin = services.openRouter.hold(CHAT_ROUTE)
  await page.getByRole('button', { name: 'Generate images with the selected patterns' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The brand itself stays on screen, also for whoever comes to its page now.
  const dominant = page.getByRole('textbox', { name: 'Dominant', exact: true })
  await dominant.waitFor()
  await page.reload()
  await dominant.waitFor()
  // `count` doesn't wait, so this is asked after the brand has appeared and while the order is
  // still held back.
  assert.equal(await page.getByRole('status', { name: 'Generating' }).count(), 0)
  begin()
  // A picture counts only once it has a file. Two patterns were kept, so two pictures are due.
  await until(async () => {
    const { moodImages } = await storedBrand()
    return moodImages?.filter(({ purpose, fileName }) => purpose === 'pattern' && fileName).length === 2
  })
})

test('a picture of the board goes into the prompt box under the pointer, and is deleted nowhere here', async () => {
  const picture = page.locator('main img[draggable=true]').first()
  await page.getByRole('button', { name: 'Create image' }).click()
  const box = page.getByRole('dialog')
  // Under the box it can't be taken hold of.
  const added = box.getByRole('button', { name: 'Remove reference' })
  // The button for removing a reference exists only when there is one, so it tells that the drop
  // was accepted.
  await dragImage(picture, box.getByRole('textbox'), added, { x: 20, y: 60 })
  await page.keyboard.press('Escape')
  await box.waitFor({ state: 'detached' })

  await picture.click()
  await box.getByText('Image details').waitFor()
  // Checked after the details are shown: `count` answers at once and would also find nothing in a
  // dialog that is still empty.
  assert.equal(await box.getByRole('button', { name: 'Delete forever' }).count(), 0)
  await page.keyboard.press('Escape')
  await box.waitFor({ state: 'detached' })
})

test('an order that fails leaves a finished brand ready, and says why until one succeeds', async () => {
  const reason = page.getByRole('main').getByText("Your OpenRouter balance doesn't cover this.")
  services.openRouter.setCredits(0)
  await page.getByRole('button', { name: 'More inspiration' }).click()
  await reason.waitFor()
  // The failure must show its reason and yet leave the brand ready, with sharing still possible.
  await page.getByRole('main').getByText('Ready', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'More actions' }).click()
  assert.equal(await page.getByRole('menuitem', { name: 'Share' }).isEnabled(), true)
  await page.keyboard.press('Escape')

  services.openRouter.setCredits(50)
  await page.getByRole('button', { name: 'More inspiration' }).click()
  await reason.waitFor({ state: 'detached' })
  // Two pictures of patterns are there already and a successful order adds four, which makes six.
  // The order that failed adds none.
  await until(async () => (await page.locator('main img[draggable=true]').count()) === 6)

  // `all` takes the pictures present at this moment without waiting, so the count above has to be
  // reached first.
  const [picture] = await page.locator('main img[draggable=true]').all()
  const before = await picture?.getAttribute('src')
  services.openRouter.setBadDay('down')
  await picture?.hover()
  await page.getByRole('button', { name: 'Regenerate image' }).first().click()
  await page.getByRole('menuitemcheckbox').first().click()
  const again = page.getByRole('button', { name: /^Try again/ }).last()
  await again.waitFor()
  // A redraw that fails must leave the old picture in its place.
  assert.equal(await picture?.getAttribute('src'), before)
  services.openRouter.setBadDay(null)
  await again.click()
  // Another `src` means that a new picture has replaced the old one.
  await until(async () => (await picture?.getAttribute('src')) !== before)
  await again.waitFor({ state: 'detached' })
})

test('a picture of the board that failed is ordered again on its own, once', async () => {
  const IMAGES = 'POST /api/v1/images'
  // Reduces each order to its model and the part of its prompt before the style layer, which is
  // enough to recognise the same order later. A prompt without that marker is kept whole, as
  // `split` then returns it as its only part.
  const ordered = () =>
    services.openRouter.requestsTo(IMAGES).map(({ json }) => {
      const { model, prompt } = json as { model: string; prompt: string }
      return [model, prompt.split('BRAND STYLE LAYER')[0]].join(': ')
    })
  // Naming the route limits the trouble to pictures.
  services.openRouter.setBadDay('down', IMAGES)
  await page.getByRole('button', { name: 'More inspiration' }).click()
  const tiles = page.locator('main .group').filter({ hasText: 'Image could not be generated' })
  await tiles.nth(3).waitFor()
  services.openRouter.setBadDay(null)
  // The four latest orders belong to the four tiles that failed.
  const failed = ordered().slice(-4)
  // Marks where the retries begin, so that the slice below holds only orders placed after this
  // point.
  const before = ordered().length
  // The second click must not place a second order.
  await tiles.first().getByRole('button', { name: 'Try again' }).dblclick()
  await until(async () => (await tiles.count()) === 3)
  // The first new order has to repeat one of the failed ones, model and prompt alike, and nothing
  // may follow it. The empty default stands for no order at all, which the next check would
  // refuse.
  const [again = '', ...others] = ordered().slice(before)
  assert.ok(failed.includes(again), again)
  assert.deepEqual(others, [])
})
