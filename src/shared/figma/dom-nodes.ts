/*
 * Turns a cleaned tree of page layers into a flat list of node changes for Figma. The tree is
 * walked depth first: a layer gets its guid and the fields that all layers have, then the fields
 * of its kind are laid over them. What had to be found out beforehand, such as blob numbers,
 * picture hashes and laid-out text, is looked up by the layer's path, so the paths built here must
 * match those under which it was stored. The functions for text fonts and faces are exported so
 * that other code can derive the same values.
 */
import type {
  FigmaDomFrame,
  FigmaDomImage,
  FigmaDomNode,
  FigmaDomRadii,
  FigmaDomText,
  FigmaDomTree,
  FigmaDomVector,
} from './dom-tree.ts'
import { figmaDomPath } from './dom-tree.ts'
import {
  type FigmaColor,
  type FigmaGuid,
  type FigmaNodeChange,
  type FigmaPaint,
  figmaTextData,
  solidPaint,
} from './message.ts'
import { matrix, position } from './placement.ts'
import { type FigmaFace, figmaFontStyle, type FigmaLaidOutText } from './text-layout.ts'

/** What was found out about the layers of a page, each by its path. Numbers are those of blobs. */
export interface ResolvedDom {
  /**
   * A path may be missing from each of these maps. The layer is still written then, without its
   * picture, its outlines or its derived text.
   */
  images: ReadonlyMap<string, { hash: Uint8Array; width: number; height: number }>
  /** `fill` and `stroke` are outlines. */
  vectors: ReadonlyMap<string, { network: number; fill?: number; stroke?: number }>
  derived: ReadonlyMap<string, FigmaLaidOutText>
}

export interface DomNodesOptions {
  /** By the name that frames have for them. */
  variables: ReadonlyMap<string, FigmaGuid>
  /** By the name that texts have for them. */
  textStyles: ReadonlyMap<string, FigmaGuid>
  /** The last one that the file has used. */
  firstLocalID: number
}

/** A page as Figma's layers, each before those that lie in it. Its pictures lie beside the archive. */
export function figmaDomNodes(
  { root }: FigmaDomTree,
  page: FigmaGuid,
  resolved: ResolvedDom,
  options: DomNodesOptions,
): FigmaNodeChange[] {
  const changes: FigmaNodeChange[] = []
  function add(node: FigmaDomNode, path: string, parent: FigmaGuid, index: number): void {
    // The list's length serves as the counter, so the guid has to be made before the push. With a
    // `firstLocalID` of 10 the root gets 11, the next layer 12, with no gaps or repeats.
    const guid = { sessionID: 1, localID: options.firstLocalID + changes.length + 1 }
    const { name, box, opacity } = node
    // The fields of the kind are spread last, so that they win over the defaults: a frame's blend
    // mode replaces `NORMAL`, and a vector's stroke moves from `INSIDE` to `CENTER`. A kind that
    // leaves out `fillPaints` keeps the empty list.
    changes.push({
      guid,
      phase: 'CREATED',
      parentIndex: { guid: parent, position: position(index) },
      name,
      visible: true,
      opacity,
      blendMode: 'NORMAL',
      // Figma has no layers without an extent.
      size: { x: Math.max(0.01, box.w), y: Math.max(0.01, box.h) },
      transform: matrix(box.x, box.y),
      strokeWeight: 0,
      strokeAlign: 'INSIDE',
      strokeJoin: 'MITER',
      fillPaints: [],
      ...kindFields(node, path, resolved, options),
    })
    // Children come after their parent's push, with the parent's guid to point to. Their place in
    // the list gives both the path and the position among the siblings.
    if (node.kind !== 'frame') return
    for (const [place, child] of node.children.entries()) add(child, figmaDomPath(path, place), guid, place)
  }
  add(root, figmaDomPath('', 0), page, 0)
  return changes
}

/**
 * `type` is required because the shared fields don't set it; each kind has to name its own.
 */
type Fields = Partial<FigmaNodeChange> & Pick<FigmaNodeChange, 'type'>

function kindFields(
  node: FigmaDomNode,
  path: string,
  { images, vectors, derived }: ResolvedDom,
  options: DomNodesOptions,
): Fields {
  switch (node.kind) {
    case 'frame':
      return frameFields(node, options)
    case 'vector':
      return vectorFields(node, vectors.get(path))
    case 'image':
      return imageFields(node, images.get(path))
    case 'text':
      return textFields(node, derived.get(path), options)
  }
}

function frameFields(
  { fill, colorVar, stroke, shadows = [], radius, box, clip }: FigmaDomFrame,
  { variables }: DomNodesOptions,
): Fields {
  // A name that isn't in the map leaves `bound` empty, and the fill is a plain colour. Otherwise
  // the paint holds both the colour and the alias to the variable.
  const variable = variables.get(colorVar ?? '')
  const bound: Partial<FigmaPaint> = variable
    ? { colorVar: { value: { alias: { guid: variable } }, dataType: 'ALIAS', resolvedDataType: 'COLOR' } }
    : {}
  // Without `sides` all four are undefined, but they are read only where `stroke.sides` exists.
  const [top, right, bottom, left] = stroke?.sides ?? []
  return {
    type: 'FRAME',
    blendMode: 'PASS_THROUGH',
    frameMaskDisabled: !clip,
    fillPaints: isVisible(fill) ? [{ ...solidPaint(fill), ...bound }] : [],
    ...corners(radius, box),
    ...(stroke &&
      stroke.width > 0 &&
      isVisible(stroke.color) && {
        strokePaints: [solidPaint(stroke.color)],
        strokeWeight: stroke.width,
        ...(stroke.sides && {
          borderStrokeWeightsIndependent: true,
          borderTopWeight: top,
          borderRightWeight: right,
          borderBottomWeight: bottom,
          borderLeftWeight: left,
        }),
      }),
    ...(shadows.length > 0 && {
      effects: shadows.map(({ color, x, y, blur, spread }) => ({
        type: 'DROP_SHADOW',
        color,
        offset: { x, y },
        radius: blur,
        spread,
        visible: true,
        blendMode: 'NORMAL',
        showShadowBehindNode: false,
      })),
    }),
  }
}

/**
 * The page's words for line ends and joins, as Figma spells them. `butt` is the one whose name
 * differs: it becomes `NONE`.
 */
const LINE_CAPS = { butt: 'NONE', round: 'ROUND', square: 'SQUARE' } as const
const LINE_JOINS = { miter: 'MITER', round: 'ROUND', bevel: 'BEVEL' } as const

function vectorFields(
  { fill, stroke, evenOdd, box }: FigmaDomVector,
  blobs: { network: number; fill?: number; stroke?: number } | undefined,
): Fields {
  // No blob gives an empty list rather than a path without a number. The paint is written either
  // way, since it doesn't depend on the blob.
  const outline = (commandsBlob: number | undefined, windingRule: 'NONZERO' | 'ODD' = 'NONZERO') =>
    commandsBlob === undefined ? [] : [{ windingRule, commandsBlob, styleID: 0 } as const]
  return {
    type: 'VECTOR',
    ...(blobs && {
      vectorData: { vectorNetworkBlob: blobs.network, normalizedSize: { x: box.w, y: box.h } },
    }),
    ...(isVisible(fill) && {
      fillPaints: [solidPaint(fill)],
      fillGeometry: outline(blobs?.fill, evenOdd ? 'ODD' : 'NONZERO'),
    }),
    ...(stroke &&
      stroke.width > 0 &&
      isVisible(stroke.color) && {
        strokePaints: [solidPaint(stroke.color)],
        strokeWeight: stroke.width,
        strokeAlign: 'CENTER',
        strokeCap: LINE_CAPS[stroke.cap],
        strokeJoin: LINE_JOINS[stroke.join],
        strokeGeometry: outline(blobs?.stroke),
      }),
  }
}

/**
 * Mind the two meanings of "fill": the page's `cover` is Figma's `FILL`, while the page's `fill`
 * is `STRETCH`.
 */
const SCALE_MODES = { cover: 'FILL', contain: 'FIT', fill: 'STRETCH', tile: 'TILE' } as const

function imageFields(
  { fit, tileScale = 1, radius, box }: FigmaDomImage,
  picture: { hash: Uint8Array; width: number; height: number } | undefined,
): Fields {
  // One object serves as both image and thumbnail, which keeps their hashes equal. Without a
  // picture no paint is written, and the layer stays an empty rectangle.
  const image = picture && { hash: picture.hash, name: 'image' }
  return {
    type: 'ROUNDED_RECTANGLE',
    ...(image && {
      fillPaints: [
        {
          type: 'IMAGE',
          image,
          imageThumbnail: image,
          imageScaleMode: SCALE_MODES[fit],
          ...(fit === 'tile' && { scale: tileScale }),
          opacity: 1,
          visible: true,
          blendMode: 'NORMAL',
          originalImageWidth: picture.width,
          originalImageHeight: picture.height,
        },
      ],
    }),
    ...corners(radius, box),
  }
}

function textFields(
  node: FigmaDomText,
  laidOut: FigmaLaidOutText | undefined,
  { textStyles }: DomNodesOptions,
): Fields {
  const { text, font, line, textStyle } = node
  const style = textStyles.get(textStyle ?? '')
  const shownLines = new Set(line).size
  // More than one shown line, and not as many as the line breaks make, means that the page broke
  // the text itself. "Save changes" shown on two lines counts 2 against 1, so its width must stay.
  // "a\nb" counts 2 against 2 and may size itself freely.
  const wraps = shownLines > 1 && shownLines !== text.split('\n').length
  return {
    type: 'TEXT',
    textData: figmaTextData(text),
    ...(laidOut && { derivedTextData: laidOut.derived }),
    ...(style && { styleIdForText: { guid: style } }),
    ...figmaTextFont(node, laidOut),
    textAlignHorizontal: 'LEFT',
    textAlignVertical: 'TOP',
    textAutoResize: wraps ? 'HEIGHT' : 'WIDTH_AND_HEIGHT',
    fillPaints: [solidPaint(font.color)],
  }
}

/** How a text is set. The outlines know which style of the family was there. */
export function figmaTextFont(
  node: FigmaDomText,
  laidOut: FigmaLaidOutText | null | undefined,
): Pick<FigmaNodeChange, 'fontName' | 'fontVersion' | 'fontSize' | 'lineHeight' | 'letterSpacing'> {
  // The style found while laying out the text goes before the one derived from weight and slant,
  // which is only the fallback.
  const { family, style } = faceOf(node)
  const { size, lineHeight, letterSpacing } = node.font
  return {
    fontName: { family, style: laidOut?.style ?? style, postscript: laidOut?.postscript ?? '' },
    fontVersion: '',
    fontSize: size,
    lineHeight: { value: lineHeight, units: 'PIXELS' },
    letterSpacing: { value: letterSpacing, units: 'PIXELS' },
  }
}

export function faceOf({ font: { family, weight, italic } }: FigmaDomText): FigmaFace {
  return { family, weight, italic, style: figmaFontStyle({ weight, italic }) }
}

/**
 * A colour with an alpha of 0 counts as none, so fills and strokes that can't be seen add no
 * paint. The type guard lets callers use the colour without another check.
 */
function isVisible(color: FigmaColor | undefined): color is FigmaColor {
  return color !== undefined && color.a > 0
}

/** As on a page, no corner takes more than half of the shorter side. */
function corners(radii: FigmaDomRadii | undefined, { w, h }: FigmaDomNode['box']): Partial<FigmaNodeChange> {
  // Missing radii and four zeros both add no field at all.
  if (!radii?.some((radius) => radius > 0)) return {}
  // The cut comes before the comparison. In a box of 100 × 40 the radii 30, 50, 30, 30 all become
  // 20, so a single `cornerRadius` is enough; 8, 8, 0, 0 stay different and need the four fields.
  const largest = Math.min(w, h) / 2
  const [topLeft, topRight, bottomRight, bottomLeft] = radii.map((radius) =>
    Math.min(radius, largest),
  ) as FigmaDomRadii
  if (new Set([topLeft, topRight, bottomRight, bottomLeft]).size === 1) return { cornerRadius: topLeft }
  return {
    rectangleCornerRadiiIndependent: true,
    rectangleTopLeftCornerRadius: topLeft,
    rectangleTopRightCornerRadius: topRight,
    rectangleBottomRightCornerRadius: bottomRight,
    rectangleBottomLeftCornerRadius: bottomLeft,
  }
}
