import { normalizeAspectRatio, normalizeRunCount } from '#shared/prompt/prompt-settings.ts'
import { isRecord, trimmedText } from '../records.ts'
import { type CanvasNode, sanitizeNode } from './canvas-nodes.ts'
import { isPortId, type PortId } from './node-ports.ts'

/** What holds for every prompt that has no node of its own for it. */
export interface OrchestrationGlobals {
  model: string | null
  aspectRatio: string
  numberOfRuns: number
  brandId: string | null
  brandLogo: boolean
}

/** A canvas as it is stored. Only the interface looks into nodes and edges: `sanitizeCanvas`. */
export interface Orchestration {
  id: number
  title: string
  nodes: unknown[]
  edges: unknown[]
  globals: OrchestrationGlobals
  createdAt: number
  updatedAt: number
}

export interface OrchestrationSummary {
  id: number
  title: string
  createdAt: number
  updatedAt: number
  /** The newest results, at most three. */
  previewFileNames: string[]
}

/** What a request may set. What it leaves out stays as it is. */
export interface OrchestrationPayload {
  title?: string | null
  nodes?: readonly unknown[]
  edges?: readonly unknown[]
  globals?: Partial<OrchestrationGlobals>
}

export interface CanvasEdge {
  readonly id: string
  readonly source: string
  readonly sourceHandle: PortId
  readonly target: string
  readonly targetHandle: PortId
}

export const UNTITLED = 'Untitled'

export function emptyGlobals(): OrchestrationGlobals {
  return { model: null, aspectRatio: '1:1', numberOfRuns: 1, brandId: null, brandLogo: false }
}

/** Keys that aren't given keep what was there. */
export function normalizeGlobals(given: unknown, existing: OrchestrationGlobals): OrchestrationGlobals {
  if (!isRecord(given)) return existing
  return {
    model: 'model' in given ? trimmedText(given['model']) : existing.model,
    aspectRatio:
      'aspectRatio' in given ? normalizeAspectRatio(trimmedText(given['aspectRatio'])) : existing.aspectRatio,
    numberOfRuns: 'numberOfRuns' in given ? normalizeRunCount(given['numberOfRuns']) : existing.numberOfRuns,
    brandId: 'brandId' in given ? trimmedText(given['brandId']) : existing.brandId,
    brandLogo: 'brandLogo' in given ? given['brandLogo'] === true : existing.brandLogo,
  }
}

export function normalizeTitle(title: unknown): string {
  return trimmedText(title) ?? UNTITLED
}

/** In either language of the interface. */
export function isUntitledTitle(title: string): boolean {
  return /^\s*($|untitled|bez tytu)/i.test(title)
}

/** What of a stored canvas can be shown, in today's form. Lines without both of their nodes are left out. */
export function sanitizeCanvas(stored: Pick<Orchestration, 'nodes' | 'edges'>): {
  nodes: CanvasNode[]
  edges: CanvasEdge[]
} {
  const nodes = new Map<string, CanvasNode>()
  for (const raw of stored.nodes) {
    const node = sanitizeNode(raw)
    if (node && !nodes.has(node.id)) nodes.set(node.id, node)
  }
  const edges = new Map<string, CanvasEdge>()
  for (const raw of stored.edges) {
    const edge = sanitizeEdge(raw)
    if (edge && !edges.has(edge.id) && nodes.has(edge.source) && nodes.has(edge.target)) {
      edges.set(edge.id, edge)
    }
  }
  return { nodes: [...nodes.values()], edges: [...edges.values()] }
}

function sanitizeEdge(raw: unknown): CanvasEdge | null {
  if (!isRecord(raw)) return null
  const { id, source, sourceHandle, target } = raw
  // What older documents call the way into the next step.
  const targetHandle = raw['targetHandle'] === 'chain-in' ? 'image-in' : raw['targetHandle']
  if (typeof id !== 'string' || typeof source !== 'string' || typeof target !== 'string') return null
  if (!isPortId(sourceHandle) || !isPortId(targetHandle)) return null
  return { id, source, sourceHandle, target, targetHandle }
}
