import assert from 'node:assert/strict'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { inspirationMashup } from '#shared/brands/brands.ts'
import { CHAT_ROUTE } from '#stand-ins/openrouter.ts'
import { readChatRequest } from '../support/chat-requests.ts'
import { until } from '../support/until.ts'
import { act, atStage, brandWhen, createBrand } from './support/brand-requests.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const IMAGES = 'POST /api/v1/images'
const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const { openRouter } = services
let studio = await open()
let liked: string[] = []

before(async () => {
  const pictures = await Promise.all(
    ['#8a6d4b', '#3f5560', '#c9b79c'].map(async (background) => {
      const image = sharp({ create: { width: 300, height: 200, channels: 3, background } })
      return (await image.jpeg().toBuffer()).toString('base64')
    }),
  )
  // The pictures cross into the page as base64 text and become bytes again there, because
  // `appBridge` hangs on the page's `window`. They are saved one after another, so `liked` keeps
  // the order of the colours.
  liked = await studio.page.evaluate(async (encoded) => {
    const names: string[] = []
    for (const picture of encoded) {
      const bytes = Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0))
      const saved = await window.appBridge.saveReferenceFile('liked.jpg', bytes)
      names.push(saved.ok ? saved.fileName : saved.error)
    }
    return names
  }, pictures)
})

/**
 * Other chat requests go to the same route; only the opening words of the user message tell a
 * reading apart. The list is built anew on each call, so it can be polled.
 */
const readings = () =>
  openRouter
    .requestsTo(CHAT_ROUTE)
    .map(readChatRequest)
    .filter(({ user }) => user.startsWith('Read these'))

/**
 * SIGKILL leaves the process no chance to finish or tidy up. The old process must have ended
 * before the next one opens, and a `page` taken from `studio` before this call is of no use
 * afterwards.
 */
async function killAndReopen(): Promise<void> {
  studio.process.kill('SIGKILL')
  await studio.ended
  studio = await open()
}

test('a brand is built on the style of the images, in the words of the user, whatever ends the studio meanwhile', async () => {
  const id = await createBrand(studio.page, { referenceFileNames: liked })
  // The answer is held back before the reading is asked for, so that it can't arrive ahead of the
  // kill.
  const answerReading = openRouter.hold(CHAT_ROUTE)
  await act(studio.page, 'analyseBrandInspiration', { id, locale: 'en' })
  await until(() => readings().length === 1)
  await killAndReopen()
  answerReading()
  await act(studio.page, 'analyseBrandInspiration', { id, locale: 'en' })
  const read = await brandWhen(studio.page, id, ({ inspiration }) => inspiration?.status === 'review')
  assert.ok((read.inspiration?.text.length ?? 0) > 200)
  // Asking once more during the review must not send a third reading: the count at the end allows
  // two.
  await act(studio.page, 'analyseBrandInspiration', { id, locale: 'en' })

  const answerDrawing = openRouter.hold(IMAGES)
  const text = 'Film photographs in low side light, close and unhurried.'
  await act(studio.page, 'acceptBrandInspiration', { id, text })
  await until(() => openRouter.requestsTo(IMAGES).length === 1)
  await killAndReopen()
  answerDrawing()
  await act(studio.page, 'generateBrand', { id })
  const brand = await atStage(studio.page, id, 'palette_review')

  const mashup = inspirationMashup(brand)
  assert.ok(mashup && existsSync(join(dataFolder, 'media', mashup)))
  // Each was cut short once, before its answer had come.
  assert.deepEqual([readings().length, openRouter.requestsTo(IMAGES).length], [2, 2])
  const identity = openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest).at(-1)
  assert.ok(identity?.user.includes(`"${text}"`))
  // Three pictures were liked, but the identity request carries a single one.
  assert.equal(identity?.images.length, 1)
})

test('a style that has arrived is neither read nor drawn again after a crash', async () => {
  // `toReversed` makes a copy, so `liked` keeps its order for the next test.
  const id = await createBrand(studio.page, { referenceFileNames: liked.toReversed() })
  await act(studio.page, 'analyseBrandInspiration', { id, locale: 'pl' })
  const { inspiration } = await brandWhen(studio.page, id, (brand) => brand.inspiration?.status === 'review')
  await killAndReopen()
  await act(studio.page, 'acceptBrandInspiration', { id, text: inspiration?.text })
  const drawn = await brandWhen(studio.page, id, (brand) => inspirationMashup(brand) !== null)
  // Taken once the drawing is there. If asking and accepting again after the crash cost anything,
  // the number would have grown by the end.
  const paid = openRouter.billed.size
  await killAndReopen()
  await act(studio.page, 'analyseBrandInspiration', { id, locale: 'pl' })
  const accepted = await act(studio.page, 'acceptBrandInspiration', { id, text: inspiration?.text })
  assert.equal(inspirationMashup(accepted), inspirationMashup(drawn))
  assert.equal(openRouter.billed.size, paid)
})

test('an image that an assistant adds while the style is looked at is read with the others', async () => {
  const { page } = studio
  const brief = { industry: 'Bakery', targetAudience: 'Neighbours' }
  const id = await createBrand(page, { ...brief, referenceFileNames: liked.slice(0, 1) })
  await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
  await page.getByRole('button', { name: '2. Brief' }).click()
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  const accept = page.getByRole('button', { name: 'Accept style' })
  await until(() => accept.isEnabled())
  // Counted before the brand changes, since the earlier tests have left readings behind.
  const earlier = readings().length
  await page.evaluate(
    ([brandId, names]) => window.appBridge.updateBrand(brandId, { referenceFileNames: names }),
    [id, liked.slice(0, 2)] as const,
  )
  // The references have changed since the style was read, so this click brings a new reading of
  // both pictures. The style is accepted only by the click after it.
  await accept.click()
  await until(() => readings().length === earlier + 1)
  await until(() => accept.isEnabled())
  await accept.click()
  const { inspiration } = await brandWhen(page, id, (brand) => brand.inspiration?.status === 'accepted')
  assert.deepEqual(inspiration?.sourceFileNames, liked.slice(0, 2))
})
