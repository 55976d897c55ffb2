import { computed, shallowReactive } from 'vue'
import {
  type CanvasEdge,
  type Orchestration,
  type OrchestrationGlobals,
  sanitizeCanvas,
  UNTITLED,
} from '#shared/canvas/canvas-document.ts'
import { type CanvasGraph, wiringOf } from '#shared/canvas/canvas-graph.ts'
import {
  type CanvasNode,
  type CanvasNodeData,
  type CanvasNodeType,
  firstEnabledModelId,
  isTransientKey,
  type NodeOf,
  type Position,
  type Size,
  stripTransientNodeData,
} from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { bridge } from '../bridge.ts'
import { createCanvasSaving } from './canvas-saving.ts'
import { firstElements } from './new-elements.ts'
import { findFreeSpot } from './rules/free-spot.ts'

export type LivingCanvas = ReturnType<typeof createLivingCanvas>
type CanvasParts = Pick<CanvasGraph, 'nodes' | 'edges'>

/**
 * An open document. Everything that draws, checks or runs a canvas reads and changes it here, and whatever reads it in
 * a template or a computed value follows. It knows neither components nor the graph that draws it.
 */
export function createLivingCanvas(stored: Orchestration, models: readonly AdminModel[]) {
  const globals = { ...stored.globals, model: stored.globals.model ?? firstEnabledModelId(models) }
  const known = sanitizeCanvas(stored)
  const { nodes, edges } = known.nodes.length > 0 ? known : firstElements(globals, models)
  const state = shallowReactive({
    // The page says in its own language that there is no name yet.
    title: stored.title === UNTITLED ? '' : stored.title,
    globals,
    models,
    nodes: nodes.map(livingNode) as readonly CanvasNode[],
    edges,
    workCount: 0,
  })
  const storedIds = new Set(known.nodes.map(({ id }) => id))
  const nodesById = computed(() => new Map(state.nodes.map((node) => [node.id, node])))
  const wiring = computed(() => wiringOf(state.edges))
  const saving = createCanvasSaving(() => bridge.updateOrchestration(stored.id, savedForm()))
  const { saveStatus, hasUnsaved, flushSave, saveAtEnd, stopSaving } = saving
  let isRestored = false

  function scheduleSave(): void {
    if (!isRestored) saving.scheduleSave()
  }

  /**
   * For what follows from elsewhere and is found again with each opening. It is saved together with the next change:
   * looking at a document doesn't make it the newest.
   */
  function restore(work: () => void): void {
    const before = isRestored
    isRestored = true
    try {
      work()
    } finally {
      isRestored = before
    }
  }

  function savedForm() {
    return {
      title: state.title,
      globals: state.globals,
      nodes: state.nodes.map(({ id, type, position, data }) => {
        return { id, type, position, data: stripTransientNodeData(data) }
      }),
      edges: state.edges,
    }
  }

  function findNode(id: string): CanvasNode | undefined {
    return nodesById.value.get(id)
  }

  function setTitle(title: string): void {
    if (title === state.title) return
    state.title = title
    scheduleSave()
  }

  function setGlobals(patch: Partial<OrchestrationGlobals>): void {
    state.globals = { ...state.globals, ...patch }
    scheduleSave()
  }

  /** Only those who read this node's data hear of it. A node that was deleted meanwhile does no harm. */
  function updateNodeData<Type extends CanvasNodeType>(
    node: NodeOf<Type>,
    patch: Partial<CanvasNodeData[Type]>,
  ): void {
    const changed = Object.entries(patch).filter(([key, value]) => Reflect.get(node.data, key) !== value)
    if (changed.length === 0) return
    change(node, { data: Object.freeze({ ...node.data, ...patch }) })
    if (findNode(node.id) && changed.some(([key]) => !isTransientKey(key))) scheduleSave()
  }

  /** A result that takes in other pictures becomes an ordinary image. */
  function convertNode<Type extends CanvasNodeType>(
    node: CanvasNode,
    type: Type,
    data: CanvasNodeData[Type],
  ): void {
    change(node, { type, data: Object.freeze({ ...data }) })
    announceNodes()
    scheduleSave()
  }

  /**
   * Nodes come where they are wanted, or together to the nearest place where they cover nothing. Gives them as they live
   * on in the document. A line whose id is there already is left out.
   */
  function add(added: { nodes?: readonly CanvasNode[]; edges?: readonly CanvasEdge[] }): CanvasNode[] {
    const wanted = added.nodes ?? []
    const newNodes = wanted.map(movedBy(findFreeSpot(state, wanted))).map(livingNode)
    const ids = new Set(state.edges.map(({ id }) => id))
    const newEdges = (added.edges ?? []).filter(({ id }) => !ids.has(id))
    if (newNodes.length > 0) state.nodes = [...state.nodes, ...newNodes]
    if (newEdges.length > 0) state.edges = [...state.edges, ...newEdges]
    scheduleSave()
    return newNodes
  }

  /** Their lines go with them. What a hand removes can come back: `removals.ts`. */
  function removeNodes(ids: readonly string[]): void {
    const gone = new Set(ids)
    state.nodes = state.nodes.filter(({ id }) => !gone.has(id))
    const left = state.edges.filter(({ source, target }) => !gone.has(source) && !gone.has(target))
    if (left.length < state.edges.length) state.edges = left
    scheduleSave()
  }

  function removeEdges(ids: readonly string[]): void {
    const gone = new Set(ids)
    state.edges = state.edges.filter(({ id }) => !gone.has(id))
    scheduleSave()
  }

  /** The nodes themselves, and lines, among the others as `before`: references count in the order of their lines. */
  function putBack(removed: CanvasParts, before: CanvasParts, { x, y }: Position): void {
    for (const node of removed.nodes) {
      change(node, { position: { x: node.position.x + x, y: node.position.y + y } })
    }
    state.nodes = inOrderOf(before.nodes, [...state.nodes, ...removed.nodes])
    state.edges = inOrderOf(before.edges, [...state.edges, ...removed.edges])
    scheduleSave()
  }

  function moveNodes(places: ReadonlyMap<string, Position>): void {
    followDrag(places)
    announceNodes()
    scheduleSave()
  }

  /** Moves nodes that have grown or were moved together, until they cover no others. */
  function settle(group: readonly CanvasNode[]): void {
    const move = findFreeSpot(state, group)
    if (move.x === 0 && move.y === 0) return
    moveNodes(new Map(group.map(movedBy(move)).map(({ id, position }) => [id, position])))
  }

  /** For the graph, which has already moved them. Once they are let go, `scheduleSave`. */
  function followDrag(places: ReadonlyMap<string, Position>): void {
    for (const [id, { x, y }] of places) {
      const node = findNode(id)
      if (node) change(node, { position: { x, y } })
    }
  }

  /** For the graph, which measures what it draws. */
  function noteSize(id: string, { width, height }: Size): void {
    const node = findNode(id)
    if (!node || (node.size?.width === width && node.size.height === height)) return
    change(node, { size: { width, height } })
  }

  /** Another list tells the graph to look at its nodes again. */
  function announceNodes(): void {
    state.nodes = [...state.nodes]
  }

  /** For what must end well though its node, or the whole page, has left the screen: a run, an upload. */
  async function whileWorking<Result>(work: () => Promise<Result>): Promise<Result> {
    state.workCount += 1
    try {
      return await work()
    } finally {
      state.workCount -= 1
    }
  }

  return {
    id: stored.id,
    /** Whether it was made since the document was opened. */
    isNew: (node: CanvasNode) => !storedIds.has(node.id),
    get title() {
      return state.title
    },
    get globals() {
      return state.globals
    },
    /** The catalogue of image models, as it is now. */
    get models() {
      return state.models
    },
    get nodes() {
      return state.nodes
    },
    get edges() {
      return state.edges
    },
    node: findNode,
    edgesInto: (id: string, port?: PortId) => wiring.value.edgesInto(id, port),
    edgesFrom: (id: string, port?: PortId) => wiring.value.edgesFrom(id, port),
    get saveStatus() {
      return saveStatus.value
    },
    get isWorking() {
      return state.workCount > 0
    },
    /** Something isn't written yet. */
    get hasUnsaved() {
      return hasUnsaved.value
    },
    setTitle,
    setGlobals,
    setModels: (list: readonly AdminModel[]) => void (state.models = list),
    updateNodeData,
    convertNode,
    add,
    removeNodes,
    removeEdges,
    putBack,
    moveNodes,
    settle,
    followDrag,
    noteSize,
    whileWorking,
    restore,
    scheduleSave,
    flushSave,
    saveAtEnd,
    stopSaving,
  } satisfies CanvasGraph & Record<string, unknown>
}

/** Its data can't be changed in place: nobody would notice, and nobody would save it. */
function livingNode(node: CanvasNode): CanvasNode {
  return shallowReactive({ ...node, data: Object.freeze({ ...node.data }) } as CanvasNode)
}

function movedBy(move: Position): (node: CanvasNode) => CanvasNode {
  return (node) => {
    return { ...node, position: { x: node.position.x + move.x, y: node.position.y + move.y } }
  }
}

/** What wasn't there yet comes last. */
function inOrderOf<Item extends { id: string }>(before: readonly Item[], items: readonly Item[]): Item[] {
  const places = new Map(before.map(({ id }, place) => [id, place]))
  const placeOf = ({ id }: Item) => places.get(id) ?? before.length
  return items.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/** Nodes are read-only for everybody else. */
function change(node: CanvasNode | NodeOf<CanvasNodeType>, patch: object): void {
  Object.assign(node, patch)
}
