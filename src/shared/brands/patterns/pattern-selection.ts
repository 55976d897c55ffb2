export const PATTERN_SELECTION_MAX = 2

/** The patterns that the user kept, out of the brand's own. */
export function sanitizePatternSelection(raw: unknown, ownIds: ReadonlySet<string>): string[] | null {
  if (!Array.isArray(raw)) return null
  const kept = raw.filter((id): id is string => typeof id === 'string' && ownIds.has(id))
  return [...new Set(kept)].slice(0, PATTERN_SELECTION_MAX)
}

/** Which pattern each of the two packshots shows; a single one is shown twice. */
export function patternShotAssignments(selection: readonly string[]): string[] {
  const [first, second = first] = selection
  return first && second ? [first, second] : []
}

interface PatternShotImage {
  purpose?: string | null
  patternId?: string | null
  disliked?: boolean
  status: string
  fileName: string | null
}

/** The board's packshot for each assignment, or null. `ready` asks for finished pictures only. */
export function patternShotImages<T extends PatternShotImage>(
  images: readonly T[],
  selection: readonly string[] | null,
  ready: boolean,
): (T | null)[] {
  const taken = new Set<T>()
  return patternShotAssignments(selection ?? []).map((id) => {
    const image = images.find(
      (candidate) =>
        candidate.purpose === 'pattern' &&
        candidate.patternId === id &&
        !candidate.disliked &&
        !taken.has(candidate),
    )
    if (!image) return null
    taken.add(image)
    return ready && !(image.status === 'completed' && image.fileName) ? null : image
  })
}
