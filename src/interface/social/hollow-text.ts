import { hexToRgb } from '#shared/colors.ts'

/**
 * Letters are drawn from overlapping pieces, whose edges a see-through filling would lay open. So such a text is
 * drawn in red with a blue filling on top, and this matrix gives both their real colours. Only the outer half of a
 * stroke remains: it has to be drawn twice as wide.
 */
export const HOLLOW_INK = { stroke: '#ff0000', filling: '#0000ff' }

interface Ink {
  hex: string
  alpha: number
}

export function hollowTextMatrix(stroke: Ink, filling: Ink): string {
  const outer = hexToRgb(stroke.hex) ?? { r: 0, g: 0, b: 0 }
  // Where there is no filling, the stroke's inner edge would take on its colour.
  const inner = (filling.alpha > 0 && hexToRgb(filling.hex)) || outer
  const channels = (['r', 'g', 'b'] as const).map((key) => `${outer[key] / 255} 0 ${inner[key] / 255} 0 0`)
  return [...channels, `${stroke.alpha} 0 ${filling.alpha} ${stroke.alpha} ${-stroke.alpha}`].join(' ')
}
