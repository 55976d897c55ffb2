import { useVueFlow, type VueFlowStore } from '@vue-flow/core'
import { useEventListener } from '@vueuse/core'
import type { Position } from '#shared/canvas/canvas-nodes.ts'
import { frontLayer } from '#interface/base/front-layer.ts'
import { useEscape } from '#interface/base/use-escape.ts'
import { useScreenKeys } from '#interface/base/use-screen-keys.ts'
import { bringBack, takeAway } from '../removals.ts'
import { useCanvas } from '../use-canvas.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

const STEP = 5
const LARGE_STEP = 20
const ARROWS: Partial<Record<string, Position>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** What keys do to nodes and lines. The graph's own ones would remove what lies behind an open dialog. */
export function useSheetKeys(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const { show } = useSheetMoves()
  const selectedIds = () => graph.getSelectedNodes.value.map(({ id }) => id)

  useScreenKeys((event) => {
    const { target, key, shiftKey } = event
    if (event.altKey) return
    const element = target instanceof Element ? target : document.body
    if (event.ctrlKey || event.metaKey) {
      if (shiftKey) return
      if (key.toLowerCase() === 'z') show(bringBack(canvas))
      else if (key.toLowerCase() !== 'a') return
      else if (isSheetItself(element)) selectAll()
    } else if (!isSheetItself(element)) return
    else if (key === 'Delete' || key === 'Backspace') removeAt(element)
    else if (ARROWS[key]) move(ARROWS[key], shiftKey ? LARGE_STEP : STEP)
    else if (key === 'Enter' || key === ' ') select(element)
    else return
    event.preventDefault()
  })
  useEscape(() => {
    if (frontLayer() || selectedIds().length === 0) return false
    graph.removeSelectedElements()
    graph.nodesSelectionActive.value = false
    return true
  })

  // Who opened the document with the keyboard would find it nearby instead: the page was still empty then.
  graph.onInit(() => {
    if (!frontLayer()) focusSheet(graph)
  })

  // Who presses something between the controls of a node doesn't mean the node, which would get the focus.
  useEventListener(
    graph.vueFlowRef,
    'pointerdown',
    ({ target }) => {
      const controls = target instanceof Element ? target.closest<HTMLElement>('.nodrag') : null
      if (controls && !controls.hasAttribute('tabindex') && controls.tabIndex < 0) controls.tabIndex = -1
    },
    { capture: true, passive: true },
  )

  /** The line that has the focus, else the selected nodes. */
  function removeAt(element: Element): void {
    const line = idOf(element.closest('.vue-flow__edge'))
    const ids = selectedIds()
    if (!line && ids.length === 0) return
    focusSheet(graph)
    if (line) return takeAway(canvas, [], [line])
    graph.nodesSelectionActive.value = false
    takeAway(canvas, ids)
  }

  function move({ x, y }: Position, step: number): void {
    const places = selectedIds().flatMap((id): [string, Position][] => {
      const node = canvas.node(id)
      return node ? [[id, { x: node.position.x + x * step, y: node.position.y + y * step }]] : []
    })
    if (places.length > 0) canvas.moveNodes(new Map(places))
  }

  function selectAll(): void {
    focusSheet(graph)
    graph.addSelectedNodes(graph.nodes.value)
    graph.nodesSelectionActive.value = canvas.nodes.length > 1
  }

  function select(element: Element): void {
    const node = graph.findNode(idOf(element))
    if (node) graph.addSelectedNodes([node])
  }
}

/** From now on keys mean what is selected. */
export function focusSheet({ vueFlowRef }: VueFlowStore): void {
  vueFlowRef.value?.focus({ preventScroll: true })
}

/** Or a node or line. Whatever stands in a node has its own use for these keys. */
function isSheetItself(element: Element): boolean {
  return element.matches('.vue-flow, [class*=vue-flow__]')
}

function idOf(element: Element | null): string | null {
  return element?.getAttribute('data-id') ?? null
}
