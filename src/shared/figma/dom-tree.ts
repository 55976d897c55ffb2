import type { FigmaColor } from './message.ts'

/**
 * A page of the interface as layers, on its way into a file for Figma. Lengths are the page's own pixels at its
 * unscaled size.
 */
export interface FigmaDomTree {
  root: FigmaDomFrame
}

export type FigmaDomNode = FigmaDomFrame | FigmaDomVector | FigmaDomImage | FigmaDomText

interface Layer {
  /** As Figma lists it. */
  name: string
  /** Measured from the parent's upper left corner. */
  box: { x: number; y: number; w: number; h: number }
  /** The layer's own, without its parents'. */
  opacity: number
}

/** Upper left, upper right, lower right, lower left. */
export type FigmaDomRadii = [number, number, number, number]

export interface FigmaDomFrame extends Layer {
  kind: 'frame'
  fill?: FigmaColor
  radius?: FigmaDomRadii
  /** `width` is the widest side's; `sides` (top, right, bottom, left) are there only when they differ. */
  stroke?: { color: FigmaColor; width: number; sides?: [number, number, number, number] }
  shadows?: FigmaDomShadow[]
  /** The colour variable that the fill stands for: a palette key and a step, as in "accent/500". */
  colorVar?: string
  /** Cuts the children off at the frame's edge. */
  clip: boolean
  /** The first lies at the bottom. */
  children: FigmaDomNode[]
}

export interface FigmaDomShadow {
  color: FigmaColor
  x: number
  y: number
  blur: number
  spread: number
}

export interface FigmaDomVector extends Layer {
  kind: 'vector'
  subpaths: FigmaDomSubpath[]
  fill?: FigmaColor
  evenOdd: boolean
  stroke?: FigmaDomLine
}

export interface FigmaDomLine {
  color: FigmaColor
  width: number
  cap: 'butt' | 'round' | 'square'
  join: 'miter' | 'round' | 'bevel'
}

export interface FigmaDomSubpath {
  closed: boolean
  points: FigmaDomPoint[]
}

/** An anchor, measured from the vector's box, with the handles of the curves that come in and go out. */
export interface FigmaDomPoint {
  x: number
  y: number
  ix: number
  iy: number
  ox: number
  oy: number
}

export interface FigmaDomImage extends Layer {
  kind: 'image'
  /** A file of the library, or a picture that was drawn for the export. */
  source: { file: string } | { bytes: Uint8Array }
  fit: 'cover' | 'contain' | 'fill' | 'tile'
  /** Of a tile: 1 shows the picture in its own size. */
  tileScale?: number
  radius?: FigmaDomRadii
}

/** A text in one style, laid out by the page. */
export interface FigmaDomText extends Layer {
  kind: 'text'
  text: string
  font: FigmaDomFont
  /** By UTF-16 position: the left edge of the letter that starts there; null where nothing is drawn. */
  xs: (number | null)[]
  /** By UTF-16 position: the line as it was shown, from 0. */
  line: number[]
  /** The text style that it belongs to. */
  textStyle?: string
}

export interface FigmaDomFont {
  family: string
  weight: number
  italic: boolean
  size: number
  lineHeight: number
  letterSpacing: number
  color: FigmaColor
}

/** What is found out about a layer is kept under its path: "0" is the root, "0.3.1" the fourth child's second. */
export function figmaDomPath(parent: string, index: number): string {
  return parent === '' ? `${index}` : `${parent}.${index}`
}

/** Each layer before its children, from the lowest to the topmost. */
export function figmaDomWalk(root: FigmaDomNode, visit: (node: FigmaDomNode, path: string) => void): void {
  walk(root, figmaDomPath('', 0), visit)
}

function walk(node: FigmaDomNode, path: string, visit: (node: FigmaDomNode, path: string) => void): void {
  visit(node, path)
  if (node.kind !== 'frame') return
  for (const [index, child] of node.children.entries()) walk(child, figmaDomPath(path, index), visit)
}
