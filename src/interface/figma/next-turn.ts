/** As long as nobody notices that a click or a key has to wait. */
const TURN_MS = 50

let beganAt = 0

/**
 * For work that can take a moment and comes in several pieces: lets the window answer people between two of them, as
 * soon as they have waited for long enough to notice. More often would cost time, because the page is drawn anew.
 */
export async function nextTurn(): Promise<void> {
  if (performance.now() - beganAt < TURN_MS) return
  await new Promise((resolve) => setTimeout(resolve))
  beganAt = performance.now()
}
