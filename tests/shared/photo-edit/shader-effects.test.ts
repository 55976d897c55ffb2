/*
 * Puts partial and damaged parameter sets through the sanitizer and compares each result with the
 * effect's defaults, overlaid by the few values that should differ. An expected entry therefore
 * names just the departures, and a refused value shows by its absence there.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isSamePresetName } from '#shared/photo-edit/grade-presets.ts'
import {
  defaultShaderParams,
  effectHasAlpha,
  sanitizeShaderParams,
  shaderEffect,
  type ShaderEffectId,
} from '#shared/photo-edit/shader-effects.ts'

test('whatever comes in, an effect gets all of its values within their bounds', () => {
  // Numbers beyond a bound stop at it, so 200 ribs become 120, while 0.333 keeps its fraction.
  // Zone ends given the wrong way round are swapped. The string '1' and the short colour '#abc'
  // are not converted.
  const cases: [ShaderEffectId, given: object, expected: object][] = [
    ['dither', { palette: 2.6 }, { palette: 2 }],
    ['dither', { palette: '1' }, { palette: 0 }],
    ['glass', { ribs: 200, refraction: 0.333 }, { ribs: 120, refraction: 0.333 }],
    ['glass', { zoneFrom: 0.9, zoneTo: 0.1 }, { zoneFrom: 0.1, zoneTo: 0.9 }],
    ['glass', { zoneFrom: -3 }, { zoneFrom: 0, zoneTo: 1 }],
    ['threshold', { ink: '#ABCDEF', paper: '#abc' }, { ink: '#abcdef' }],
    ['grade', { redHue: 33.4, whiteKey: -5, blackKey: 150, mixer: 1 }, { redHue: 33, blackKey: 100 }],
  ]
  for (const [id, given, expected] of cases) {
    const defaults = defaultShaderParams(shaderEffect(id))
    assert.deepEqual(
      sanitizeShaderParams(shaderEffect(id), given),
      { ...defaults, ...expected },
      JSON.stringify(given),
    )
  }
  assert.equal(Object.keys(defaultShaderParams(shaderEffect('grade'))).length, 43)
})

test('a grade is transparent only when it cuts a backdrop out', () => {
  const grade = shaderEffect('grade')
  assert.equal(effectHasAlpha(grade, defaultShaderParams(grade)), false)
  // A whiteKey of 1 is enough to make the grade count as transparent.
  assert.equal(effectHasAlpha(grade, sanitizeShaderParams(grade, { whiteKey: 1 })), true)
})

test('preset names are one in the letters that the database folds, and in no others', () => {
  assert.equal(isSamePresetName('Warm Film', 'warm film'), true)
  assert.equal(isSamePresetName('Żar', 'żar'), false)
})
