/*
 * Lets selected nodes travel through the system clipboard as JSON under a type of their own.
 * Copying writes them there, and pasting parses them and adds them as the new selection. Both
 * leave the event alone when it belongs to a text field or dialog, or when there is nothing of
 * theirs to handle.
 */
import { useVueFlow } from '@vue-flow/core'
import { useEventListener } from '@vueuse/core'
import { isTextField } from '#interface/base/text-field.ts'
import type { DragPoint } from '#interface/base/use-drag.ts'
import { copyNodes, NODE_CLIPBOARD_TYPE, parseNodeClipboard, placeCopied } from '../rules/node-clipboard.ts'
import { useCanvas } from '../use-canvas.ts'
import { useAddedNodes } from './use-added-nodes.ts'
import { useSheetPlaces } from './use-sheet-places.ts'

const EDITABLE = 'input, textarea, [contenteditable], [role=textbox], [role=dialog], [role=alertdialog]'

/** Copies the selected nodes, and pastes them where the pointer is. */
export function useSheetClipboard(): void {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const { isOverSheet } = useSheetPlaces()
  const { addSelected } = useAddedNodes()
  // Clipboard events carry no coordinates, so the last move is remembered. Null until the pointer
  // has moved once.
  let pointer: DragPoint | null = null

  useEventListener(window, 'pointermove', ({ clientX, clientY }) => (pointer = { x: clientX, y: clientY }), {
    passive: true,
  })
  // Or it would be copied in place of the nodes, and dragged in place of a line.
  useEventListener(
    graph.vueFlowRef,
    'pointerdown',
    ({ target }) => {
      if (!isTextField(target)) getSelection()?.removeAllRanges()
    },
    { capture: true, passive: true },
  )
  useEventListener(window, 'copy', (event) => {
    // Marked text takes precedence over selected nodes and is copied by the browser.
    if (!event.clipboardData || !isForSheet(event) || getSelection()?.toString()) return
    const copied = copyNodes(
      canvas,
      graph.getSelectedNodes.value.map(({ id }) => id),
    )
    if (!copied) return
    event.clipboardData.setData(NODE_CLIPBOARD_TYPE, JSON.stringify(copied))
    // Without this the browser would ignore the data set above and copy its own selection.
    event.preventDefault()
  })
  // Before images are looked for.
  useEventListener(
    window,
    'paste',
    (event) => {
      const text = isForSheet(event) && event.clipboardData?.getData(NODE_CLIPBOARD_TYPE)
      const copied = text ? parseNodeClipboard(text) : null
      // Left uncancelled, so that other paste listeners can still use what the clipboard holds.
      if (!copied) return
      event.preventDefault()
      const anchor = pointer && isOverSheet(pointer) ? graph.screenToFlowCoordinate(pointer) : null
      addSelected(placeCopied(canvas, copied, anchor))
    },
    { capture: true },
  )
}

function isForSheet({ defaultPrevented, target }: ClipboardEvent): boolean {
  return !defaultPrevented && !(target instanceof Element && target.closest(EDITABLE))
}
