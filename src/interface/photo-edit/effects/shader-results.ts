/*
 * Runs an effect over a library picture and turns the outcome into a file. The picture is loaded,
 * drawn on the shared canvas, copied and encoded, and the bytes go over the bridge, which answers
 * with the new file's name.
 */
import { gradePresetParams } from '#shared/photo-edit/grade-presets.ts'
import {
  effectHasAlpha,
  SHADER_MAX_BYTES,
  SHADER_MAX_SIDE,
  type ShaderEffect,
  shaderEffect,
  type ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'
import { bridge } from '#interface/bridge.ts'
import { encodeCanvas, privateCopy } from './draw-shader.ts'
import { loadMediaBitmap } from './media-bitmaps.ts'
import { runShader } from './shader-renderer.ts'

/** Puts the effect on a picture of the library, in full size, and answers the name of the new file. */
export async function saveShaderResult(
  fileName: string,
  effect: ShaderEffect,
  params: ShaderParams,
  { isStep = false } = {},
): Promise<string> {
  const data = await renderShaderFile(fileName, effect, params)
  const answer = await bridge.writeShader({ data, effect: effect.id, isStep })
  if (!answer.ok) throw new Error(answer.error)
  return answer.fileName
}

/** The same for a colour grade whose values come from outside. */
export function saveGrade(fileName: string, params: unknown): Promise<string> {
  return saveShaderResult(fileName, shaderEffect('grade'), gradePresetParams(params))
}

export async function renderShaderFile(
  fileName: string,
  effect: ShaderEffect,
  params: ShaderParams,
): Promise<ArrayBuffer> {
  const bitmap = await loadMediaBitmap(fileName, SHADER_MAX_SIDE)
  try {
    // The copy is taken in the same breath as the drawing: encoding is awaited, and another draw
    // could meanwhile overwrite the shared canvas.
    const drawn = privateCopy(runShader(bitmap, effect, params))
    const result = await encodeShaderResult(drawn, effectHasAlpha(effect, params))
    return await result.arrayBuffer()
  } finally {
    bitmap.close()
  }
}

async function encodeShaderResult(canvas: OffscreenCanvas, transparent: boolean): Promise<Blob> {
  const png = await encodeCanvas(canvas, { type: 'image/png' })
  // JPEG has no alpha, so a transparent result stays PNG whatever its size. An opaque one becomes
  // JPEG only above SHADER_MAX_BYTES.
  if (transparent || png.size <= SHADER_MAX_BYTES) return png
  return encodeCanvas(canvas, { type: 'image/jpeg', quality: 0.95 })
}
