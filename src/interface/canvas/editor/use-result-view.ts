import { useVueFlow } from '@vue-flow/core'
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { drawnSize } from '#shared/canvas/function-nodes.ts'
import { useCanvas } from '../use-canvas.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

/** Less of a result than this isn't noticed. */
const SEEN_PX = 48
/** The second click of a double click must not hit what has come under the pointer. */
const DELAY_MS = 500

/** Whoever starts a run sees a picture come: when all of them lie out of view, the sheet moves to the first. */
export function useResultView(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const { showFirst } = useSheetMoves()
  /** Runs that go on by themselves, as the later steps of a chain do, don't move the sheet. */
  let touchedId: string | null = null

  useEventListener(
    graph.vueFlowRef,
    ['pointerdown', 'keydown'],
    ({ target }) => {
      const node = target instanceof Element ? target.closest('.vue-flow__node') : null
      touchedId = node?.getAttribute('data-id') ?? null
    },
    { capture: true, passive: true },
  )
  watch(
    () => canvas.nodes,
    (nodes, before) => {
      if (nodes.length <= before.length) return
      const known = new Set(before)
      const results = nodes.filter(
        (node) => node.type === 'output' && node.data.promptNodeId === touchedId && !known.has(node),
      )
      if (results.length > 0) show(results)
    },
  )
  const { start: show } = useTimeoutFn(
    (results: readonly CanvasNode[]) =>
      showFirst(
        results.map((node) => ({ ...node.position, ...drawnSize(node) })),
        SEEN_PX,
      ),
    DELAY_MS,
    { immediate: false },
  )
}
