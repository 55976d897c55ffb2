const PACE_MS = 1_500
/** Together with what comes after it, a call stays below an assistant's patience. */
const PATIENCE_MS = 35_000

/** Reads until the studio is done with it, or as long as one call may take: asking again and again costs an assistant. */
export async function waitFor<T>(read: () => Promise<T>, isDone: (state: T) => boolean): Promise<T> {
  const giveUpAt = Date.now() + PATIENCE_MS
  let state = await read()
  while (!isDone(state) && Date.now() < giveUpAt) {
    await new Promise((resolve) => setTimeout(resolve, PACE_MS))
    state = await read()
  }
  return state
}
