import sharp, { type Sharp } from 'sharp'
import { coverSeam, type GridSize, hasLine, measureEdge, OPAQUE, openEdges } from './photo-edges.ts'
import { openPicture, type Picture } from './photo-edit-drift.ts'
import { createRegionMask, type MarkedArea, type Mask, type PixelBox } from './photo-edit-masks.ts'
import { bendTones, toneField } from './tone-bending.ts'
import { measureNearby } from './tones-nearby.ts'
import { chainTones, fitEdges, hasWeight, isSeam, SEAM_FIT, touchesWhite } from './tone-fitting.ts'

/** Cells along the longer side of the canvas. Tone is measured and corrected on them. */
export const GRID = 384

/**
 * New surroundings come back brighter, darker or of another tint than the photo. This measures by how much along
 * the open edges of the photo, and bends the tones of the model's picture until both sides meet. Away from the edge
 * the correction follows an ever longer part of it. In the regions the picture is meant to differ; what the mask
 * keeps closed isn't needed.
 */
export async function matchExpansionTone(
  base: Picture,
  generated: Uint8Array,
  width: number,
  height: number,
  photo: PixelBox,
  { regions = [], mask }: { regions?: readonly MarkedArea[]; mask?: Mask } = {},
): Promise<void> {
  const scale = Math.min(1, GRID / Math.max(width, height))
  const grid = {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  }
  const [kept, drawn] = await Promise.all([
    readCells(openPicture(base).autoOrient(), grid),
    readCells(sharp(generated, { raw: { width, height, channels: 4 } }), grid),
  ])
  const marked = createRegionMask(grid.width, grid.height, regions)
  const isMarked = (x: number, y: number) => (marked[y * grid.width + x] ?? 0) > 0.5
  const box = gridRect(photo, scale, grid.width, grid.height)
  const edges = openEdges(photo, width, height, box, grid).map((edge) => ({
    edge,
    ...measureEdge(edge, kept, drawn, grid.width, isMarked),
  }))
  if (!edges.some(({ repainted }) => hasWeight(repainted))) return
  // How the model changed the photo itself, and how much its surroundings differ from its own photo.
  const inside = fitEdges(edges.map(({ repainted }) => repainted))
  const seams = fitEdges(
    edges.map(({ seam }) => seam),
    SEAM_FIT,
  )
  const outside = inside.map((steps, index) =>
    steps.map((step, level) => chainTones(seams[index]?.[level], step)),
  )
  const isComparable = (x: number, y: number) =>
    (kept[(y * grid.width + x) * 4 + 3] ?? 0) >= OPAQUE && !isMarked(x, y)
  const nearby = regions.length > 0 ? measureNearby(box, kept, drawn, grid.width, isComparable) : null
  const views = edges.map(({ edge }) => edge)
  for (const [index, edge] of views.entries()) {
    if (isSeam(seams[index]?.at(-1)) || hasLine(generated, width, height, photo, edge)) {
      coverSeam(generated, width, height, photo, edge)
    }
  }
  bendTones(generated, {
    width,
    height,
    scale,
    photo,
    grid,
    mask: mask ?? null,
    keepsWhite: !edges.some(({ repainted, seam }) => touchesWhite(repainted) || touchesWhite(seam)),
    inside: toneField(views, inside, box, grid, nearby),
    outside: toneField(views, outside, box, grid),
  })
}

function readCells(image: Sharp, grid: GridSize): Promise<Uint8Array> {
  // A sharper kernel would carry the seam further to both sides.
  return image
    .resize({ ...grid, fit: 'fill', kernel: 'linear' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer()
}

/** The photo on the grid: at least one cell. */
export function gridRect(photo: PixelBox, scale: number, width: number, height: number): PixelBox {
  const within = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))
  const left = within(Math.floor(photo.left * scale), 0, width - 1)
  const top = within(Math.floor(photo.top * scale), 0, height - 1)
  return {
    left,
    top,
    right: within(Math.ceil(photo.right * scale), left + 1, width),
    bottom: within(Math.ceil(photo.bottom * scale), top + 1, height),
  }
}
