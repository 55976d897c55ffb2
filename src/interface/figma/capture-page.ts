/*
 * Walks the elements below a page and turns them into a tree of frame, text, image and vector
 * layers. Typefaces and vectors are collected first, since both need waiting, and are then looked
 * up by element during the walk. The walk measures each element against the nearest frame around
 * it, and an element that shows nothing of its own passes its children on to that frame. Pictures
 * are the slow part and finish after the measuring.
 */
import type { FigmaDomFrame, FigmaDomNode, FigmaDomTree } from '#shared/figma/dom-tree.ts'
import { boxFrom, hasBorder, readBorder, readColor, readRadii, readShadows } from './box-styles.ts'
import { type DrawnFace, drawnFace } from './drawn-face.ts'
import { imageLayer } from './image-layers.ts'
import { textLayers } from './text-layers.ts'
import { readVectors, type Vectors } from './vector-layers.ts'

/** Smaller pictures can't be seen. */
const MIN_SIDE = 0.5

/**
 * Keyed by the element that directly holds the text; null stands for a face that couldn't be
 * determined.
 */
type Faces = ReadonlyMap<Element, DrawnFace | null>

/** The frame that receives the layers, by its upper left corner in the window. */
interface Frame {
  /**
   * Changes with each nested frame, while the two maps below are handed on unchanged.
   */
  corner: DOMRect
  faces: Faces
  vectors: Vectors
}

/** A page as it is drawn at this moment, in layers. It has to be shown in its own size. */
export async function capturePage(page: HTMLElement): Promise<FigmaDomTree> {
  const faces = await facesIn(page)
  const vectors = await readVectors(page)
  // From here on everything is measured in one go, so that nothing moves meanwhile. Only pictures are drawn afterwards.
  const corner = page.getBoundingClientRect()
  const style = getComputedStyle(page)
  // Measured against itself, the page lands at x 0 and y 0.
  const root = frameLayer(page, style, boxFrom(corner, corner))
  return {
    root: { ...root, clip: true, children: await layersInside(page, style, { corner, faces, vectors }) },
  }
}

async function facesIn(page: HTMLElement): Promise<Faces> {
  // Only direct text counts: a wrapper whose words all sit in a child element is skipped, as
  // layersInside looks faces up by a text's own parent.
  const texts = [page, ...page.querySelectorAll('*')].filter((element) =>
    [...element.childNodes].some((child) => child instanceof Text && child.data.trim() !== ''),
  )
  return new Map(await Promise.all(texts.map(async (text) => [text, await drawnFace(text)] as const)))
}

async function layersInside(
  element: Element,
  style: CSSStyleDeclaration,
  frame: Frame,
): Promise<FigmaDomNode[]> {
  // All children start in the same turn, and each measures before its first wait. Awaiting them
  // one by one would let the page move between two measurements.
  const layers = [...element.childNodes].map(async (child) => {
    if (child instanceof Element) return elementLayers(child, frame)
    if (!(child instanceof Text)) return []
    const textStyle = element.closest<HTMLElement>('[data-figma-text-style]')?.dataset['figmaTextStyle']
    return textLayers(child, {
      style,
      textStyle,
      corner: frame.corner,
      face: frame.faces.get(element) ?? null,
    })
  })
  // The results keep the order of the document, whichever picture is ready first, so what overlaps
  // stays in its order.
  return (await Promise.all(layers)).flat()
}

async function elementLayers(element: Element, frame: Frame): Promise<FigmaDomNode[]> {
  const style = getComputedStyle(element)
  if (style.display === 'none' || style.visibility === 'hidden' || Number(style.opacity) === 0) return []
  const bounds = element.getBoundingClientRect()
  const box = boxFrom(frame.corner, bounds)
  const vector = frame.vectors.get(element)
  // Only undefined means that the element isn't in the map. An entry without a layer drops the
  // element here, and its children aren't visited.
  if (vector !== undefined) return vector ? [{ ...vector, box }] : []
  if (element instanceof HTMLImageElement || element instanceof SVGSVGElement) {
    return Math.min(box.w, box.h) < MIN_SIDE ? [] : found(await imageLayer(element, style, box))
  }
  if (!needsFrame(element, style)) return layersInside(element, style, frame)
  const layer = frameLayer(element, style, box)
  // Children count from this frame's corner: with the frame at left 100, a child at left 130 gets
  // x 30.
  return [{ ...layer, children: await layersInside(element, style, { ...frame, corner: bounds }) }]
}

function found(layer: FigmaDomNode | null): FigmaDomNode[] {
  return layer ? [layer] : []
}

/**
 * True for whatever would be lost if the children moved up into the outer frame: a name, paint, a
 * border, a shadow, shared opacity or rounded clipping.
 */
function needsFrame(element: Element, style: CSSStyleDeclaration): boolean {
  return (
    element.hasAttribute('data-figma-name') ||
    readColor(style.backgroundColor) !== null ||
    hasBorder(style) ||
    !['', 'none'].includes(style.boxShadow) ||
    Number(style.opacity) < 1 ||
    (style.overflow !== 'visible' && style.borderTopLeftRadius !== '0px')
  )
}

/**
 * Leaves the children empty for the caller to fill in. Values that come back as null are left off
 * the layer altogether.
 */
function frameLayer(element: Element, style: CSSStyleDeclaration, box: FigmaDomFrame['box']): FigmaDomFrame {
  const { figmaName, figmaColor } = (element as HTMLElement).dataset
  const fill = readColor(style.backgroundColor)
  const radius = readRadii(style, box)
  const stroke = readBorder(style)
  const shadows = readShadows(style.boxShadow)
  return {
    kind: 'frame',
    name: figmaName || 'Frame',
    box,
    opacity: Number(style.opacity),
    ...(fill && { fill }),
    ...(radius && { radius }),
    ...(stroke && { stroke }),
    ...(shadows && { shadows }),
    ...(figmaColor && { colorVar: figmaColor }),
    clip: style.overflow !== 'visible',
    children: [],
  }
}
