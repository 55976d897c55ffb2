/** Chance that repeats itself: the same text always gives the same row of numbers. */
export interface Seeded {
  /** From 0 up to 1. */
  number: () => number
  between: (low: number, high: number) => number
  pick: <T>(list: readonly T[]) => T
}

export function seeded(text: string): Seeded {
  let state = 2_166_136_261
  for (const character of text) state = Math.imul(state ^ (character.codePointAt(0) ?? 0), 16_777_619)
  const number = () => {
    state = Math.imul(state ^ (state >>> 15), 2_246_822_507) + 0x9e37_79b9
    const mixed = Math.imul(state ^ (state >>> 13), 3_266_489_909)
    return ((mixed ^ (mixed >>> 16)) >>> 0) / 2 ** 32
  }
  return {
    number,
    between: (low, high) => low + (high - low) * number(),
    pick: (list) => list[Math.floor(number() * list.length)] as (typeof list)[number],
  }
}
