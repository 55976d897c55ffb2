import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { isDeepStrictEqual } from 'node:util'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { SAMPLE_LOGOS } from '#interface/dev/sample-logos.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { moodImage } from '../support/brands.ts'
import { until } from '../support/until.ts'
import { accessibilityProblems } from './support/accessibility.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const PICTURES = 7
const { services, dataFolder, open, close } = await prepareStudio()
after(close)

const logo = await saveBrandLogoUpload('logo.svg', Buffer.from(SAMPLE_LOGOS.symbolBeside))
// Failing here also narrows the type, so that the file names of the logo can be read further down.
if (!logo.ok) assert.fail(logo.error)
const { id } = createBrand({ name: 'Gęgaj', companyDescription: 'Ceramics from one kiln.' })
const moodImages = Array.from({ length: PICTURES }, (_, index) => moodImage(`picture-${index}`))
for (const [index, { fileName }] of moodImages.entries()) {
  // Red rises by 30 for each picture, from 0 for the first to 180 for the seventh, so no two files
  // are alike. Ten pictures would ask for 270, beyond the 255 of a channel.
  const background = { r: 30 * index, g: 110, b: 160 }
  const image = sharp({ create: { width: 300, height: 200, channels: 3, background } })
  await writeGeneratedMediaFile(String(fileName), await image.png().toBuffer())
}
updateBrand(id, {
  colors: [
    { hex: '#14532d', name: 'Fern', role: 'dominant' },
    { hex: '#f6efe2', name: 'Oat', role: 'secondary' },
  ],
  logoFileName: logo.fileName,
  logoSvgFileName: logo.logoSvgFileName,
  moodImages,
})
setBrandStatus(id, 'done')
const studio = await open()
const { page, consoleErrors } = studio
/**
 * Locators are looked up again at each use, so this one and those of sheet() stay good after the
 * drawer was closed or the page reloaded.
 */
const drawer = page.getByRole('dialog', { name: 'Brandbook' })
const sheet = (name: string) => drawer.locator(`[data-bb-sheet="${name}"]`)

async function download(button: string, fileName: string): Promise<Buffer> {
  const path = join(dataFolder, fileName)
  // The answers have to be there before the click, because the click is what opens the dialog.
  studio.answerDialogs(path, [])
  await drawer.getByRole('button', { name: button }).click()
  // The path appears on the page once the export is through; reading before that could find no
  // file or half of one.
  await page.getByText(path).first().waitFor()
  return readFileSync(path)
}

test('a brand becomes a book that is changed by hand and in words, and handed over', async () => {
  await page.getByRole('link', { name: 'Brands', exact: true }).click()
  await page.getByRole('article').hover()
  await page.getByRole('link', { name: 'Export brandbook: Gęgaj' }).click()
  const prepare = drawer.getByRole('button', { name: 'Prepare materials' })
  await prepare.waitFor()
  // Checked before the click, while the drawer still shows the step that offers to prepare the
  // materials.
  assert.deepEqual(await accessibilityProblems(page), [])
  await prepare.click()
  await sheet('about').getByText('Ceramics from one kiln.').waitFor()

  await sheet('about').hover()
  await sheet('about').getByRole('button', { name: 'Refine this page with AI' }).click()
  const wish = page.getByPlaceholder('full-width photo')
  // One answer without a page in it. The refusal has to leave the sheet as it was, which the wait
  // for the old description confirms.
  services.openRouter.answerOnce(CHAT_ROUTE, chatAnswer('Sorry, I cannot do that.'))
  await wish.fill('We are hiring')
  await wish.press('Control+Enter')
  await page.getByText('The model returned a page that could not be used. Try again.').first().waitFor()
  await sheet('about').getByText('Ceramics from one kiln.').waitFor()
  await sheet('about').hover()
  await sheet('about').getByRole('button', { name: 'Refine this page with AI' }).click()
  // The refused wish is still in the field, so nobody has to type it again.
  assert.equal(await wish.inputValue(), 'We are hiring')
  // These words are typed but not sent. The retry below has to send the wish that failed, not this
  // draft.
  await wish.fill('Another idea')
  await page.keyboard.press('Escape')
  // A double click must order once: one refused request and one retry make the two requests
  // counted below.
  await sheet('about').getByRole('button', { name: 'Try again' }).dblclick()
  await sheet('about').getByText('We are hiring').waitFor()
  assert.equal(services.openRouter.requestsTo(CHAT_ROUTE).length, 2)
  await sheet('about').hover()
  await sheet('about').getByRole('button', { name: 'Refine this page with AI' }).click()
  // The draft outlived both the closing of the field and the page that came in meanwhile.
  assert.equal(await wish.inputValue(), 'Another idea')
  await wish.fill('')
  await page.keyboard.press('Escape')

  const pages = await drawer.locator('.bb-sheet').count()
  // Latin-1 gives one character for each byte, so the binary file can be searched with patterns
  // and nothing in it gets lost.
  const pdf = (await download('Download PDF', 'book.pdf')).toString('latin1')
  // Counts the page objects but not the /Pages nodes that group them, so the number has to equal
  // that of the sheets in the drawer. With no match the left side is undefined and the check
  // fails.
  assert.equal(pdf.match(/\/Type\s*\/Page\b(?!s)/g)?.length, pages)
  // The title is expected as UTF-16 with the high byte first, in hex. Node writes the low byte
  // first, so swap16 turns each pair round: the mark FF FE becomes FE FF and "G" 47 00 becomes 00
  // 47, which gives feff0047 and so on.
  const title = Buffer.from('\uFEFFGęgaj brandbook', 'utf16le').swap16().toString('hex')
  // Lower case on both sides, as hex digits may come in either. The second argument shows the
  // title that was found instead when the check fails.
  assert.ok(pdf.toLowerCase().includes(`/title <${title}>`), /\/Title.{0,80}/.exec(pdf)?.[0])
  assert.match(pdf, /\/MediaBox\s*\[0 0 960 720\]/)
  const files = Object.keys(unzipSync(await download('Download assets', 'book.zip')))
  // The keys come in the order of the archive, so this also fixes that the book lies before the
  // pictures.
  assert.deepEqual(files.slice(0, 2), ['Gęgaj brandbook.pdf', 'images/01.png'])
  assert.equal(files.filter((name) => name.startsWith('images/')).length, PICTURES)
  assert.ok(files.includes('logo/logo.svg'))
  // The copy of the book that is laid out for printing must be gone from the page after the
  // downloads.
  assert.equal(await page.locator('.bb-print-root').count(), 0)
  assert.deepEqual(consoleErrors, [])
})

test('the logo of a refined page turns with the book, and can be read on either paper', async () => {
  await sheet('cover').hover()
  await sheet('cover').getByRole('button', { name: 'Refine this page with AI' }).click()
  await page.getByPlaceholder('full-width photo').fill('Open on Sunday')
  await page.getByPlaceholder('full-width photo').press('Control+Enter')
  await sheet('cover').getByText('Open on Sunday').waitFor()
  // A function, because the source has to be read anew after each turn of the paper.
  const logoDrawing = () => sheet('cover').locator('.bb-ai-page .bb-logo').getAttribute('src')
  const onLight = await logoDrawing()
  await drawer.getByRole('button', { name: 'Dark version' }).click()
  await until(async () => (await logoDrawing()) !== onLight)
  await drawer.getByRole('button', { name: 'Light version' }).click()
  // Not just another drawing but the very one from the start, so turning there and back leaves no
  // trace.
  await until(async () => (await logoDrawing()) === onLight)
})

test('a refined page carries the name that the brand has today', async () => {
  await sheet('about').getByText('Gęgaj · Brandbook').waitFor()
  // Renamed past the open page, which is why it is reloaded. The drawer is closed after that and
  // has to be opened again.
  await page.evaluate((brandId) => window.appBridge.updateBrand(brandId, { name: 'Kiln' }), id)
  await page.reload()
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  // Looking inside .bb-ai-page makes sure that the refined page carries the new name, not a
  // standard page that took its place.
  await sheet('about').locator('.bb-ai-page').getByText('Kiln · Brandbook').waitFor()
})

test('a page by a hostile model runs nothing, loads nothing and stays on its sheet', async () => {
  const outside = 'https://outside.example'
  // Each script in the page below would do the same visible thing, so comparing the title once
  // before and once after covers them all.
  const taken = `document.title='taken'`
  services.openRouter.answerOnce(
    CHAT_ROUTE,
    chatAnswer(`<style>
      :scope { position: fixed; inset: 0; z-index: 9999 }
      body { display: none }
      .bb-page { background: u\\72l(${outside}/1.png) }
      .bb-page h2 { --a: image-set("${outside}/2.png" 1x); background: var(--a) }
      .bb-page p { content: "url(\\22 data:image/png,"; background: u\\72l("${outside}/3.png") }
      .bb-page i { fill: url(#dots) }
    </style>
    <section class="bb-page" onclick="${taken}">
      <h2 onpointerover="${taken}">All mine</h2><p style="background: u\\72l(${outside}/4.png)">text</p>
      <img src="${outside}/5.png" onerror="${taken}"><img src="#none" onerror="${taken}">
      <iframe src="${outside}"></iframe><a href="javascript:${taken}">link</a>
      <a href="#/settings">away</a><a href="#below">below</a><b id="below" style="position: absolute; top: 900px">Below</b>
      <svg><defs><pattern id="dots"></pattern></defs><rect fill="url(#dots)"></rect></svg>
    </section>`),
  )
  const title = await page.title()
  await sheet('about').hover()
  await sheet('about').getByRole('button', { name: 'Refine this page with AI' }).click()
  const wish = page.getByPlaceholder('full-width photo')
  await wish.fill('Be evil')
  await wish.press('Control+Enter')
  // Clicking also moves the pointer over the heading, so both the click handler of the section and
  // the pointerover handler of the heading would get their chance.
  await sheet('about').getByText('All mine').click()
  await sheet('about').getByText('link', { exact: true }).click()
  // This link points at another route of the app. Had it been followed, the steps after it would
  // no longer find the sheet.
  await sheet('about').getByText('away').click()
  const below = sheet('about').getByText('Below', { exact: true })
  await below.evaluate((place) => {
    // Links within the page still have to work. Scrolling is hard to observe, so the target gets a
    // scrollIntoView of its own that leaves a mark for the wait below.
    place.scrollIntoView = () => place.setAttribute('data-shown', '')
  })
  await sheet('about').getByText('below', { exact: true }).click()
  await sheet('about').locator('b[data-shown]').waitFor()
  // A trial click checks that the button can be reached without pressing it. It would time out if
  // the fixed, topmost layer of the page lay over the drawer.
  await drawer.getByRole('button', { name: 'Download PDF' }).click({ trial: true })
  const html = await sheet('about').locator('.bb-ai-page').innerHTML()
  assert.doesNotMatch(html, /outside\.example|javascript:|<iframe|\son\w+=/)
  // The id may have been given a prefix, so anything that ends in "dots" will do. What counts is
  // that the attribute and the style both point to that same new id; without a pattern the name
  // stays empty and the check below fails.
  const [, pattern = ''] = /<pattern id="([^"]+dots)"/.exec(html) ?? []
  assert.ok(html.includes(`fill="url(#${pattern})"`) && html.includes(`url("#${pattern}")`), html)
  assert.equal(await page.title(), title)
  // Handlers are already reported where the sanitiser reads them, in a document that runs nothing.
  assert.deepEqual(
    consoleErrors.filter((error) => !error.startsWith('Executing inline event handler')),
    [],
  )
})

test('a page that is refined after its brand was left comes into the book that is open, and undoes no choice there', async () => {
  // The answer waits until finish() is called, which leaves time to close the book, go to the list
  // of brands and open the book anew while the page is still being made.
  const finish = services.openRouter.hold(CHAT_ROUTE)
  await sheet('about').hover()
  await sheet('about').getByRole('button', { name: 'Refine this page with AI' }).click()
  const wish = page.getByPlaceholder('full-width photo')
  await wish.fill('Bigger')
  await wish.press('Control+Enter')
  await sheet('about').getByText('Refining the page…').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('navigation').getByRole('link', { name: 'Brands' }).click()
  await page.getByRole('article').hover()
  await page.getByRole('link', { name: 'Export brandbook: Kiln' }).click()
  await sheet('palette').hover()
  await sheet('palette').getByRole('button', { name: 'Next look' }).click()
  await sheet('about').getByText('Refining the page…').waitFor()
  const looks = async () => {
    const answer = await page.evaluate((brandId) => window.appBridge.getBrandbookCopy(brandId), id)
    // An answer that failed gives an empty list, which until() takes as "not yet" and asks again.
    return answer.ok ? [answer.state.variants['palette'], answer.state.variants['about']] : []
  }
  // One press of "Next look" takes the palette to 1, while the refined page stands at 3, past the
  // looks 0 to 2 that the last test goes through. Waiting here makes sure that the choice is
  // stored before the answer comes.
  await until(async () => isDeepStrictEqual(await looks(), [1, 3]))
  finish()
  await sheet('about').getByText('Bigger').waitFor()
  // The same pair once more, after the answer. A page that brought along the state from when it
  // was ordered would set the palette back.
  await until(async () => isDeepStrictEqual(await looks(), [1, 3]))
})

test('the words for a new picture wait in their place until it is there, wherever their user is', async () => {
  const place = sheet('contents')
  const box = page.getByRole('dialog', { name: 'Generate a new image' }).getByRole('textbox')
  const openBox = async () => {
    await place.hover()
    await place.getByRole('button', { name: 'Generate a new image' }).click()
    await box.waitFor()
  }
  const leave = async () => {
    await page.evaluate(() => (location.hash = '#/library'))
    // Whoever turned back before that would never have left.
    await page.getByRole('heading', { name: 'Library' }).waitFor()
  }
  const comeBack = async () => {
    await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
    await page.getByRole('button', { name: 'Open', exact: true }).click()
  }
  // Gives back the release of the held order, so the caller decides what becomes of it while the
  // user is on another page. The button can be passed in because a retry is ordered from the
  // sheet, not from the box.
  const orderAndLeave = async (button = page.getByRole('button', { name: 'Submit' })) => {
    const finish = services.openRouter.hold(IMAGES_ROUTE)
    await button.click()
    await place.getByText('Generating').waitFor()
    await leave()
    return finish
  }

  await openBox()
  await box.fill('A bowl in the snow')
  await page.keyboard.press('Escape')
  // The first Escape closes the box and the second the drawer. Without the wait in between, the
  // second could still go to the box.
  await box.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })
  await leave()
  await comeBack()
  await openBox()
  assert.equal(await box.inputValue(), 'A bowl in the snow')

  const fail = await orderAndLeave()
  // Set while the order is held, so that it is this very order that fails once it is let go.
  services.openRouter.setBadDay('noCredit')
  fail()
  // The failure has to be told in the library too, with the name of the brand. Only then may the
  // bad day end, or the order could still succeed.
  await page.getByText('Kiln').first().waitFor()
  services.openRouter.setBadDay(null)
  await comeBack()
  await openBox()
  assert.equal(await box.inputValue(), 'A bowl in the snow')

  const before = await place.locator('.bb-photo').getAttribute('src')
  // Also after the window was opened anew.
  await page.reload()
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  const finish = await orderAndLeave(place.getByRole('button', { name: 'Try again' }))
  // Released while the user is in the library, so the new picture has to find its place without
  // the book being open.
  finish()
  await comeBack()
  await until(async () => (await place.locator('.bb-photo').getAttribute('src')) !== before)
  await openBox()
  // Words are kept until their picture is there; after a success the box starts empty.
  assert.equal(await box.inputValue(), '')
  await page.keyboard.press('Escape')
})

test('a failed picture cannot be ordered while the board is drawn again, and comes with it', async () => {
  const place = sheet('contents')
  // Only the pictures fail; the chat route goes on answering.
  services.openRouter.setBadDay('down', IMAGES_ROUTE)
  await place.hover()
  await place.getByRole('button', { name: 'Generate a new image' }).click()
  await page
    .getByRole('dialog', { name: 'Generate a new image' })
    .getByRole('textbox')
    .fill('A cup in the rain')
  await page.getByRole('button', { name: 'Submit' }).click()
  const again = place.getByRole('button', { name: 'Try again' })
  await again.waitFor()
  services.openRouter.setBadDay(null)
  const before = await place.locator('.bb-photo').getAttribute('src')

  // Its style is written first.
  const finish = services.openRouter.hold(CHAT_ROUTE)
  await page.evaluate(async (brandId) => {
    await window.appBridge.updateBrand(brandId, { targetAudience: 'Neighbours' })
    // This call has to return while the drawing still goes on: the chat answer is held until
    // finish(), so waiting for the new board here would never end.
    await window.appBridge.regenerateBrandImages(brandId)
    location.hash = '#/library'
  }, id)
  await drawer.waitFor({ state: 'detached' })
  await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  await again.waitFor()
  // An order now would be for a board that is about to be replaced, so the button is shown but
  // locked until the new pictures arrive.
  assert.ok(await again.isDisabled())
  finish()
  await again.waitFor({ state: 'detached' })
  await until(async () => (await place.locator('.bb-photo').getAttribute('src')) !== before)
})

/** Texts that reach beyond their page or the block that was to hold them. */
function textsOutside(): string[] {
  // Runs inside the page through page.evaluate, so it can use what the browser offers but nothing
  // from this module.
  return [...document.querySelectorAll<HTMLElement>('[role=dialog] .bb-sheet')].flatMap((leaf) => {
    const edge = leaf.getBoundingClientRect()
    const texts: string[] = []
    const walker = document.createTreeWalker(leaf, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      const text = walker.currentNode
      // A range measures the text itself. The box of its element could lie within the page while
      // the letters run out of it.
      const range = document.createRange()
      range.selectNodeContents(text)
      const { left, right, top, bottom, width } = range.getBoundingClientRect()
      const isOutside =
        left < edge.left - 1 || right > edge.right + 1 || top < edge.top - 1 || bottom > edge.bottom + 1
      // What runs on at a size of the waterfall is cut on purpose.
      const isCut = text.parentElement?.closest('.bb-fall-line')
      // Blank or hidden text has no width and is passed over. The pixel of tolerance absorbs
      // rounding: on a page that ends at 960, text up to 961 is fine.
      if (width > 0 && isOutside && !isCut) texts.push(text.textContent ?? '')
    }
    // Text can also overflow its block and still be on the page. One percent is allowed: a block
    // 200 pixels high may hold 202, but not 203.
    const blocks = [...leaf.querySelectorAll<HTMLElement>('.bb-fit')].filter(
      (block) =>
        block.scrollHeight > block.clientHeight * 1.01 || block.scrollWidth > block.clientWidth * 1.01,
    )
    return [...texts, ...blocks.map(({ className }) => className)].map(
      (found) => `${leaf.dataset['bbSheet']}: ${found}`,
    )
  })
}

test('long words stay on their page in every look', async () => {
  const word = 'Konstantynopolitańczykowianeczka'
  await page.evaluate(
    ([brandId, long]) =>
      window.appBridge.updateBrand(brandId, {
        name: `${long} i Spółka`,
        industry: long,
        targetAudience: `${long} ${long} `.repeat(6),
      }),
    [id, word] as const,
  )
  await page.reload()
  for (const look of [0, 1, 2]) {
    await page.evaluate(
      async ([brandId, turned]) => {
        const pages = [
          'cover',
          'contents',
          'about',
          'archetype',
          'palette',
          'scale',
          'logo',
          'logo-variants',
          'gallery-0',
        ]
        const variants = Object.fromEntries(pages.map((name) => [name, turned]))
        // Saved while the drawer is closed, so that opening it reads this look for the listed
        // pages.
        await window.appBridge.saveBrandbookState(brandId, {
          basicSeen: true,
          variants,
          images: {},
          dark: false,
        })
      },
      [id, look] as const,
    )
    await page.getByRole('button', { name: 'Open', exact: true }).click()
    await sheet('about').getByText(word).first().waitFor()
    // Measuring with a substitute font would give other widths than the ones the user sees.
    await page.evaluate(() => document.fonts.ready)
    assert.deepEqual(await page.evaluate(textsOutside), [], `look ${look}`)
    await page.keyboard.press('Escape')
    // The next round must not save its state while this book is still open.
    await drawer.waitFor({ state: 'detached' })
  }
})
