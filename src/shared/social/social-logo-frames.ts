import { type SocialBox, socialBoxArea, socialBoxOverlap, socialPaintedBox } from './social-boxes.ts'
import { socialCanvasOf } from './social-canvas.ts'
import type {
  SocialFrame,
  SocialLayer,
  SocialLogoLayer,
  SocialShapeLayer,
  SocialTemplate,
} from './social-template.ts'

/** A frame that is this little off the mark's shape is left alone. */
const ASPECT_TOLERANCE = 0.01
/** A mark of which more is covered is moved to the top. */
const LOGO_OCCLUSION_LIMIT = 0.2
/** A larger shape is a ground, not a plate. */
const PLATE_MAX_AREA = 0.12
const PLATE_MAX_AREA_BY_LOGO = 4
/** Taken for a layer that grows with its text. */
const OPEN_HEIGHT = 0.04

/**
 * Gives every logo a frame of its mark's exact shape, and the plate behind it even clear space. `aspect` is the mark's
 * width by its height; without one the frames stay.
 */
export function fitSocialLogoFrames(
  template: SocialTemplate,
  aspect: number | null | undefined,
  lift = true,
): SocialTemplate {
  const isKnown = aspect && Number.isFinite(aspect) && aspect > 0
  const fitted = isKnown
    ? template.layers.reduce((current, { id }) => fitLogo(current, id, aspect), template)
    : template
  return lift ? liftOccludedLogos(fitted) : fitted
}

function fitLogo(template: SocialTemplate, id: string, aspect: number): SocialTemplate {
  const logo = template.layers.find((layer) => layer.id === id)
  if (logo?.type !== 'logo' || logo.hidden || logo.rotate || !logo.frame.h) return template
  const { ratio } = socialCanvasOf(template)
  const frame = boxOf(logo.frame)
  const frameAspect = aspect * ratio
  if (Math.abs(frame.w / frame.h / frameAspect - 1) < ASPECT_TOLERANCE) return template
  const w = Math.min(frame.w, frame.h * frameAspect)
  const size = { w, h: w / frameAspect }
  const plate = socialLogoPlate(template, logo)
  if (!plate) {
    const shift = { left: 0, center: 0.5, right: 1 }[logo.align]
    const x = frame.x + (frame.w - size.w) * shift
    const y = frame.y + (frame.h - size.h) / 2
    return withLayers(template, [{ ...logo, frame: { x, y, ...size } }])
  }
  const around = boxOf(plate.frame)
  const clear = clearSpace(frame, around, ratio)
  const x = around.x + (around.w - size.w) / 2
  const y = around.y + (around.h - size.h) / 2
  const grown = {
    x: x - clear,
    y: y - clear / ratio,
    w: size.w + 2 * clear,
    h: size.h + (2 * clear) / ratio,
  }
  return withLayers(template, [
    { ...logo, frame: { x, y, ...size }, align: 'center' },
    { ...plate, frame: grown },
  ])
}

/** The smallest distance between a logo and the edges of its plate, in canvas widths. */
function clearSpace(logo: SocialBox, plate: SocialBox, ratio: number): number {
  const gaps = [
    logo.x - plate.x,
    plate.x + plate.w - logo.x - logo.w,
    (logo.y - plate.y) * ratio,
    (plate.y + plate.h - logo.y - logo.h) * ratio,
  ]
  return Math.max(0, Math.min(...gaps))
}

/** The rectangle that carries this logo and nothing else. */
export function socialLogoPlate(
  template: SocialTemplate,
  logo: SocialLogoLayer,
): SocialShapeLayer | undefined {
  if (!logo.frame.h || logo.rotate || logo.hidden) return undefined
  const frame = boxOf(logo.frame)
  const maxArea = Math.min(PLATE_MAX_AREA, PLATE_MAX_AREA_BY_LOGO * socialBoxArea(frame))
  const logoIndex = template.layers.findIndex(({ id }) => id === logo.id)
  const candidates = template.layers
    .slice(0, Math.max(0, logoIndex))
    .filter((layer, index): layer is SocialShapeLayer => {
      if (layer.type !== 'shape' || layer.shape !== 'rect' || layer.filled === false) return false
      if (layer.hidden || layer.rotate || !layer.frame.h) return false
      const plate = boxOf(layer.frame)
      const above = template.layers.slice(index + 1).filter(({ id, hidden }) => id !== logo.id && !hidden)
      return (
        socialBoxArea(plate) <= maxArea &&
        contains(plate, frame) &&
        above.every((other) => socialBoxOverlap(plate, boxOf(other.frame)) === 0)
      )
    })
  // Of equal ones the lower comes first.
  return candidates.toSorted((a, b) => socialBoxArea(boxOf(a.frame)) - socialBoxArea(boxOf(b.frame)))[0]
}

function contains(outer: SocialBox, inner: SocialBox): boolean {
  const slack = 1e-6
  return (
    outer.x <= inner.x + slack &&
    outer.y <= inner.y + slack &&
    outer.x + outer.w >= inner.x + inner.w - slack &&
    outer.y + outer.h >= inner.y + inner.h - slack
  )
}

/** Nothing may lie on a mark: one that is covered goes to the top of the stack. */
export function liftOccludedLogos(template: SocialTemplate): SocialTemplate {
  const { layers } = template
  const { ratio } = socialCanvasOf(template)
  const covered = layers.filter((layer, index) => {
    if (layer.type !== 'logo' || layer.hidden || !layer.frame.h) return false
    const frame = boxOf(layer.frame)
    const overlaps = layers.slice(index + 1).map((other) => {
      const painted = other.type === 'logo' ? null : socialPaintedBox(other, ratio)
      return painted ? socialBoxOverlap(frame, painted) : 0
    })
    return Math.max(0, ...overlaps) > LOGO_OCCLUSION_LIMIT * socialBoxArea(frame)
  })
  if (covered.length === 0) return template
  return { ...template, layers: [...layers.filter((layer) => !covered.includes(layer)), ...covered] }
}

function withLayers(template: SocialTemplate, changed: readonly SocialLayer[]): SocialTemplate {
  const layers = template.layers.map((layer) => changed.find(({ id }) => id === layer.id) ?? layer)
  return { ...template, layers }
}

function boxOf({ x, y, w, h = OPEN_HEIGHT }: SocialFrame): SocialBox {
  return { x, y, w, h }
}
