/** An inclusive box of pixels around ink that hangs together: a letter, a dot, a part of the symbol. */
export interface Piece {
  id: number
  x0: number
  y0: number
  x1: number
  y1: number
}

export interface Ink {
  w: number
  h: number
  /** For each pixel the piece it belongs to, or -1. */
  labels: Int32Array
  pieces: Piece[]
}

export const OPAQUE_ABOVE = 127

/** Takes the pixels with red, green, blue and alpha in turn. */
export function findInk(pixels: Uint8ClampedArray, w: number, h: number): Ink {
  const labels = new Int32Array(w * h).fill(-1)
  const pieces: Piece[] = []
  const isFree = (at: number) => labels[at] === -1 && pixels[at * 4 + 3]! > OPAQUE_ABOVE
  for (let at = 0; at < labels.length; at += 1) {
    if (isFree(at)) pieces.push(fillPiece(pieces.length, at))
  }
  return { w, h, labels, pieces }

  function fillPiece(id: number, start: number): Piece {
    const piece = { id, x0: w, y0: h, x1: 0, y1: 0 }
    const open = [start]
    labels[start] = id
    for (let at = open.pop(); at !== undefined; at = open.pop()) {
      const x = at % w
      const y = (at - x) / w
      piece.x0 = Math.min(piece.x0, x)
      piece.x1 = Math.max(piece.x1, x)
      piece.y0 = Math.min(piece.y0, y)
      piece.y1 = Math.max(piece.y1, y)
      if (x > 0) visit(at - 1)
      if (x < w - 1) visit(at + 1)
      if (y > 0) visit(at - w)
      if (y < h - 1) visit(at + w)
    }
    return piece

    function visit(at: number): void {
      if (!isFree(at)) return
      labels[at] = id
      open.push(at)
    }
  }
}

export function pieceHeight({ y0, y1 }: Pick<Piece, 'y0' | 'y1'>): number {
  return y1 - y0 + 1
}

/** The box around all of them, or null for none. */
export function boxAround(pieces: readonly Omit<Piece, 'id'>[]): Omit<Piece, 'id'> | null {
  if (pieces.length === 0) return null
  const { min, max } = Math
  return pieces.reduce(
    (box, { x0, y0, x1, y1 }) => ({
      x0: min(box.x0, x0),
      y0: min(box.y0, y0),
      x1: max(box.x1, x1),
      y1: max(box.y1, y1),
    }),
    pieces[0]!,
  )
}
