import type { CSSProperties } from 'vue'
import { resolveSocialColor, type SocialPalette } from '#shared/social/social-colors.ts'
import {
  PICTURE_ARCH_RISE,
  SOCIAL_UNITS,
  type SocialFade,
  type SocialImageLayer,
  type SocialLayer,
  type SocialPatternLayer,
  type SocialShapeLayer,
  type SocialTemplate,
} from '#shared/social/social-template.ts'

/** What every layer of a post is drawn with. */
export interface PostDrawing {
  /** The canvas's height over its width. */
  ratio: number
  palette: SocialPalette
}

/** A share of the canvas width. It follows the stage, so that a thumbnail and a poster are the same drawing. */
export function canvasLength(share: number): string {
  return `${share * 100}cqw`
}

export function layerBoxStyle(layer: SocialLayer, { palette }: PostDrawing): CSSProperties {
  const { frame, opacity, rotate, blend, fade } = layer
  const mask = fade && fadeMask(fade)
  return {
    left: percent(frame.x),
    top: percent(frame.y),
    width: percent(frame.w),
    height: frame.h === undefined ? undefined : percent(frame.h),
    opacity,
    transform: rotate ? `rotate(${rotate}deg)` : undefined,
    mixBlendMode: blend,
    filter: layerFilter(layer, palette),
    maskImage: mask,
  }
}

function layerFilter({ blur, shadow }: SocialLayer, palette: SocialPalette): string | undefined {
  const filters: string[] = []
  if (blur) filters.push(`blur(${canvasLength(blur)})`)
  if (shadow) {
    const lengths = [shadow.x ?? 0, shadow.y ?? 0, shadow.blur].map(canvasLength).join(' ')
    filters.push(`drop-shadow(${lengths} ${resolveSocialColor(shadow.color, palette)})`)
  }
  return filters.join(' ') || undefined
}

function fadeMask({ type, angle = 180, start, end }: SocialFade): string {
  const shape = type === 'radial' ? 'ellipse closest-side' : `${angle}deg`
  return `${type}-gradient(${shape}, #000 ${percent(start)}, transparent ${percent(end)})`
}

/** In shares of the canvas width. Without a height a layer counts as square. */
export function shorterSide({ frame: { w, h = w } }: SocialLayer, ratio: number): number {
  return Math.min(w, h * ratio)
}

/** The box that a shape or pattern is drawn in, in units of which the canvas is 1000 wide. */
export function vectorBox({ frame }: SocialLayer, ratio: number): { w: number; h: number } {
  return {
    w: Math.max(0.01, frame.w * SOCIAL_UNITS),
    h: Math.max(0.01, (frame.h ?? 0) * SOCIAL_UNITS * ratio),
  }
}

/** In the units of `vectorBox`. A thinner line could fall between two pixels. */
const THINNEST_PLANE = 4
const PLANE_BLEED = 20

/**
 * What a plain rectangle is drawn in: a little more than its box, and its SVG cuts it off at a whole pixel. One that ends
 * within a pixel lets the ground shine through, at the edge of the post and where two meet. Null for other outlines.
 */
export function planeBox(
  layer: SocialShapeLayer | SocialPatternLayer,
  { w, h }: { w: number; h: number },
): { x: number; y: number; width: number; height: number } | null {
  const isRectangle = layer.type === 'pattern' || (layer.shape === 'rect' && !layer.stroke)
  if (!isRectangle || layer.radius || layer.rotate || Math.min(w, h) < THINNEST_PLANE) return null
  return { x: -PLANE_BLEED, y: -PLANE_BLEED, width: w + 2 * PLANE_BLEED, height: h + 2 * PLANE_BLEED }
}

export function pictureCorners(layer: SocialImageLayer, ratio: number): string | undefined {
  if (layer.clip === false) return undefined
  if (layer.shape === 'circle') return '50%'
  if (layer.shape === 'arch') {
    const rise = percent(PICTURE_ARCH_RISE)
    return `50% 50% 0 0 / ${rise} ${rise} 0 0`
  }
  return layer.radius ? canvasLength(layer.radius * shorterSide(layer, ratio)) : undefined
}

/** Darkens, or colours, the corners. */
export function vignetteStyle(
  { color, strength }: NonNullable<SocialTemplate['vignette']>,
  palette: SocialPalette,
): CSSProperties {
  return {
    opacity: strength,
    background: `radial-gradient(ellipse farthest-corner, transparent 45%, ${resolveSocialColor(color, palette)} 120%)`,
  }
}

function percent(share: number): string {
  return `${share * 100}%`
}
