/*
 * Puts together the GLSL text that the renderer compiles: one vertex shader for all effects, and
 * per effect a fragment shader behind a common prelude.
 */
import { GRADE_BAND_HUES } from '#shared/photo-edit/color-grade.ts'
import type { ShaderEffectId } from '#shared/photo-edit/shader-effects.ts'
import corner from './shaders/corner.glsl?raw'
import dither from './shaders/dither.glsl?raw'
import glass from './shaders/glass.glsl?raw'
import grade from './shaders/grade.glsl?raw'
import led from './shaders/led.glsl?raw'
import prelude from './shaders/prelude.glsl?raw'
import threshold from './shaders/threshold.glsl?raw'

export const SHADER_VERTEX_SOURCE = corner

/**
 * GLSL wants floats written as such: 30 becomes 30.0. The list must hold exactly eight hues, or
 * the shader doesn't compile.
 */
const BAND_HUES = `const float BAND_HUES[8] = float[8](${GRADE_BAND_HUES.map((hue) => hue.toFixed(1)).join(', ')});`

const SHADER_SOURCES: Record<ShaderEffectId, string> = {
  glass,
  dither,
  led,
  threshold,
  grade: `${BAND_HUES}\n${grade}`,
}

export function shaderFragmentSource(effect: ShaderEffectId): string {
  return `${prelude}\n${SHADER_SOURCES[effect]}`
}
