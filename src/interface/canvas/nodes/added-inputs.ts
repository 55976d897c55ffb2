import { sourcesInto, splitterKind } from '#shared/canvas/canvas-graph.ts'
import { type CanvasNode, newNodeData, type Position, type Size } from '#shared/canvas/canvas-nodes.ts'
import { drawnSize, isShaderRecipeNode } from '#shared/canvas/function-nodes.ts'
import type { NodePort } from '#shared/canvas/node-ports.ts'
import { DRAWN_SIZES } from '#shared/canvas/node-sizes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge, newNode } from '../new-elements.ts'
import { type Box, boxOf, isApart } from '../rules/free-spot.ts'

/** Lines need room beside the nodes that they join. */
const LINE_ROOM = 64
const GAP = 24
/** About three rows of results, so that a canvas with many of both can still be seen whole. */
const COLUMN_HEIGHT = 1260
/** Of a new node's top above the port that it is wired into. */
const RISE = 120

/** What a click on the pill of a port adds: a node that is wired into it, perhaps with pictures. Gives its id. */
export function addInput(
  canvas: LivingCanvas,
  target: CanvasNode,
  port: NodePort,
  pictures = newNodeData.image(),
): string | null {
  if (port.id === 'settings-in') {
    return canvas.edgesInto(target.id, port.id).length === 0
      ? addSettings(canvas, target, port, canvas.globals)
      : null
  }
  // A splitter gets more of what it has.
  if (port.id === 'split-in' && splitterKind(canvas, target.id) === 'settings') {
    return addSettings(canvas, target, port, { model: null, aspectRatio: '1:1', numberOfRuns: 1 })
  }
  // An effect works on a single picture.
  if (isShaderRecipeNode(target)) {
    canvas.removeEdges(canvas.edgesInto(target.id, port.id).map(({ id }) => id))
  }
  const image = newNode('image', inputPlace(canvas, target, port, DRAWN_SIZES.image), pictures)
  canvas.add({ nodes: [image], edges: [newEdge(image.id, 'image-out', target.id, port.id)] })
  return image.id
}

function addSettings(
  canvas: LivingCanvas,
  target: CanvasNode,
  port: NodePort,
  chosen: Parameters<typeof newNodeData.promptSettings>[0],
): string {
  const place = inputPlace(canvas, target, port, DRAWN_SIZES.promptSettings)
  const settings = newNode('promptSettings', place, newNodeData.promptSettings(chosen, canvas.models))
  canvas.add({ nodes: [settings], edges: [newEdge(settings.id, 'settings-out', target.id, port.id)] })
  return settings.id
}

/** To the left of the port. */
function inputPlace(canvas: LivingCanvas, target: CanvasNode, port: NodePort, size: Size): Position {
  const x = target.position.x - size.width - LINE_ROOM
  const alongTarget = (port.offset / 100) * drawnSize(target).height
  const y = target.position.y + Math.max(0, alongTarget - RISE)
  return underInputs(canvas, target, { x, y, ...size })
}

/** Inputs stand in columns: where one covered the place, it is below, or at the top of the next column to the left. */
export function underInputs(canvas: LivingCanvas, target: CanvasNode, wanted: Box): Position {
  const inTheWay = sourcesInto(canvas, target.id)
    .map(boxOf)
    .find((box) => !isApart(box, wanted))
  if (!inTheWay) return { x: wanted.x, y: wanted.y }
  const below = inTheWay.y + inTheWay.height + GAP
  const top = target.position.y
  const next =
    below + wanted.height <= top + COLUMN_HEIGHT
      ? { y: below }
      : { x: inTheWay.x - wanted.width - GAP, y: top }
  return underInputs(canvas, target, { ...wanted, ...next })
}
