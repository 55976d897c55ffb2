import { type CanvasNode, newNodeData } from '#shared/canvas/canvas-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge, newNode } from '../new-elements.ts'

/** An empty picture becomes a character, a style or a brand, for the same prompts. */
export function becomeContextNode(canvas: LivingCanvas, picture: CanvasNode, recipeId: string): void {
  const context = newNode('function', picture.position, newNodeData.function(recipeId))
  const lines = canvas
    .edgesFrom(picture.id)
    .filter(({ target, targetHandle }) => {
      return targetHandle === 'image-in' && canvas.node(target)?.type === 'prompt'
    })
    .map(({ target }) => newEdge(context.id, 'function-out', target, 'image-in'))
  canvas.removeNodes([picture.id])
  canvas.add({ nodes: [context], edges: lines })
}
