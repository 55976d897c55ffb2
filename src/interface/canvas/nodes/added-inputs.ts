import { type CanvasNode, newNodeData, type Position } from '#shared/canvas/canvas-nodes.ts'
import { splitterKind } from '#shared/canvas/canvas-graph.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import { COPYING_SIZES, nodeSize } from '#shared/canvas/node-sizes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge, newNode } from '../new-elements.ts'

/** What a click on a port's pill adds: a node that is wired into the port. */

export function addPromptSettings(canvas: LivingCanvas, prompt: CanvasNode): void {
  if (canvas.edgesInto(prompt.id, 'settings-in').length > 0) return
  const data = newNodeData.promptSettings(canvas.globals, canvas.models)
  const settings = newNode('promptSettings', besidePort(prompt, 0.35, { x: -320, y: -120 }), data)
  addInput(canvas, settings, 'settings-out', prompt, 'settings-in')
}

export function addPromptImage(canvas: LivingCanvas, prompt: CanvasNode): void {
  const shift = 30 * canvas.edgesInto(prompt.id, 'image-in').length
  const place = besidePort(prompt, 0.75, { x: -280 - shift, y: -120 + shift })
  addInput(canvas, newNode('image', place, newNodeData.image()), 'image-out', prompt, 'image-in')
}

/** Of the kind that the splitter has already; pictures for an empty one. */
export function addSplitterInput(canvas: LivingCanvas, splitter: CanvasNode): void {
  const { x, y } = splitter.position
  const place = { x: x - 280, y: y + 220 * canvas.edgesInto(splitter.id).length }
  if (splitterKind(canvas, splitter.id) === 'settings') {
    const plain = { model: null, aspectRatio: '1:1', numberOfRuns: 1 }
    const settings = newNode('promptSettings', place, newNodeData.promptSettings(plain, canvas.models))
    addInput(canvas, settings, 'settings-out', splitter, 'split-in')
  } else addInput(canvas, newNode('image', place, newNodeData.image()), 'image-out', splitter, 'split-in')
}

function besidePort(node: CanvasNode, share: number, shift: Position): Position {
  const { x, y } = node.position
  return { x: x + shift.x, y: y + share * nodeSize(node, COPYING_SIZES).height + shift.y }
}

function addInput(
  canvas: LivingCanvas,
  input: CanvasNode,
  outPort: PortId,
  target: CanvasNode,
  inPort: PortId,
): void {
  canvas.add({ nodes: [input], edges: [newEdge(input.id, outPort, target.id, inPort)] })
}
