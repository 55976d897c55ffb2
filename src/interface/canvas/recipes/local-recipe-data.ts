import type { FunctionNodeData } from '#shared/canvas/canvas-nodes.ts'
import { isUpscaleScale, type UpscaleScale } from '#shared/media/upscale-recipe.ts'

/** Whether a cut-out loses the empty room around it. */
export function readAutoCrop({ cutoutAutoCrop }: Readonly<FunctionNodeData>): boolean {
  return cutoutAutoCrop !== false
}

export function readUpscaleScale({ upscaleScale }: Readonly<FunctionNodeData>): UpscaleScale {
  return isUpscaleScale(upscaleScale) ? upscaleScale : 2
}
