import { blendHex, contrastRatio } from '../colors.ts'
import { socialCanvasOf } from './social-canvas.ts'
import { resolveOpaqueSocialColor, type SocialPalette, splitSocialColor } from './social-colors.ts'
import type {
  SocialColor,
  SocialLayer,
  SocialPoint,
  SocialTemplate,
  SocialTextLayer,
} from './social-template.ts'

/** From this size on, a text counts as large: it can be read with less contrast. */
const CONTRAST_LARGE_SIZE = 0.04
const CONTRAST_MIN_LARGE = 3
const CONTRAST_MIN_BODY = 4.5
/** A tint that leaves so little of its picture that the text is read against the colour. */
const TINT_OPAQUE_ENOUGH = 0.72

export interface SocialContrast {
  /** What the text is read against; null for a picture, where nobody can tell. */
  behind: string | null
  ratio: number | null
  required: number
  level: 'ok' | 'low' | 'unknown'
}

/** Whether a text can be read where its first line begins. */
export function socialLayerContrast(
  template: SocialTemplate,
  text: SocialTextLayer,
  colors: SocialPalette,
): SocialContrast {
  const required = text.size >= CONTRAST_LARGE_SIZE ? CONTRAST_MIN_LARGE : CONTRAST_MIN_BODY
  const ground = text.fill ?? groundAt(middleOfFirstLine(template, text), template, text)
  if (ground === null) return { behind: null, ratio: null, required, level: 'unknown' }
  const behind = resolveOpaqueSocialColor(ground, colors)
  const { alpha } = splitSocialColor(text.color)
  const ratio = contrastRatio(blendHex(resolveOpaqueSocialColor(text.color, colors), alpha, behind), behind)
  return { behind, ratio, required, level: ratio >= required ? 'ok' : 'low' }
}

function middleOfFirstLine(template: SocialTemplate, { frame, size, leading }: SocialTextLayer): SocialPoint {
  const lineHeight = (size * (leading ?? 1.2)) / socialCanvasOf(template).ratio
  return { x: frame.x + frame.w / 2, y: frame.y + lineHeight / 2 }
}

/** Null for a picture or a gradient. */
function groundAt(point: SocialPoint, template: SocialTemplate, text: SocialTextLayer): SocialColor | null {
  let ground = template.backgroundGradient ? null : template.background
  for (const layer of template.layers) {
    if (layer.id === text.id || layer.hidden || (layer.opacity ?? 1) < 0.5 || !covers(layer, point)) continue
    const color = layerGround(layer)
    if (color !== undefined) ground = color
  }
  return ground
}

/** Undefined when what lies below still shows. */
function layerGround(layer: SocialLayer): SocialColor | null | undefined {
  switch (layer.type) {
    case 'shape':
      if (layer.filled === false) return undefined
      return layer.gradient ? null : layer.fill
    case 'pattern':
      return layer.background
    case 'image':
      return layer.tint && layer.tint.opacity >= TINT_OPAQUE_ENOUGH ? layer.tint.color : null
    case 'logo':
    case 'text':
      return undefined
  }
}

function covers({ frame: { x, y, w, h } }: SocialLayer, point: SocialPoint): boolean {
  return h !== undefined && point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h
}
