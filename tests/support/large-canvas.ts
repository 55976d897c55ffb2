import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'

const COLUMNS = 6
const GROUP = { width: 1500, height: 900 }
const TEXT = 'A small green teapot on a linen cloth, morning light from the left, steam rising. '

/** Prompts with settings, a reference and two results each: five nodes for every one of them. */
export function largeCanvas(prompts: number, fileNames: readonly string[]) {
  const fileName = (index: number) => fileNames[index % fileNames.length] ?? null
  const groups = Array.from({ length: prompts }, (_, index) => {
    const left = (index % COLUMNS) * GROUP.width
    const top = Math.floor(index / COLUMNS) * GROUP.height
    const node = (name: string, type: CanvasNodeType, x: number, y: number, data: object) => {
      return { id: `${name}-${index}`, type, position: { x: left + x, y: top + y }, data }
    }
    const result = (offset: number) => {
      return { promptNodeId: `prompt-${index}`, status: 'completed', fileName: fileName(index + offset) }
    }
    const line = (source: string, from: PortId, target: string, to: PortId): CanvasEdge => ({
      id: `${source}-${target}-${index}`,
      source: `${source}-${index}`,
      sourceHandle: from,
      target: `${target}-${index}`,
      targetHandle: to,
    })
    return {
      nodes: [
        node('settings', 'promptSettings', 0, 0, { model: 'google/gemini-3.1-flash-image', numberOfRuns: 2 }),
        node('image', 'image', 0, 420, { fileNames: [fileName(index)] }),
        node('prompt', 'prompt', 330, 120, { prompt: TEXT.repeat(1 + (index % 3)) }),
        node('first', 'output', 800, 0, result(1)),
        node('second', 'output', 1120, 0, result(2)),
      ],
      edges: [
        line('settings', 'settings-out', 'prompt', 'settings-in'),
        line('image', 'image-out', 'prompt', 'image-in'),
        line('prompt', 'prompt-out', 'first', 'output-in'),
        line('prompt', 'prompt-out', 'second', 'output-in'),
      ],
    }
  })
  return { nodes: groups.flatMap(({ nodes }) => nodes), edges: groups.flatMap(({ edges }) => edges) }
}
