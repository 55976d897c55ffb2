import { removeAttributes, rewriteRootTag } from '#shared/svg-text.ts'
import { type Item, type PathItem, type Scope, withGeometry } from './geometry.ts'
import type { VectorLogoMark } from './logo-mark.ts'

const MAX_PATHS = 600
const MIN_SIDE = 0.001
/** In the drawing's units. */
const TOUCHING = 0.01
/** What can't be turned into plain outlines, or would change how they look. */
const UNSUPPORTED =
  /<(?:mask|image|use|text|style|linearGradient|radialGradient|pattern|filter)\b|\s(?:mask|clip-path|filter|class)\s*=/i

/** Unites the dark shapes of a drawing, with the light ones cut out of those below them. */
export async function traceLogo(svg: string): Promise<VectorLogoMark | null> {
  if (UNSUPPORTED.test(svg)) return null
  // Without a size of its own the drawing keeps its units.
  const drawing = rewriteRootTag(svg, (tag) => removeAttributes(tag, 'viewBox', 'width', 'height'))
  return withGeometry((scope) => {
    const root = scope.project.importSVG(drawing, { expandShapes: true, insert: false })
    const ink = uniteInk(scope, collectPaths(scope, root))
    if (!ink || ink.isEmpty()) return null
    const { x, y, width: w, height: h } = ink.bounds
    if (!(w > MIN_SIDE && h > MIN_SIDE)) return null
    const fillRule = ink.fillRule === 'evenodd' ? 'evenodd' : 'nonzero'
    return { kind: 'vector', d: ink.pathData, fillRule, box: { x, y, w, h } }
  })
}

function collectPaths(scope: Scope, item: Item): PathItem[] {
  if (item.clipMask) return []
  if (item instanceof scope.PathItem) return [item]
  if (item instanceof scope.Group) return item.children.flatMap((child) => collectPaths(scope, child))
  throw new Error(`No outline: ${item.className}`)
}

function uniteInk(scope: Scope, paths: readonly PathItem[]): PathItem | null {
  if (paths.length > MAX_PATHS) return null
  // Kept apart while they don't touch: each shape is only joined with its neighbours.
  let parts: PathItem[] = []
  for (const path of paths) {
    const { fillColor, strokeColor, strokeWidth } = path
    if (strokeColor && strokeWidth > 0) return null
    // Drawing programs leave invisible frames behind.
    if (!fillColor) continue
    const { near = [], apart = [] } = Object.groupBy(parts, ({ bounds }) =>
      bounds.intersects(path.bounds, TOUCHING) ? 'near' : 'apart',
    )
    const changed = isDark(fillColor)
      ? [near.reduce((joined, part) => part.unite(joined, { insert: false }), path)]
      : near.map((part) => part.subtract(path, { insert: false })).filter((part) => !part.isEmpty())
    parts = [...apart, ...changed]
  }
  const [first, ...others] = parts
  if (!first || others.length === 0) return first ?? null
  return new scope.CompoundPath({ children: parts.flatMap(plainLines), fillRule: 'nonzero', insert: false })
}

/** For the rule `nonzero`, in which a hole turns the other way round. */
function plainLines(part: PathItem): Item[] {
  const plain = part.fillRule === 'evenodd' ? part.unite(part, { insert: false }) : part
  return plain.className === 'CompoundPath' ? [...plain.children] : [plain]
}

function isDark({ red, green, blue }: NonNullable<PathItem['fillColor']>): boolean {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.5
}
