import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { refusal } from '#stand-ins/openrouter-answers.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { addReadyBrand } from '../support/brands.ts'
import { readChatRequest } from '../support/chat-requests.ts'
import { scriptWriters, writtenLayout } from '../support/post-writers.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services

const brandId = addReadyBrand('Salt & Rye')
const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: '#e9c46a' } })
await writeGeneratedMediaFile('loaf.png', await picture.png().toBuffer())
const layout = postLayout({ pool: ['loaf.png'] })
// Two posts with the same layouts: Loaf is worked on, and Roll shows that nothing spills over to
// another post.
for (const name of ['Loaf', 'Roll']) {
  const layouts = { portrait: layout, square: { ...layout, format: 'square' } }
  insertSocialCreation(socialPost({ brandId, name, formats: ['portrait', 'square'], layouts }))
}
const { page } = await open()
page.setDefaultTimeout(15_000)
/**
 * Whichever dialog is open. Locators are looked up at each use, so these serve Loaf, Roll and the
 * drawer for a new post alike, as long as one dialog is open at a time.
 */
const editor = page.getByRole('dialog')
const words = editor.getByRole('textbox')
const row = (name: string) => page.getByRole('row').filter({ hasText: name })
const button = (name: string) => editor.getByRole('button', { name, exact: true })

/**
 * Playwright's click waits until the button is enabled, so this also proves that there are at
 * least that many steps: with too few, the next click runs into the timeout.
 */
async function press(name: string, times: number): Promise<void> {
  for (let time = 0; time < times; time++) await button(name).click()
}

async function showPosts(): Promise<void> {
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await page.getByRole('button', { name: 'Salt & Rye' }).click()
  await row('Loaf').waitFor()
}

/** Somebody looks at another page, whose link they reach also from a drawer. */
async function lookElsewhere(): Promise<void> {
  // A change of the hash loads no new document, so whatever the window remembers stays. Waiting
  // for the drawer to be detached makes sure that it was really taken down, not just covered.
  await page.evaluate(() => (window.location.hash = '#/library'))
  await editor.waitFor({ state: 'detached' })
  await showPosts()
}

test('what was undone on a post can be done again after a look at other formats, posts and pages', async () => {
  await showPosts()
  await row('Loaf').click()
  for (const layer of ['Star', 'Logo', 'Picture']) {
    await button(`Show or hide: ${layer}`).click()
    // The three clicks are expected to be three steps, so each gets a moment of its own before the
    // next.
    await page.waitForTimeout(400)
  }
  // Two of three steps are taken back, so one is left to undo and two to redo. After the detour,
  // two redos use up the one side and three undos the other.
  await press('Undo', 2)
  await button('Next format').click()
  // The history belongs to one format of one post: neither the square layout nor Roll may offer
  // the steps of Loaf's portrait.
  assert.equal(await button('Redo').isDisabled(), true)
  await button('Close').first().click()
  await row('Roll').click()
  assert.equal(await button('Redo').isDisabled(), true)
  await lookElsewhere()
  await row('Loaf').click()
  await press('Redo', 2)
  assert.equal(await button('Redo').isDisabled(), true)
  await press('Undo', 3)
  assert.equal(await button('Undo').isDisabled(), true)
})

test('the words for a change wait on their post, also when the order fails while nobody looks', async () => {
  await words.fill('A bigger headline')
  await lookElsewhere()
  await row('Roll').click()
  // Loaf's words must not show up in the field of Roll, though both drawers look the same.
  assert.equal(await words.inputValue(), '')
  await button('Close').first().click()
  await row('Loaf').click()
  assert.equal(await words.inputValue(), 'A bigger headline')

  // The refusal is set before the hold, so the order starts, stays under way while the page is
  // left, and fails only when `finish` lets it go.
  openRouter.answer(CHAT_ROUTE, refusal(500, 'Broken.'))
  const finish = openRouter.hold(CHAT_ROUTE)
  await button('Refine').click()
  await editor.getByText('Making the changes…').first().waitFor()
  await lookElsewhere()
  finish()
  // The failure has to show in the list, as no drawer was open to report it. The words are then
  // back in their field for another try.
  await row('Loaf').getByRole('img', { name: "That didn't work" }).waitFor()
  await row('Loaf').click()
  assert.equal(await words.inputValue(), 'A bigger headline')
})

test('a new post waits as far as it was begun, and so does the new brief of one that failed', async () => {
  await button('Close').first().click()
  const newPost = page.getByRole('button', { name: 'New post' })
  await newPost.click()
  await editor.getByRole('switch', { name: 'Use existing images' }).click()
  await button('Choose images').click()
  await page.getByRole('button', { name: 'Select loaf.png' }).click()
  // Another one is still being taken in when the page is left.
  await page.evaluate(() => {
    File.prototype.arrayBuffer = async function () {
      // `File` inherits `arrayBuffer` from `Blob`, so deleting the override uncovers the real
      // method. The call below then reads the file as usual, and later files are not held up.
      Reflect.deleteProperty(File.prototype, 'arrayBuffer')
      await new Promise((resolve) => window.addEventListener('arrive', resolve, { once: true }))
      return this.arrayBuffer()
    }
  })
  const roll = { name: 'roll.png', mimeType: 'image/png', buffer: await picture.png().toBuffer() }
  await page.locator('input[type=file]').last().setInputFiles(roll)
  await page.keyboard.press('Escape')
  // The second picture is not counted while it is still being read: 1 of 10 before and after the
  // look elsewhere, and 2 once `arrive` lets the reading go on. It has to reach the draft although
  // its drawer was replaced meanwhile.
  await editor.getByText('1/10').waitFor()
  await lookElsewhere()
  await newPost.click()
  await editor.getByText('1/10').waitFor()
  await page.evaluate(() => window.dispatchEvent(new Event('arrive')))
  await editor.getByText('2/10').waitFor()

  await words.fill('Our sourdough')
  // No answer is set here: the refusal from the test before is the last one the model was given,
  // and this order fails.
  await button('Generate').click()
  await editor.getByText("That didn't work").waitFor()
  assert.equal(await words.inputValue(), 'Our sourdough')
  await words.fill('Our sourdough is ready at noon')
  await lookElsewhere()
  // The failed order has become a post in the list, and the brief typed after the failure waits
  // there with both pictures.
  await row('Untitled').click()
  await editor.getByText('2/10').waitFor()
  assert.equal(await words.inputValue(), 'Our sourdough is ready at noon')
  // Cancel drops what was typed since, so the next opening shows the brief as it was ordered.
  await button('Cancel').click()
  await row('Untitled').click()
  await editor.getByText('2/10').waitFor()
  assert.equal(await words.inputValue(), 'Our sourdough', 'what was ordered stays')
  await button('Cancel').click()
  await newPost.click()
  // The draft was used up by the order and must not come back in the drawer for a new post. That
  // drawer stays open for the next test.
  assert.equal(await words.inputValue(), '')
})

test('a post that was begun for a format that is deleted now is made for the default one', async () => {
  await words.fill('Our rolls')
  await button('Close').first().click()
  const show = (tab: string) => page.getByRole('tab', { name: tab }).click()
  const field = (name: string) => page.getByLabel(name, { exact: true })
  await show('Formats')
  await field('Name').fill('Poster')
  // A look at the other tab takes the form away, and the name typed into it has to survive that.
  await show('Posts')
  await show('Formats')
  assert.equal(await field('Name').inputValue(), 'Poster')
  for (const side of ['Width in px', 'Height in px']) await field(side).fill('900')
  // A size counts once its field is left. Filling the height has already left the width, so only
  // the height still needs the Tab.
  await page.keyboard.press('Tab')
  await page.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('switch', { name: 'Poster' }).waitFor()

  await show('Posts')
  const newPost = page.getByRole('button', { name: 'New post' })
  await newPost.click()
  await editor.getByRole('button', { name: 'Feed post' }).click()
  // Poster is ticked before Feed post is unticked, so at no moment is the choice empty. The draft
  // is then for Poster alone, which is deleted next.
  for (const format of ['Poster', 'Feed post']) await page.getByRole('checkbox', { name: format }).click()
  await page.keyboard.press('Escape')
  await button('Close').first().click()
  await show('Formats')
  await page.getByRole('button', { name: 'Delete: Poster' }).click()
  await editor.getByRole('button', { name: 'Delete' }).click()
  await editor.waitFor({ state: 'detached' })
  await show('Posts')
  await newPost.click()
  // The draft falls back to the default format and keeps its words.
  await editor.getByRole('button', { name: 'Feed post' }).waitFor()
  assert.equal(await words.inputValue(), 'Our rolls')
})

test('nobody is interrupted by the review of a post whose pictures have just come, and none is exported without them', async () => {
  const reviewed: string[] = []
  // Scripts the answers to the three kinds of request this post leads to. The review also notes
  // what it was shown, so its time and its content can both be checked.
  scriptWriters(openRouter, {
    pictures: { backgroundTreatment: 'scene', prompt: 'A loaf on linen', aspect: '1:1' },
    design: writtenLayout(),
    review: (user: string) => {
      reviewed.push(user)
      return { verdict: 'ok', reply: 'It reads at a glance.' }
    },
  })
  // Holds back the pictures but not the layout, which leaves a post whose text can be edited while
  // its picture is missing.
  const finish = openRouter.hold('POST /api/v1/images')
  await editor.getByRole('switch', { name: 'Generate images' }).click()
  await button('Generate').click()
  await button('Settings of the layer: Baked before noon').click()
  assert.equal(await button('Export').isDisabled(), true)
  const text = editor.getByRole('group', { name: 'Baked before noon' }).getByRole('textbox').first()
  await text.press('End')
  await page.keyboard.type(', and wa')
  // The picture arrives in the middle of a word. The last two letters go to whatever has the
  // focus, so they land in the field only if the update neither replaces it nor takes the focus
  // away.
  finish()
  await until(() => button('Export').isEnabled())
  await page.keyboard.type('rm')
  // By now the picture is in, yet no review was asked for, because the settings are still open. It
  // comes after they are closed and sees the text as typed by hand.
  assert.deepEqual([await text.inputValue(), reviewed.length], ['Baked before noon, and warm', 0])
  await button('Close').last().click()
  await editor.getByText('It reads at a glance.').waitFor()
  assert.match(reviewed[0] ?? '', /Baked before noon, and warm/)
})

test('a post is changed by its own words, also when those of another one are typed before the order is sent', async () => {
  await lookElsewhere()
  await row('Loaf').click()
  await words.fill('Warmer')
  const finish = openRouter.hold(CHAT_ROUTE)
  // An assistant's change holds back what was done by hand at the same moment, and the order with it.
  await page.evaluate(async () => {
    const answer = await window.appBridge.socialList()
    const { id = '' } = (answer.ok && answer.creations.find(({ name }) => name === 'Loaf')) || {}
    // The three steps run without a pause for the window: a change by hand, an assistant's order
    // that the held model keeps open, and the click that sends "Warmer". That order can't leave
    // before the change is stored.
    document.querySelector<HTMLElement>('[role=dialog] [aria-label="Show or hide: Star"]')?.click()
    void window.appBridge.socialRefine({ id, format: 'portrait', instruction: 'Bolder' })
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')]
    buttons.find(({ textContent }) => textContent?.trim().startsWith('Refine'))?.click()
  })
  await button('Close').first().click()
  await row('Roll').click()
  await words.fill('Cooler')
  const asked = (wish: string) =>
    openRouter.requestsTo(CHAT_ROUTE).filter((request) => readChatRequest(request).user.includes(wish))
  // Loaf's order is still waiting while Roll's field already says "Cooler". Once released, it must
  // go out with the words it was given, and Roll's must stay unsent in their field.
  assert.equal(asked('Warmer').length, 0)
  finish()
  await until(() => asked('Warmer').length === 1)
  assert.deepEqual([asked('Cooler').length, await words.inputValue()], [0, 'Cooler'])
})
