/** Lets a limited number of things happen at once; the others wait in the order in which they came. */
export interface Slots {
  /** `onWait` hears how many are waiting, this one included, only when there is a wait. */
  acquire: (onWait?: (queued: number) => void) => Promise<void>
  release: () => void
  /** Holds a slot for the time of the work. */
  run: <T>(work: () => Promise<T>) => Promise<T>
  state: () => { inFlight: number; queued: number; limit: number }
}

export function createSlots(limit: number): Slots {
  const waiting: (() => void)[] = []
  let inFlight = 0

  async function acquire(onWait?: (queued: number) => void): Promise<void> {
    if (inFlight < limit) {
      inFlight += 1
      return
    }
    onWait?.(waiting.length + 1)
    await new Promise<void>((resolve) => {
      waiting.push(resolve)
    })
  }

  /** The slot passes straight on: if it were free for a moment, somebody who just came could take it too. */
  function release(): void {
    const next = waiting.shift()
    if (next) next()
    else inFlight = Math.max(0, inFlight - 1)
  }

  async function run<T>(work: () => Promise<T>): Promise<T> {
    await acquire()
    try {
      return await work()
    } finally {
      release()
    }
  }

  return { acquire, release, run, state: () => ({ inFlight, queued: waiting.length, limit }) }
}
