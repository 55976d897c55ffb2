/*
 * Takes a pixel logo apart into symbol and name and composes the arrangement that it doesn't have
 * yet. Each visible mask pixel is handed to the nearest piece of ink, which sorts it onto one of
 * two sheets of the logo's size. The frames found on those sheets decide the arrangement and the
 * symbol's new place. Both layers are then drawn onto a new canvas, while the logo's own mask goes
 * back untouched as the other arrangement.
 */
import type { Ink } from './ink-pieces.ts'
import { bothArrangements, composeLockup, lockupArrangement } from './lockup-layout.ts'
import { type Box, boxWithin, type LogoLockups, type RasterLogoMark } from './logo-mark.ts'
import { crop, findFrame, openCanvas, readPixels } from './raster-mark.ts'
import type { LogoParts } from './wordmark.ts'

/** Soft edges lie beside the piece that they belong to. */
const REACH = 2

export function rasterLockups(mark: RasterLogoMark, parts: LogoParts): LogoLockups | null {
  const { capLetter, ink, w, h } = mark
  if (!capLetter || !ink) return null
  const [symbol, wordmark] = separate(mark, ink, parts)
  if (!symbol || !wordmark) return null
  const arrangement = lockupArrangement(symbol.frame, wordmark.frame)
  if (!arrangement) return null

  const cap = boxWithin({ x: 0, y: 0, w, h }, capLetter)
  const { scale, dx, dy } = composeLockup(arrangement, symbol.frame, wordmark.frame, cap)
  const { x, y, w: width, h: height } = symbol.frame
  const placed = { x: scale * x + dx, y: scale * y + dy, w: scale * width, h: scale * height }
  // The symbol can land at negative or fractional positions, so the canvas is sized from the union
  // and everything is shifted by its corner.
  const outer = wholePixelsAround(placed, wordmark.frame)
  const composed = openCanvas(outer.w, outer.h)
  composed.drawImage(wordmark.canvas, -outer.x, -outer.y)
  // Set only after the name is drawn, which keeps its size. A symbol point x lands at scale * x +
  // dx - outer.x.
  composed.setTransform(scale, 0, 0, scale, dx - outer.x, dy - outer.y)
  composed.drawImage(symbol.canvas, 0, 0)
  return {
    ...bothArrangements(arrangement, mark, toMark(composed.canvas)),
    symbol: toMark(crop(symbol.canvas, symbol.frame).canvas),
    wordmark: toMark(crop(wordmark.canvas, wordmark.frame).canvas),
  }
}

interface Layer {
  canvas: HTMLCanvasElement
  frame: Box
}

/** Symbol and name, each on a sheet of the logo's size. */
function separate({ mask, w, h }: RasterLogoMark, ink: Ink, { symbol }: LogoParts): (Layer | null)[] {
  const { data } = readPixels(mask.getContext('2d')!)
  const sheets = [new ImageData(w, h), new ImageData(w, h)]
  const ofSymbol = new Set(symbol.map(({ id }) => id))
  for (let y = 0, at = 3; y < h; y += 1) {
    // The ink may be a smaller copy: with 2048 mask rows and 1024 ink rows, row 101 asks ink row
    // 50.
    const row = Math.min(ink.h - 1, Math.floor((y / h) * ink.h))
    for (let x = 0; x < w; x += 1, at += 4) {
      if (data[at] === 0) continue
      const id = nearestPiece(ink, Math.min(ink.w - 1, Math.floor((x / w) * ink.w)), row)
      // Pixels beyond the reach of every piece are left out of both layers.
      if (id !== -1) sheets[ofSymbol.has(id) ? 0 : 1]!.data[at] = data[at]!
    }
  }
  return sheets.map((sheet) => {
    const frame = findFrame(sheet)
    if (!frame) return null
    const context = openCanvas(w, h)
    context.putImageData(sheet, 0, 0)
    return { canvas: context.canvas, frame }
  })
}

/** -1 when there is none within reach. */
function nearestPiece({ w, h, labels }: Ink, column: number, row: number): number {
  for (let radius = 0; radius <= REACH; radius += 1) {
    for (let y = Math.max(0, row - radius); y <= Math.min(h - 1, row + radius); y += 1) {
      for (let x = Math.max(0, column - radius); x <= Math.min(w - 1, column + radius); x += 1) {
        // What lies further in was asked before and is empty.
        const id = labels[y * w + x]!
        if (id !== -1) return id
      }
    }
  }
  return -1
}

function wholePixelsAround(a: Box, b: Box): Box {
  // Rounds outwards so that no edge is cut: from -12.4 to 200 gives x -13 and w 213.
  const x = Math.floor(Math.min(a.x, b.x))
  const y = Math.floor(Math.min(a.y, b.y))
  const w = Math.ceil(Math.max(a.x + a.w, b.x + b.w)) - x
  const h = Math.ceil(Math.max(a.y + a.h, b.y + b.h)) - y
  return { x, y, w, h }
}

function toMark(mask: HTMLCanvasElement): RasterLogoMark {
  return { kind: 'raster', mask, w: mask.width, h: mask.height }
}
