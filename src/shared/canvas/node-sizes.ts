import { ratioValue } from '../generation/aspect-ratios.ts'
import { type PictureNode, shownFileNames } from './canvas-graph.ts'
import type { CanvasNodeType, Size } from './canvas-nodes.ts'

/** How large each node is drawn. Nodes out of view keep their place with it until they are measured. */
export const DRAWN_SIZES: Record<CanvasNodeType, Size> = {
  image: { width: 288, height: 330 },
  output: { width: 288, height: 330 },
  prompt: { width: 384, height: 272 },
  promptSettings: { width: 256, height: 232 },
  splitter: { width: 128, height: 128 },
  function: { width: 384, height: 272 },
}

/** Results stand in columns beside the node that makes them. */
export const FIRST_COLUMN_X = 480
export const COLUMN_WIDTH = 320

/** The header and both borders. */
const PICTURE_FRAME = 43
const PICTURE_WIDTH = DRAWN_SIZES.image.width - 2
const TILE_GAP = 4

/** With its pictures. Of a single one that the user brought nobody knows the shape before it is loaded. */
export function expectedPictureHeight(node: PictureNode): number {
  const count = shownFileNames(node).length
  if (count > 1) {
    const columns = count > 4 ? 3 : 2
    const pitch = (PICTURE_WIDTH - TILE_GAP) / columns
    return Math.ceil(PICTURE_FRAME + TILE_GAP + Math.ceil(count / columns) * pitch)
  }
  return resultHeight(node.type === 'output' ? node.data.aspectRatio : '')
}

export function resultHeight(aspectRatio: string): number {
  return Math.ceil(PICTURE_FRAME + PICTURE_WIDTH / (ratioValue(aspectRatio) ?? 1))
}
