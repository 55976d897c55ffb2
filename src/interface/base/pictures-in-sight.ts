/** Whoever waits for a slow picture goes on without it. */
const PATIENCE_MS = 250

/** Many parts of a page ask in the same frame. */
let nextFrame: Promise<unknown> | undefined

/** Resolves when the pictures that the window shows are ready to be painted. What is made earlier holds them up. */
export async function picturesInSight(): Promise<void> {
  nextFrame ??= decodePictures()
  // A window that nobody sees paints nothing.
  await Promise.race([nextFrame, new Promise((resolve) => void setTimeout(resolve, PATIENCE_MS))])
}

async function decodePictures(): Promise<void> {
  await new Promise(requestAnimationFrame)
  nextFrame = undefined
  await Promise.allSettled([...document.images].filter(isInSight).map((image) => image.decode()))
}

function isInSight(image: HTMLImageElement): boolean {
  const { top, bottom, left, right } = image.getBoundingClientRect()
  return bottom > 0 && right > 0 && top < window.innerHeight && left < window.innerWidth
}
