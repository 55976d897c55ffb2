/** Prints a measured ratio beside its limit. One past its limit makes the whole file fail. */
export function report(name: string, ratio: number, limit: number): void {
  console.log(`${name}: ${ratio.toFixed(2)} (${limit})`)
  if (ratio > limit) process.exitCode = 1
}

export async function timed(work: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now()
  await work()
  return performance.now() - startedAt
}
