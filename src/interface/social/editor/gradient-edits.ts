import { splitSocialColor } from '#shared/social/social-colors.ts'
import type { SocialColor, SocialGradient, SocialGradientStop } from '#shared/social/social-template.ts'

export type GradientType = SocialGradient['type'] | 'solid'

/** A gradient of another type keeps its colours; a first one begins at the solid colour that it replaces. */
export function gradientOfType(
  type: GradientType,
  before: SocialGradient | undefined,
  solid: SocialColor,
): SocialGradient | undefined {
  if (type === 'solid') return undefined
  const stops = before?.stops ?? firstStops(solid)
  return type === 'linear' ? { type, angle: 180, stops } : { type, center: { x: 0.5, y: 0.5 }, stops }
}

function firstStops(solid: SocialColor): SocialGradientStop[] {
  const other = splitSocialColor(solid).base === 'accent' ? 'dominant' : 'accent'
  return [
    { color: solid, offset: 0 },
    { color: other, offset: 1 },
  ]
}

/** A colour that passes the next one changes places with it. */
export function moveStop(gradient: SocialGradient, index: number, offset: number): SocialGradient {
  const placed = Math.min(1, Math.max(0, offset))
  const stops = gradient.stops.map((stop, at) => (at === index ? { ...stop, offset: placed } : stop))
  return { ...gradient, stops: stops.toSorted((a, b) => a.offset - b.offset) }
}

export function colorStop(gradient: SocialGradient, index: number, color: SocialColor): SocialGradient {
  return { ...gradient, stops: gradient.stops.map((stop, at) => (at === index ? { ...stop, color } : stop)) }
}
