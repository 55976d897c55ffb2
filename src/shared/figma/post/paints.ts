import { hexToRgb } from '../../colors.ts'
import { resolveOpaqueSocialColor, splitSocialColor } from '../../social/social-colors.ts'
import { socialGradientGeometry } from '../../social/social-gradients.ts'
import type { SocialLook } from '../../social/social-look.ts'
import { socialImageFocus, socialImageZoom } from '../../social/social-pictures.ts'
import type {
  SocialColor,
  SocialFade,
  SocialGradient,
  SocialImageLayer,
} from '../../social/social-template.ts'
import { type FigmaColor, type FigmaMatrix, type FigmaPaint, solidPaint } from '../message.ts'

/** A picture that the message carries. */
export interface FigmaImageRef {
  hash: Uint8Array
  dataBlob: number
  /** In pixels of the picture. */
  width: number
  height: number
  /** It has no ground that a tint could lie on. */
  cutout: boolean
}

type Palette = Pick<SocialLook, 'colors'>

const PLAIN = { opacity: 1, visible: true, blendMode: 'NORMAL' } as const

export function colorOf(color: SocialColor, { colors }: Palette): FigmaColor {
  const { r, g, b } = hexToRgb(resolveOpaqueSocialColor(color, colors)) ?? { r: 0, g: 0, b: 0 }
  return { r: r / 255, g: g / 255, b: b / 255, a: splitSocialColor(color).alpha }
}

export function solid(color: SocialColor, look: Palette, opacity = 1): FigmaPaint {
  const paint = solidPaint(colorOf(color, look))
  return { ...paint, opacity: paint.opacity * opacity }
}

export function gradientPaint(gradient: SocialGradient, w: number, h: number, look: Palette): FigmaPaint {
  const stops = gradient.stops.map(({ color, offset }) => ({ color: colorOf(color, look), position: offset }))
  return { ...PLAIN, ...gradientLine(gradient, w, h), stops }
}

/** What a fade leaves of its layer, as the opacity of a mask. */
export function fadePaint({ type, angle = 180, start, end }: SocialFade, w: number, h: number): FigmaPaint {
  const black = { r: 0, g: 0, b: 0 }
  const stops = [
    { color: { ...black, a: 1 }, position: start },
    { color: { ...black, a: 0 }, position: end },
  ]
  if (type === 'linear') return { ...PLAIN, ...gradientLine({ type, angle, stops: [] }, w, h), stops }
  const transform = radialTransform(w / 2, h / 2, w / 2, h / 2, w, h)
  return { ...PLAIN, type: 'GRADIENT_RADIAL', transform, stops }
}

function gradientLine(
  gradient: SocialGradient,
  w: number,
  h: number,
): Pick<FigmaPaint, 'type' | 'transform'> {
  const geometry = socialGradientGeometry(gradient, w, h)
  if (geometry.type === 'linear')
    return { type: 'GRADIENT_LINEAR', transform: linearTransform(geometry, w, h) }
  const { cx, cy, r } = geometry
  return { type: 'GRADIENT_RADIAL', transform: radialTransform(cx, cy, r, r, w, h) }
}

/** The last stop lies on the rim of this ellipse, measured in pixels of the box. */
export function radialTransform(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  w: number,
  h: number,
): FigmaMatrix {
  return {
    m00: w / (2 * rx),
    m01: 0,
    m02: 0.5 - cx / (2 * rx),
    m10: 0,
    m11: h / (2 * ry),
    m12: 0.5 - cy / (2 * ry),
  }
}

interface Line {
  x1: number
  y1: number
  x2: number
  y2: number
}

/** The stops run along this line, measured in pixels of the box. */
export function linearTransform({ x1, y1, x2, y2 }: Line, w: number, h: number): FigmaMatrix {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const square = dx ** 2 + dy ** 2
  return {
    m00: (dx * w) / square,
    m01: (dy * h) / square,
    m02: -(dx * x1 + dy * y1) / square,
    m10: (-dy * w) / square,
    m11: (dx * h) / square,
    m12: 0.5 + (dy * x1 - dx * y1) / square,
  }
}

/** The picture fills its layer. */
export function imagePaint({ hash, dataBlob, width, height }: FigmaImageRef): FigmaPaint {
  return {
    ...PLAIN,
    type: 'IMAGE',
    image: { hash, dataBlob },
    imageScaleMode: 'FILL',
    originalImageWidth: width,
    originalImageHeight: height,
  }
}

/** The picture as it lies in its layer: fitted, enlarged and moved. */
export function photoPaint(layer: SocialImageLayer, image: FigmaImageRef, w: number, h: number): FigmaPaint {
  const paint = imagePaint(image)
  const focus = socialImageFocus(layer)
  const shown = shownPhoto(layer, image, w, h)
  if (socialImageZoom(layer) === 1 && focus.x === 0.5 && focus.y === 0.5) {
    return isContained(layer) ? { ...paint, imageScaleMode: 'FIT' } : paint
  }
  const [across, down] = [w / shown.w, h / shown.h]
  const transform = {
    m00: across,
    m01: 0,
    m02: (1 - across) * focus.x,
    m10: 0,
    m11: down,
    m12: (1 - down) * focus.y,
  }
  return { ...paint, imageScaleMode: 'STRETCH', transform }
}

/** The whole picture in the size in which the layer shows it, measured from the layer's corner. */
export function shownPhoto(
  layer: SocialImageLayer,
  { width, height }: Pick<FigmaImageRef, 'width' | 'height'>,
  w: number,
  h: number,
): { x: number; y: number; w: number; h: number } {
  const fitted = isContained(layer) ? Math.min(w / width, h / height) : Math.max(w / width, h / height)
  const scale = fitted * socialImageZoom(layer)
  const focus = socialImageFocus(layer)
  const shown = { w: width * scale, h: height * scale }
  return { x: (w - shown.w) * focus.x, y: (h - shown.h) * focus.y, ...shown }
}

function isContained({ fit, clip }: SocialImageLayer): boolean {
  return fit === 'contain' || clip === false
}
