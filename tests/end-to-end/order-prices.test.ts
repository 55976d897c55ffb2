/*
 * Places orders through the interface and compares the price shown beside each button with the
 * bills that openRouter holds afterwards. Sample pictures, a brand, two canvases and a post are
 * stored before the page opens. The first test then walks through ORDERS on that one page: an
 * entry's function leads to its button, the price is read, the button is clicked, and the bills
 * added since are summed up. The second test compares two shown prices of the same post and counts
 * the requests that follow.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { updateBrand } from '#main/brands/brand-store.ts'
import { createOrchestration } from '#main/canvas/orchestrations.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { addReadyBrand, moodImage } from '../support/brands.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
/**
 * Three pictures, because the order for a style picks three; the first also serves the canvases
 * and the brand.
 */
const [photo = ''] = await fillSampleLibrary(3)
const brandId = addReadyBrand('Fernwood')
/**
 * A failed picture beside a finished one gives the brand's page something to try again, which one
 * of the orders below does.
 */
const lacking = moodImage('two', { status: 'failed', fileName: null, error: 'No credit.' })
updateBrand(brandId, { moodImages: [moodImage('one', { fileName: photo }), lacking] })
/**
 * Two runs at 4K are what the canvas order below has to show in its price: it expects two pictures
 * from one click.
 */
const settings = { model: 'google/gemini-3.1-flash-image', resolution: '4K', numberOfRuns: 2 }
const canvas = createOrchestration({
  nodes: [
    { id: 'photo', type: 'image', position: { x: 0, y: 0 }, data: { fileNames: [photo] } },
    { id: 'prompt', type: 'prompt', position: { x: 500, y: 0 }, data: { prompt: 'A teapot' } },
    { id: 'settings', type: 'promptSettings', position: { x: 0, y: 450 }, data: settings },
  ],
  edges: [
    { id: 'a', source: 'photo', sourceHandle: 'image-out', target: 'prompt', targetHandle: 'image-in' },
    {
      id: 'b',
      source: 'settings',
      sourceHandle: 'settings-out',
      target: 'prompt',
      targetHandle: 'settings-in',
    },
  ],
})
const recipe = createOrchestration({
  nodes: [
    { id: 'photo', type: 'image', position: { x: 0, y: 0 }, data: { fileNames: [photo] } },
    { id: 'ink', type: 'function', position: { x: 500, y: 0 }, data: { recipeId: 'bw-line-art' } },
  ],
  edges: [{ id: 'a', source: 'photo', sourceHandle: 'image-out', target: 'ink', targetHandle: 'image-in' }],
})
const formats = ['portrait', 'square', 'vertical']
/**
 * Every format gets its layout from the same list, so the number of formats is also the factor
 * between the two prices in the last test.
 */
const layouts = Object.fromEntries(formats.map((format) => [format, postLayout({ format })]))
const post = insertSocialCreation(socialPost({ brandId, formats, layouts }))
const { page } = await open()
const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * Changes only the hash, so the page isn't loaded anew between orders.
 */
const show = (path: string) => page.evaluate((hash) => (location.hash = hash), path)

/** How many pictures each order makes, the way to its button, and what shows that texts written afterwards are there. */
const ORDERS: [name: string, pictures: number, prepare: () => Promise<Locator>, end?: () => Locator][] = [
  [
    'a prompt',
    1,
    async () => {
      await page.locator('#prompt-input').fill('A green vase')
      return button('Submit')
    },
  ],
  [
    'eight pictures at the highest resolution',
    8,
    async () => {
      await page.locator('#prompt-input').fill('A blue vase')
      await button(/^Advanced settings/).click()
      await page.getByRole('combobox', { name: 'Resolution' }).click()
      await page.getByRole('option', { name: '4K' }).click()
      // End moves the slider to its highest value, which has to be the eight pictures that this
      // entry expects.
      await page.getByRole('slider', { name: 'Number of images' }).press('End')
      await page.keyboard.press('Escape')
      return button('Submit')
    },
  ],
  [
    'two pictures of a canvas at the highest resolution',
    2,
    async () => {
      await show(`#/orchestrate/${canvas.id}`)
      return button(/^Run this/)
    },
  ],
  [
    'a recipe',
    1,
    async () => {
      await show(`#/orchestrate/${recipe.id}`)
      return button('Run')
    },
  ],
  [
    'a photo edit',
    1,
    async () => {
      await page.getByRole('link', { name: 'Photo editor' }).click()
      const sky = sharp({ create: { width: 800, height: 600, channels: 3, background: '#7fb3d5' } })
      const file = { name: 'sky.png', mimeType: 'image/png', buffer: await sky.png().toBuffer() }
      await page.locator('input[type=file]').first().setInputFiles(file)
      const shown = await page.getByRole('img', { name: 'Photo editor' }).boundingBox()
      const { x, y } = shown ?? assert.fail('The photo has no place.')
      // Marks a region of 160 by 120 pixels, measured from the photo's corner on the page. The
      // words typed after the drag go to that region without another click.
      await page.mouse.move(x + 40, y + 40)
      await page.mouse.down()
      await page.mouse.move(x + 200, y + 160, { steps: 4 })
      await page.mouse.up()
      await page.keyboard.type('A red kite')
      return button('Edit photo')
    },
  ],
  [
    'a character',
    2,
    async () => {
      await page.getByRole('link', { name: 'Characters' }).click()
      await button('New character').first().click()
      await button("Let's start").click()
      await page.getByLabel('Name').fill('Anna')
      await button('Next').click()
      return button('Create character')
    },
  ],
  [
    'a style',
    1,
    async () => {
      await page.getByRole('link', { name: 'Styles' }).click()
      await button('New style').first().click()
      await button("Let's start").click()
      await button('Add images').click()
      // Matches only buttons that hold a picture, within the list that has just opened.
      const pictures = page.locator('[data-reka-popper-content-wrapper] button:has(img)')
      for (const index of [0, 1, 2]) await pictures.nth(index).click()
      await page.keyboard.press('Escape')
      return button('Generate style')
    },
  ],
  [
    'a post with a picture',
    1,
    async () => {
      await page.getByRole('link', { name: 'Ad creatives' }).click()
      await button('New post').first().click()
      await page.getByRole('dialog').getByRole('textbox').first().fill('Our sourdough is ready at noon')
      await page.getByRole('switch', { name: 'Generate images' }).click()
      return button('Generate').last()
    },
    () => button('Refine').last(),
  ],
  [
    'the picture that a brand lacks',
    1,
    async () => {
      await show(`#/brands/${brandId}`)
      return page.locator('[data-brand-failure]').getByRole('button', { name: 'Try again' })
    },
  ],
  [
    'more pictures for a brand',
    4,
    async () => {
      await show(`#/brands/${brandId}`)
      return button('More inspiration')
    },
  ],
]

const isPicture = ({ path }: { path: string }) => path === '/api/v1/images'
/**
 * Counts requests for texts as well as for pictures, since an order's price has to cover both.
 */
const asked = () => openRouter.requests.filter(({ method }) => method === 'POST')

test('no order costs more than its button says, nor much less', async () => {
  for (const [name, pictures, prepare, end] of ORDERS) {
    // The requests are emptied for each order, but the bills aren't. Their number before the order
    // marks where its own bills begin.
    openRouter.requests.length = 0
    const paid = openRouter.billed.size
    const order = await prepare()
    // Some prices are read only once their page is there.
    const chip = order.locator('xpath=ancestor::div[contains(@class, "inline-flex")][1]')
    const shown = await chip.filter({ hasText: /\d/ }).innerText()
    // Takes the first run of digits as whole cents. The filter above has waited until the chip
    // holds a digit, so a price that comes late isn't read as nothing.
    const price = Number(/\d+/.exec(shown)?.[0])
    await order.click()
    // Waits for the exact number of pictures and for at least one new bill per request. Without
    // the second condition the sum could be taken while a bill is still to come.
    await until(
      () => asked().filter(isPicture).length === pictures && openRouter.billed.size - paid >= asked().length,
      50,
    )
    // Texts may be asked for only after the pictures, when the condition above already holds. An
    // entry with such texts names a button that appears at the end, and the bills are read only
    // then.
    await end?.().waitFor()
    // Skips the bills of earlier orders, which relies on the bills staying in the order in which
    // they came.
    const bills = [...openRouter.billed.values()].slice(paid)
    const cents = 100 * bills.reduce((sum, { costUsd }) => sum + costUsd, 0)
    // Bills of 7.6 cents round to 8, so prices from 8 to 15 pass: 7 is too little, and 16 is more
    // than twice the bills. Rounding lets a price lie under the bills by up to half a cent. An
    // order without any cost fails, since no price is below 0.
    assert.ok(Math.round(cents) <= price && price < 2 * cents, `${name}: ${price} for ${cents}`)
    // The next order starts on the page as this one leaves it, so what Escape can close is closed
    // first.
    await page.keyboard.press('Escape')
  }
})

test('a change of all formats of a post costs as much as one of each', async () => {
  await show(`#/social?brand=${brandId}&post=${post.id}`)
  await page.getByRole('textbox', { name: 'Refine' }).fill('Warmer')
  const order = button('Refine').last()
  const chip = order.locator('xpath=ancestor::div[contains(@class, "inline-flex")][1]')
  const price = async () => Number(/\d+/.exec(await chip.innerText())?.[0])
  // Read before the box is ticked, as the price of one format. With three formats, a price of 2
  // has to become 6.
  const one = await price()
  await page.getByRole('checkbox', { name: 'Change all formats' }).click()
  // Emptied just before the click, so that the count below holds only what this change asks for.
  openRouter.requests.length = 0
  assert.equal(await price(), one * formats.length)
  await order.click()
  // One request for each format and no other, neither for a picture nor for a further text.
  await until(() => asked().length === formats.length, 50)
})
