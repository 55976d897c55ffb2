/*
 * Poses a 3D figure inside a canvas node with the pointer and checks what is stored, what can be
 * undone and what a prompt sends along. Gestures are given as shares of the stage, which onStage
 * turns into places on the page, and results are read from the stored canvas and not from the
 * screen. One canvas and one page serve all tests, so their order matters: the arm raised by the
 * last undo is the pose that the prompt test expects, and the last test deletes the node.
 */
import assert from 'node:assert/strict'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { createOrchestration } from '#main/canvas/orchestrations.ts'
import { normalizeReposerData, type ReposerData } from '#shared/poser/reposer-data.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES = 'POST /api/v1/images'
/** Where a standing figure has its left hand on the stage, as shares of its size. */
const LEFT_HAND = [0.605, 0.56] as const

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const node = (id: string, type: string, x: number, y: number, data: object) => ({
  id,
  type,
  position: { x, y },
  data,
})
/**
 * The edge takes the id of its source, which is enough as each node here has one edge at most
 * going out.
 */
const wire = (source: string) => ({
  id: source,
  source,
  sourceHandle: 'function-out',
  target: 'prompt',
  targetHandle: 'image-in',
})
/**
 * The hand lies 2500 below the figure. That makes the canvas so tall that the figure is tiny while
 * everything is in view, and puts the hand out of view once the canvas is enlarged. The figure has
 * no pose stored, so the first test can tell whether looking at it writes one.
 */
const { id } = createOrchestration({
  title: 'Poses',
  nodes: [
    node('figure', 'function', 0, 0, { recipeId: 'bundled-reposer' }),
    node('prompt', 'prompt', 450, 0, { prompt: 'A dancer' }),
    node('hand', 'function', 0, 2500, { recipeId: 'bundled-reposer', reposer: { mode: 'hand', hand: {} } }),
  ],
  edges: [wire('figure'), wire('hand')],
})
const { page, consoleErrors } = await open()
const card = page.locator('.vue-flow__node[data-id=figure]')
const prompt = page.locator('.vue-flow__node[data-id=prompt]')
const stage = card.locator('canvas')

/**
 * Measures the stage at each call, because its size and place change with the zoom. On a stage 200
 * wide that begins at 50, a share of 0.605 is at 171. Shares below 0 lie outside the stage.
 */
async function onStage([x, y]: readonly [number, number]): Promise<[number, number]> {
  const box = (await stage.boundingBox()) ?? assert.fail('The stage is not in view.')
  return [box.x + x * box.width, box.y + y * box.height]
}

async function drag(from: readonly [number, number], to: readonly [number, number]): Promise<void> {
  await page.mouse.move(...(await onStage(from)))
  await page.mouse.down()
  await page.mouse.move(...(await onStage(to)), { steps: 4 })
  await page.mouse.up()
}

async function storedNodes(): Promise<ReturnType<typeof node>[]> {
  const answer = await page.evaluate((canvas) => window.appBridge.getOrchestration(canvas), id)
  return (answer.ok ? answer.orchestration.nodes : []) as ReturnType<typeof node>[]
}

async function storedFigure(): Promise<{ position: object; pose: ReposerData }> {
  const figure = (await storedNodes()).find((each) => each.id === 'figure') ?? assert.fail()
  const { reposer } = figure.data as { reposer?: unknown }
  // A figure that nobody has posed has nothing stored here, so the value is normalized before it
  // is used.
  return { position: figure.position, pose: normalizeReposerData(reposer) }
}

/**
 * A pose is stored some time after the gesture, so the stored canvas is asked until the condition
 * holds.
 */
const untilStored = (isSo: (pose: ReposerData) => boolean) =>
  until(async () => isSo((await storedFigure()).pose))
/**
 * A missing rotation counts as 0, so an untouched figure has its arm down.
 */
const isArmUp = ({ person }: ReposerData) => (person?.rot.shoulderL?.z ?? 0) > 1

test('a figure that is only looked at doesn’t change its canvas', async () => {
  await page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  await card.getByText('Drag any body part').waitFor()
  // Leaving the canvas and waiting for the list gives a change that is stored late or on leaving
  // the time to show.
  await page.getByRole('link', { name: 'Back to list' }).click()
  await page.getByRole('row', { name: 'Poses' }).waitFor()
  const figure = (await storedNodes()).find((each) => each.id === 'figure')
  assert.deepEqual(figure?.data, { recipeId: 'bundled-reposer' })
})

test('a figure in a node is posed by pulling at it, at every zoom of the canvas', async () => {
  await page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  await page.getByRole('button', { name: "What's new" }).click()
  await page.getByRole('dialog', { name: "What's new" }).getByRole('button', { name: 'Close' }).click()
  await card.getByText('Drag any body part').waitFor()
  // The whole document is in view, and the stage as small as a stamp.
  assert.ok(((await stage.boundingBox())?.width ?? 0) < 120)
  // Shares grow downwards, so going from 0.56 to 0.25 raises the hand.
  await drag(LEFT_HAND, [0.75, 0.25])
  await untilStored(isArmUp)

  // From the card's upper edge, so that everything stays in view.
  await page.mouse.move(...(await onStage([0, -0.35])))
  await page.keyboard.down('Control')
  // Zooms in by small steps until the stage is at least 300 wide. A stage without a place counts
  // as 999, which ends the loop instead of turning the wheel forever.
  while (((await stage.boundingBox())?.width ?? 999) < 300) await page.mouse.wheel(0, -40)
  await page.keyboard.up('Control')
  // Nodes out of view are taken off the page. The hand stays away from here on, which the prompt
  // test makes use of.
  await page.locator('.vue-flow__node[data-id=hand]').waitFor({ state: 'detached' })
  // The raised hand is taken where the first drag has left it: the same shares have to hit it at
  // the new size.
  await drag([0.75, 0.25], LEFT_HAND)
  await untilStored((pose) => !isArmUp(pose))

  // Beside the figure, the pointer turns the camera.
  const before = (await storedFigure()).pose.camera?.x ?? 0
  await drag([0.2, 0.5], [0.1, 0.5])
  await untilStored(({ camera }) => (camera?.x ?? 0) > before + 0.5)
  // None of the drags on the stage may have moved the node itself.
  assert.deepEqual((await storedFigure()).position, { x: 0, y: 0 })
  assert.deepEqual(await accessibilityProblems(page), [])
})

test('undo belongs to the stage under the pointer, but not while something is typed', async () => {
  const text = prompt.getByRole('textbox')
  await text.click()
  await text.press('End')
  await page.keyboard.type(' at sea')
  // The pointer is over the stage, but the focus stays in the text: the undo has to go to the text
  // and leave the arm down.
  await page.mouse.move(...(await onStage([0.5, 0.5])))
  await page.keyboard.press('Control+z')
  await until(async () => (await text.inputValue()) !== 'A dancer at sea')
  assert.equal(isArmUp((await storedFigure()).pose), false)
  // Later steps compare the text with “A dancer” to see whether enrichment has changed it.
  await text.fill('A dancer')

  await text.blur()
  // Without a focused text, the pointer decides. One step raises the arm again although the camera
  // was turned last, so a turn of the camera isn't a step.
  await page.keyboard.press('Control+z')
  await untilStored(isArmUp)
  await page.keyboard.press('Control+Shift+z')
  await untilStored((pose) => !isArmUp(pose))
  await card.getByRole('button', { name: 'Undo' }).click()
  await untilStored(isArmUp)
})

test('a prompt gets picture and words of folded figures, and of those out of view', async () => {
  // With the keyboard, which brings it into view.
  await card.getByRole('button', { name: 'Hide 3D preview' }).press('Enter')
  // Folding takes the stage away, so the figure needs a stored picture to stand for it.
  await untilStored(({ collapsed, thumb }) => collapsed && thumb !== null)
  const { thumb: folded } = (await storedFigure()).pose
  await card.getByRole('button', { name: 'Settings' }).press('Enter')
  await card.getByRole('slider', { name: 'Light direction' }).press('PageUp')
  // The light was changed while the figure is folded, and its picture has to be drawn anew all the
  // same.
  await untilStored(({ thumb }) => thumb !== folded)
  await card.getByRole('button', { name: 'Settings' }).press('Enter')
  await prompt.getByRole('button', { name: 'Run this' }).press('Enter')
  await until(() => openRouter.requestsTo(IMAGES).length > 0)
  const order = openRouter.requestsTo(IMAGES)[0]?.json as { prompt: string; input_references: unknown[] }
  // One reference for each wired figure, although one is folded and the other isn't on the page at
  // all.
  assert.equal(order.input_references.length, 2)
  // The numbers in the words have to follow the order of the references: the figure is 1, the hand
  // is 2. The gaps in the pattern also span line breaks.
  const words =
    /POSE — input reference 1, the grey mannequin\.[^]*own left arm is raised[^]*HAND POSE — input reference 2, the grey mannequin hand\.[^]*RIGHT hand/
  assert.match(order.prompt, words)

  // Enrichment gets the same. Nothing has changed since: nothing is drawn and written again.
  const poses = () => {
    // Name and time of change together show both a new file and an old one that was written again.
    const media = join(dataFolder, 'media')
    const names = readdirSync(media).filter((name) => name.startsWith('pose-'))
    return names.map((name) => [name, statSync(join(media, name)).mtimeMs] as const)
  }
  const before = poses()
  assert.equal(before.length, 2)
  await prompt.getByRole('button', { name: 'Enrich' }).press('Enter')
  await until(async () => (await prompt.getByRole('textbox').inputValue()) !== 'A dancer')
  assert.ok(openRouter.requests.some(({ json }) => words.test(JSON.stringify(json).replaceAll('\\n', '\n'))))
  assert.deepEqual(poses(), before)

  // Another pose leaves the image the one that it was made with.
  await card.getByRole('button', { name: 'Show 3D preview' }).press('Enter')
  // One step back leads to the pose before the first pull, with the arm down, although the light
  // was changed since.
  await card.getByRole('button', { name: 'Undo' }).press('Enter')
  await untilStored((pose) => !isArmUp(pose))
  await prompt.getByRole('button', { name: 'Enrich' }).press('Enter')
  await until(() => poses().length > before.length)
  const later = new Map(poses())
  // A file that was removed has no time here and fails as well as one that was overwritten.
  for (const [name, writtenAt] of before) assert.equal(later.get(name), writtenAt)
})

test('a node may be deleted while its figure is pulled', async () => {
  // The sheet has moved to the result.
  await page.getByRole('button', { name: 'Fit to the window' }).click()
  // Waits until the stage has stopped moving after the zoom, as onStage measures its place only
  // once.
  await stage.hover()
  await page.mouse.move(...(await onStage([0.5, 0.3])))
  await page.mouse.down()
  await page.mouse.move(...(await onStage([0.6, 0.3])))
  // The key means the node only once the node has the focus.
  await page.keyboard.press('Delete')
  await card.focus()
  // The first Delete came during the pull, before the node had the focus, and must have left the
  // node there.
  assert.equal(await card.count(), 1)
  await page.keyboard.press('Delete')
  await card.waitFor({ state: 'detached' })
  // The button is released when the stage is already gone, which must not raise an error. The
  // check below covers the errors of all tests on this page.
  await page.mouse.up()
  assert.deepEqual(consoleErrors, [])
})
