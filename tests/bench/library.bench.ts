import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { median, report } from './limits.ts'

const ROUNDS = 15

const studio = await prepareStudio()
const names = await fillSampleLibrary(200)
const bareImages = names.map(
  (name) => `<p><img loading="lazy" width="40" height="40" src="/app-media/thumb/${name}">`,
)
const { page } = await studio.open()

/** Runs in the page: opens the library, or a bare page of its images, and waits until what is seen is painted. */
async function open(bareContent: string | null): Promise<number> {
  const startedAt = performance.now()
  const frame = document.createElement('iframe')
  if (bareContent === null) {
    location.hash = '#/library'
  } else {
    frame.style.cssText =
      'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 999; background: white'
    document.body.append(frame)
    frame.contentDocument?.write(bareContent)
  }
  const images = () =>
    Array.from((frame.contentDocument ?? document).querySelectorAll<HTMLImageElement>('td img, p img'))
  while (images().length < 10) await new Promise((resolve) => void setTimeout(resolve))
  const seen = images().filter((image) => image.getBoundingClientRect().top < window.innerHeight)
  await Promise.all(seen.map((image) => image.decode()))
  await new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - startedAt
}

/** In a new page each time, which has no picture in its memory yet. */
async function measure(bareContent: string | null): Promise<number> {
  await page.evaluate(() => (location.hash = '#/settings'))
  await page.reload()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()
  await page.waitForTimeout(500)
  return page.evaluate(open, bareContent)
}

const library: number[] = []
const bare: number[] = []
for (let round = 0; round < ROUNDS; round += 1) {
  library.push(await measure(null))
  bare.push(await measure(bareImages.join('\n')))
}
console.log(library.map(Math.round).join(' '), '\n', bare.map(Math.round).join(' '))
await studio.close()
report("the library's thumbnails against a bare page of them", median(library) / median(bare), 1.5)
