import { useVueFlow } from '@vue-flow/core'
import { nextTick } from 'vue'
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { useCanvas } from '../use-canvas.ts'
import { focusSheet } from './use-sheet-keys.ts'

/** New nodes are selected: so they lie above the others, and can be moved or removed at once. */
export function useAddedNodes() {
  const canvas = useCanvas()
  const graph = useVueFlow()

  function addSelected(added: { nodes: readonly CanvasNode[]; edges?: readonly CanvasEdge[] }): CanvasNode[] {
    const nodes = canvas.add(added)
    void select(nodes)
    return nodes
  }

  async function select(nodes: readonly CanvasNode[]): Promise<void> {
    // The graph has them as soon as it draws them.
    await nextTick()
    graph.removeSelectedElements()
    graph.addSelectedNodes(nodes.flatMap(({ id }) => graph.findNode(id) ?? []))
    graph.nodesSelectionActive.value = nodes.length > 1
    // Who works with the keyboard, or types, goes on where they are.
    if (!document.activeElement?.matches(':focus-visible')) focusSheet(graph)
  }

  return { addSelected }
}
