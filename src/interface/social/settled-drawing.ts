import { nextTick } from 'vue'
import { fontFamiliesSettled } from '#interface/brands/brand-font-loading.ts'

/** Whatever doesn't come in time is left out: a post without a typeface is better than none. */
const FACES_MS = 10_000
const PICTURES_MS = 15_000

/** Resolves when all typefaces and pictures of a drawn post are there, or won't come, and it has been painted. */
export async function settledDrawing(
  stage: HTMLElement,
  logosSettled: () => Promise<unknown>,
): Promise<void> {
  await Promise.all([
    facesLoaded(stage),
    within(
      PICTURES_MS,
      logosSettled()
        .then(nextTick)
        .then(() => picturesLoaded(stage)),
    ),
  ])
  // What has arrived may have changed the drawing; the second frame shows it.
  await nextFrame()
  await nextFrame()
}

async function facesLoaded(stage: HTMLElement): Promise<void> {
  await fontFamiliesSettled()
  const texts = [...stage.querySelectorAll('p')].map((text) => {
    const { fontStyle, fontWeight, fontFamily } = getComputedStyle(text)
    // A web font comes in pieces: these are the ones that hold the text's letters. None for an installed font.
    return document.fonts.load(`${fontStyle} ${fontWeight} 16px ${fontFamily}`, text.textContent)
  })
  await within(
    FACES_MS,
    Promise.allSettled(texts).then(() => document.fonts.ready),
  )
}

/** They are decoded with the frame that shows them (`decoding="sync"`): to do it here as well would take as long again. */
async function picturesLoaded(stage: HTMLElement): Promise<void> {
  await Promise.all([...stage.querySelectorAll('img')].map(pictureLoaded))
}

function pictureLoaded(image: HTMLImageElement): Promise<void> {
  return new Promise((resolve) => {
    if (image.complete) return resolve()
    image.addEventListener('load', () => resolve())
    image.addEventListener('error', () => resolve())
  })
}

function within(limitMs: number, work: Promise<unknown>): Promise<unknown> {
  return Promise.race([work, new Promise((resolve) => setTimeout(resolve, limitMs))])
}

function nextFrame(): Promise<unknown> {
  return new Promise((resolve) => requestAnimationFrame(resolve))
}
