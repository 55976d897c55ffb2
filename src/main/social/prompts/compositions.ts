/** An arrangement that posts can be built on. */
export interface SocialComposition {
  key: string
  /** How many pictures it suits. */
  min: number
  max: number
  brief: string
}

const composition = (key: string, min: number, max: number): SocialComposition => ({
  key,
  min,
  max,
  brief: key,
})

export const SOCIAL_COMPOSITIONS: readonly SocialComposition[] = [
  composition('number-hero', 1, 2),
  composition('sticker-stack', 0, 2),
  composition('type-poster', 0, 0),
  composition('full-bleed', 1, 1),
  composition('grid-set', 3, 10),
]

/** Different ones for a brand's next post. The sequence is the number of posts that it has. */
export function socialCompositionShortlist(
  pictureCount: number,
  sequence: number,
  count = 3,
): SocialComposition[] {
  const eligible = SOCIAL_COMPOSITIONS.filter(({ min, max }) => min <= pictureCount && pictureCount <= max)
  const start = eligible.length > 0 ? sequence % eligible.length : 0
  return [...eligible.slice(start), ...eligible.slice(0, start)].slice(0, count)
}

/** Lines for the prompt; none for an empty list. */
export function describeCompositionShortlist(list: readonly SocialComposition[]): string[] {
  return list.length === 0 ? [] : ['', 'STRUCTURES FOR THIS POST:', ...list.map(({ key }) => `  ${key}`)]
}
