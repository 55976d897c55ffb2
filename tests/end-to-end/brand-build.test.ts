/*
 * Takes brands through the guided build with requests sent from the page, and checks the stages,
 * the files and what reached the OpenRouter service of the tests. `act` sends a request and
 * `atStage` waits for the stage it leads to and gives the brand as it is then. An accepted palette
 * leads to the logos, or straight to the board if the brand already has one. The tests share
 * `studio`, which the second one kills and opens again, and that test borrows its logo from the
 * brand the first one has built.
 */
import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { until } from '../support/until.ts'
import { act, atStage, createBrand } from './support/brand-requests.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const media = join(dataFolder, 'media')
const IMAGES = 'POST /api/v1/images'
let studio = await open()

test('the installed studio builds a brand from its brief to a finished board', async () => {
  const jar = await sharp({ create: { width: 300, height: 400, channels: 3, background: '#a0c8f0' } })
    .png()
    .toBuffer()
  // The picture crosses into the page as base64 text. There `atob` gives one character for each
  // byte, and its code is that byte again.
  const product = await studio.page.evaluate(async (picture) => {
    const bytes = Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0))
    const saved = await window.appBridge.saveReferenceFile('jar.png', bytes)
    return saved.ok ? saved.fileName : saved.error
  }, jar.toString('base64'))
  const id = await createBrand(studio.page, { productFileNames: [product], patternMode: 'suggest' })

  await act(studio.page, 'generateBrand', id)
  await atStage(studio.page, id, 'palette_review')
  await act(studio.page, 'rerollBrandPalette', id)
  const { buildState: palettes } = await atStage(studio.page, id, 'palette_review')
  // Another roll adds a proposal to the first one and doesn't replace it, which makes two.
  assert.equal(palettes?.paletteProposals.length, 2)

  await act(studio.page, 'acceptBrandPalette', id)
  const { buildState: drawn } = await atStage(studio.page, id, 'logo_review')
  const [logo, ...otherLogos] = drawn?.logoCandidates ?? []
  assert.equal(otherLogos.length, 2)
  for (const candidate of [logo, ...otherLogos]) assertPreparedLogo(candidate)
  // Choosing and accepting are separate requests. The drawing of the candidate chosen here has to
  // be the brand's logo in the end.
  await act(studio.page, 'selectBrandLogoCandidate', { id, candidateId: logo?.id })
  await act(studio.page, 'acceptBrandLogo', id)

  const { patterns } = await atStage(studio.page, id, 'patterns_review')
  // Just the first two patterns are accepted, and the finished board must have a packshot for
  // these two and no others, in the same order.
  const kept = patterns.slice(0, 2).map((pattern) => pattern.id)
  await act(studio.page, 'acceptBrandPatterns', id, kept)
  const brand = await atStage(studio.page, id, 'complete')

  assert.deepEqual([brand.status, brand.logoSvgFileName], ['done', logo?.svgFileName])
  assert.deepEqual([brand.boardPlan?.source, brand.boardPlan?.slots.length], ['tobrin', 12])
  assert.ok(brand.productShots[0]?.description)
  const images = brand.moodImages ?? []
  const packshots = images.filter((image) => image.purpose === 'pattern')
  // 12 slots of the plan and one packshot for each of the 2 kept patterns make 14 pictures.
  assert.deepEqual([images.length, packshots.map((image) => image.patternId)], [14, kept])
  const files = [
    ...images.map((image) => image.fileName),
    ...packshots.map((image) => image.patternReferenceFileName),
  ]
  for (const file of files) assert.ok(file && existsSync(join(media, file)), `${file}`)

  const openings = async () => {
    const known = await studio.page.evaluate(() => window.appBridge.socialList())
    return known.ok ? known.creations.filter((post) => post.brandId === id) : assert.fail(known.error)
  }
  // A run is over when it is gone or has an error. The assertion below then tells these apart,
  // since only a run that is gone equals `null`.
  await until(async () => (await openings()).every(({ run }) => run === null || run.error !== null))
  const [opening, ...otherPosts] = await openings()
  assert.deepEqual([opening?.run, otherPosts], [null, []], 'a brand gets one post by itself')
  assert.ok(opening?.layouts['portrait']?.pool?.[0])

  const refined = await studio.page.evaluate(
    (brandId) => window.appBridge.refineBrand(brandId, 'Warmer colours, and a rounder logo'),
    id,
  )
  if (!refined.ok) assert.fail(refined.error)
  assert.deepEqual([refined.logoError, refined.regenerateSuggested], [null, true])
  assert.ok(refined.changedFields.includes('colors') && refined.changedFields.includes('logo'))
  const { logoFileName } = refined.brand
  // A changed logo needs a new file name and a file behind it; the field's name in the list of
  // changes alone wouldn't prove that.
  assert.ok(logoFileName && logoFileName !== brand.logoFileName && existsSync(join(media, logoFileName)))
})

test('a board that a crash has cut short is drawn by a retry after the next start', async () => {
  const known = await studio.page.evaluate(() => window.appBridge.listBrands())
  // With a logo that is already there, this build goes from the palette to the board without a
  // stop.
  const [{ logoFileName, logoSvgFileName }] = known.ok ? (known.brands as [Brand]) : assert.fail(known.error)
  const id = await createBrand(studio.page, { logoFileName, logoSvgFileName })
  await act(studio.page, 'generateBrand', id)
  await atStage(studio.page, id, 'palette_review')
  // Both lines come before the palette is accepted. Held back, no picture can be finished before
  // the crash, and the count tells the new request from those of the test before.
  const finish = services.openRouter.hold(IMAGES)
  const drawn = services.openRouter.requestsTo(IMAGES).length
  await act(studio.page, 'acceptBrandPalette', id)
  await until(() => services.openRouter.requestsTo(IMAGES).length > drawn)
  // SIGKILL can't be caught, so the studio stores nothing more on its way out, and the next start
  // has to notice the broken build.
  studio.process.kill('SIGKILL')
  await studio.ended
  // Let go here, so that the requests of the retry aren't held as well.
  finish()

  studio = await open()
  const { buildState } = await atStage(studio.page, id, 'error')
  assert.equal(buildState?.error, 'Generation was interrupted when the app closed.')
  await act(studio.page, 'retryBrandGeneration', id)
  const { moodImages } = await atStage(studio.page, id, 'complete')
  assert.deepEqual(
    moodImages?.map((image) => image.status),
    Array(12).fill('completed'),
  )
})

test('what more logos shall look like waits until they are there, whoever looks', async () => {
  const { page } = studio
  const button = (name: string) => page.getByRole('button', { name })
  const id = await createBrand(page)
  await act(page, 'generateBrand', id)
  await atStage(page, id, 'palette_review')
  await act(page, 'acceptBrandPalette', id)
  await atStage(page, id, 'logo_review')

  // The heading is awaited so that the brand's page is really gone before anything else is
  // checked.
  const lookAway = async () => {
    await page.evaluate(() => (window.location.hash = '#/library'))
    await page.getByRole('heading', { name: 'Library' }).waitFor()
  }
  const wish = page.getByRole('textbox', { name: 'What do you expect from the new logos?' })
  // Opens the page and the field anew, so the text it returns is what was kept and not what was
  // left on the screen.
  const openWish = async () => {
    await page.evaluate((brandId) => (window.location.hash = `#/brands/${brandId}`), id)
    await button('More logos').click()
    return await wish.inputValue()
  }
  assert.equal(await openWish(), '')
  await wish.fill('Only a wave')
  await lookAway()
  assert.equal(await openWish(), 'Only a wave')

  // This round fails for lack of credit, so the wish has not been met and must still be there.
  services.openRouter.setBadDay('noCredit')
  await button('Generate 3 new').click()
  await lookAway()
  await atStage(page, id, 'logo_review')
  services.openRouter.setBadDay(null)
  assert.equal(await openWish(), 'Only a wave')
  await wish.fill('A tall letter')
  // Escape closes the field without sending the second wish, while the failed round still waits
  // for its retry.
  await page.keyboard.press('Escape')

  // Emptied so that the first chat request found below is the one of the retry.
  services.openRouter.requests.length = 0
  await button('Try again').click()
  await lookAway()
  const { buildState } = await atStage(page, id, 'logo_review')
  // Three from the first round and three from the retry; the failed round has added none.
  assert.equal(buildState?.logoCandidates.length, 6)
  const [asked] = services.openRouter.requestsTo(CHAT_ROUTE)
  // The retry repeats the wish of the round that failed. What was typed since then is not sent and
  // stays in the field.
  assert.match(JSON.stringify(asked?.json), /Only a wave/)
  assert.equal(await openWish(), 'A tall letter')

  await button('Generate 3 new').click()
  await lookAway()
  await atStage(page, id, 'logo_review')
  // Now the wish has been met, so the field starts empty again.
  assert.equal(await openWish(), '')
})

/** One black shape without the white ground and parts that it was drawn with, and a picture of it beside it. */
function assertPreparedLogo(logo: LogoCandidate | undefined): void {
  assert.ok(logo?.fileName && logo.svgFileName, logo?.error ?? 'no logo')
  // The picture shares its name with the drawing, as `a.jpg` does with `a.svg`.
  assert.equal(logo.fileName, logo.svgFileName.replace(/\.svg$/, '.jpg'))
  assert.ok(existsSync(join(media, logo.fileName)))
  const drawing = readFileSync(join(media, logo.svgFileName), 'utf8')
  // The anchors leave room for exactly one path. A white ground left behind would be a second
  // element and wouldn't match.
  assert.match(drawing, /^<svg[^>]*><path fill="#000000"[^>]*\/><\/svg>$/)
}
