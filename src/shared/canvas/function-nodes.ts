import { SHADER_RECIPE_IDS } from '#shared/photo-edit/shader-effects.ts'
import {
  type CanvasGraph,
  CONTEXT_RECIPE_IDS,
  isPicture,
  nodeFileNames,
  sourcesInto,
} from './canvas-graph.ts'
import { type CanvasNode, MAX_NODE_IMAGES, type NodeOf, type Size } from './canvas-nodes.ts'
import { NODE_PORTS, type NodePort } from './node-ports.ts'
import { DRAWN_SIZES, expectedPictureHeight } from './node-sizes.ts'

/** An effect: it works on exactly one picture, and shows it large. */
export function isShaderRecipeNode(node: CanvasNode | undefined): boolean {
  return node?.type === 'function' && SHADER_RECIPE_IDS.includes(node.data.recipeId ?? '')
}

/** How many pictures a node holds: an effect behind it works on a single one. */
export function maxPictures(graph: CanvasGraph, id: string): number {
  return feedsEffect(graph, id) ? 1 : MAX_NODE_IMAGES
}

export function feedsEffect(graph: CanvasGraph, id: string): boolean {
  return graph.edgesFrom(id).some(({ target }) => isShaderRecipeNode(graph.node(target)))
}

/** It tells a prompt something, and makes no images. */
export function isContextNode(node: CanvasNode | undefined): boolean {
  return node?.type === 'function' && CONTEXT_RECIPE_IDS.includes(node.data.recipeId ?? '')
}

/** What is drawn where, by everything that a document tells of its node. */
export function portsOf(node: CanvasNode): readonly NodePort[] {
  return node.type === 'function' ? functionPorts(node) : NODE_PORTS[node.type]
}

function functionPorts(node: NodeOf<'function'>): NodePort[] {
  const [isShader, isContext] = [isShaderRecipeNode(node), isContextNode(node)]
  return NODE_PORTS.function.flatMap((port): NodePort[] => {
    if (port.id === 'function-out') {
      if (isShader) return []
      return [isContext ? { ...port, color: 'sky' } : port]
    }
    if (isContext || (port.id === 'chain-out' && node.data.chainable === false)) return []
    return [isShader && port.id === 'chain-out' ? { ...port, side: 'right' } : port]
  })
}

const SHADER_SIZE: Size = { width: 768, height: 600 }

/** How large a node is drawn: as measured, else about. */
export function drawnSize(node: CanvasNode): Size {
  if (node.size) return node.size
  if (isShaderRecipeNode(node)) return SHADER_SIZE
  const size = DRAWN_SIZES[node.type]
  return isPicture(node) ? { width: size.width, height: expectedPictureHeight(node) } : size
}

/** The images wired into a recipe, each once. `chained` stands where the line of a chain ends. */
export function recipeInputFiles(graph: CanvasGraph, id: string, chained: string | null = null): string[] {
  const files = graph.edgesInto(id, 'image-in').flatMap(({ source, sourceHandle }) => {
    if (sourceHandle === 'chain-out') return chained ?? []
    const node = graph.node(source)
    return node?.type === 'splitter' ? sourcesInto(graph, source).flatMap(nodeFileNames) : nodeFileNames(node)
  })
  return [...new Set(files)]
}
