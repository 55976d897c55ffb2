/*
 * Checks how an effect's parameters become panel rows and how their values are written. The tests
 * turn the sections into short strings, so that a whole panel can be compared at once.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { shaderControlSections } from '#interface/photo-edit/effects/control-sections.ts'
import { controlValueText, mixerValueText, spanText } from '#interface/photo-edit/effects/control-values.ts'
import {
  defaultShaderParams,
  shaderEffect,
  type ShaderEffectId,
  type ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'

function panel(id: ShaderEffectId, changes: ShaderParams = {}) {
  const effect = shaderEffect(id)
  // The changes are laid over the defaults. Each section reads 'key: rows', with nothing before
  // the colon when it has no key, and the colours of one row are joined by plus signs.
  return shaderControlSections(effect, { ...defaultShaderParams(effect), ...changes }).map(
    ({ key, rows }) =>
      `${key ?? ''}: ${rows.map((row) => (row.kind === 'colors' ? row.colors.map((color) => color.key).join('+') : row.key)).join(' ')}`,
  )
}

test('colours stand in one row, and only while they have a say', () => {
  assert.deepEqual(panel('dither'), [': palette matrix pixel contrast brightness'])
  // The value of another control decides which colours show: palette 2 adds dark and light, and
  // background 1 takes paper away.
  assert.deepEqual(panel('dither', { palette: 2 }), [': palette dark+light matrix pixel contrast brightness'])
  assert.deepEqual(panel('threshold'), [': background ink+paper level detail softness invert'])
  assert.deepEqual(panel('threshold', { background: 1 }), [': background ink level detail softness invert'])
})

test('the headings of a grade open its sections', () => {
  assert.deepEqual(panel('grade'), [
    'light: exposure contrast highlights shadows whites blacks',
    'colour: temperature tint vibrance saturation',
    'mixerTitle: mixer',
    'toningTitle: shadowTone+highlightTone toning balance',
    'finish: strength',
  ])
})

test('values read as people write them', () => {
  // Signed values are rounded, and zero gets no sign. 0.29 times 100 falls just short of 29 in
  // floating point, so a percentage must be rounded, not cut.
  const texts = [
    controlValueText('signed', -12.4),
    controlValueText('signed', 0),
    controlValueText('signed', 37),
    controlValueText('ev', 0.5),
    controlValueText('ev', -1),
    controlValueText('percent', 0.29),
    controlValueText('deg', 90),
    spanText(0.25, 0.8),
    mixerValueText('Key', 40),
    mixerValueText('Lum', 40),
  ]
  assert.deepEqual(texts, ['-12', '0', '+37', '+0.50 EV', '-1.00 EV', '29%', '90°', '25%–80%', '40%', '+40'])
})
