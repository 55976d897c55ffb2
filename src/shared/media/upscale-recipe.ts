import { PICTURE_KINDS } from './picture-kinds.ts'

export const UPSCALE_RECIPE_ID = 'bundled-upscale'
export const UPSCALE_FILE_PREFIX = PICTURE_KINDS.upscale.prefix
export const UPSCALE_MODEL_ID = 'local/realesrgan-x4plus'

export const UPSCALE_SCALES = [2, 4] as const
export type UpscaleScale = (typeof UPSCALE_SCALES)[number]

/** The longest side that a result may have, in pixels. */
export const UPSCALE_MAX_SIDE = 8192

export function isUpscaleScale(value: unknown): value is UpscaleScale {
  return UPSCALE_SCALES.some((scale) => scale === value)
}

export interface UpscaleScaleChoice {
  value: string
  label: string
  disabled: boolean
}

/** The scales to offer for an image. One that would make it too large is shown, but can't be picked. */
export function upscaleScaleChoices(width: number, height: number): UpscaleScaleChoice[] {
  return UPSCALE_SCALES.map((scale) => ({
    value: String(scale),
    label: `×${scale}`,
    disabled: Math.max(width, height) * scale > UPSCALE_MAX_SIDE,
  }))
}
