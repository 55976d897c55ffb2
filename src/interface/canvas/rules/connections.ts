/*
 * Decides which lines may join the nodes of a canvas, and draws them. `connect` puts a wish
 * through `isValidConnection`, removes the lines that the new one replaces and adds it; a wish at
 * the port `image-merge-in` draws no line but joins two pictures in one node. `freeLines` applies
 * the same rules to lines that return after a removal. The checks only read the graph they are
 * given, while `connect` and `mergePictures` change the canvas.
 */
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import {
  type CanvasGraph,
  canvasGraph,
  isPicture,
  shownFileNames,
  splitterKind,
} from '#shared/canvas/canvas-graph.ts'
import { type CanvasNode, MAX_NODE_IMAGES, nodeFiles } from '#shared/canvas/canvas-nodes.ts'
import { feedsEffect, isContextNode, isShaderRecipeNode } from '#shared/canvas/function-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { drawnBox } from './free-spot.ts'

/** A line that the user draws. */
export type Connection = Omit<CanvasEdge, 'id'>

/**
 * Tells only whether the line is allowed. That it may be there already, or would push out others,
 * is for `isDrawn` and `replacedEdges`.
 */
export function isValidConnection(graph: CanvasGraph, connection: Connection): boolean {
  const source = graph.node(connection.source)
  const target = graph.node(connection.target)
  if (!source || !target || source.id === target.id) return false
  // Merging leaves no line behind, so the checks for loops and ports below don't apply to it.
  if (connection.targetHandle === 'image-merge-in') {
    return isMergeable(source) && takesPictures(graph, target)
  }
  const isChain = connection.sourceHandle === 'chain-out'
  // A chain line is exempt, since its source is a step and not a picture.
  if (isShaderRecipeNode(target) && !isChain && !isSinglePicture(source)) return false
  // Keeps the graph free of loops: with a line from A to B, one from B to A is refused, because A
  // already leads to B.
  if (leadsTo(graph, target.id, source.id)) return false
  if (isChain) return connection.targetHandle === 'image-in' && isChainable(source) && isStep(target)
  return fits(graph, source, target, connection)
}

/** Draws a line in place of those that it replaces. From one picture to another it makes them one set. */
export function connect(canvas: LivingCanvas, connection: Connection): void {
  const { source, target, targetHandle } = connection
  if (!isValidConnection(canvas, connection)) return
  if (targetHandle === 'image-merge-in') return mergePictures(canvas, source, target)
  // Has to come before the removal: at a shader node the replaced lines would include this very
  // one, which would be taken off and added again.
  if (isDrawn(canvas, connection)) return
  canvas.removeEdges(replacedEdges(canvas, connection).map(({ id }) => id))
  canvas.add({ edges: [drawnEdge(connection)] })
}

/** Of the lines that went with nodes which come back, those whose places nobody has taken since. */
export function freeLines(
  { nodes, edges }: Pick<CanvasGraph, 'nodes' | 'edges'>,
  back: readonly CanvasNode[],
  lines: readonly CanvasEdge[],
): CanvasEdge[] {
  const ids = new Set(back.map(({ id }) => id))
  const isBetweenThem = ({ source, target }: CanvasEdge) => ids.has(source) && ids.has(target)
  // Lines with both ends among the returning nodes are kept unchecked, and come first so that the
  // others are measured against them.
  const free = lines.filter(isBetweenThem)
  for (const line of lines) {
    if (isBetweenThem(line)) continue
    // Built anew for each line, so that it sees those accepted before it. If two lines return to
    // the `settings-in` of one prompt, the second finds the first in its place and stays away.
    const graph = canvasGraph([...nodes, ...back], [...edges, ...free])
    const isFree =
      isValidConnection(graph, line) && !isDrawn(graph, line) && replacedEdges(graph, line).length === 0
    if (isFree) free.push(line)
  }
  return free
}

function isDrawn(graph: CanvasGraph, { source, sourceHandle, target, targetHandle }: Connection): boolean {
  return graph
    .edgesInto(target, targetHandle)
    .some((edge) => edge.source === source && edge.sourceHandle === sourceHandle)
}

/** Two nodes can be joined more than once, at different ports. */
export function drawnEdge({ source, sourceHandle, target, targetHandle }: Connection): CanvasEdge {
  // Made from the four ends alone, so the same connection gets the same id each time, such as
  // `edge-a-prompt-out-b-output-in`.
  const id = `edge-${source}-${sourceHandle}-${target}-${targetHandle}`
  return { id, source, sourceHandle, target, targetHandle }
}

/** The picture that takes in the dragged one if it is let go now. */
export function mergeTarget(graph: CanvasGraph, draggedId: string): string | null {
  const dragged = graph.node(draggedId)
  if (!dragged || !isMergeable(dragged)) return null
  const box = drawnBox(dragged)
  // The middle of the dragged picture decides, not its edges: at x 100 and 200 wide it counts as
  // 200, which hits a node reaching from 150 to 350. Where several lie there, the first in the
  // order of nodes wins.
  const x = box.x + box.width / 2
  const y = box.y + box.height / 2
  const target = graph.nodes.find((node) => {
    if (node.id === draggedId || !takesPictures(graph, node)) return false
    const { x: left, y: top, width, height } = drawnBox(node)
    return x >= left && x <= left + width && y >= top && y <= top + height
  })
  return target?.id ?? null
}

/** The source goes, unless something is wired from it. */
export function mergePictures(canvas: LivingCanvas, sourceId: string, targetId: string): void {
  const source = canvas.node(sourceId)
  const target = canvas.node(targetId)
  // Only the kind of both nodes is checked here. Room and running uploads are the concern of
  // `isValidConnection` and `mergeTarget`.
  if (!isPicture(source) || !isPicture(target)) return
  // The target's own pictures keep their place at the front.
  const files = nodeFiles([...shownFileNames(target), ...shownFileNames(source)])
  const sourceType = pictureSource(target) ?? pictureSource(source)
  if (target.type === 'image') canvas.updateNodeData(target, { ...files, sourceType, previewUrl: null })
  else {
    // It no longer belongs to the run that made it.
    canvas.convertNode(target, 'image', { role: null, sourceType, ...files, error: null })
    // An image node accepts no incoming lines, so those from its time as an output have to go.
    canvas.removeEdges(canvas.edgesInto(targetId, 'output-in').map(({ id }) => id))
  }
  if (canvas.edgesFrom(sourceId).length === 0) canvas.removeNodes([sourceId])
}

/** It has pictures, and no more of its own are on their way. */
function isMergeable(node: CanvasNode): boolean {
  return isPicture(node) && !node.data.isUploading && shownFileNames(node).length > 0
}

/** What is dropped onto a full set would only get lost, and an effect takes a single picture. */
function takesPictures(graph: CanvasGraph, node: CanvasNode): boolean {
  return isPicture(node) && shownFileNames(node).length < MAX_NODE_IMAGES && !feedsEffect(graph, node.id)
}

function fits(
  graph: CanvasGraph,
  source: CanvasNode,
  target: CanvasNode,
  { sourceHandle, targetHandle }: Connection,
): boolean {
  const carried = carriedKind(graph, source)
  switch (target.type) {
    case 'prompt':
      // Asked before what the source carries, because a context node goes in at the picture port
      // without being a picture.
      if (isContextNode(source)) return sourceHandle === 'function-out' && targetHandle === 'image-in'
      if (carried === 'image') return targetHandle === 'image-in'
      if (carried === 'settings') return targetHandle === 'settings-in'
      // A splitter with nothing wired into it may go to either port.
      return carried === 'unknown' && (targetHandle === 'image-in' || targetHandle === 'settings-in')
    case 'function':
      return targetHandle === 'image-in' && (carried === 'image' || carried === 'unknown')
    case 'splitter': {
      const kind = splitterKind(graph, target.id)
      // Splitters don't feed each other. The first line into an empty one settles its kind: after
      // a picture, settings are refused.
      return source.type !== 'splitter' && carried !== null && (kind === null || kind === carried)
    }
    case 'output':
      return (
        targetHandle === 'output-in' &&
        isStep(source) &&
        !isContextNode(source) &&
        (sourceHandle === 'prompt-out' || sourceHandle === 'function-out')
      )
    case 'image':
    case 'promptSettings':
      return false
  }
}

/** `unknown` for a splitter that nothing is wired into. */
function carriedKind(graph: CanvasGraph, node: CanvasNode): 'image' | 'settings' | 'unknown' | null {
  if (isPicture(node)) return 'image'
  if (node.type === 'promptSettings') return 'settings'
  return node.type === 'splitter' ? (splitterKind(graph, node.id) ?? 'unknown') : null
}

/**
 * The lines that must go before the new one is drawn. For `freeLines`, a single one means that the
 * place is taken.
 */
function replacedEdges(graph: CanvasGraph, connection: Connection): readonly CanvasEdge[] {
  const { source, sourceHandle, target, targetHandle } = connection
  const node = graph.node(target)
  const isSplitter = (id: string) => graph.node(id)?.type === 'splitter'
  // Comes before the chain rule, so a chain line also takes the place of the picture at a shader
  // node, and the other way round.
  if (isShaderRecipeNode(node) && targetHandle === 'image-in') return graph.edgesInto(target, 'image-in')
  if (sourceHandle === 'chain-out') {
    // A step has one predecessor in a chain; its picture lines stay.
    return graph.edgesInto(target).filter((edge) => edge.sourceHandle === 'chain-out')
  }
  if (node?.type !== 'prompt') return []
  if (targetHandle === 'settings-in') return graph.edgesInto(target, 'settings-in')
  if (!isSplitter(source)) return []
  // A prompt keeps any number of picture lines, but just one from a splitter, so only a splitter
  // pushes out another.
  return graph.edgesInto(target, 'image-in').filter((edge) => isSplitter(edge.source))
}

/** Along the lines that are there. */
function leadsTo(graph: CanvasGraph, from: string, to: string): boolean {
  // Each id enters the set once, so the walk ends even if the lines form a loop.
  const reached = new Set([from])
  // A set goes on with what is added on the way.
  for (const id of reached) {
    if (id === to) return true
    for (const { target } of graph.edgesFrom(id)) reached.add(target)
  }
  return false
}

function isStep(node: CanvasNode): boolean {
  return node.type === 'prompt' || node.type === 'function'
}

function isChainable(node: CanvasNode): boolean {
  // Only an explicit `false` forbids it; a function node without the setting can be chained.
  return isStep(node) && !(node.type === 'function' && node.data.chainable === false)
}

function isSinglePicture(node: CanvasNode): boolean {
  // None counts too, so a picture node can be wired up before its file is there.
  return isPicture(node) && shownFileNames(node).length <= 1
}

/**
 * Null for an output, which lets `mergePictures` fall back on the other picture's origin.
 */
function pictureSource(node: CanvasNode): 'upload' | 'gallery' | null {
  return node.type === 'image' ? node.data.sourceType : null
}
