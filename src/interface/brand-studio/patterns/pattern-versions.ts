import { PATTERN_SELECTION_MAX } from '#shared/brands/patterns/pattern-selection.ts'
import type { BrandPattern } from '#shared/brands/patterns/pattern-recipes.ts'

type Version = Pick<BrandPattern, 'id' | 'parentId'>

/** More steps than anybody edits; stored patterns could point at each other. */
const MAX_GENERATIONS = 50

/** Each original with its versions right behind it. */
export function inFamilies<Pattern extends Version>(patterns: readonly Pattern[]): Pattern[] {
  const known = new Map(patterns.map((pattern) => [pattern.id, pattern]))
  const originals = patterns.filter((pattern) => !parentOf(pattern))
  const versions = Map.groupBy(patterns.filter(parentOf), originalOf)
  return originals.flatMap((original) => [original, ...(versions.get(original) ?? [])])

  function parentOf({ parentId }: Pattern): Pattern | undefined {
    return parentId === null ? undefined : known.get(parentId)
  }

  function originalOf(pattern: Pattern): Pattern {
    let original = pattern
    for (let step = 0; step < MAX_GENERATIONS; step += 1) original = parentOf(original) ?? original
    return original
  }
}

/** A further pick lets the oldest go. */
export function togglePick(selection: readonly string[], id: string): string[] {
  if (selection.includes(id)) return selection.filter((picked) => picked !== id)
  return [...selection, id].slice(-PATTERN_SELECTION_MAX)
}

/** A version that is new takes the place of the pattern it was made from. Null when nothing changes. */
export function followNewVersions(
  selection: readonly string[],
  patterns: readonly Version[],
  before: readonly string[],
): string[] | null {
  let followed: string[] | null = null
  for (const { id, parentId } of patterns) {
    const place = before.includes(id) ? -1 : (followed ?? selection).indexOf(parentId ?? '')
    if (place !== -1) followed = (followed ?? selection).with(place, id)
  }
  return followed
}
