/*
 * Turns a short notation for nodes and connections into a full canvas document with fixed title,
 * times and positions, so that a test spells out only what matters to it.
 */
import { emptyGlobals, type Orchestration } from '#shared/canvas/canvas-document.ts'
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'

export type CanvasParts = Record<string, [type: CanvasNodeType, data: object]>

/** A document as the database holds it. `lines` reads `source.port > target.port`. */
export function storedCanvas(parts: CanvasParts, lines: string[] = [], id = 7): Orchestration {
  return {
    id,
    title: 'Tea',
    globals: { ...emptyGlobals(), model: 'cheap' },
    nodes: Object.entries(parts).map(([name, [type, data]]) => {
      return { id: name, type, position: { x: 0, y: 0 }, data }
    }),
    edges: lines.map((line) => {
      // `a.image-out > b.image-in` becomes `a`, `image-out`, `b`, `image-in`. A dot inside a name
      // would shift the parts, and the spaces around `>` are required.
      const [source, sourceHandle, target, targetHandle] = line.split(/\.| > /)
      return { id: line, source, sourceHandle, target, targetHandle }
    }),
    createdAt: 1,
    updatedAt: 1,
  }
}
