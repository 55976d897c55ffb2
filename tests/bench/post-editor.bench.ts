/*
 * Opens a post with as many layers as it may have and compares dragging one of them in the editor
 * with moving the same layer by its style alone. Both take the same pointer steps in
 * `secondsForSteps`, which reads how long the page's thread has worked. The two alternate round by
 * round on one open page, so each has to leave the layer where it found it. The medians are
 * compared, and a drag may cost 1.5 times the bare move.
 */
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { SOCIAL_LAYERS_MAX } from '#shared/social/social-template.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { addReadyBrand } from '../support/brands.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { median, report } from './limits.ts'

const ROUNDS = 9
const STEPS = 16

const { open, close } = await prepareStudio()
const brandId = addReadyBrand('Fern')
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
const photo = sharp({ create: { width: 1600, height: 1200, channels: 3, background: '#888', noise } })
await writeGeneratedMediaFile('photo.jpg', await photo.jpeg().toBuffer())
insertSocialCreation(
  socialPost({ brandId, name: 'Full', layouts: { portrait: { ...fullLayout(), pool: ['photo.jpg'] } } }),
)
const { page } = await open()
await page.getByRole('link', { name: 'Ad creatives' }).click()
await page.getByRole('button', { name: 'Fern' }).click()
await page.getByRole('row').filter({ hasText: 'Full' }).click()
const editor = page.getByRole('dialog', { name: 'Full' })
await editor.locator('[data-layer-box="moved"]').waitFor()
await wait(1000)

const browser = await page.context().newCDPSession(page)
// What the page's own thread works, so that a busy computer doesn't count.
await browser.send('Performance.enable', { timeDomain: 'threadTicks' })
const canvas = (await editor.getByRole('group', { name: /^Layout of the post/ }).boundingBox())!
/**
 * A twentieth of the width, the 5% step that `moveByStyle` rounds to as well.
 */
const cell = canvas.width / 20
/**
 * The moved layer starts at 0.05 and is 0.2 wide, so it covers cells 1 to 5 and the third cell
 * line is its middle.
 */
const [x, y] = [canvas.x + 3 * cell, canvas.y + 3 * cell]

async function secondsWorked(): Promise<number> {
  const { metrics } = await browser.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
}

/** The pointer goes from cell to cell. */
async function secondsForSteps(buttons: number): Promise<number> {
  await wait(150)
  const before = await secondsWorked()
  for (let step = 1; step <= STEPS; step += 1) {
    // Step 1 goes two cells to the right of the grip, step 7 eight, and step 8 back to one, so
    // every step lands in another cell than the one before.
    const place = { x: x + (1 + (step % 8)) * cell, y }
    // Held buttons are passed in: 1 during a drag, 0 when the pointer only passes over.
    await browser.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...place, button: 'left', buttons })
    await wait(40)
  }
  return (await secondsWorked()) - before
}

async function dragInEditor(): Promise<number> {
  await page.mouse.move(x, y)
  await page.mouse.down()
  // A first small move with the button down, so that the start of the drag falls before the
  // measuring.
  await page.mouse.move(x + 5, y)
  const seconds = await secondsForSteps(1)
  // Pressed while the button is still down, to give the drag up rather than drop the layer. The
  // next round grips at the same place.
  await page.keyboard.press('Escape')
  await page.mouse.up()
  return seconds
}

/** The same post without the editor's own layer over it, and a listener that writes the place and nothing else. */
async function moveByStyle(): Promise<number> {
  // The overlay is measured before it is hidden, as a hidden element has no width. The place snaps
  // to twentieths: a pointer at 0.37 of the width gives 7 and so 35%. `stopFollowing` is left on
  // the window to undo everything after the steps.
  await page.evaluate(`{
    const layer = document.querySelector('[data-social-layer="moved"]')
    const overlay = document.querySelector('[data-layer-box]').parentElement
    const { left, width } = overlay.getBoundingClientRect()
    const before = layer.style.left
    const follow = ({ clientX }) => (layer.style.left = Math.round(((clientX - left) / width) * 20) * 5 + '%')
    overlay.style.display = 'none'
    addEventListener('pointermove', follow)
    window.stopFollowing = () => {
      removeEventListener('pointermove', follow)
      overlay.style.display = ''
      layer.style.left = before
    }
  }`)
  const seconds = await secondsForSteps(0)
  await page.evaluate('stopFollowing()')
  return seconds
}

const times: [editor: number[], style: number[]] = [[], []]
for (let round = 0; round < ROUNDS; round += 1) {
  times[0].push(await dragInEditor())
  times[1].push(await moveByStyle())
}
report(
  'a step of dragging a layer of a full post against moving it by its style alone',
  median(times[0]) / median(times[1]),
  1.5,
)

await close()

/** As many layers as a post can have: photographs, some of them turned, blurred shapes and texts, under grain. */
function fullLayout() {
  // Rows of five that overlap slightly, as each layer is 0.2 wide but only 0.18 from the next.
  // Index 7 lands at x 0.41 and y 0.23.
  const place = (index: number) => ({
    x: 0.05 + (index % 5) * 0.18,
    y: 0.04 + Math.floor(index / 5) * 0.19,
    w: 0.2,
    h: 0.16,
  })
  const kinds = [
    { type: 'image', slot: 0, rotate: 12, shadow: { color: 'ink', blur: 0.02 } },
    { type: 'shape', shape: 'blob', fill: 'accent/70', blur: 0.01 },
    { type: 'text', text: 'Baked before noon', size: 0.03, color: 'ink' },
  ]
  // Three fewer than the maximum, because the background, the headline and the moved layer are
  // added below. Places start at 1, since place 0 is where the moved layer lies.
  const layers: object[] = Array.from({ length: SOCIAL_LAYERS_MAX - 3 }, (_layer, index) => ({
    ...kinds[index % 3],
    frame: place(index + 1),
  }))
  return postLayout({
    grain: 0.3,
    layers: [
      { type: 'image', slot: 0, frame: { x: 0, y: 0, w: 1, h: 1 } },
      ...layers,
      { type: 'text', role: 'headline', text: 'Noon', frame: { x: 0.05, y: 0.9, w: 0.4 } },
      { id: 'moved', type: 'image', slot: 0, frame: { x: 0.05, y: 0.04, w: 0.2, h: 0.16 } },
    ] as never,
  })
}
