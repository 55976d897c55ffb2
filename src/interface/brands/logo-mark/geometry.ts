export type Scope = paper.PaperScope
export type Item = paper.Item
export type PathItem = paper.PathItem
/** Several closed lines that are one shape: an O has two. */
export type Outline = paper.CompoundPath
export type Line = paper.Path

/**
 * Works with outlines in a scene of its own, which is gone afterwards. Null when the geometry fails. The work can't wait
 * for anything: the library draws in the scene that was used last.
 */
export async function withGeometry<Result>(work: (scope: Scope) => Result): Promise<Result | null> {
  // Loaded when first needed: most visits to the studio do without it.
  const library = (await import('paper/dist/paper-core.js')) as unknown as { default: Scope }
  const scope = new library.default.PaperScope()
  try {
    scope.setup(new scope.Size(1, 1))
    return work(scope)
  } catch {
    return null
  } finally {
    scope.project?.remove()
  }
}

/** An outline beside the scene. */
export function readOutline(
  scope: Scope,
  { d, fillRule }: { d: string; fillRule: 'nonzero' | 'evenodd' },
): Outline {
  const outline = new scope.CompoundPath({ pathData: d, insert: false })
  outline.fillRule = fillRule
  return outline
}

export function linesOf(outline: Outline): Line[] {
  return outline.children.filter((child): child is Line => child.className === 'Path')
}
