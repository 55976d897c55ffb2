/*
 * Places for new results and free spots for moved nodes are checked against exact coordinates.
 * Most tests build a list of nodes, turn it into a graph without edges and ask for a place, adding
 * each answer to the list before the next question. So the order of calls shapes the outcome. The
 * two rules must agree: a place that is given to a result has to be one that the search for a free
 * spot leaves alone. Lines between nodes are checked as boxes, like the nodes themselves.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Position, Size } from '#shared/canvas/canvas-nodes.ts'
import { type Box, boxOf, findFreeSpot, isApart } from '#interface/canvas/rules/free-spot.ts'
import { piecesOfLine } from '#interface/canvas/rules/result-line.ts'
import { outputGridCell, resultPlace } from '#interface/canvas/rules/result-places.ts'

const graphOf = (nodes: readonly CanvasNode[]) => canvasGraph(nodes, [])
function nodeOf(type: string, { x, y }: Position, data: object = {}, size?: Size): CanvasNode {
  const stored = { id: `${type} ${x} ${y}`, type, position: { x, y }, data }
  // Without a size the node explicitly has none, whatever sanitizing gave it.
  return { ...sanitizeCanvas({ nodes: [stored], edges: [] }).nodes[0], size } as CanvasNode
}
/**
 * The id is replaced by a fixed one, so that results can name their prompt through promptNodeId.
 */
const prompt = { ...nodeOf('prompt', { x: 100, y: 50 }), id: 'prompt' }
/** The next results of the prompt, each at its place. */
function results(count: number, aspectRatio: string, ...others: CanvasNode[]): Position[] {
  const nodes: CanvasNode[] = [prompt, ...others]
  return Array.from({ length: count }, () => {
    const wanted = resultPlace(graphOf(nodes), 'prompt', aspectRatio)
    const data = { promptNodeId: 'prompt', status: 'processing', imageId: 'job', aspectRatio }
    const result = nodeOf('output', wanted, data)
    // A shift of 0,0 means that the wanted place is free already. Otherwise a new result would
    // jump away from where it was put.
    assert.deepEqual(findFreeSpot(graphOf(nodes), [result]), { x: 0, y: 0 })
    nodes.push(result)
    return wanted
  })
}

test('results fill a growing square beside their prompt, tall ones without lying on each other', () => {
  // Each cell reads as column, row. A new ring starts at the top of a new column, runs down and
  // then back to the left: 4 is 2,0, then come 2,1, 2,2, 1,2 and 0,2, and 9 opens the next ring at
  // 3,0.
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
  // At a width of 288 a 4:5 picture is 360 high, which still fits into the row step of 420, so the
  // places are the same as for squares.
  assert.deepEqual(results(4, '4:5'), square)
  // A 9:16 picture is 512 high, more than the usual step of 420. The third result is in the second
  // row and must start lower than that.
  const [, , below] = results(9, '9:16')
  assert(below && below.y - 50 > (288 * 16) / 9)
})

test('results stay near a card in their way, in their columns, and no line to them passes behind it', () => {
  const card = nodeOf(
    'function',
    { x: 0, y: 390 },
    { recipeId: 'bundled-glass' },
    { width: 768, height: 600 },
  )
  for (const { x, y } of results(5, '1:1', card)) {
    // The columns are 320 apart. A result at y 50 ends at 380, just above the card at 390, while
    // one at 470 in the first column would lie on it.
    assert([580, 900, 1220].includes(x) && Math.abs(y - 50) <= 420, `${x} ${y}`)
    const line = piecesOfLine(boxOf(prompt), { x, y, width: 288, height: 330 })
    assert(
      line.every((piece) => isApart(boxOf(card), piece)),
      `${x} ${y}`,
    )
  }
})

test('results leave the place beside the next prompt to its own', () => {
  const next = nodeOf('prompt', { x: 100, y: 450 })
  const outputs = results(4, '1:1', next).map((place) => nodeOf('output', place, { promptNodeId: 'prompt' }))
  // The fourth cell of the first prompt would be 580,470 and would cover this place, so its
  // results have to go elsewhere.
  assert.deepEqual(resultPlace(graphOf([prompt, next, ...outputs]), next.id, '1:1'), { x: 580, y: 450 })
})

test('results of cards that stand close together hide no line to each other', () => {
  // The gaps between these cards are 110, 30 and 30 high, so three results for each cannot simply
  // stand in rows beside their own card.
  const cards = [0, 300, 520, 740].map((y) =>
    nodeOf('function', { x: 0, y }, { recipeId: 'bundled-line-art' }, { width: 384, height: 190 }),
  )
  const nodes = [...cards]
  const lines: Box[] = []
  for (const card of cards.flatMap((one) => [one, one, one])) {
    const result = nodeOf('output', resultPlace(graphOf(nodes), card.id, '1:1'), { promptNodeId: card.id })
    nodes.push(result)
    lines.push(...piecesOfLine(boxOf(card), boxOf(result)))
  }
  // The check waits until all results are placed, since a later one could cover a line that was
  // clear when it was drawn.
  for (const node of nodes) {
    assert(
      lines.every((line) => isApart(boxOf(node), line)),
      node.id,
    )
  }
})

test('a copy that has to make way for results hides no line to them', () => {
  const outputs = results(12, '1:1').map((place) => nodeOf('output', place, { promptNodeId: 'prompt' }))
  const copy = nodeOf('image', { x: 580, y: 400 }, {}, { width: 288, height: 330 })
  const { x, y } = findFreeSpot(graphOf([prompt, ...outputs]), [copy])
  // The search returns a shift, not a position, so it is added to where the copy stood. The copy
  // may then be right of the gap, left of the prompt's right edge at 484, below the lines or above
  // the row at 50.
  const [left, top] = [copy.position.x + x, copy.position.y + y]
  // They run down in the gap between the prompt and its first column, to the last row.
  assert(left >= 580 || left + 288 <= 484 || top >= 1310 + 165 || top + 330 <= 50, `${left} ${top}`)
})

test('what would cover a node goes to the nearest free place, a group as a whole', () => {
  const square = { width: 100, height: 100 }
  const taken = graphOf([
    nodeOf('splitter', { x: 0, y: 0 }, {}, square),
    // Its picture is still to come.
    nodeOf('image', { x: 1000, y: 0 }, {}, { width: 288, height: 150 }),
    nodeOf('prompt', { x: 3000, y: 0 }, {}, { width: 9000, height: 9000 }),
  ])
  const spot = (...places: [x: number, y: number][]) => {
    const group = places.map(([x, y]) => nodeOf('function', { x, y }, {}, square))
    const { x, y } = findFreeSpot(taken, group)
    // Adding 0 turns -0 into 0, which strict deepEqual tells apart.
    return [x + 0, y + 0]
  }
  // Touching edges do not count as covering.
  assert.deepEqual(spot([100, 0]), [0, 0])
  // A shift of 30 would be enough to touch, but a node that has to move ends up with some
  // distance: 70 + 80 leaves 50 to the edge at 100.
  assert.deepEqual(spot([70, 10]), [80, 0])
  assert.deepEqual(spot([10, 40]), [0, 120])
  // The stored height of the picture ends at 150, yet a node at 200 has to move down to 360, so
  // room is kept for a taller one.
  assert.deepEqual(spot([1100, 200]), [0, 160])
  // To the right, where one alone would go, the other one would lie on the node.
  assert.deepEqual(spot([60, 0]), [80, 0])
  assert.deepEqual(spot([-110, 0], [60, 0]), [0, -160])
  // Even from deep inside a huge node the nearest way out is found: 100 in from the left edge, it
  // goes 240 to the left and ends 40 before it.
  assert.deepEqual(spot([3100, 4000]), [-240, 0])
})
