import type { CanvasEdge } from './canvas-document.ts'
import type { CanvasNode, NodeOf } from './canvas-nodes.ts'
import type { PortId } from './node-ports.ts'

/** Nodes and the lines between them: of an open document, or of plain values (`canvasGraph`). */
export interface CanvasGraph {
  readonly nodes: readonly CanvasNode[]
  readonly edges: readonly CanvasEdge[]
  node: (id: string) => CanvasNode | undefined
  /** In the order in which they were drawn. */
  edgesInto: (id: string, port?: PortId) => readonly CanvasEdge[]
  edgesFrom: (id: string, port?: PortId) => readonly CanvasEdge[]
}

export function canvasGraph(nodes: readonly CanvasNode[], edges: readonly CanvasEdge[]): CanvasGraph {
  const nodesById = new Map(nodes.map((node) => [node.id, node]))
  return { nodes, edges, node: (id) => nodesById.get(id), ...wiringOf(edges) }
}

export function wiringOf(edges: readonly CanvasEdge[]): Pick<CanvasGraph, 'edgesInto' | 'edgesFrom'> {
  const into = Map.groupBy(edges, ({ target }) => target)
  const from = Map.groupBy(edges, ({ source }) => source)
  return {
    edgesInto: (id, port) => (into.get(id) ?? []).filter((edge) => !port || edge.targetHandle === port),
    edgesFrom: (id, port) => (from.get(id) ?? []).filter((edge) => !port || edge.sourceHandle === port),
  }
}

/** The nodes whose lines end there, in their order. A node with two lines comes twice. */
export function sourcesInto(graph: CanvasGraph, id: string, port?: PortId): CanvasNode[] {
  return graph.edgesInto(id, port).flatMap(({ source }) => graph.node(source) ?? [])
}

export type PictureNode = NodeOf<'image'> | NodeOf<'output'>

export function isPicture(node: CanvasNode | undefined): node is PictureNode {
  return node?.type === 'image' || node?.type === 'output'
}

/** Its picture is still being made or uploaded. */
export function isPictureComing({ type, data }: PictureNode): boolean {
  return type === 'output' ? data.status === 'processing' : data.isUploading === true && !data.isFlattening
}

/** The pictures wired into a node, also those that a splitter hands out. */
export function wiredPictures(graph: CanvasGraph, id: string): PictureNode[] {
  const sources = sourcesInto(graph, id, 'image-in')
  const behind = sources.flatMap((node) => (node.type === 'splitter' ? sourcesInto(graph, node.id) : []))
  return [...new Set([...sources, ...behind].filter(isPicture))]
}

/** What a node shows, finished or not. */
export function shownFileNames(node: CanvasNode | undefined): readonly string[] {
  if (node?.type === 'image') return node.data.fileNames
  return node?.type === 'output' && node.data.fileName ? [node.data.fileName] : []
}

/** What a node hands on to a run: nothing while its own files are still to come. */
export function nodeFileNames(node: CanvasNode | undefined): readonly string[] {
  if (node?.type === 'image' && node.data.isUploading && !node.data.isFlattening) return []
  if (node?.type === 'output' && node.data.status !== 'completed') return []
  return shownFileNames(node)
}

export type SplitterKind = 'image' | 'settings'

/** What a splitter hands out, told by its first input that is either; for an empty one, by where it leads. */
export function splitterKind(graph: CanvasGraph, splitterId: string): SplitterKind | null {
  const [line] = graph.edgesFrom(splitterId)
  return handedOut(graph, splitterId) ?? (line ? takenBy(line) : null)
}

/** Its settings would be ignored, and its pictures too. Only earlier versions have drawn such lines. */
export function hasStrayedSplitter(graph: CanvasGraph, promptId: string): boolean {
  return graph.edgesInto(promptId).some((line) => {
    const handed = graph.node(line.source)?.type === 'splitter' ? handedOut(graph, line.source) : null
    return handed !== null && handed !== takenBy(line)
  })
}

function handedOut(graph: CanvasGraph, splitterId: string): SplitterKind | null {
  const first = sourcesInto(graph, splitterId).find(
    (node) => isPicture(node) || node.type === 'promptSettings',
  )
  if (!first) return null
  return isPicture(first) ? 'image' : 'settings'
}

function takenBy({ targetHandle }: CanvasEdge): SplitterKind {
  return targetHandle === 'settings-in' ? 'settings' : 'image'
}

/** The files wired in directly. */
export function imageInputFiles(graph: CanvasGraph, id: string): string[] {
  return sourcesInto(graph, id, 'image-in').flatMap(nodeFileNames)
}

/** The files behind an image splitter: the prompt runs once for each, also where one comes twice. */
export function fanImages(graph: CanvasGraph, id: string): string[] {
  const splitter = sourcesInto(graph, id, 'image-in').find(({ type }) => type === 'splitter')
  if (!splitter || splitterKind(graph, splitter.id) !== 'image') return []
  return sourcesInto(graph, splitter.id).flatMap(nodeFileNames)
}

/** Recipes that tell a prompt something instead of making images. */
export const CONTEXT_RECIPES = {
  pose: 'bundled-reposer',
  brand: 'bundled-brand',
  style: 'bundled-style',
  character: 'bundled-character',
} as const
export const CONTEXT_RECIPE_IDS: readonly string[] = Object.values(CONTEXT_RECIPES)

/** The nodes of one such recipe that are wired into a prompt. */
export function contextNodes(
  graph: CanvasGraph,
  id: string,
  context: keyof typeof CONTEXT_RECIPES,
): NodeOf<'function'>[] {
  return sourcesInto(graph, id, 'image-in').filter(
    (node): node is NodeOf<'function'> =>
      node.type === 'function' && node.data.recipeId === CONTEXT_RECIPES[context],
  )
}
