import { useVueFlow } from '@vue-flow/core'
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { shownFileNames } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Size } from '#shared/canvas/canvas-nodes.ts'
import { mockupStateOf } from '../recipes/mockup-state.ts'
import { hasReturned } from '../removals.ts'
import { coversOthers } from '../rules/free-spot.ts'
import { useCanvas } from '../use-canvas.ts'
import { openParts } from './use-opened-cards.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

/** The second click of a double click must not hit what has come under the pointer. */
const DOUBLE_CLICK_MS = 500
/** Cards and pictures that have just come are still being fetched. */
const GROWING_MS = 3000

/** What brings its nodes into sight by itself says so as soon as it has added them. */
export function showElsewhere(nodes: readonly CanvasNode[]): void {
  for (const node of nodes) shownElsewhere.add(node)
}
const shownElsewhere = new WeakSet<CanvasNode>()

/** Nodes that came together, and stay together while they grow. */
interface Arrival {
  nodes: readonly CanvasNode[]
  endsAt: number
}

/**
 * What comes onto the sheet is seen whole, however it came; of a run's results the first. Once it has its card or its
 * pictures, it still covers nothing.
 */
export function useArrivals(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const { show, isSeen } = useSheetMoves()
  const arrivals = new WeakMap<CanvasNode, Arrival>()
  const known = new WeakMap(canvas.nodes.map((node) => [node, lookOf(node)]))
  /** What the sheet follows until it is moved or touched. */
  let followed: Arrival | null = null
  let touchedId: string | null = null
  let pressedAt = -Infinity

  useEventListener(
    graph.vueFlowRef,
    ['pointerdown', 'keydown', 'wheel'],
    ({ target, type, timeStamp }) => {
      followed = null
      if (type === 'wheel') return
      const node = target instanceof Element ? target.closest('.vue-flow__node') : null
      touchedId = node?.getAttribute('data-id') ?? null
      if (type === 'pointerdown') pressedAt = timeStamp
    },
    { capture: true, passive: true },
  )
  watch(
    () => canvas.nodes,
    (nodes, before) => {
      const there = new Set(before)
      const added = nodes.filter((node) => !there.has(node) && !hasReturned(node))
      const results = added.filter((node) => node.type === 'output')
      for (const result of results) arrive([result])
      // Runs that go on by themselves, as the later steps of a chain do, don't move the sheet.
      const first = results.find(({ data }) => data.promptNodeId === touchedId)
      if (first) {
        touchedId = null
        showSoon([first])
      }
      const others = added.filter((node) => node.type !== 'output')
      if (others.length === 0) return
      const arrival = arrive(others)
      if (others.some((node) => shownElsewhere.has(node))) return
      followed = arrival
      showSoon(others)
    },
  )
  graph.onNodesChange((changes) => {
    for (const change of changes) {
      const node = change.type === 'dimensions' ? canvas.node(change.id) : undefined
      if (node) noteGrowth(node)
    }
  })

  function arrive(nodes: readonly CanvasNode[]): Arrival {
    const arrival = { nodes, endsAt: performance.now() + GROWING_MS }
    for (const node of nodes) {
      arrivals.set(node, arrival)
      known.set(node, lookOf(node))
    }
    return arrival
  }

  function noteGrowth(node: CanvasNode): void {
    const before = known.get(node)
    const look = lookOf(node)
    known.set(node, look)
    let arrival = arrivals.get(node)
    if (before && before.content !== look.content) {
      const earlier = { ...node, size: before.size }
      // Whoever has laid pictures on each other wants them there.
      if (coversOthers(canvas, [earlier])) return
      // It may be there before the sheet has come to its node.
      const isFollowed = arrival !== undefined && arrival === followed
      arrival = arrive([node])
      // A picture may take long, and its user be elsewhere by then.
      if (isFollowed || node.type === 'function' || (node.type === 'image' && isSeen(earlier))) {
        followed = arrival
      }
    }
    if (!arrival || arrival.endsAt < performance.now() || graph.findNode(node.id)?.dragging) return
    if (openParts(node).length > 0) return
    const left = arrival.nodes.filter(({ id }) => canvas.node(id))
    canvas.settle(left)
    if (followed === arrival) showSoon(left)
  }

  let soon: readonly CanvasNode[] = []
  const { start } = useTimeoutFn(
    () => show(soon),
    () => Math.max(0, pressedAt + DOUBLE_CLICK_MS - performance.now()),
    { immediate: false },
  )
  function showSoon(nodes: readonly CanvasNode[]): void {
    soon = nodes
    start()
  }
}

/** What makes it larger, and how large it is. */
function lookOf(node: CanvasNode): { content: string; size: Size | undefined } {
  const content =
    node.type === 'function'
      ? `${node.data.recipeId} ${mockupStateOf(node)?.status}`
      : shownFileNames(node).join()
  return { content, size: node.size }
}
