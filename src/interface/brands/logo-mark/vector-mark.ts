import { removeAttributes, rewriteRootTag } from '#shared/svg-text.ts'
import { type Item, type PathItem, type Scope, withGeometry } from './geometry.ts'
import type { VectorLogoMark } from './logo-mark.ts'

const MAX_PATHS = 600
const MIN_SIDE = 0.001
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
    const ink = uniteInk(collectPaths(scope, root))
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

function uniteInk(paths: readonly PathItem[]): PathItem | null {
  if (paths.length > MAX_PATHS) return null
  let ink: PathItem | null = null
  for (const path of paths) {
    const { fillColor, strokeColor, strokeWidth } = path
    if (strokeColor && strokeWidth > 0) return null
    // Drawing programs leave invisible frames behind.
    if (!fillColor) continue
    if (isDark(fillColor)) ink = ink ? ink.unite(path, { insert: false }) : path
    else ink &&= ink.subtract(path, { insert: false })
  }
  return ink
}

function isDark({ red, green, blue }: NonNullable<PathItem['fillColor']>): boolean {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.5
}
