import type { Locator } from 'playwright-core'

const ATTEMPTS = 4

/**
 * Drags an image with the mouse until its outcome shows. While the page still settles a drag can miss the image;
 * then it is repeated, as a person would.
 */
export async function dragImage(
  image: Locator,
  target: Locator,
  outcome: Locator,
  /** Where it is taken hold of, if something covers its middle. */
  sourcePosition?: { x: number; y: number },
): Promise<void> {
  for (let attempt = 1; attempt < ATTEMPTS; attempt += 1) {
    await image.dragTo(target, { sourcePosition })
    const arrived = outcome.waitFor({ timeout: 3000 }).then(() => true)
    if (await arrived.catch(() => false)) return
  }
  await image.dragTo(target, { sourcePosition })
  await outcome.waitFor()
}
