/*
 * Starts new builds of a finished brand and checks that the old brand comes back whole after a
 * failure, a return to editing and a crash, and once its earlier logos have been chosen in turn.
 * `finishedBrand` writes the brand to the store before the studio opens, and `before` keeps it as
 * the measure for `assertIsBack`. The second test goes on with the window that the first one
 * opened after the crash, and with the restored brand in it.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { moodImage } from '../support/brands.ts'
import { until } from '../support/until.ts'
import { act } from './support/brand-requests.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
const before = await finishedBrand()
const { id } = before
let studio = await open()
const button = (name: string | RegExp) => studio.page.getByRole('button', { name })

/** With three logos of its build, and a version of the one in use. */
async function finishedBrand(): Promise<Brand> {
  const brand = createBrand({
    name: 'Salt & Rye',
    companyDescription: 'A bakery by the sea that sells bread in jars. '.repeat(12),
    industry: 'bakery',
    targetAudience: 'people who love bread',
  })
  const logoCandidates: LogoCandidate[] = []
  // The path also serves as id, idea and summary, so a logo that came back with the words of
  // another would show in the comparison.
  for (const shape of ['M1 1h7v7H1z', 'M1 1h7L1 8z', 'M4 1l4 7H1z']) {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="${shape}"/></svg>`
    const saved = await saveBrandLogoUpload('logo.svg', Buffer.from(svg))
    if (!saved.ok) assert.fail(saved.error)
    logoCandidates.push({
      id: shape,
      source: 'generated',
      status: 'completed',
      fileName: saved.fileName,
      svgFileName: saved.logoSvgFileName,
      logoIdea: shape,
      logoSummary: shape,
      error: null,
      createdAt: 1,
    })
  }
  const [inUse] = logoCandidates
  updateBrand(brand.id, {
    colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
    moodImages: [moodImage('old', { fileName: inUse?.fileName ?? null })],
    logoFileName: inUse?.fileName,
    logoSvgFileName: inUse?.svgFileName,
    logoIdea: inUse?.logoIdea,
    logoSummary: inUse?.logoSummary,
  })
  // The logo's own file stands in as its coloured version, which is enough to see whether versions
  // come back with their logo.
  updateBrand(brand.id, { logoVariants: { colored: [inUse?.svgFileName ?? ''] } })
  setBrandBuildState(brand.id, { ...emptyBuild('guided', 'complete'), logoCandidates })
  setBrandStatus(brand.id, 'done')
  // Read back from the store, so that `before` holds all that the writers above have set.
  return getBrand(brand.id) ?? assert.fail('no brand')
}

const current = () => act(studio.page, 'getBrand', id)

async function assertIsBack(): Promise<void> {
  // The time of the change and the error may differ after a failed build and are left out on both
  // sides. All else must be equal, the build state with its logos included.
  const { updatedAt: _at, generationError: _error, ...brand } = await current()
  const { updatedAt: _before, generationError: _none, ...expected } = before
  assert.deepEqual(brand, expected)
}

/**
 * Needs the page of a finished brand. The dialog asks once more with a button of the same name, so
 * the last click is looked for inside it.
 */
async function regenerate(): Promise<void> {
  await button('Change brief').click()
  await button('Regenerate').click()
  await studio.page.getByRole('dialog').getByRole('button', { name: 'Regenerate' }).click()
}

test('a finished brand is what the page shows again when its new build fails, is left or is cut short', async () => {
  // Only the part from `#` on is replaced, so the rest of the address stays as the studio has set
  // it.
  await studio.page.goto(studio.page.url().replace(/#.*/, `#/brands/${id}`))
  // One chat request gets the 402, so this build fails and the later ones don't.
  openRouter.answerOnce(CHAT_ROUTE, { status: 402 })
  await regenerate()
  await studio.page
    .getByText(/Your OpenRouter balance doesn't cover this/)
    .first()
    .waitFor()
  await button('Change logo').waitFor()
  // The old brand is finished, so nothing is left on the page to try again.
  assert.equal(await button('Try again').count(), 0)
  await assertIsBack()
  // The question has a button of this name too, which may still be fading out.
  await studio.page.getByRole('main').getByRole('button', { name: 'Close' }).click()

  await regenerate()
  // This build is neither held nor made to fail; it is given up by hand.
  await button('Back to editing').click()
  await button('Regenerate').waitFor()
  await assertIsBack()
  await button('Go to the moodboard').click()

  // While the chat answer is held, the build can't get past `identity_generating`, so the crash is
  // sure to hit it there.
  const finish = openRouter.hold(CHAT_ROUTE)
  await regenerate()
  await until(async () => (await current()).buildState?.stage === 'identity_generating')
  // Until there is a palette it can be used and shared, and only the drawer tells of the work.
  await studio.page.getByRole('heading', { name: 'Creating the brand' }).waitFor()
  await studio.page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  const card = studio.page.getByRole('article')
  await card.getByText('Ready').waitFor()
  // The whole card leads to the brand, also the colours on it.
  await card.getByTitle('Fern').click()
  await studio.page.getByRole('heading', { name: 'Creating the brand' }).waitFor()
  studio.process.kill('SIGKILL')
  await studio.ended
  finish()
  studio = await open()
  // There is no wait before this, so the start must have put the old brand back by the time the
  // page can ask for it.
  await assertIsBack()
})

test('each logo that the brand has had can be chosen again, and brings its versions along', async () => {
  await studio.page.goto(studio.page.url().replace(/#.*/, `#/brands/${id}`))
  await studio.page.getByText('The brand is as it was').waitFor()
  openRouter.requests.length = 0
  const tiles = studio.page.getByRole('dialog').getByRole('button', { name: /— logo \d/ })
  // The round ends with 0, the logo that was in use at first. The brand can equal `before` only if
  // the two choices in between have left no trace and the tiles have kept their order.
  for (const index of [1, 2, 0]) {
    await button('Change logo').click()
    // All three tiles are awaited, since a list that is still filling could have another logo at
    // this index.
    await until(async () => (await tiles.count()) === 3)
    await tiles.nth(index).click()
    // The dialog has to be gone before the next round looks for its button and its tiles.
    await studio.page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  await assertIsBack()
})
