/*
 * Drives the canvas in one window through its main uses: the first visit, runs on several models,
 * placing, copying and removing nodes, undo, and work by keyboard alone. The tests share one page
 * and one image service, and the size of the window and the list of orders carry over between
 * them. They therefore count orders from a remembered length, and hold back answers to act while a
 * run is under way. Two functions that run inside the page measure whether nodes overlap or
 * buttons are covered. The last test needs the canvas that the one before it leaves open.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setSetting } from '#main/core/database/settings.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const MODELS = ['google/gemini-3.1-flash-image', 'openai/gpt-image-2', 'bytedance/seedream-5']
/**
 * Runs per model. With three models this makes the 12 that the button and the question in the test
 * name, so a change here has to be made there too.
 */
const RUNS = 4

const { services, open, close } = await prepareStudio()
after(close)
await fillSampleLibrary(6)
// Set before the window opens, so that the page starts out as for someone who hasn't seen the
// tour.
setSetting('tutorial.orchestration.complete', '0')
const { page, consoleErrors } = await open()
await page.setViewportSize({ width: 1920, height: 1000 })

/**
 * Matches finished pictures, as far as they are drawn. A bare waitFor() on it also demands that
 * there is just one, while nth(11) waits for the twelfth.
 */
const pictures = () => page.getByRole('button', { name: 'Open details' })
const nodes = (type: string) => page.locator(`.vue-flow__node-${type}`)
/**
 * The type is asserted and not checked. The list goes back to the start of the file.
 */
const orders = () =>
  services.openRouter
    .requestsTo(IMAGES_ROUTE)
    .map(({ json }) => json as { model: string; input_references?: unknown[] })

test('who comes for the first time is shown around, and soon has a picture', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  const tour = page.getByRole('dialog', { name: 'Tutorial' })
  await tour.getByRole('button', { name: 'Start tour' }).click()
  await tour.getByText('attach nodes to it').waitFor()
  // Leaving the tour brings up the news by itself. The second Escape has to wait for that dialog,
  // or it would be spent before there is anything to close.
  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: "What's new" }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByPlaceholder('Describe the image').fill('A small green teapot')
  await page.getByRole('button', { name: 'Run this' }).click()
  await pictures().waitFor()

  await page.getByLabel('Title').fill('Teapots')
  await page.getByRole('link', { name: 'Back to list' }).click()
  const row = page.getByRole('row', { name: 'Teapots' })
  // The picture in the row shows that the result has reached the stored canvas and not just the
  // open page.
  await row.locator('img').waitFor()
  // The smaller window stays for the tests that follow, until one sets its own size.
  await page.setViewportSize({ width: 1440, height: 900 })
})

test('a prompt on three models asks before it spends, and goes on while nobody looks', async () => {
  // The function runs in the page and can't see variables of this file, so the canvas is handed
  // over as an argument and the address comes back as text.
  const address = await page.evaluate(async (document) => {
    const answer = await window.appBridge.createOrchestration(document)
    return `#/orchestrate/${(answer as { orchestration: { id: number } }).orchestration.id}`
  }, threeModels())
  const openCanvas = () => page.evaluate((path) => (location.hash = path), address)
  await openCanvas()
  await page.getByRole('button', { name: 'Run this (12)' }).click()
  const confirm = page
    .getByRole('dialog', { name: 'Run 12 generations?' })
    .getByRole('button', { name: 'Run' })
  await confirm.waitFor()

  const earlier = orders().length
  // Held before the run is confirmed, so that no picture can be finished until the canvas has been
  // left.
  const finish = services.openRouter.hold(IMAGES_ROUTE)
  await confirm.click()
  await nodes('output').first().waitFor()
  await page.getByRole('link', { name: 'Styles' }).click()
  // Proof that the canvas is really gone from the page before the answers are let through.
  await nodes('prompt').waitFor({ state: 'detached' })
  finish()
  await openCanvas()
  // Twelve pictures on return: the run went on without its canvas being shown.
  await pictures().nth(11).waitFor()

  const models = orders()
    .slice(earlier)
    .map(({ model }) => model)
  const wanted = MODELS.flatMap((model) => Array.from({ length: RUNS }, () => model))
  // Sorted on both sides, since requests that run side by side may arrive in any order. What
  // counts is four for each of the three models.
  assert.deepEqual(models.toSorted(), wanted.toSorted())
  assert.deepEqual(await page.evaluate(nodesOverOthers), [])
})

test('a run that waited for a picture asks on its own canvas, whatever page is open by then', async () => {
  // Has to come before the batch below is started, whose picture must still be on its way when the
  // prompt is run.
  const finish = services.openRouter.hold(IMAGES_ROUTE)
  const id = await page.evaluate(async (document) => {
    const { appBridge } = window
    const request = { prompt: 'A pond', modelId: document.model, aspectRatio: '1:1', count: 1 }
    const started = await appBridge.startGenerationBatch({ ...request, outputFormat: 'jpg' })
    // Makes the empty output node wait for the job that was just started, by giving it the id of
    // that job as its image.
    const coming = { status: 'processing', imageId: started.ok ? started.jobIds[0] : null }
    const parts = document.nodes.map((node) =>
      node.type === 'output' ? { ...node, data: { ...request, ...coming } } : node,
    )
    const answer = await appBridge.createOrchestration({ ...document, nodes: parts })
    return answer.ok ? answer.orchestration.id : 0
  }, twoPonds())
  const openCanvas = () => page.evaluate((path) => (location.hash = path), `#/orchestrate/${id}`)
  await openCanvas()
  // One of the two pictures is still missing, so the run can't ask or order yet.
  await page.getByRole('button', { name: 'Run this' }).click()
  await page.getByRole('link', { name: 'Styles' }).click()
  await nodes('prompt').waitFor({ state: 'detached' })
  // Taken before the held picture is released. The count has to stay the same until the question
  // is answered.
  const earlier = orders().length
  finish()
  // Reads the stored canvas, as its nodes are not on the open page.
  await until(async () => {
    const stored = await page.evaluate((canvasId) => window.appBridge.getOrchestration(canvasId), id)
    return JSON.stringify(stored).includes('"status":"completed"')
  })
  // The run could go on by now, but its question must not turn up on the page of styles.
  assert.equal(await page.getByRole('dialog').count(), 0)
  const question = page.getByRole('dialog', { name: 'Run 2 generations?' })
  await openCanvas()
  await question.waitFor()
  // Going away answers nothing: the question closes with its canvas, is there again on return, and
  // no order has been sent in between.
  await page.goBack()
  await question.waitFor({ state: 'detached' })
  await openCanvas()
  assert.equal(orders().length, earlier)
  await question.getByRole('button', { name: 'Run' }).click()
  // Two orders, one for each picture that the splitter hands on.
  await until(() => orders().length === earlier + 2)
})

test('what the palette adds lies on nothing else, and is seen', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  await nodes('prompt').waitFor()
  // The same kind several times over, so that the places nearby fill up and a free one has to be
  // found further off.
  for (const name of ['Image', 'Prompt', 'Prompt', 'Prompt', 'Prompt']) {
    await page.getByRole('button', { name, exact: true }).first().click()
    const sheet = await page.locator('.vue-flow').boundingBox()
    await until(async () => {
      const added = await page.locator('.vue-flow__node.selected').boundingBox()
      // A missing box means that the node isn't drawn yet, so it is asked for again.
      if (!sheet || !added) return false
      // Compares top and bottom alone: a node from 100 to 400 on a sheet from 60 to 900 passes.
      // Its left and right edges are not looked at.
      return added.y >= sheet.y && added.y + added.height <= sheet.y + sheet.height
    })
    assert.deepEqual(await page.evaluate(nodesOverOthers), [])
  }
})

test('tips make way for a result that comes under them', async () => {
  await page.setViewportSize({ width: 1920, height: 1000 })
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  await page.getByPlaceholder('Describe the image').fill('A kite')
  await page.getByRole('button', { name: "What's new" }).click()
  const tips = page.getByRole('dialog', { name: "What's new" })
  await tips.waitFor()
  await page.getByRole('button', { name: 'Run this' }).click()
  await tips.waitFor({ state: 'detached' })
  // One picture and no more, since the wait fails on a second match.
  await pictures().waitFor()

  await page.getByRole('button', { name: "What's new" }).click()
  // The double click has to add a single node, because the wait that follows doesn't accept two.
  await tips.getByRole('button', { name: 'Try it' }).dblclick()
  await nodes('function').waitFor()
  await page.setViewportSize({ width: 1440, height: 900 })
})

/** The sheet moves for a moment. */
const FIT_MS = 400

test('a card that is larger than the picture before it covers nothing, and neither does a second paste', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  await nodes('prompt').hover()
  await page.getByRole('button', { name: 'References', exact: true }).click()
  await page.getByRole('button', { name: 'Character', exact: true }).click()
  await nodes('function').getByText('Pick a character').waitFor()
  // Moves the focus out of the new card, so that the keys that follow mean the nodes of the
  // canvas.
  await nodes('prompt').getByText('Prompt', { exact: true }).click()
  // Prompt, settings and character are three nodes. Pasted twice they become 3 + 3 + 3, the nine
  // that are awaited below.
  for (const keys of ['Control+a', 'Control+c', 'Control+v', 'Control+v']) await page.keyboard.press(keys)
  // Only what is in sight is drawn, and what is pasted may come after the first look.
  await until(async () => {
    await page.getByRole('button', { name: 'Fit to the window' }).click()
    return (await page.locator('.vue-flow__node').count()) === 9
  }, FIT_MS)
  // Asked repeatedly, as cards may still be moving apart when the ninth is drawn.
  await until(async () => (await page.evaluate(nodesOverOthers)).length === 0)
})

test('what is opened in a card may lie over the next one, but only until its user goes on elsewhere', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  await nodes('prompt').hover()
  await page.getByRole('button', { name: 'References', exact: true }).click()
  await nodes('image').waitFor()
  const advanced = page.getByRole('button', { name: 'Show advanced settings' })
  await advanced.click()
  // In front, so that it can be used.
  await nodes('promptSettings').getByText('Think the scene through').click()
  // Exactly one pair overlaps: the opened settings and the card they lie over. More would mean
  // that something else was covered too.
  assert.equal((await page.evaluate(nodesOverOthers)).length, 1)
  // Going on in another card closes the settings, and the button that opens them is back.
  await nodes('prompt').getByText('Prompt', { exact: true }).click()
  await advanced.waitFor()
  await until(async () => (await page.evaluate(nodesOverOthers)).length === 0)
})

test('a double click on “Duplicate” makes one copy', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  await nodes('prompt').hover()
  await nodes('prompt').getByRole('button', { name: 'Duplicate' }).dblclick()
  await nodes('prompt').nth(1).waitFor()
  // The second node alone would not rule out a third, so they are counted as well.
  assert.equal(await nodes('prompt').count(), 2)
})

test('keys remove a node only when it has the focus itself, and take back nothing that was typed elsewhere', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  const prompt = page.getByPlaceholder('Describe the image')
  await prompt.pressSequentially('A boat')
  // Keeps the enriching going while the keys are pressed. The focus is then outside the text,
  // where none of them may change it or remove its node.
  const answer = services.openRouter.hold('POST /api/v1/chat/completions')
  await page.getByRole('button', { name: 'Enrich' }).click()
  await page.getByRole('button', { name: 'Enriching' }).waitFor()
  for (const key of ['Backspace', 'Delete', 'x', 'Control+z']) await page.keyboard.press(key)
  assert.equal(await prompt.inputValue(), 'A boat')
  answer()
  await page.getByRole('button', { name: 'Enrich', exact: true }).waitFor()
  const enriched = await prompt.inputValue()
  assert.match(enriched, /^A boat./)

  // Between the controls of a node.
  await page
    .getByText('Aspect ratio')
    .or(page.getByText('Aspect', { exact: true }))
    .first()
    .click()
  // The click landed on a label inside the node, which doesn't give the node itself the focus, so
  // it has to survive this.
  await page.keyboard.press('Backspace')
  assert.equal(await nodes('promptSettings').count(), 1)
  // A click on the title does focus the node, and now the same key removes it.
  await nodes('promptSettings').getByText('Prompt settings').click()
  await page.keyboard.press('Backspace')
  await nodes('promptSettings').waitFor({ state: 'detached' })
  await page.keyboard.press('Control+z')
  // Undo takes back the removal and leaves the enriched text alone.
  assert.equal(await prompt.inputValue(), enriched)
})

test('what a wrong key or a dustbin has removed comes back, one after the other, with what was made meanwhile', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).click()
  const prompt = page.getByPlaceholder('Describe the image')
  await prompt.click()
  await page.keyboard.type('A boat')
  // Puts the pointer on an empty corner, so that the wheel moves the sheet and doesn't act inside
  // a card.
  await page.locator('.vue-flow').hover({ position: { x: 20, y: 20 } })
  // Out of sight, while the settings beside it are still seen, and back.
  await page.mouse.wheel(-900, 0)
  await prompt.waitFor({ state: 'detached' })
  await page.mouse.wheel(900, 0)
  await prompt.waitFor()
  // The text had the focus until its node went out of sight. Now that it is drawn again, the key
  // may remove neither the node nor a letter, which the comparison with 'A boat' shows later.
  await page.keyboard.press('Backspace')

  const earlier = orders().length
  const finish = services.openRouter.hold(IMAGES_ROUTE)
  await page.getByRole('button', { name: 'Run this' }).click()
  // The order has to be out before anything is removed, since the test is about a result that
  // arrives for a node that is gone.
  await until(() => orders().length === earlier + 1)
  // They mean the button.
  for (const key of ['Control+a', 'Delete']) await page.keyboard.press(key)
  const all = page.locator('.vue-flow__node')
  // Prompt, settings and the output that is waiting for its picture.
  assert.equal(await all.count(), 3)
  const undo = page.getByRole('button', { name: 'Undo' })
  // The buttons of a node are reached by pointing at it first.
  await nodes('promptSettings').hover()
  await nodes('promptSettings').getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Node removed', { exact: true }).waitFor()
  // With the focus on the sheet itself, the same keys that did nothing on the button now remove
  // both remaining nodes.
  await page.locator('.vue-flow').focus()
  for (const key of ['Control+a', 'Delete']) await page.keyboard.press(key)
  await page.getByText('2 nodes removed', { exact: true }).waitFor()
  // The notices about removed nodes must not lie over any button.
  assert.deepEqual(await page.evaluate(coveredButtons), [])
  // The picture arrives while its node is removed, and has to be in it once the node is back.
  finish()

  // The double click counts as one step: prompt and output return, which makes two nodes, while
  // the settings removed earlier stay away until undo is asked for again.
  await undo.dblclick()
  await pictures().waitFor()
  await undo.waitFor({ state: 'detached' })
  assert.deepEqual([await prompt.inputValue(), await all.count()], ['A boat', 2])
  await page.keyboard.press('Control+z')
  await nodes('promptSettings').waitFor()
  // One line from the settings to the prompt and one from the prompt to its output.
  assert.equal(await page.locator('.vue-flow__edge').count(), 2)
  // Bringing the nodes back has ordered nothing a second time.
  assert.equal(orders().length, earlier + 1)
})

test('the keyboard alone adds a reference from its port, fills it, and runs the prompt', async () => {
  await page.getByRole('link', { name: 'Orchestrate' }).click()
  await page.getByRole('button', { name: 'New orchestration' }).press('Enter')
  await page.locator('.vue-flow:focus').waitFor()
  /** As people do it: on and on until the wanted thing has the focus. */
  const tabTo = async (name: RegExp) => {
    for (let step = 0; step < 60; step += 1) {
      await page.keyboard.press('Tab')
      const focused = await page.evaluate(() => {
        const element = document.activeElement
        return element?.getAttribute('aria-label') ?? element?.textContent.trim() ?? ''
      })
      if (name.test(focused)) return
    }
    assert.fail(`Tab never reaches ${name}.`)
  }

  await tabTo(/^References/)
  await page.keyboard.press('Enter')
  // The new node has the focus, and is selected now.
  await nodes('image').and(page.locator(':focus')).press('Enter')
  await tabTo(/^Gallery/)
  await page.keyboard.press('Enter')
  await tabTo(/^Select gen-/)
  await page.keyboard.press('Enter')
  // It means nothing to the node behind the dialog.
  await page.keyboard.press('Delete')
  await tabTo(/^Select$/)
  await page.keyboard.press('Enter')
  await pictures().waitFor()
  await tabTo(/^Describe the image/)
  await page.keyboard.type('A boat like this one')
  await tabTo(/^Run this/)
  await page.keyboard.press('Enter')
  // The chosen reference is the first picture and the result the second.
  await pictures().nth(1).waitFor()
  assert.equal(orders().at(-1)?.input_references?.length, 1)

  await tabTo(/^Line from/)
  await page.keyboard.press('Delete')
  // There were three lines, from the image, from the settings and to the output. The one that was
  // reached by Tab is gone.
  assert.equal(await page.locator('.vue-flow__edge').count(), 2)
  // The prompt has lost its settings, which can be added again. What begins there can't.
  await page.getByRole('button', { name: 'Settings', exact: true }).waitFor()
  assert.equal(await page.getByRole('button', { name: 'Chain', exact: true }).count(), 0)
})

test('everything on a canvas has a name and can be read, in both languages and themes', async () => {
  for (const language of ['en', 'pl']) {
    // The language is read from a cookie, so it takes a reload to change it. The address keeps the
    // same canvas open.
    await page.evaluate((code) => (document.cookie = `vellumtide_locale=${code}; path=/`), language)
    await page.reload()
    await pictures()
      .or(page.getByRole('button', { name: 'Otwórz szczegóły' }))
      .nth(1)
      .waitFor()
    // English is checked in light and Polish in dark, which covers both languages and both themes
    // in two rounds.
    await page.evaluate((dark) => document.documentElement.classList.toggle('dark', dark), language === 'pl')
    // The language is the message of the failure, to tell which round it was.
    assert.deepEqual(await accessibilityProblems(page), [], language)
  }
  assert.deepEqual(consoleErrors, [])
})

/** A prompt whose splitter hands it the settings of each model. */
function threeModels() {
  const settings = MODELS.map((model, index) => ({
    id: model,
    type: 'promptSettings',
    position: { x: 0, y: 260 * index },
    data: { model, numberOfRuns: RUNS },
  }))
  const splitter = { id: 'splitter', type: 'splitter', position: { x: 330, y: 300 }, data: {} }
  const prompt = {
    id: 'prompt',
    type: 'prompt',
    position: { x: 540, y: 200 },
    data: { prompt: 'A red boat' },
  }
  const line = (source: string, sourceHandle: string, target: string, targetHandle: string) => {
    return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
  }
  return {
    nodes: [...settings, splitter, prompt],
    edges: [
      ...MODELS.map((model) => line(model, 'settings-out', 'splitter', 'split-in')),
      line('splitter', 'split-out', 'prompt', 'settings-in'),
    ],
  }
}

/** A prompt makes an image of each picture that a splitter hands it: one is there, one is still being made. */
function twoPonds() {
  const [model = ''] = MODELS
  const pond = { id: 'pond', type: 'image', position: { x: 0, y: 0 }, data: { fileNames: ['gen-1.jpg'] } }
  const line = (source: string, sourceHandle: string, target: string, targetHandle: string) => {
    return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
  }
  return {
    model,
    globals: { model },
    nodes: [
      pond,
      { id: 'coming', type: 'output', position: { x: 0, y: 400 }, data: {} },
      { id: 'fan', type: 'splitter', position: { x: 400, y: 300 }, data: {} },
      { id: 'prompt', type: 'prompt', position: { x: 620, y: 200 }, data: { prompt: 'In snow' } },
    ],
    edges: [
      line('pond', 'image-out', 'fan', 'split-in'),
      line('coming', 'image-out', 'fan', 'split-in'),
      line('fan', 'split-out', 'prompt', 'image-in'),
    ],
  }
}

/** Runs in the page. */
function coveredButtons(): string[] {
  const buttons = [...document.querySelectorAll('main button')].filter((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    const hit = document.elementFromPoint(x + width / 2, y + height / 2)
    return width > 0 && !button.contains(hit)
  })
  return buttons.map((button) => button.textContent.trim() || (button.getAttribute('aria-label') ?? ''))
}

/**
 * Sent to the page as source text, so it must not use anything declared outside it. Nodes that are
 * out of view aren't drawn and are missed, which is why tests fit the canvas to the window first
 * where that matters.
 */
function nodesOverOthers(): string[] {
  const boxes = [...document.querySelectorAll('.vue-flow__node')].map((node) => ({
    id: node.getAttribute('data-id') ?? '',
    box: node.getBoundingClientRect(),
  }))
  // Compares a node with those after it, so a pair is named once. Touching is no overlap: a box
  // that ends at 300 and one that begins at 300 are beside each other.
  return boxes.flatMap(({ id, box }, index) =>
    boxes
      .slice(index + 1)
      .filter(({ box: other }) => {
        const isBeside = box.right <= other.left || other.right <= box.left
        return !isBeside && box.bottom > other.top && other.bottom > box.top
      })
      .map((other) => `${id} / ${other.id}`),
  )
}
