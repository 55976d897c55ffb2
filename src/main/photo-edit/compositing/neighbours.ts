/** The strongest value near each place, up to the reach. */
export function strongestNear(values: Uint8Array, width: number, reach: number): Uint8Array {
  let found = values
  // Three places at a time see three times as far in the next round.
  for (let [step, seen] = [1, 0]; seen < reach; seen += step, step = Math.min(3 * step, reach - seen)) {
    for (const distance of [step, step * width]) {
      const before = found
      found = before.slice()
      for (let low = 0, high = distance; high < found.length; low += 1, high += 1) {
        const one = before[low] ?? 0
        const other = before[high] ?? 0
        if (one > (found[high] ?? 0)) found[high] = one
        if (other > (found[low] ?? 0)) found[low] = other
      }
    }
  }
  return found
}

export function weakestNear(values: Uint8Array, width: number, reach: number): Uint8Array {
  const invert = (value: number) => 255 - value
  return strongestNear(values.map(invert), width, reach).map(invert)
}

/** The places that hang together, part by part. */
export function* connectedParts(isMember: Uint8Array, width: number): Generator<number[]> {
  const left = isMember.slice()
  for (let start = left.indexOf(1); start >= 0; start = left.indexOf(1, start)) {
    left[start] = 0
    const part = [start]
    for (const place of part) {
      for (const next of [place - 1, place + 1, place - width, place + width]) {
        if (!left[next]) continue
        left[next] = 0
        part.push(next)
      }
    }
    yield part
  }
}
