/*
 * Carries a shader's result from the renderer's canvas to a visible canvas, a separate copy or an
 * encoded image. Both copying functions share one helper, which fits the target's size and
 * replaces its content.
 */
import { failure, failureSentence } from '#shared/failures.ts'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { runShader } from './shader-renderer.ts'

/** Shows the effect on a canvas of the page, which takes the picture's size. */
export function drawShader(
  target: HTMLCanvasElement,
  bitmap: ImageBitmap,
  effect: ShaderEffect,
  params: ShaderParams,
): void {
  copyToCanvas(runShader(bitmap, effect, params), target.getContext('2d'))
}

/** A canvas that no later drawing changes. */
export function privateCopy(source: OffscreenCanvas): OffscreenCanvas {
  const copy = new OffscreenCanvas(source.width, source.height)
  copyToCanvas(source, copy.getContext('2d'))
  return copy
}

function copyToCanvas(
  source: OffscreenCanvas,
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null,
): void {
  // `getContext` gives null when the canvas already has a context of another kind.
  if (!context) throw failure('errors.effect.undrawn')
  const { canvas } = context
  // Assigning a size, even the same one, resets a canvas, so it is set only when it differs.
  if (canvas.width !== source.width || canvas.height !== source.height) {
    canvas.width = source.width
    canvas.height = source.height
  }
  // Without this, the previous picture would show through transparent parts of the new one.
  context.clearRect(0, 0, canvas.width, canvas.height)
  context.drawImage(source, 0, 0)
}

export async function encodeCanvas(canvas: OffscreenCanvas, options: ImageEncodeOptions): Promise<Blob> {
  try {
    return await canvas.convertToBlob(options)
  } catch (cause) {
    throw new Error(failureSentence('errors.effect.unencoded'), { cause })
  }
}
