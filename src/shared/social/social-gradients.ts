import type { SocialGradient } from './social-template.ts'

/** Where a gradient runs in a box of this size, in the box's own units. */
export type SocialGradientGeometry =
  | { type: 'linear'; x1: number; y1: number; x2: number; y2: number }
  | { type: 'radial'; cx: number; cy: number; r: number }

/**
 * A linear gradient spans the box's whole projection on its direction, a radial one reaches the farthest corner: as
 * in style sheets.
 */
export function socialGradientGeometry(
  gradient: SocialGradient,
  width: number,
  height: number,
): SocialGradientGeometry {
  if (gradient.type === 'radial') {
    const [cx, cy] = [gradient.center.x * width, gradient.center.y * height]
    return { type: 'radial', cx, cy, r: Math.hypot(Math.max(cx, width - cx), Math.max(cy, height - cy)) }
  }
  const angle = (gradient.angle * Math.PI) / 180
  const [dx, dy] = [Math.sin(angle), -Math.cos(angle)]
  const half = (Math.abs(width * dx) + Math.abs(height * dy)) / 2
  const [x, y] = [width / 2, height / 2]
  return { type: 'linear', x1: x - dx * half, y1: y - dy * half, x2: x + dx * half, y2: y + dy * half }
}
