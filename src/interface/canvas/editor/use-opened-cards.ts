import { useVueFlow } from '@vue-flow/core'
import { watch } from 'vue'
import type { CanvasNode } from '#shared/canvas/canvas-nodes.ts'
import { coversOthers } from '../rules/free-spot.ts'
import { useCanvas } from '../use-canvas.ts'

/** What people open in cards, as the data of their nodes calls it. */
const PARTS = [
  'advancedOpen',
  'promptExpanded',
  'userPromptExpanded',
  'customTextExpanded',
  'poseSettingsOpen',
] as const

/**
 * What is opened in a card may need more room than there is. Then it lies above the nodes around it, as a menu does, and
 * closes when its user goes on elsewhere.
 */
export function useOpenedCards(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()

  watch(
    () => graph.getSelectedNodes.value.map(({ id }) => id),
    (ids, before) => {
      for (const id of before) if (!ids.includes(id)) closeWithoutRoom(canvas.node(id))
    },
  )
  graph.onNodesChange((changes) => {
    for (const change of changes) {
      const drawn = change.type === 'dimensions' ? graph.findNode(change.id) : undefined
      const node = drawn && canvas.node(drawn.id)
      if (!node || drawn.selected || openParts(node).length === 0) continue
      // Selected nodes lie above the others, but some buttons in cards keep their clicks to themselves.
      if (document.activeElement?.closest(`[data-id="${node.id}"]`)) graph.addSelectedNodes([drawn])
      else closeWithoutRoom(node)
    }
  })

  function closeWithoutRoom(node: CanvasNode | undefined): void {
    const open = node ? openParts(node) : []
    if (!node || open.length === 0 || !coversOthers(canvas, [node])) return
    const closed = Object.fromEntries(open.map((part) => [part, false]))
    canvas.restore(() => canvas.updateNodeData(node, closed))
  }
}

export function openParts({ data }: CanvasNode): readonly string[] {
  return PARTS.filter((part) => Reflect.get(data, part) === true)
}
