import assert from 'node:assert/strict'
import { test } from 'node:test'
import { lineAroundResults } from '#interface/canvas/rules/result-line.ts'

const PROMPT = { x: 100, y: 50 }
const from = { x: 484, y: 186 }
const size = { width: 288, height: 330 }

test('a line to a result behind another one touches no other picture, and no card below the prompt', () => {
  const lineTo = (x: number, y: number) =>
    lineAroundResults({ source: PROMPT, target: { x, y }, from, to: { x, y: y + size.height / 2 } })
  assert.equal(lineTo(580, 50), null)
  assert.equal(lineTo(580, 470), null)

  const pictures = [900, 1220].flatMap((x) => [50, 470].map((y) => ({ x, y, ...size })))
  const effect = { x: 100, y: 390, width: 768, height: 600 }
  const things = [{ x: 580, y: 50, ...size }, ...pictures, effect]
  for (const target of pictures) {
    const points = [...(lineTo(target.x, target.y) ?? '').matchAll(/(-?[\d.]+) (-?[\d.]+)/g)]
    const way = points.map(([, x, y]) => ({ x: Number(x), y: Number(y) }))
    assert.deepEqual([way[0], way.at(-1)], [from, { x: target.x, y: target.y + size.height / 2 }])
    for (const [index, end] of way.entries()) {
      const start = way[index - 1] ?? end
      const covered = things.filter(
        ({ x, y, width, height }) =>
          Math.max(start.x, end.x) > x &&
          Math.min(start.x, end.x) < x + width &&
          Math.max(start.y, end.y) > y &&
          Math.min(start.y, end.y) < y + height,
      )
      assert.deepEqual(covered, [], JSON.stringify({ target, start, end }))
    }
  }
})
