/*
 * Drives the editor of a post in a real studio window and checks what ends up in storage. The
 * tests act through buttons, keys and the pointer, then read the post back over
 * `window.appBridge`, polling because storing lags behind the screen. They share the post Loaf and
 * one window, and run in order: most begin with the drawer, page or format the test before has
 * left. `closeAndReopen` swaps the window for a new one, so `studio`, `page` and `editor` are
 * reassigned there.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialLayer, SocialTemplate } from '#shared/social/social-template.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { addFinishedCharacter } from '../support/characters.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)

const { id: brandId } = createBrand({ name: 'Salt & Rye' })
updateBrand(brandId, {
  colors: [
    { hex: '#14532d', name: 'Fern', role: 'dominant' },
    { hex: '#f5f0e6', name: 'Flour', role: 'supporting' },
    { hex: '#e4572e', name: 'Crust', role: 'accent' },
  ],
})
setBrandStatus(brandId, 'done')
const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: '#e9c46a' } })
await writeGeneratedMediaFile('loaf.png', await picture.png().toBuffer())
await addFinishedCharacter('Eileen')
/**
 * The square layout is a shallow copy, so its layers have the same ids as the portrait ones, and
 * `layerOf(layout, …).id` finds a box on the canvas in either format.
 */
const layout = postLayout({ pool: ['loaf.png'] })
const { id } = insertSocialCreation(
  socialPost({
    brandId,
    name: 'Loaf',
    formats: ['portrait', 'square'],
    layouts: { portrait: layout, square: { ...layout, format: 'square' } },
  }),
)
/**
 * Has one format, which leaves others to be added in the test about a format that could not be
 * made. It is a post of its own so that Loaf keeps exactly two.
 */
const growing = insertSocialCreation(
  socialPost({
    brandId,
    name: 'Rolls',
    formats: ['portrait'],
    approved: true,
    layouts: { portrait: postLayout({ pool: ['loaf.png'] }) },
  }),
)
let studio = await open()
let { page } = studio
let editor = page.getByRole('dialog', { name: 'Loaf' })

async function openPost(): Promise<void> {
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await page.getByRole('button', { name: 'Salt & Rye' }).click()
  await page.getByRole('row').filter({ hasText: 'Loaf' }).click()
  await editor.getByRole('listitem').first().waitFor()
}

/**
 * With `runBeforeUnload` Playwright runs the unload handlers but does not wait for the page to go,
 * so `studio.ended` has to be awaited before the next window opens. Otherwise the new window could
 * start before the old one had handed over its last changes.
 */
async function closeAndReopen(): Promise<void> {
  await page.close({ runBeforeUnload: true })
  await studio.ended
  studio = await open()
  ;({ page } = studio)
  // A locator belongs to the page it was made from, so the old one would go on looking in the
  // closed window.
  editor = page.getByRole('dialog', { name: 'Loaf' })
}

/**
 * Asks over the bridge, so it needs an open window but no open drawer, and an answer that is not
 * ok fails the test with its own error. It reads Loaf and no other post.
 */
async function stored(): Promise<SocialCreation> {
  const answer = await page.evaluate((wanted) => window.appBridge.socialGetCreation(wanted), id)
  return answer.ok ? answer.creation : assert.fail(answer.error)
}

/**
 * Fetches the post afresh for each look, since a change reaches storage some time after it shows
 * on the canvas. Without a format it looks at the portrait layout, whichever format the editor
 * shows.
 */
async function storedWhen(isSo: (layout: SocialTemplate) => boolean, format = 'portrait'): Promise<void> {
  await until(async () => isSo((await stored()).layouts[format]!))
}

/**
 * Gives the layer object itself, not a copy: assigning to it changes the template, and it can be
 * compared by identity with an entry of `layers`. A type that is missing goes unnoticed here and
 * fails at the first property read.
 */
const layerOf = (template: SocialTemplate, type: SocialLayer['type']) =>
  template.layers.find((layer) => layer.type === type)!

/** The pointer goes from the middle of an element, in pixels. */
async function drag(element: Locator, x: number, y: number): Promise<void> {
  const box = (await element.boundingBox())!
  const [fromX, fromY] = [box.x + box.width / 2, box.y + box.height / 2]
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  // Four moves on the way instead of one jump, so that the page sees a pointer that travels with
  // the button down.
  await page.mouse.move(fromX + x, fromY + y, { steps: 4 })
  await page.mouse.up()
}

test('a post is changed by hand on its canvas, step by step, and each step can be taken back', async () => {
  await openPost()
  const settingsOf = editor.getByRole('button', { name: /^Settings of the layer/ })
  await settingsOf.nth(1).hover()
  const tooltip = page.getByRole('tooltip', { name: 'Settings of the layer' }).locator('..')
  await until(async () => {
    const [shown, button] = [await tooltip.boundingBox(), await settingsOf.first().boundingBox()]
    // The tooltip of the second button has to begin at or below the lower edge of the first one,
    // so that it never covers the button above.
    return shown !== null && button !== null && shown.y >= button.y + button.height
  })

  const before = (await stored()).layouts['portrait']
  const canvas = editor.getByRole('group', { name: /^Layout of the post/ })
  const box = (type: SocialLayer['type']) => canvas.locator(`[data-layer-box="${layerOf(layout, type).id}"]`)
  const { width } = (await canvas.boundingBox())!

  // Frames are kept as shares of the canvas, not in pixels, so the way is given as a share of the
  // measured width and the result does not depend on the size of the window.
  await drag(box('text'), width * 0.2, 0)
  await storedWhen((template) => layerOf(template, 'text').frame.x === 0.25)
  // Moving a text may change its place but must not give it a height: its frame has no `h` before
  // and none afterwards.
  assert.equal(layerOf((await stored()).layouts['portrait']!, 'text').frame.h, undefined)

  await box('image').dblclick({ position: { x: 20, y: 200 } })
  // The wheel acts where the pointer is, so the pointer goes over the canvas first. After the
  // double click, the wheel has to set the picture's zoom and the drag its focus, instead of
  // moving the layer.
  await canvas.hover({ position: { x: width * 0.75, y: 200 } })
  await page.mouse.wheel(0, -200)
  await drag(box('image'), 30, 0)
  await storedWhen((template) => {
    const image = layerOf(template, 'image')
    return image.type === 'image' && image.zoom !== undefined && image.focus !== undefined
  })
  // Escape goes back one level at a time: after the first press one Picture group is still there,
  // after the second there is none.
  for (const remaining of [1, 0]) {
    await page.keyboard.press('Escape')
    await until(async () => (await editor.getByRole('group', { name: 'Picture' }).count()) === remaining)
  }

  await editor.getByRole('button', { name: 'Settings of the layer: Star' }).click()
  const settings = editor.getByRole('group', { name: 'Star' })
  await settings.getByRole('combobox').first().click()
  await page.getByRole('option', { name: 'Crust' }).click()
  // Emptied, the field means opaque.
  for (const percent of ['0', '']) {
    // Going through 0 first makes the emptied field a real change. If the 0 stayed behind, the
    // fill would not be stored as plain `accent` further down.
    await settings.getByLabel('Opacity').first().fill(percent)
    await page.keyboard.press('Tab')
  }
  // An open list takes the first Escape for itself, and the settings around it must survive that.
  // The second press closes them.
  await settings.getByRole('combobox').nth(1).click()
  await page.keyboard.press('Escape')
  await settings.waitFor()
  await page.keyboard.press('Escape')
  await settings.waitFor({ state: 'detached' })

  await editor.getByRole('button', { name: /order.*: Star$/ }).press('ArrowUp')
  // Sent to whatever has the focus, not to the button. It moves the star a second time only if the
  // handle keeps the focus while its row changes place.
  await page.keyboard.press('ArrowUp')
  await editor.getByRole('button', { name: 'Show or hide: Logo' }).press('Enter')
  await storedWhen((template) => {
    const star = layerOf(template, 'shape')
    const isPainted = star.type === 'shape' && star.fill === 'accent'
    // The last layer of the list has to be the very star that was found, so both steps upwards
    // have counted.
    return isPainted && template.layers.at(-1) === star && layerOf(template, 'logo').hidden === true
  })
  assert.deepEqual(await accessibilityProblems(page), [])

  const undo = editor.getByRole('button', { name: 'Undo' })
  while (await undo.isEnabled()) await page.keyboard.press('Control+z')
  await until(async () => !(await undo.isEnabled()))
  // The undo button is disabled as soon as the steps are used up, but storage follows later, so
  // the whole layout is compared only once the logo is stored as shown again.
  await storedWhen((template) => layerOf(template, 'logo').hidden === undefined)
  // Everything is as it was before the first drag. The one thing set apart is the layout's `id`,
  // which is expected to be that of the post.
  assert.deepEqual((await stored()).layouts['portrait'], { ...before, id })
})

test('Escape gives up the way of a layer, which stays selected when the pointer is released', async () => {
  const canvas = editor.getByRole('group', { name: /^Layout of the post/ })
  const text = canvas.locator(`[data-layer-box="${layerOf(layout, 'text').id}"]`)
  const before = (await text.boundingBox())!
  await text.hover()
  await page.mouse.down()
  // Beside every other layer, where a click would select none.
  const { x, y, height } = (await canvas.boundingBox())!
  await page.mouse.move(x + 5, y + height - 5, { steps: 4 })
  // Makes sure that the layer did follow the pointer; otherwise the equal boxes further down would
  // prove nothing.
  assert.notDeepEqual(await text.boundingBox(), before)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  assert.deepEqual(await text.boundingBox(), before)
  // Handles stand for a selected layer. Had the release counted as a click on this empty corner,
  // they would be gone. The next Escape, with no drag under way, gives up the selection itself.
  await canvas.locator('[data-handle]').first().waitFor()
  await page.keyboard.press('Escape')
  await canvas.locator('[data-handle]').first().waitFor({ state: 'detached' })
})

test('passing through the settings of a layer changes nothing, and keys go on where the pointer has left off', async () => {
  // Uneven values such as 37, 0.12 and `accent/33`, so that a settings field that rounds or
  // rewrites what it shows would leave a trace in the stored gradient.
  const gradient = {
    type: 'linear',
    angle: 37,
    stops: [
      { color: 'accent/33', offset: 0.12 },
      { color: 'ink', offset: 1 },
    ],
  }
  const painted = (await stored()).layouts['portrait']!
  // Changes `painted` in place, because `layerOf` returns the layer of that very template. The
  // result is saved over the bridge, past the settings fields that are to be tested.
  Object.assign(layerOf(painted, 'shape'), { gradient })
  const request = { id, format: 'portrait', layout: painted }
  await page.evaluate((changes) => window.appBridge.socialSaveLayout(changes), request)

  const canvas = editor.getByRole('group', { name: /^Layout of the post/ })
  const { width, height } = (await canvas.boundingBox())!
  await canvas.click({ position: { x: width * 0.8, y: height * 0.8 } })
  await editor.getByRole('group', { name: 'Picture' }).waitFor()
  // The star lies over the selected picture.
  await canvas.click({ position: { x: width * 0.55, y: height * 0.2 } })
  const numbers = editor.getByRole('group', { name: 'Star' }).getByRole('spinbutton')
  // `all()` takes the fields that exist at that moment and does not wait, so the fourth one has to
  // be there first.
  await numbers.nth(3).waitFor()
  // Enters and leaves each number field without typing. Leaving a field is what makes its number
  // count, so this is where an untouched value could be written back changed.
  for (const number of await numbers.all()) await number.press('Tab')
  await drag(canvas.locator('[data-handle="se"]'), 60, 60)
  // The keyboard was last used inside the settings. After the drag at the handle, the arrow has to
  // move the layer, which shows in the stored `frame.x`.
  await page.keyboard.press('ArrowRight')
  await storedWhen((template) => layerOf(template, 'shape').frame.x === 0.45)
  // Compares the gradient alone, since the frame was changed on purpose.
  assert.partialDeepStrictEqual(layerOf((await stored()).layouts['portrait']!, 'shape'), { gradient })

  await editor.getByRole('group', { name: 'Star' }).getByRole('combobox').first().click()
  await page.getByRole('option', { name: 'Crust' }).click()
  const fillIs = (fill: string) => (template: SocialTemplate) => {
    const star = layerOf(template, 'shape')
    return star.type === 'shape' && star.fill === fill
  }
  await storedWhen(fillIs('accent'))
  // Pressed right after a choice from a list, without a click elsewhere: the key has to reach the
  // editor from there and bring the fill back from `accent` to `ink`.
  await page.keyboard.press('Control+z')
  await storedWhen(fillIs('ink'))
  await page.keyboard.press('Escape')
  // Matches only when the canvas itself has the focus, so Escape must hand the focus back instead
  // of dropping it with the closed settings.
  await canvas.and(page.locator(':focus')).waitFor()
})

test('an uploaded picture gets to its layer, also when another format is shown by then', async () => {
  const fileOf = (template: SocialTemplate) => {
    const image = layerOf(template, 'image')
    return image.type === 'image' ? image.fileName : undefined
  }
  await editor.getByRole('button', { name: 'Settings of the layer: Picture' }).click()
  await editor.getByRole('button', { name: /^Pick an image/ }).click()
  const photo = sharp({ create: { width: 2600, height: 2600, channels: 3, background: '#b98' } })
  // In one go: however quick the computer is, the file can't have been taken in before the other format shows.
  const file = (await photo.png().toBuffer()).toString('base64')
  await page
    .locator('input[type=file]')
    .last()
    .evaluate((field: HTMLInputElement, base64) => {
      // A `FileList` can't be constructed by a script, so a `DataTransfer` supplies one. Setting
      // `files` fires no event either, which is why `change` is dispatched by hand and has to
      // bubble.
      const files = new DataTransfer()
      files.items.add(new File([Uint8Array.fromBase64(base64)], 'oven.png', { type: 'image/png' }))
      field.files = files.files
      field.dispatchEvent(new Event('change', { bubbles: true }))
      document.querySelector<HTMLElement>('[aria-label="Next format"]')?.click()
    }, file)
  // Looks at the portrait layout while the square one is on screen: the picture belongs to the
  // layer it was picked for, not to the format shown when it arrives.
  await storedWhen((template) => fileOf(template) !== undefined)
  assert.equal(fileOf((await stored()).layouts['square']!), undefined)

  await editor.getByRole('button', { name: 'Previous format' }).click()
  await editor.getByRole('button', { name: 'Undo' }).click()
  await storedWhen((template) => fileOf(template) === undefined)
})

test('no key takes back a change behind an open list', async () => {
  const star = editor.getByRole('button', { name: 'Show or hide: Star' })
  const undo = editor.getByRole('button', { name: 'Undo' })
  await star.click()
  await storedWhen((template) => layerOf(template, 'shape').hidden === true)
  const lists = [
    async () => editor.getByRole('button', { name: 'Add formats' }).click(),
    async () => {
      await editor.getByRole('button', { name: 'Settings of the layer: Star' }).click()
      await editor.getByRole('group', { name: 'Star' }).getByRole('combobox').first().click()
    },
  ]
  for (const openList of lists) {
    await openList()
    // Covers both kinds of list: the options of a settings field and the checkboxes for formats.
    await page.locator('[role=listbox], [role=dialog] [role=checkbox]').first().waitFor()
    await page.keyboard.press('Control+z')
    // That nothing happens can't be polled for, so a wrong undo gets time to reach storage before
    // the look at it.
    await page.waitForTimeout(800)
    assert.equal(layerOf((await stored()).layouts['portrait']!, 'shape').hidden, true)
    await page.keyboard.press('Escape')
  }
  // The second list was opened from the star's settings, so one more Escape is needed to leave
  // those. The same key then does take the change back, which shows that there was a step to undo
  // all along.
  await page.keyboard.press('Escape')
  await undo.waitFor()
  await page.keyboard.press('Control+z')
  await storedWhen((template) => layerOf(template, 'shape').hidden === undefined)
})

test('what was changed last is stored for its own format, also when the window closes at once', async () => {
  await editor.getByRole('button', { name: 'Show or hide: Star' }).click()
  // Follows at once, while the change may still be on its way. It has to be stored under portrait,
  // the format it was made in, and leave square alone.
  await editor.getByRole('button', { name: 'Next format' }).click()
  await storedWhen((template) => layerOf(template, 'shape').hidden === true)
  assert.equal(layerOf((await stored()).layouts['square']!, 'shape').hidden, undefined)

  await editor.getByRole('button', { name: 'Show or hide: Logo' }).click()
  // No wait between the click and the closing: the unload has to bring the change to safety.
  // Square is on screen here, hence the format given to the check.
  await closeAndReopen()
  await storedWhen((template) => layerOf(template, 'logo').hidden === true, 'square')
})

test('a change that a model holds back is stored at the next start, when the window closes meanwhile', async () => {
  await openPost()
  const finish = services.openRouter.hold(CHAT_ROUTE)
  // Both steps run in one call inside the page, so the order to the model starts before the
  // click's change can have been stored. The change then has to wait for a model that is on hold.
  await page.evaluate(async (post) => {
    document.querySelector<HTMLElement>('[aria-label="Show or hide: Picture"]')?.click()
    await window.appBridge.socialRefine({ id: post, format: 'portrait', instruction: 'Warmer' })
  }, id)
  await closeAndReopen()
  finish()
  // Still the old state after the restart. The change is stored once the page with the posts is
  // opened, and without opening the post itself.
  assert.equal(layerOf((await stored()).layouts['portrait']!, 'image').hidden, undefined)
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await storedWhen((template) => layerOf(template, 'image').hidden === true)
})

test('a format that could not be made is tried again with one click, from the format that is shown', async () => {
  await page.getByRole('button', { name: 'Salt & Rye' }).click()
  await page.getByRole('row').filter({ hasText: 'Rolls' }).click()
  const drawer = page.getByRole('dialog', { name: 'Rolls' })
  // Makes the model refuse so that the new format fails, until `null` ends it before the second
  // try.
  services.openRouter.setBadDay('busy')
  await drawer.getByRole('button', { name: 'Add formats' }).click()
  await page.getByRole('checkbox', { name: /1:1/ }).first().click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await drawer.getByText('too busy or down').waitFor()
  services.openRouter.setBadDay(null)
  await drawer.getByRole('button', { name: 'Try again' }).click()
  await until(async () => {
    const answer = await page.evaluate((post) => window.appBridge.socialGetCreation(post), growing.id)
    const { run, formats, layouts } = answer.ok ? answer.creation : assert.fail(answer.error)
    // `every` alone would hold with the portrait layout that was there from the start, so a second
    // format is asked for as well, and no run may be under way.
    return run === null && formats.length > 1 && formats.every((format) => layouts[format])
  })
})

test('what was begun for posts is there again after the next start, with its mentions and pictures', async () => {
  // Any dialog, whatever its name: first the drawer of Rolls that the test before left open, later
  // the one for a new post.
  const drawer = page.getByRole('dialog')
  await drawer.getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('row').filter({ hasText: 'Loaf' }).click()
  await editor.getByRole('textbox', { name: 'Refine with AI' }).fill('A bigger headline')
  await editor.getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('button', { name: 'New post' }).click()
  await drawer.getByRole('switch', { name: 'Use existing images' }).click()
  await drawer.getByRole('button', { name: 'Choose images' }).click()
  await page.getByRole('button', { name: 'Select loaf.png' }).click()
  await page.keyboard.press('Escape')
  await drawer.getByRole('textbox').first().fill('Bread for @character-Eileen')
  await drawer.getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('tab', { name: 'Formats' }).click()
  await page.getByLabel('Name', { exact: true }).fill('Poster')
  // A number counts once its field is left: this one never is.
  await page.getByLabel('Width in px').fill('900')
  // Nothing was sent or created by now: the wish for Loaf, the brief with its picture and the
  // half-filled format exist only as input, and have to outlive the window.
  await closeAndReopen()

  await openPost()
  assert.equal(
    await editor.getByRole('textbox', { name: 'Refine with AI' }).inputValue(),
    'A bigger headline',
  )
  await editor.getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('button', { name: 'New post' }).click()
  const begun = page.getByRole('dialog', { name: 'New post' })
  // As one piece: its character is chosen.
  await begun.locator('span').getByText('@character-Eileen', { exact: true }).waitFor()
  await begun.getByText('1/9').waitFor()
  await begun.getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('tab', { name: 'Formats' }).click()
  const fields = ['Name', 'Width in px'].map((name) => page.getByLabel(name, { exact: true }).inputValue())
  assert.deepEqual(await Promise.all(fields), ['Poster', '900'])
})
