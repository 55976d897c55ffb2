import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Position } from '#shared/canvas/canvas-nodes.ts'
import { outputGridCell, resultPlace } from '#interface/canvas/rules/result-places.ts'

function place(nodes: readonly unknown[], ratio = '1:1'): Position {
  return resultPlace(canvasGraph(sanitizeCanvas({ nodes: [...nodes], edges: [] }).nodes, []), 'prompt', ratio)
}
const prompt = { id: 'prompt', type: 'prompt', position: { x: 100, y: 50 } }
/** The next results of the prompt, each at its place. */
function results(count: number, aspectRatio: string): Position[] {
  const nodes: unknown[] = [prompt]
  return Array.from({ length: count }, (_, index) => {
    const position = place(nodes, aspectRatio)
    const data = { promptNodeId: 'prompt', status: 'processing', imageId: 'job', aspectRatio }
    nodes.push({ id: `output-${index}`, type: 'output', position, data })
    return position
  })
}

test('results fill a growing square beside their prompt, tall ones without lying on each other', () => {
  assert.deepEqual(
    Array.from({ length: 10 }, (_, index) => Object.values(outputGridCell(index)).join()),
    ['0,0', '1,0', '1,1', '0,1', '2,0', '2,1', '2,2', '1,2', '0,2', '3,0'],
  )
  const square = [
    { x: 580, y: 50 },
    { x: 900, y: 50 },
    { x: 900, y: 470 },
    { x: 580, y: 470 },
  ]
  assert.deepEqual(results(4, '1:1'), square)
  assert.deepEqual(results(4, '4:5'), square)
  const [, , below] = results(4, '9:16')
  assert(below && below.y - 50 > (288 * 16) / 9)
  const [first] = results(1, '2:3')
  const data = { promptNodeId: 'prompt', status: 'processing', imageId: 'job', aspectRatio: '2:3' }
  const tall = [0, 320].map((x) => ({ id: `${x}`, type: 'output', position: { x: 580 + x, y: 50 }, data }))
  const { y } = place([prompt, ...tall])
  // A square below a tall one keeps clear of its frame too.
  assert(first && y - first.y > 288 * 1.5 + 40, String(y))
})

test('a taken place moves a result to the nearest free one, and nowhere if all are taken', () => {
  const other = (x: number, y: number, size?: CanvasNode['size']) => {
    const [node] = sanitizeCanvas({
      nodes: [{ id: `${x},${y}`, type: 'splitter', position: { x, y } }],
      edges: [],
    }).nodes
    return { ...node, size } as CanvasNode
  }
  const [source] = sanitizeCanvas({ nodes: [prompt], edges: [] }).nodes
  assert(source)
  const near = canvasGraph([source, other(580 + 280, 50)], [])
  assert.deepEqual(resultPlace(near, 'prompt', '1:1'), { x: 540, y: 50 - 40 })
  const wall = canvasGraph([source, other(-3000, -3000, { width: 9000, height: 9000 })], [])
  assert.deepEqual(resultPlace(wall, 'prompt', '1:1'), { x: 580, y: 50 })
})
