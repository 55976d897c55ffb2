import type { CanvasNode, CanvasNodeType, Size } from './canvas-nodes.ts'

/** How large each node is drawn. Nodes out of view keep their place with it until they are measured. */
export const DRAWN_SIZES: Record<CanvasNodeType, Size> = {
  image: { width: 288, height: 330 },
  output: { width: 288, height: 330 },
  prompt: { width: 384, height: 272 },
  promptSettings: { width: 256, height: 232 },
  splitter: { width: 128, height: 128 },
  function: { width: 384, height: 272 },
}

/**
 * What counts for a node that hasn't been measured. The answer differs by purpose: documents were laid out with
 * these figures, and a new result must land where the last one would have.
 */
export type AssumedSizes = Record<CanvasNodeType, Size>

/** For placing a new node, and for finding the one under a dragged node. */
export const PLACING_SIZES = withHeight(200)
/** For the tidy grid, and for the place of a copy. */
export const TIDYING_SIZES = withHeight(220)
export const COPYING_SIZES: AssumedSizes = {
  ...TIDYING_SIZES,
  image: { width: 288, height: 280 },
  output: { width: 288, height: 280 },
  prompt: { width: 340, height: 260 },
  splitter: { width: 288, height: 160 },
}
/** What a new result keeps clear of. */
export const RESULT_SIZES: AssumedSizes = {
  image: { width: 288, height: 260 },
  output: { width: 288, height: 380 },
  prompt: { width: 340, height: 260 },
  promptSettings: { width: 280, height: 260 },
  splitter: { width: 128, height: 260 },
  function: { width: 288, height: 260 },
}

/** As measured, else as assumed for this purpose. */
export function nodeSize(node: CanvasNode, assumed: AssumedSizes): Size {
  return node.size ?? assumed[node.type]
}

function withHeight(height: number): AssumedSizes {
  return {
    image: { width: 288, height },
    output: { width: 288, height },
    prompt: { width: 340, height },
    promptSettings: { width: 280, height },
    splitter: { width: 288, height },
    function: { width: 340, height },
  }
}
