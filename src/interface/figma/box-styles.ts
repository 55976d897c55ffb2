import type { FigmaDomFrame, FigmaDomRadii, FigmaDomShadow } from '#shared/figma/dom-tree.ts'
import type { FigmaColor } from '#shared/figma/message.ts'

type Box = FigmaDomFrame['box']

/** A part of the page, measured from the upper left corner of the frame around it. */
export function boxFrom(
  corner: Pick<DOMRect, 'left' | 'top'>,
  { left, top, width, height }: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
): Box {
  return { x: left - corner.left, y: top - corner.top, w: width, h: height }
}

const colors = new Map<string, FigmaColor | null>()
let pixel: OffscreenCanvasRenderingContext2D | null = null

/** Any colour that a style sheet can name; null for one that can't be seen. */
export function readColor(text: string): FigmaColor | null {
  const known = colors.get(text)
  if (known !== undefined) return known
  const color = text && text !== 'transparent' ? drawnColor(text) : null
  colors.set(text, color)
  return color
}

function drawnColor(text: string): FigmaColor | null {
  pixel ??= new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!pixel) return null
  pixel.clearRect(0, 0, 1, 1)
  // What is no colour leaves this one.
  pixel.fillStyle = '#000'
  pixel.fillStyle = text
  pixel.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, a = 0] = pixel.getImageData(0, 0, 1, 1).data
  return a > 0 ? { r: r / 255, g: g / 255, b: b / 255, a: a / 255 } : null
}

/** The number that a text begins with. */
export function readLength(text: string): number {
  return Number.parseFloat(text) || 0
}

const SIDES = ['Top', 'Right', 'Bottom', 'Left'] as const
const CORNERS = ['TopLeft', 'TopRight', 'BottomRight', 'BottomLeft'] as const

export function readRadii(style: CSSStyleDeclaration, { w, h }: Box): FigmaDomRadii | null {
  const radii = CORNERS.map((corner) => {
    // A corner that isn't round has a second radius.
    const [radius = ''] = style[`border${corner}Radius`].split(' ')
    return radius.endsWith('%') ? (readLength(radius) / 100) * Math.min(w, h) : readLength(radius)
  }) as FigmaDomRadii
  return radii.some((radius) => radius > 0) ? radii : null
}

/** Figma paints all sides in one colour: that of the first side which can be seen. */
export function readBorder(style: CSSStyleDeclaration): FigmaDomFrame['stroke'] | null {
  const borders = SIDES.map((side) => {
    const width = borderWidth(style, side)
    const color = width > 0 ? readColor(style[`border${side}Color`]) : null
    return { color, width: color ? width : 0 }
  })
  const color = borders.find((border) => border.color)?.color
  if (!color) return null
  const sides = borders.map(({ width }) => width) as [number, number, number, number]
  const isEven = sides.every((width) => width === sides[0])
  return { color, width: Math.max(...sides), ...(!isEven && { sides }) }
}

export function hasBorder(style: CSSStyleDeclaration): boolean {
  return SIDES.some((side) => borderWidth(style, side) > 0)
}

function borderWidth(style: CSSStyleDeclaration, side: (typeof SIDES)[number]): number {
  const isDrawn = !['none', 'hidden'].includes(style[`border${side}Style`])
  return isDrawn ? readLength(style[`border${side}Width`]) : 0
}

/** Inner shadows are left out. */
export function readShadows(boxShadow: string): FigmaDomShadow[] | null {
  if (boxShadow === 'none') return null
  const shadows = boxShadow
    // Not at the commas within a colour.
    .split(/,(?![^(]*\))/)
    .filter((shadow) => !/\binset\b/.test(shadow))
    .flatMap((shadow) => {
      const [, paint = '', lengths = ''] =
        /^\s*([\w-]+\([^)]*\)|#[\da-f]+|[a-z]+)\s+(.*)$/i.exec(shadow) ?? []
      const color = readColor(paint)
      const [x = 0, y = 0, blur = 0, spread = 0] = lengths.split(/\s+/).map(readLength)
      return color ? [{ color, x, y, blur, spread }] : []
    })
  return shadows.length > 0 ? shadows : null
}
