/*
 * Checks recipes, mockup scenes and brands on the canvas by driving one studio window. The
 * pictures, brands and canvases are put into the stores first, then the window is opened, and the
 * tests steer its page by changing the address hash. They share that page, the data folder and the
 * growing list of image requests, so their order matters: a test counts requests from where it
 * began. Service answers can be held back to act while a request is under way.
 */
import assert from 'node:assert/strict'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { createBrand } from '#main/brands/brand-store.ts'
import { createOrchestration } from '#main/canvas/orchestrations.ts'
import { isRecord } from '#shared/records.ts'
import { addReadyBrand } from '../support/brands.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES = 'POST /api/v1/images'
/** The sheet moves for a moment. */
const FIT_MS = 400
const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const [photo, other] = await fillSampleLibrary(2)
addReadyBrand('Fernwood')
/**
 * The id of the recipe decides what the card shows: with null it asks for a function, and with an
 * id that no recipe has, such as 'deleted', it says that the recipe is no longer available.
 */
const recipeNode = (id: string, x: number, recipeId: string | null) => {
  return { id, type: 'function', position: { x, y: 0 }, data: { recipeId, error: null } }
}
const image = { id: 'photo', type: 'image', position: { x: 0, y: 0 }, data: { fileNames: [photo] } }
/**
 * The target doubles as the id of the line, so a canvas can have one such line per target. The
 * source is the node 'photo', which has to be on the same canvas.
 */
const line = (target: string) => {
  return { id: target, source: 'photo', sourceHandle: 'image-out', target, targetHandle: 'image-in' }
}
/**
 * One node is joined to the picture and has no recipe yet. The other names a recipe that doesn't
 * exist and stays unconnected, so a run sends nothing through it.
 */
const own = createOrchestration({
  title: 'Own',
  nodes: [image, recipeNode('own', 420, null), recipeNode('gone', -480, 'deleted')],
  edges: [line('own')],
})
const mockups = createOrchestration({
  title: 'Mockups',
  // Only the first is photographed.
  nodes: [
    { ...image, data: { fileNames: [photo, other] } },
    recipeNode('mockup', 420, 'mockup-maker'),
    recipeNode('brand', 840, 'bundled-brand'),
  ],
  edges: [line('mockup')],
})
// Without a palette, as long as it is built.
const { id: unfinished } = createBrand({ name: 'Moss' })
/**
 * The unfinished brand is set twice, for the canvas as a whole and in the node itself, so both
 * places have to cope with a brand that has no palette.
 */
const branded = createOrchestration({
  title: 'Branded',
  globals: { brandId: unfinished, brandLogo: true },
  nodes: [
    { ...recipeNode('brand', 0, 'bundled-brand'), data: { recipeId: 'bundled-brand', brandId: unfinished } },
  ],
})
/** Its brand was deleted since, and its model no longer takes this shape. */
const outdated = createOrchestration({
  title: 'Outdated',
  globals: { brandId: 'deleted', brandLogo: true },
  nodes: [
    {
      id: 'settings',
      type: 'promptSettings',
      position: { x: 0, y: 0 },
      data: { model: 'openai/gpt-image-2', aspectRatio: '16:9' },
    },
  ],
})
/**
 * Opened last, so that the brands and canvases above are in place before the page first asks for
 * them.
 */
const studio = await open()
const { page, consoleErrors } = studio
// What is out of view isn't drawn, and results lie to the right.
await page.setViewportSize({ width: 1700, height: 900 })

/**
 * Any node ends the wait, even one of the canvas that is being left. After going from one canvas
 * to another, wait for something that just the new one shows.
 */
async function openCanvas(id: number): Promise<void> {
  await page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  await page.locator('.vue-flow__node').first().waitFor()
}

/**
 * Covers all image requests since the start, so a test remembers the length beforehand and slices.
 * A body that isn't a record becomes the text 'false' and doesn't throw.
 */
function orderedPrompts(): string[] {
  return openRouter.requestsTo(IMAGES).map(({ json }) => String(isRecord(json) && json['prompt']))
}

test('a recipe of one’s own is written, saved as a file, taken in again, and run on the canvas', async () => {
  await page.evaluate(() => (location.hash = '#/orchestrate?tab=recipes'))
  await page.getByText('No recipes yet').waitFor()
  await page.getByRole('button', { name: 'New recipe' }).first().click()
  const drawer = page.getByRole('dialog', { name: 'New recipe' })
  // Pressed with an empty form on purpose: the drawer has to stay open with its message, and the
  // same drawer is then filled in and sent.
  await drawer.getByRole('button', { name: 'Create' }).click()
  await drawer.getByText('Name is required.').waitFor()
  await drawer.getByLabel('Name').fill('Ink portrait')
  await drawer.getByLabel('Prompt', { exact: true }).fill('Everything in ink.')
  assert.deepEqual(await accessibilityProblems(page), [])
  await drawer.getByRole('button', { name: 'Create' }).click()
  // Looked up anew at each use. Exporting needs exactly one match, so it has to come before the
  // import, which brings a second row of the same name.
  const rows = page.getByRole('row', { name: 'Ink portrait' })
  await rows.waitFor()

  const file = join(dataFolder, 'ink.json')
  // The answer to the file dialog is set before the click that opens it.
  studio.answerDialogs(file)
  await rows.getByRole('button', { name: 'Export recipe' }).click()
  // The file appears outside the page, where no locator can wait for it.
  await until(() => existsSync(file))
  // Name and type claim JSON while the content is none, so the refusal has to come from reading
  // the content.
  await page.locator('input[accept*=json]').setInputFiles({
    name: 'photo.json',
    mimeType: 'application/json',
    buffer: Buffer.from('ÿØÿà'),
  })
  await page.getByText('Import failed', { exact: true }).waitFor()
  await page.getByText('File does not look like a recipe export.', { exact: true }).waitFor()
  await page.locator('input[accept*=json]').setInputFiles({
    name: 'ink.json',
    mimeType: 'application/json',
    buffer: readFileSync(file),
  })
  await page.getByText('Recipe imported', { exact: true }).waitFor()
  // Importing adds a recipe beside the one of the same name and replaces nothing.
  assert.equal(await rows.count(), 2)

  await openCanvas(own.id)
  // There is no room for it to open by itself, and it goes with its canvas.
  await page.getByRole('button', { name: "What's new" }).click()
  const tips = page.getByRole('dialog', { name: "What's new" })
  await tips.getByText('Rubber stamp').waitFor()
  await openCanvas(mockups.id)
  await tips.waitFor({ state: 'detached' })
  await openCanvas(own.id)
  const choose = (id: string) => page.locator(`[data-id=${id}]`).getByText('Choose a function').click()
  const missing = page.getByText('Recipe no longer available')
  await missing.waitFor()
  await choose('gone')
  await page.getByRole('option', { name: /^Style/ }).click()
  await missing.waitFor({ state: 'detached' })
  // Only a new node offers its recipes by itself.
  await choose('own')
  // Two recipes have this name since the import, and a click on both at once would fail.
  await page.getByRole('option', { name: 'Ink portrait' }).first().click()
  await page.locator('.vue-flow__node[data-id=own]:focus').waitFor()
  const run = page.getByRole('button', { name: 'Run', exact: true })
  await run.click()
  await page.locator('.vue-flow__node-output img').waitFor()
  // Anchored at the start: the recipe's own prompt has to lead whatever else is sent along.
  assert.match(orderedPrompts().at(-1) ?? '', /^Everything in ink\./)

  // Gives the file name of the first recipe that has a preview. A failed answer gives null and a
  // list without previews undefined, and both count as "not yet" in the first wait.
  const recipePicture = () =>
    page.evaluate(async () => {
      const answer = await window.appBridge.listCustomRecipes()
      return answer.ok ? answer.recipes.find(({ previewFileName }) => previewFileName)?.previewFileName : null
    })
  await until(async () => Boolean(await recipePicture()))
  const first = (await recipePicture()) ?? ''
  // With its file gone, the preview has to be made afresh by the next run, which shows as a
  // different file name.
  rmSync(join(dataFolder, 'media', first))
  await run.click()
  await until(async () => (await recipePicture()) !== first)
  assert.deepEqual(consoleErrors, [])
})

test('scenes are suggested for a picture, and each that is ticked becomes a photograph', async () => {
  await openCanvas(mockups.id)
  await page.getByRole('button', { name: 'Suggest mockup scenes' }).click()
  await page.getByRole('checkbox', { name: 'Hero shot' }).click()
  await page.getByRole('checkbox', { name: 'Custom' }).click()
  const ownScene = page.getByPlaceholder('Describe your own mockup scene')
  await ownScene.fill('On a tram ticket')
  // Holds the answer back until answer() is called, which leaves time to tick another scene while
  // the enriching goes on.
  const answer = openRouter.hold('POST /api/v1/chat/completions')
  await page.getByRole('button', { name: 'Enrich' }).click()
  // Ticked meanwhile, it stays so.
  await page.getByRole('checkbox', { name: 'In use' }).click()
  answer()
  await until(async () => (await ownScene.inputValue()) !== 'On a tram ticket')
  // Earlier runs have ordered images too, so just what follows this point is counted.
  const before = orderedPrompts().length
  // Hero shot, Custom and In use make three. The node holds two pictures, but the second adds
  // nothing, or it would be six.
  await page.getByRole('button', { name: 'Run (3)' }).click()
  // The card beside them keeps its place, so they come further and further to the right, one after the other.
  await until(async () => {
    await page.getByRole('button', { name: 'Fit to the window' }).click()
    return (await page.locator('.vue-flow__node-output img').count()) === 3
  }, FIT_MS)
  const ordered = orderedPrompts().slice(before)
  assert.equal(ordered.length, 3)
  // The prompt runs over several lines, hence the s flag. Any of the three may carry the scene, as
  // their order isn't fixed.
  assert.ok(ordered.some((prompt) => /SCENE DIRECTION.*On a tram ticket/s.test(prompt)))
  // The user's own words are still there.
  await page.getByRole('button', { name: 'Prompt versions' }).click()
  await page.getByRole('button', { name: 'Use' }).first().click()
  assert.equal(await ownScene.inputValue(), 'On a tram ticket')
  await page.keyboard.press('Escape')

  await page.getByText('Pick a brand').click()
  await page.getByRole('option', { name: 'Fernwood' }).click()
  const link = page.getByRole('link', { name: 'Fernwood' })
  // Whoever presses it and lets go beside it stays here, and has selected nothing.
  await page.keyboard.press('Escape')
  // Clears the selection by pressing on the empty sheet, without which the count of selected nodes
  // below would say nothing about the drag.
  await page.locator('.vue-flow__pane').click({ position: { x: 5, y: 5 } })
  await link.hover()
  // Pressed on the link and released on the switch, the mouse makes no click on either, so the
  // link must not lead away from the canvas.
  await page.mouse.down()
  await page.getByRole('switch', { name: 'Attach logo' }).hover()
  await page.mouse.up()
  assert.equal(await page.locator('.vue-flow__node.selected').count(), 0)
  assert.ok(await link.isVisible())
  assert.deepEqual(await accessibilityProblems(page), [])
  assert.deepEqual(consoleErrors, [])
})

test('a brand that is being built stays the one of its canvas, and can be chosen again once it is ready', async () => {
  await openCanvas(branded.id)
  await page.getByRole('group', { name: 'Brand', exact: true }).getByRole('link', { name: 'Moss' }).waitFor()
  await page.getByRole('button', { name: 'Moss' }).click()
  // Limited to list items, because the button that opens the list is called Moss as well.
  const choice = (name: string) => page.getByRole('listitem').getByRole('button', { name })
  assert.equal(await choice('Moss').getAttribute('aria-pressed'), 'true')
  await choice('Fernwood').click()
  await choice('Moss').waitFor({ state: 'detached' })
})

test('a canvas that is only looked at stays as it was, whatever has changed around it', async () => {
  await openCanvas(outdated.id)
  // The stored shape is 16:9. The page shows another in its place, and the last step makes sure
  // that this was not written back.
  await page.getByRole('button', { name: 'Aspect' }).getByText('3:2').waitFor()
  await page.getByRole('button', { name: 'Brand', exact: true }).waitFor()
  await page.getByRole('link', { name: 'Back to list' }).click()
  await page.getByRole('row', { name: 'Outdated' }).waitFor()
  const stored = await page.evaluate((id) => window.appBridge.getOrchestration(id), outdated.id)
  // A failed answer turns the left side into false, which can't equal the document.
  assert.deepEqual(stored.ok && stored.orchestration, outdated)
})
