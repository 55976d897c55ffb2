import type { ImageGround } from '../brand-logo-ground.ts'
import type { Ink } from './ink-pieces.ts'

/** A rectangle; where it isn't said otherwise, in the units of the drawing it belongs to. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

interface MarkDetails {
  /** The letter that sizes are taken from, as shares of the logo's own width and height. */
  capLetter?: Box | null
  /** What the logo is taken apart with. */
  ink?: Ink | null
  /** For whoever wants to keep them beside the logo; `logoLockups` finds them. */
  lockups?: LogoLockups | null
}

export interface VectorLogoMark extends MarkDetails {
  kind: 'vector'
  /** Path data. */
  d: string
  fillRule: 'nonzero' | 'evenodd'
  box: Box
}

export interface RasterLogoMark extends MarkDetails {
  kind: 'raster'
  /** Black where the logo is, transparent elsewhere. */
  mask: HTMLCanvasElement
  w: number
  h: number
  /** A user's own logo in its own colours, and what it has to lie on. */
  original?: ImageGround & { canvas: HTMLCanvasElement }
}

/** A logo's shape in one colour. */
export type LogoSilhouette = VectorLogoMark | RasterLogoMark

/** The logo as it is, and in the arrangement that it was not drawn in. */
export interface LogoLockups {
  horizontal: LogoSilhouette
  stacked: LogoSilhouette
  symbol: LogoSilhouette
  wordmark: LogoSilhouette
}

/** A box given as shares of another one. */
export function boxWithin(outer: Box, { x, y, w, h }: Box): Box {
  return { x: outer.x + x * outer.w, y: outer.y + y * outer.h, w: w * outer.w, h: h * outer.h }
}

/** Width divided by height. */
export function logoAspect(mark: LogoSilhouette): number {
  const { w, h } = mark.kind === 'vector' ? mark.box : mark
  return w / h
}
