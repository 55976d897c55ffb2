/*
 * Flattens a post into the list of node changes that a message carries. First a tree is built:
 * layerBox places a layer, drawnNode picks the builder for its type, and fadedNode wraps the
 * result if there is a fade. Then socialToFigmaNodes walks the tree depth first and gives out ids
 * and sibling positions. Pictures and text measures are looked up by layer id, so the post's maps
 * have to be filled beforehand.
 */
import type { SocialColor, SocialFade, SocialLayer } from '../../social/social-template.ts'
import { PAGE } from '../envelope.ts'
import type { FigmaGuid, FigmaNodeChange, FigmaPaint } from '../message.ts'
import { IDENTITY, position, rotation } from '../placement.ts'
import { type Box, canvasHeight, type FigmaPost, layerName, type LayerNode } from './layer-nodes.ts'
import { colorOf, fadePaint, gradientPaint, radialTransform, solid } from './paints.ts'
import { drawnShapeNode, photoNode, pictureNode, shapeNode } from './picture-nodes.ts'
import { pillNode, textHeight, textNode } from './text-nodes.ts'

/** One format of a post: its frame, and after it each layer before those that lie in it. */
export function socialToFigmaNodes(post: FigmaPost): FigmaNodeChange[] {
  const changes: FigmaNodeChange[] = []
  function add(node: LayerNode, parent: FigmaGuid, index: number): void {
    // Taken before the push, the length gives a fresh number: 1 for the post's frame, 2 for the
    // first node in it. Children need this guid as their parent.
    const guid = { sessionID: 1, localID: changes.length + 1 }
    // The node's own fields come last and replace the defaults above them, as the vignette does
    // with its opacity.
    changes.push({
      guid,
      phase: 'CREATED',
      parentIndex: { guid: parent, position: position(index) },
      type: node.type,
      name: node.name,
      visible: true,
      opacity: 1,
      blendMode: 'NORMAL',
      size: { x: node.w, y: node.h },
      transform: node.transform,
      fillPaints: [],
      strokeWeight: 0,
      strokeAlign: 'INSIDE',
      strokeJoin: 'MITER',
      ...node.fields,
    })
    // The index counts nulls as well. Of three children with the middle one missing, the others
    // get the positions "!" and "#".
    for (const [place, child] of (node.children ?? []).entries()) if (child) add(child, guid, place)
  }
  add(postFrame(post), PAGE, 0)
  return changes
}

function postFrame(post: FigmaPost): LayerNode {
  const { template, look, width: w, name } = post
  // Children go from the lowest to the topmost, so the vignette comes after the layers to cover
  // them. A strength of 0 adds none.
  const { background, backgroundGradient, vignette, layers } = template
  const h = canvasHeight(post)
  return {
    type: 'FRAME',
    name,
    w,
    h,
    transform: IDENTITY,
    fields: {
      frameMaskDisabled: false,
      fillPaints: [
        solid(background, look),
        ...(backgroundGradient ? [gradientPaint(backgroundGradient, w, h, look)] : []),
      ],
    },
    children: [
      ...layers.map((layer) => layerNode(layer, post)),
      vignette?.strength ? vignetteNode(vignette.color, vignette.strength, post) : null,
    ],
  }
}

/** Clear up to 45 % of the way to the corners; full at 120 %, beyond them. */
function vignetteNode(color: SocialColor, strength: number, post: FigmaPost): LayerNode {
  const [w, h] = [post.width, canvasHeight(post)]
  // An ellipse through the corners has radii of half the sides times the root of 2; 1.2 carries it
  // beyond them. The corners then lie at 1 / 1.2 = 0.83 of the gradient and, with the clear part
  // ending at 0.375, get about 73 % of the colour.
  const reach = Math.SQRT2 * 0.5 * 1.2
  const full = colorOf(color, post.look)
  const paint: FigmaPaint = {
    type: 'GRADIENT_RADIAL',
    transform: radialTransform(w / 2, h / 2, w * reach, h * reach, w, h),
    stops: [
      { color: { ...full, a: 0 }, position: 0.45 / 1.2 },
      { color: full, position: 1 },
    ],
    opacity: 1,
    visible: true,
    blendMode: 'NORMAL',
  }
  const fields = { opacity: strength, fillPaints: [paint] }
  return { type: 'ROUNDED_RECTANGLE', name: 'Vignette', w, h, transform: IDENTITY, fields }
}

/** Null for a layer whose picture isn't there. */
function layerNode(layer: SocialLayer, post: FigmaPost): LayerNode | null {
  const box = layerBox(layer, post)
  if (!layer.fade) return drawnNode(layer, box, post)
  // The group will carry the place and turn, so the layer is drawn at its origin; otherwise both
  // would apply twice. A null passes through, so no empty group is made.
  const inside = drawnNode(layer, { ...box, transform: IDENTITY }, post)
  return inside && fadedNode(layer, layer.fade, box, inside)
}

function drawnNode(layer: SocialLayer, box: Box, post: FigmaPost): LayerNode | null {
  const image = post.images.get(layer.id)
  switch (layer.type) {
    case 'text':
      return layer.fill ? pillNode(layer, layer.fill, box, post) : textNode(layer, box, post)
    case 'shape':
      // A shape without a picture is still drawn, while photos, logos and patterns need theirs.
      return image ? drawnShapeNode(layer, image, box, post) : shapeNode(layer, box, post)
    case 'image':
      return image ? photoNode(layer, image, box, post) : null
    case 'logo':
    case 'pattern':
      return image ? pictureNode(layer, image, box, post) : null
  }
}

/** The box that the layer is turned about and faded in. */
function layerBox(layer: SocialLayer, post: FigmaPost): Box {
  const { frame, rotate } = layer
  const [w, canvasH] = [frame.w * post.width, canvasHeight(post)]
  const contentH = layer.type === 'text' ? textHeight(layer, post) : frame.w * canvasH
  // The height must be settled before the rotation, which turns the box about its centre: another
  // height would move a turned layer's corner.
  const h = frame.h === undefined ? contentH : frame.h * canvasH
  return { w, h, transform: rotation(frame.x * post.width, frame.y * canvasH, w, h, rotate) }
}

/** A mask under the layer does what the fade did. The group around both has the layer's place and turn. */
function fadedNode(layer: SocialLayer, fade: SocialFade, box: Box, inside: LayerNode): LayerNode {
  const { w, h } = box
  const mask: Partial<FigmaNodeChange> = {
    mask: true,
    maskType: 'ALPHA',
    fillPaints: [fadePaint(fade, w, h)],
  }
  // The mask has to come first, since it acts on the siblings above it. The layer inside keeps its
  // own opacity and effects, and passing through keeps the group from isolating its blend mode.
  return {
    type: 'FRAME',
    name: layerName(layer),
    ...box,
    fields: { frameMaskDisabled: true, blendMode: 'PASS_THROUGH', visible: !layer.hidden },
    children: [{ type: 'ROUNDED_RECTANGLE', name: 'Fade', w, h, transform: IDENTITY, fields: mask }, inside],
  }
}
