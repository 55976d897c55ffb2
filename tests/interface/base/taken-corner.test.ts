/*
 * Checks that the corner values combine what live scopes report: a drawer's width of 40 stays
 * while a stage adds 3.5 of height, and stopping a scope takes back its own share and leaves the
 * other's.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope } from 'vue'
import { takenHeightRem, takenWidthPct, useTakenCorner } from '#interface/base/taken-corner.ts'

test('notices stand beside a drawer, and below the buttons that its stage has there', () => {
  const [drawer, stage] = [effectScope(), effectScope()]
  const taken = () => [takenHeightRem.value, takenWidthPct.value]
  drawer.run(() =>
    useTakenCorner(
      () => true,
      () => 40,
    ),
  )
  assert.deepEqual(taken(), [0, 40])
  stage.run(() => useTakenCorner(() => true))
  assert.deepEqual(taken(), [3.5, 40])
  stage.stop()
  assert.deepEqual(taken(), [0, 40])
  drawer.stop()
  assert.deepEqual(taken(), [0, 0])
})
