/*
 * Fills a studio with 200 posts, stores a thumbnail for each and times how long the list takes to
 * show the pictures in sight, against a bare frame that holds the same pictures. The order of the
 * set-up matters: the page has to list the posts before storeThumbs can read the picture names
 * from it. The positions read after that decide how many pictures a run waits for and where the
 * bare page starts. Each round measures both, and the medians are divided, so that a single slow
 * run weighs little.
 */
import sharp from 'sharp'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { saveSocialThumb } from '#main/social/social-thumbs.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { median, report } from './limits.ts'

const POSTS = 200
const ROUNDS = 15

const studio = await prepareStudio()
const { id: brandId } = createBrand({ name: 'Rye' })
updateBrand(brandId, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
setBrandStatus(brandId, 'done')
for (let index = 0; index < POSTS; index += 1) {
  // Counting from 4096 keeps the number at four hex digits: index 0 gives #001000 and index 199
  // gives #0010c7, so every colour is valid and no two posts look the same.
  const layouts = { portrait: postLayout({ background: `#00${(4096 + index).toString(16)}` }) }
  insertSocialCreation(socialPost({ brandId, name: `Post ${index}`, layouts }))
}
const { page } = await studio.open()
const addresses = await storeThumbs()
const tops = await page
  .locator('td img')
  .evaluateAll((images) => images.map((image) => image.getBoundingClientRect().top))
const inSight = await page.evaluate((all) => all.filter((top) => top < window.innerHeight).length, tops)
/** They stand where those of the list do, so that the same ones are in sight. */
const bareImages = addresses.map(
  (address) =>
    `<p style="height: 101px; margin: 0"><img loading="lazy" width="64" height="80" src="${address}">`,
)
const barePage = `<body style="margin: ${tops[0]}px 0 0">${bareImages.join('\n')}`

/** As they are once the page has drawn all posts. It knows their names. */
async function storeThumbs(): Promise<string[]> {
  await page.evaluate((hash) => (location.hash = hash), `#/social?brand=${brandId}`)
  const images = page.locator('td img')
  // Once the last of the 200 pictures is attached, the sources of all of them can be read in one
  // go.
  await images.nth(POSTS - 1).waitFor({ state: 'attached' })
  const sources = await images.evaluateAll((all) => all.map((image) => image.getAttribute('src') ?? ''))
  const names = sources.map((source) => /[\da-f]{32}/.exec(source)?.[0] ?? '')
  for (const [index, name] of names.entries()) {
    // The mean climbs from 60 to 159.5, so the pictures differ in brightness from post to post.
    const noise = { type: 'gaussian', mean: 60 + index / 2, sigma: 12 } as const
    const picture = sharp({ create: { width: 360, height: 450, channels: 3, background: 'white', noise } })
    await saveSocialThumb(name, await picture.jpeg({ quality: 86 }).toBuffer())
  }
  return names.map((name) => `/app-media/social-thumb/${name}.jpg`)
}

/** Runs in the page: opens the list, or a bare page of its pictures, and waits until what is seen is painted. */
async function open({
  hash,
  count,
  bareContent,
}: {
  hash: string
  count: number
  bareContent: string | null
}): Promise<number> {
  const startedAt = performance.now()
  const frame = document.createElement('iframe')
  // For the list the frame stays out of the document and has no content document, which makes the
  // search below fall back to the page itself.
  if (bareContent === null) {
    location.hash = hash
  } else {
    frame.style.cssText =
      'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 999; background: white'
    document.body.append(frame)
    frame.contentDocument?.write(bareContent)
  }
  const images = () =>
    Array.from((frame.contentDocument ?? document).querySelectorAll<HTMLImageElement>('td img, p img'))
  // Gives way to the page between looks, or it could never add the pictures. It waits for as many
  // as were in sight during the set-up, not for all 200.
  while (images().length < count) await new Promise((resolve) => void setTimeout(resolve))
  const seen = images().filter((image) => image.getBoundingClientRect().top < window.innerHeight)
  // Decoding waits for the loading too, and a picture that fails to load rejects here, so a broken
  // one cannot pass as a quick one.
  await Promise.all(seen.map((image) => image.decode()))
  // A frame callback runs before its frame is painted; the timeout set within it runs after.
  await new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - startedAt
}

/** In a new page each time, which has no picture in its memory yet. */
async function measure(bareContent: string | null): Promise<number> {
  // The hash changes before the reload, so that the new page starts on the settings and not on the
  // list to be measured. The reload also takes away the frame of the last bare run.
  await page.evaluate(() => (location.hash = '#/settings'))
  await page.reload()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()
  await page.waitForTimeout(500)
  // The function is sent to the page as text, so it can use only its argument and what the page
  // itself offers.
  return page.evaluate(open, { hash: `#/social?brand=${brandId}`, count: inSight, bareContent })
}

const list: number[] = []
const bare: number[] = []
for (let round = 0; round < ROUNDS; round += 1) {
  list.push(await measure(null))
  bare.push(await measure(barePage))
}
console.log(list.map(Math.round).join(' '), '\n', bare.map(Math.round).join(' '))
await studio.close()
report('a list of 200 posts against a bare page of their pictures', median(list) / median(bare), 1.9)
