/*
 * Ten results are placed beside a prompt, one after another, in several kinds of crowd, and both
 * their places and the lines to them are checked. The node list grows with each result, so a place
 * is chosen against all the earlier ones. Lines are checked in a second pass, once the whole crowd
 * stands, because a later result could cover an earlier line. Each line is cut into boxes, so one
 * overlap check serves nodes and lines alike.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { type Box, boxOf, isApart } from '#interface/canvas/rules/free-spot.ts'
import { resultLine } from '#interface/canvas/rules/result-line.ts'
import { resultPlace } from '#interface/canvas/rules/result-places.ts'

const PROMPT = { x: 100, y: 50, width: 384, height: 272 }
const CROWDS: Record<string, Box[]> = {
  nothing: [],
  'an effect below': [{ x: 100, y: 390, width: 768, height: 600 }],
  'a picture right beside it': [{ x: 508, y: 30, width: 288, height: 330 }],
  'a wide card beside it, and a prompt below': [
    { x: 520, y: -60, width: 768, height: 600 },
    { x: 100, y: 350, width: 384, height: 272 },
  ],
}

for (const [crowd, boxes] of Object.entries(CROWDS)) {
  test(`ten results of a prompt with ${crowd} are near, on nothing else, and their lines behind nothing`, () => {
    const nodes = [
      nodeAt(PROMPT, 'prompt'),
      ...boxes.map((box) => nodeAt(box, 'function', { recipeId: 'bundled-glass' })),
    ]
    for (let count = 0; count < 10; count += 1) {
      const place = resultPlace(canvasGraph(nodes, []), nodes[0]!.id, '1:1')
      const result = nodeAt({ ...place, width: 288, height: 330 }, 'output', { promptNodeId: nodes[0]!.id })
      assert(nodes.every((other) => isApart(boxOf(other), boxOf(result))))
      // The place right beside the prompt is x 580: its left edge 100, its width 384 and a gap of
      // 96. Results may drift from there, but not out of its neighbourhood.
      assert(Math.abs(place.x - 580) < 1300 && Math.abs(place.y - 50) < 900, JSON.stringify(place))
      nodes.push(result)
    }
    for (const result of nodes.filter(({ type }) => type === 'output')) {
      const pieces = piecesDrawn(result)
      const hiding = nodes.filter((node) => pieces.some((piece) => !isApart(boxOf(node), piece)))
      assert.deepEqual(hiding, [], JSON.stringify(result.position))
    }
  })
}

function nodeAt({ x, y, width, height }: Box, type: string, data = {}): CanvasNode {
  const stored = { id: `${type} ${x} ${y}`, type, position: { x, y }, data }
  // The size is set after sanitizing and wins over what came back, so the boxes have exactly the
  // numbers of the test.
  return { ...sanitizeCanvas({ nodes: [stored], edges: [] }).nodes[0]!, size: { width, height } }
}

/** From the middle of one side to the middle of the other, where the ports stand out a little. */
function piecesDrawn({ position }: CanvasNode): Box[] {
  const from = { x: PROMPT.x + PROMPT.width + 7, y: PROMPT.y + PROMPT.height / 2 }
  const to = { x: position.x - 7, y: position.y + 165 }
  const line = resultLine({ source: PROMPT, target: position, from, to })
  const points = [...line.matchAll(/(-?[\d.]+) (-?[\d.]+)/g)].map(([, x, y]) => ({
    x: Number(x),
    y: Number(y),
  }))
  // If the expression above missed the ends of the path, the pieces would describe another line
  // and the overlap check would prove nothing.
  assert.deepEqual([points[0], points.at(-1)], [from, to])
  // Without its first point the list is shifted by one, so points[index] is the point before end.
  // A step from 491,186 to 532,186 gives a box 41 wide and 0 high.
  return points.slice(1).map((end, index) => {
    const start = points[index]!
    const [x, y] = [Math.min(start.x, end.x), Math.min(start.y, end.y)]
    return { x, y, width: Math.abs(end.x - start.x), height: Math.abs(end.y - start.y) }
  })
}
