import type { Page } from 'playwright-core'
import { median } from './limits.ts'

const ROUNDS = 25
/** The browser clears the page that was reloaded away after a second, and holds up the new one meanwhile. */
const LEAVING_MS = 1200

interface Screen {
  route: string
  /** A selector for them, and how many there must be at least. */
  pictures: string
  count: number
}

/** From the click on a screen until its pictures are painted. */
export function screenMs(page: Page, screen: Screen): Promise<number> {
  return measure(page, { ...screen, barePage: null })
}

/** How many times as long a screen needs until its pictures are painted as a bare page with the same ones. */
export async function ratioToBarePage(page: Page, screen: Screen, barePage: string): Promise<number> {
  const times: [screen: number[], bare: number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round += 1) {
    times[0].push(await screenMs(page, screen))
    times[1].push(await measure(page, { ...screen, pictures: 'img', barePage }))
  }
  console.log(times.map((series) => series.map(Math.round).join(' ')).join('\n'))
  return median(times[0]) / median(times[1])
}

interface Opening extends Screen {
  barePage: string | null
}

/** In a new page each time, which has no picture in its memory yet. */
async function measure(page: Page, opening: Opening): Promise<number> {
  await page.evaluate(() => (location.hash = '#/settings'))
  await page.reload()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()
  await page.waitForTimeout(LEAVING_MS)
  return page.evaluate(timeToPaint, opening)
}

/** Runs in the page: opens the screen or the bare page, and waits until what is seen is painted. */
async function timeToPaint({ route, pictures, count, barePage }: Opening): Promise<number> {
  const startedAt = performance.now()
  const frame = document.createElement('iframe')
  if (barePage === null) {
    location.hash = route
  } else {
    frame.style.cssText =
      'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 999; background: white'
    document.body.append(frame)
    frame.contentDocument?.write(barePage)
  }
  const images = () =>
    Array.from((frame.contentDocument ?? document).querySelectorAll<HTMLImageElement>(pictures))
  while (images().length < count) await new Promise((resolve) => void setTimeout(resolve))
  const seen = images().filter((image) => image.getBoundingClientRect().top < window.innerHeight)
  await Promise.all(seen.map((image) => image.decode()))
  await new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - startedAt
}
