/** Prints a measured ratio beside its limit. One past its limit makes the whole file fail. */
export function report(name: string, ratio: number, limit: number): void {
  console.log(`${name}: ${ratio.toFixed(2)} (${limit})`)
  if (ratio > limit) process.exitCode = 1
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN
}

export async function timed(work: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now()
  await work()
  return performance.now() - startedAt
}

/**
 * How many times as long `work` takes as `yardstick`. They run in turns, and the quickest run of each counts: the
 * others tell more about what else the computer was doing.
 */
export async function ratioOfTimes(
  rounds: number,
  work: () => Promise<unknown>,
  yardstick: () => Promise<unknown>,
  /** What happens before each of them and doesn't count. */
  prepare: () => Promise<unknown> = async () => {},
): Promise<number> {
  const times: [work: number[], yardstick: number[]] = [[], []]
  for (let round = 0; round < rounds; round += 1) {
    await prepare()
    times[0].push(await timed(work))
    await prepare()
    times[1].push(await timed(yardstick))
  }
  return Math.min(...times[0]) / Math.min(...times[1])
}

/** The typical time of a short piece of work in milliseconds, taken from the quietest of ten series. */
export function medianMs(work: () => unknown): number {
  const series = Array.from({ length: 10 }, () => {
    const times = Array.from({ length: 15 }, () => {
      const startedAt = performance.now()
      work()
      return performance.now() - startedAt
    })
    return median(times)
  })
  return Math.min(...series)
}
