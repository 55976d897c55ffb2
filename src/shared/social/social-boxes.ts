import type { SocialLayer, SocialTextLayer } from './social-template.ts'

/** What a layer covers, in shares of the canvas. */
export interface SocialBox {
  x: number
  y: number
  w: number
  h: number
}

/** The average advance of a character, in em. */
const GLYPH_ADVANCE = 0.55
/** Fainter layers hide nothing. */
const OCCLUDER_MIN_OPACITY = 0.35

/** How much room a text takes, guessed without its typeface. `ratio` is the canvas height by its width. */
export function estimateSocialTextBox(layer: SocialTextLayer, ratio: number): SocialBox {
  const { frame, text, fit, tracking = 0, leading } = layer
  const lines = text.split('\n')
  const longest = Math.max(1, ...lines.map((line) => line.length))
  const advanceEm = GLYPH_ADVANCE * (1 + tracking)
  const size = fit === 'width' ? frame.w / Math.max(1e-6, longest * advanceEm) : layer.size
  const advance = size * advanceEm
  const perLine = Math.max(1, Math.floor(frame.w / advance))
  const lineCount =
    fit === 'width'
      ? 1
      : lines.reduce((count, line) => count + Math.max(1, Math.ceil(line.length / perLine)), 0)
  const w = fit === 'width' ? frame.w : Math.min(frame.w, longest * advance)
  const shift = { left: 0, center: 0.5, right: 1 }[layer.align ?? 'left']
  return { x: frame.x + (frame.w - w) * shift, y: frame.y, w, h: (lineCount * size * leading) / ratio }
}

/** Where a layer hides what lies below it. Null for one that hides nothing. */
export function socialPaintedBox(layer: SocialLayer, ratio: number): SocialBox | null {
  if (layer.hidden || (layer.opacity ?? 1) < OCCLUDER_MIN_OPACITY) return null
  if (layer.type === 'text') return layer.text.trim() ? estimateSocialTextBox(layer, ratio) : null
  if (layer.type === 'shape' && layer.filled === false) return null
  const { x, y, w, h } = layer.frame
  return h === undefined ? null : { x, y, w, h }
}

/** The area that two boxes share. */
export function socialBoxOverlap(a: SocialBox, b: SocialBox): number {
  const w = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x)
  const h = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y)
  return w > 0 && h > 0 ? w * h : 0
}

export function socialBoxArea({ w, h }: Pick<SocialBox, 'w' | 'h'>): number {
  return w * h
}
