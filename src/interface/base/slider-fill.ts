/** For the kit's slider, together with `fillFrom`. */
export const FILLED_FROM_NEUTRAL = { range: 'left-(--fill-from)! right-(--fill-to)!' }

/** Fills a slider from the value that changes nothing, not from its end: otherwise it looks half full when unset. */
export function fillFrom(neutral: number, value: number, min: number, max: number): Record<string, string> {
  const share = (at: number) => (100 * (Math.min(max, Math.max(min, at)) - min)) / (max - min)
  const [from, to] = [share(neutral), share(value)].toSorted((a, b) => a - b) as [number, number]
  return { '--fill-from': `${from}%`, '--fill-to': `${100 - to}%` }
}
