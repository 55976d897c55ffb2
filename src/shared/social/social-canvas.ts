import { socialFormat } from './social-formats.ts'
import {
  SOCIAL_CANVAS,
  SOCIAL_EXPORT_WIDTH,
  SOCIAL_REFERENCE_LONG_EDGE,
  type SocialTemplate,
} from './social-template.ts'

type Formatted = Pick<SocialTemplate, 'format'>

export interface SocialCanvas {
  w: number
  h: number
  /** The height divided by the width. */
  ratio: number
}

/** The shape of the canvas that a layout is drawn on. */
export function socialCanvasOf(template: Formatted | null | undefined): SocialCanvas {
  const { w, h } = template?.format ? socialFormat(template.format) : SOCIAL_CANVAS
  return { w, h, ratio: h / w }
}

/** As it is written into prompts. */
export function socialRatioNumber(ratio: number): number {
  return Math.round(ratio * 1000) / 1000
}

/** In pixels. */
export function socialExportWidth({ format }: Formatted): number {
  return format ? socialFormat(format).px.w * 2 : SOCIAL_EXPORT_WIDTH
}

/** In pixels, for the renders that models are shown: upright or not, their longer side is the same. */
export function socialReferenceWidth(template: Formatted): number {
  return Math.round(SOCIAL_REFERENCE_LONG_EDGE / Math.max(1, socialCanvasOf(template).ratio))
}
