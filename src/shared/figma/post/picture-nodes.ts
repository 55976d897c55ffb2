/*
 * Turns photos, shapes, logos and patterns into layer nodes. Callers hand in a placed box, the
 * builders work out paints and outline, and drawnLayer adds the name, opacity, blending and
 * effects. Where a picture reaches past its box, the node takes the larger size and movedAlong
 * shifts its corner along the turned sides. Corner radii are shares of the shorter side, stroke
 * widths shares of the canvas width. An arch also adds two blobs to the message.
 */
import {
  PICTURE_ARCH_RISE,
  SOCIAL_UNITS,
  type SocialImageLayer,
  type SocialLogoLayer,
  type SocialPatternLayer,
  type SocialShapeLayer,
} from '../../social/social-template.ts'
import type { FigmaDomSubpath } from '../dom-tree.ts'
import type { FigmaNodeChange } from '../message.ts'
import { movedAlong } from '../placement.ts'
import { figmaPathCommands, figmaVectorNetwork } from '../vector-geometry.ts'
import { type Box, drawnLayer, type FigmaPost, type LayerNode } from './layer-nodes.ts'
import { type FigmaImageRef, gradientPaint, imagePaint, photoPaint, shownPhoto, solid } from './paints.ts'

export function photoNode(
  layer: SocialImageLayer,
  image: FigmaImageRef,
  box: Box,
  post: FigmaPost,
): LayerNode {
  const { clip, shape, radius = 0, tint } = layer
  // Later paints lie on top, so the tint has to follow the photo. On a cutout it would colour the
  // empty ground too.
  const tints = tint && !image.cutout ? [solid(tint.color, post.look, tint.opacity)] : []
  if (clip === false) {
    // An unclipped photo is fitted inside the box, so only zoom makes it larger. A picture of 800
    // x 400 in a box of 400 x 300 shows as 400 x 200; zoomed by 1.5 and centred it is 600 x 300
    // and starts at x = -100. Shape and radius play no part here.
    const { x, y, w, h } = shownPhoto(layer, image, box.w, box.h)
    // Figma cuts a picture off at its layer's edge. One that reaches beyond its frame gets a layer of its own size.
    const reachesOut = w > box.w + 1 || h > box.h + 1
    // The extra pixel in the test keeps rounding from counting as overflow. The larger node
    // already has the picture's shown size, so a plain filling paint is enough; zoom and focus
    // must not be applied again.
    const place = reachesOut ? { w, h, transform: movedAlong(box.transform, x, y) } : box
    const photo = reachesOut ? imagePaint(image) : photoPaint(layer, image, box.w, box.h)
    return drawnLayer('ROUNDED_RECTANGLE', layer, place, post, { fillPaints: [photo, ...tints] })
  }
  const fillPaints = [photoPaint(layer, image, box.w, box.h), ...tints]
  if (shape === 'circle') return drawnLayer('ELLIPSE', layer, box, post, { fillPaints })
  if (shape === 'arch')
    return drawnLayer('VECTOR', layer, box, post, { fillPaints, ...archOutline(box, post) })
  const cornerRadius = radius * Math.min(box.w, box.h)
  return drawnLayer('ROUNDED_RECTANGLE', layer, box, post, { fillPaints, cornerRadius })
}

/** With this length the handles of a curve follow a quarter of an ellipse. */
const QUARTER = 0.5523

/** Its top is flatter than the round corners of Figma's rectangles can be. */
function archOutline({ w, h }: Box, { addBlob }: FigmaPost): Partial<FigmaNodeChange> {
  // The sides run straight up to this height, then two quarter ellipses meet at the top middle.
  // Handles are offsets from their own point: at a width of 200, those of the top point reach
  // 55.23 to either side.
  const [across, down] = [w / 2, h * PICTURE_ARCH_RISE]
  const straight = { ix: 0, iy: 0, ox: 0, oy: 0 }
  const outline: FigmaDomSubpath = {
    closed: true,
    points: [
      { ...straight, x: 0, y: h },
      { ...straight, x: 0, y: down, oy: -QUARTER * down },
      { ...straight, x: across, y: 0, ix: -QUARTER * across, ox: QUARTER * across },
      { ...straight, x: w, y: down, iy: -QUARTER * down },
      { ...straight, x: w, y: h },
    ],
  }
  // Both blobs come from the same outline, so that the editable vector and its filled geometry
  // agree. The points are pixels of the box, which is why normalizedSize is the box itself.
  const vectorNetworkBlob = addBlob(figmaVectorNetwork([outline], true, false))
  const commandsBlob = addBlob(figmaPathCommands([outline]))
  return {
    vectorData: { vectorNetworkBlob, normalizedSize: { x: w, y: h } },
    fillGeometry: [{ windingRule: 'NONZERO', commandsBlob, styleID: 0 }],
  }
}

/** Figma draws these itself; of all others it gets a picture. */
export function isNativeShape({ shape }: SocialShapeLayer): boolean {
  return shape === 'rect' || shape === 'ellipse' || shape === 'pill'
}

/** How far the picture of a shape reaches beyond the layer's box, as a share of the canvas width. */
export function shapeBleed({ stroke }: SocialShapeLayer): number {
  // The stroke is centred on the edge, so half of it lies outside: a width of 0.01 gives 0.005, or
  // 5.4 pixels on a canvas of 1080.
  return (stroke?.width ?? 0) / 2
}

export function drawnShapeNode(
  layer: SocialShapeLayer,
  image: FigmaImageRef,
  box: Box,
  post: FigmaPost,
): LayerNode {
  // The picture has to include this margin on all four sides. With a bleed of 5, a box of 200 x
  // 100 becomes 210 x 110, and its corner moves back by 5 both ways.
  const bleed = shapeBleed(layer) * post.width
  const place = {
    w: box.w + 2 * bleed,
    h: box.h + 2 * bleed,
    transform: movedAlong(box.transform, -bleed, -bleed),
  }
  return drawnLayer('ROUNDED_RECTANGLE', layer, place, post, { fillPaints: [imagePaint(image)] })
}

export function shapeNode(layer: SocialShapeLayer, box: Box, post: FigmaPost): LayerNode {
  const { shape, filled, gradient, fill, radius, stroke } = layer
  const fillPaints =
    filled === false
      ? []
      : [gradient ? gradientPaint(gradient, box.w, box.h, post.look) : solid(fill, post.look)]
  // Half the shorter side makes a pill's ends fully round: 50 pixels for 300 x 100. A shape that
  // isn't listed gets square corners.
  const corners = { rect: radius, pill: 0.5 }[shape as string] ?? 0
  return drawnLayer(shape === 'ellipse' ? 'ELLIPSE' : 'ROUNDED_RECTANGLE', layer, box, post, {
    fillPaints,
    cornerRadius: corners * Math.min(box.w, box.h),
    ...(stroke && shapeStroke(stroke, post)),
  })
}

function shapeStroke(
  { color, width, dash }: NonNullable<SocialShapeLayer['stroke']>,
  { look, width: canvas }: FigmaPost,
): Partial<FigmaNodeChange> {
  const weight = width * canvas
  // A weight of 10 puts dots about 22 pixels apart, which leaves 12 between them. Dashes are 30
  // long with gaps of 20, and round ends would eat into those gaps.
  return {
    strokePaints: [solid(color, look)],
    strokeWeight: weight,
    strokeAlign: 'CENTER',
    strokeJoin: 'ROUND',
    // Lines without a length become dots by their round ends.
    ...(dash === 'dotted' && {
      dashPattern: [(0.01 * canvas) / SOCIAL_UNITS, weight * 2.2],
      strokeCap: 'ROUND',
    }),
    ...(dash === 'dashed' && { dashPattern: [weight * 3, weight * 2], strokeCap: 'NONE' }),
  }
}

/** Figma gets a picture of both. */
export function pictureNode(
  layer: SocialLogoLayer | SocialPatternLayer,
  image: FigmaImageRef,
  box: Box,
  post: FigmaPost,
): LayerNode {
  const radius = layer.type === 'pattern' ? layer.radius : 0
  const fields = { fillPaints: [imagePaint(image)], cornerRadius: radius * Math.min(box.w, box.h) }
  return drawnLayer('ROUNDED_RECTANGLE', layer, box, post, fields)
}
