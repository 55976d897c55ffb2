/*
 * Fills text fields across the studio without sending them, ends the studio, opens it again on the
 * same data and expects each text back. `FIELDS` holds the way to each field and `WAYS_OUT` the
 * ways to end; each way out becomes one test. The stores write the brands, post, character and
 * canvas in this process before the first window opens. The tests share `studio`, which is
 * replaced at each restart.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { createOrchestration } from '#main/canvas/orchestrations.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { moodImage } from '../support/brands.ts'
import { addFinishedCharacter } from '../support/characters.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { storedCanvas } from '../support/stored-canvas.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

/** Whoever types on loses no more to a power cut. */
const SAVED_AFTER_MS = 3500

/**
 * The stores below work on this studio's data only until `open` closes the database in this
 * process, so whatever they write has to come before it.
 */
const { open, close } = await prepareStudio()
after(close)
const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: '#e9c46a' } })
await writeGeneratedMediaFile('loaf.png', await picture.png().toBuffer())
const { id: brandId } = createBrand({ name: 'Salt', logoFileName: 'loaf.png' })
updateBrand(brandId, {
  colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
  moodImages: [moodImage('loaf')],
})
setBrandStatus(brandId, 'done')
/**
 * This brand is not set to done, and its page is where the brief is filled in.
 */
const { id: beginning } = createBrand({ name: 'Pepper' })
insertSocialCreation(
  socialPost({ brandId, name: 'Loaf', layouts: { portrait: postLayout({ pool: ['loaf.png'] }) } }),
)
await addFinishedCharacter('Eileen')
const canvas = createOrchestration(storedCanvas({ prompt: ['prompt', {}] }))
let studio = await open()
// Asked of the running studio, since this process has closed its database by now.
await studio.page.evaluate((id) => window.appBridge.suggestBrandPatterns(id), brandId)

/**
 * These are functions because a locator belongs to its page: after a restart, one made earlier
 * would still point at the window that ended.
 */
const drawer = () => studio.page.getByRole('dialog')
const button = (name: string | RegExp, exact = true) => studio.page.getByRole('button', { name, exact })
const words = (name: string) => studio.page.getByRole('textbox', { name })
/**
 * Changing the hash moves within the loaded page instead of loading it anew. `void` keeps the
 * assigned string from being the answer.
 */
const goTo = (path: string) => studio.page.evaluate((to) => void (location.hash = to), `#${path}`)

/** Who has been there finds the field at once. */
async function passStart(start: Locator, field: Locator): Promise<void> {
  // Waits for whichever of the two comes up. `first` is needed because both may be there, and a
  // locator that matches two elements makes the wait fail.
  await start.or(field).first().waitFor()
  if (!(await field.isVisible())) await start.click()
}

async function openPhoto(): Promise<void> {
  await goTo('/edit?file=loaf.png')
  await studio.page.getByRole('img', { name: 'Photo editor' }).waitFor()
}

/** Out of the field, out of the drawer around it, and to another page. */
async function leaveField(): Promise<void> {
  await studio.page.keyboard.press('Escape')
  await studio.page.keyboard.press('Escape')
  await goTo('/library')
  await studio.page.getByRole('heading', { name: 'Library' }).waitFor()
  // A drawer that is still closing would be matched by `drawer()` on the way to the next field.
  await until(async () => (await drawer().count()) === 0)
}

/** The way to each field that takes words, from any page. */
const FIELDS: Record<string, () => Promise<Locator>> = {
  'the prompt of the start page': async () => {
    // Ways must work twice in a row, with the field empty and with text kept in it, and must start
    // from wherever `leaveField` ends.
    await goTo('/')
    return studio.page.getByPlaceholder('What do you want to create?')
  },
  'a new character': async () => {
    await goTo('/characters')
    await button('New character').first().click()
    await passStart(button("Let's start"), words('Name'))
    return words('Name')
  },
  'a change of a character': async () => {
    await goTo('/characters')
    await button('Eileen').click()
    const wish = words('What should change?')
    await passStart(button('Edit'), wish)
    return wish
  },
  'a new style': async () => {
    await goTo('/styles')
    await button('New style').first().click()
    const field = words('What do you care about most?')
    await passStart(button("Let's start"), field)
    return field
  },
  'a new recipe': async () => {
    await goTo('/orchestrate?tab=recipes')
    await button('New recipe').first().click()
    // `exact` keeps out other labels that merely contain the word.
    return drawer().getByLabel('Prompt', { exact: true })
  },
  'a prompt on a canvas': async () => {
    await goTo(`/orchestrate/${canvas.id}`)
    return studio.page.getByPlaceholder('Describe the image')
  },
  'a brand’s brief': async () => {
    await goTo(`/brands/${beginning}`)
    await passStart(button('Start'), words('Avoid'))
    return words('Avoid')
  },
  'a new brand': async () => {
    await goTo('/brands/new')
    await passStart(button('Start'), words('Industry'))
    return words('Industry')
  },
  'a wish for a brand': async () => {
    await goTo(`/brands/${brandId}`)
    await button('Refine with AI').click()
    return drawer().getByRole('textbox').first()
  },
  'a new pattern': async () => {
    await goTo(`/brands/${brandId}`)
    await button('Brand pattern').first().click()
    await button('Design it yourself').click()
    return drawer().getByRole('textbox', { name: 'Name', exact: true })
  },
  'a new post': async () => {
    await goTo('/social')
    await button('Salt').click()
    await button('New post').click()
    return drawer().getByRole('textbox').first()
  },
  'a change of a post': async () => {
    await goTo('/social')
    await button('Salt').click()
    await studio.page.getByRole('row').filter({ hasText: 'Loaf' }).click()
    return words('Refine with AI')
  },
  'a format': async () => {
    await goTo('/social')
    await studio.page.getByRole('tab', { name: 'Formats' }).click()
    return words('Name')
  },
  'a new folder': async () => {
    await goTo('/social')
    // The way before this one chose the Formats tab, so this one names its tab.
    await studio.page.getByRole('tab', { name: 'Posts' }).click()
    await button('Salt').click()
    await button('New folder').click()
    return words('Name')
  },
  'a picture for a brand': async () => {
    await goTo(`/brands/${brandId}`)
    await button('Create image').click()
    return drawer().getByRole('textbox').first()
  },
  'a marked region': async () => {
    await openPhoto()
    const tab = studio.page.getByRole('tab', { name: 'Edit' })
    await tab.waitFor()
    // A recipe that is open covers the tabs.
    if (await button('Back').isVisible()) await button('Back').click()
    await tab.click()
    // On a later visit the region drawn earlier may be there; it is opened by key instead of
    // drawing another. The pattern takes one digit: "Region 3" fits, "Region 12" does not.
    const marked = button(/^Region \d$/, false).first()
    if (await marked.isVisible()) await marked.press('Enter')
    else {
      const shown = studio.page.getByRole('img', { name: 'Photo editor' })
      const { x, y, width, height } = (await shown.boundingBox())!
      // Drags from a fifth of the picture to its middle. Shown at 100, 50 with a size of 600 by
      // 400, that is from 220, 130 to 400, 250.
      await studio.page.mouse.move(x + width * 0.2, y + height * 0.2)
      await studio.page.mouse.down()
      // The steps send moves in between, so the page sees a drag and not one jump.
      await studio.page.mouse.move(x + width * 0.5, y + height * 0.5, { steps: 4 })
      await studio.page.mouse.up()
    }
    return studio.page.getByRole('textbox').first()
  },
  'a colour correction': async () => {
    await openPhoto()
    const wish = studio.page.getByPlaceholder('Describe the look')
    await passStart(studio.page.getByRole('tab', { name: 'Recipes' }), wish)
    // Two stages lead to the field, and each is skipped once the field shows.
    await passStart(button(/^Colour correction/, false), wish)
    return wish
  },
  'a preset': async () => {
    // The preset is named from within the colour correction, so that way is walked first.
    await FIELDS['a colour correction']!()
    await button('Save preset').click()
    return words('Preset name')
  },
  feedback: async () => {
    await goTo('/')
    await button('Send feedback').click()
    return drawer().getByRole('textbox').first()
  },
}

/** The ways out that the page hears least of, and last of all. */
const WAYS_OUT = {
  'a power cut': async () => {
    // What was written before this may be on its way still.
    await pause(SAVED_AFTER_MS)
    // A process can't catch this signal, so nothing can be saved after it. The pause has given the
    // last field its time.
    studio.process.kill('SIGKILL')
  },
  // The window can be gone before the key is up again.
  'Ctrl+Q': () => studio.page.keyboard.press('Control+q').catch(() => {}),
}

for (const [way, leave] of Object.entries(WAYS_OUT)) {
  test(`whatever was written and not sent is there again after ${way}`, async () => {
    // The way out is part of the text, so a leftover can't pass: "feedback before a power cut" is
    // not what the Ctrl+Q test looks for.
    const textFor = (name: string) => `${name} before ${way}`
    for (const [name, reach] of Object.entries(FIELDS)) {
      await (await reach()).fill(textFor(name))
      await leaveField()
    }
    await leave()
    // The next studio uses the same data folder, so the last one must have ended first.
    await studio.ended
    studio = await open()
    // Collects names instead of stopping at the first loss, so a failure lists each field that
    // lost its text.
    const lost: string[] = []
    for (const [name, reach] of Object.entries(FIELDS)) {
      if ((await (await reach()).inputValue()) !== textFor(name)) lost.push(name)
      await leaveField()
    }
    assert.deepEqual(lost, [])
  })
}
