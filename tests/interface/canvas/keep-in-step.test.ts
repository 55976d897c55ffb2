/*
 * Checks that a node keeps its stored model while the list of models is still on its way, and gets
 * another one when the list turns out empty. The test holds the promise for the list itself, so it
 * can look at the node before and after the answer.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { studio } from '../../support/canvas-jobs.ts'
import { storedCanvas } from '../../support/stored-canvas.ts'
import { until } from '../../support/until.ts'

const { openCanvas } = await import('#interface/canvas/open-canvases.ts')

test("a node keeps its model until the models are known, and an empty list isn't asked for without end", async () => {
  let asked = 0
  const list = Promise.withResolvers<[]>()
  studio.logoModels = () => {
    asked += 1
    return list.promise
  }
  const brand = { recipeId: 'bundled-brand', modelId: 'vectors' }
  studio.documents.set(1, storedCanvas({ brand: ['function', brand] }, [], 1))
  const open = await openCanvas(1)
  assert(open.ok)
  const node = open.canvas.node('brand') as NodeOf<'function'>
  assert.deepEqual([node.data.inputMode, node.data.modelId], ['no-input', 'vectors'])

  list.resolve([])
  await until(() => node.data.modelId === 'cheap')
  // Looking at a document doesn't change it.
  assert.equal(open.canvas.hasUnsaved, false)
  // How often the list was asked for up to here doesn't matter, only that the number no longer
  // grows.
  const before = asked
  await new Promise((resolve) => setTimeout(resolve, 50))
  assert.equal(asked, before)
})
