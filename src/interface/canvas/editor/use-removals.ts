import { onScopeDispose, watch } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import { bringBack, type Removal, removalsFrom } from '../removals.ts'
import { useCanvas } from '../use-canvas.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

const NOTICE_ID = 'canvas-removal'
/** Long enough to notice that it was a slip. */
const NOTICE_MS = 10_000

/** Tells what a hand has removed, and undoes it. */
export function useRemovals(): { undoRemoval: () => void } {
  const canvas = useCanvas()
  const { notifySuccess, dismiss } = useNotify()
  const { show } = useSheetMoves()

  watch(
    () => removalsFrom(canvas),
    (removals, before) => {
      const newest = removals.at(-1)
      if (newest && removals.length > before.length) tell(newest)
      else dismiss(NOTICE_ID)
    },
  )
  onScopeDispose(() => dismiss(NOTICE_ID))

  function tell(removal: Removal): void {
    const { length } = removal.nodes
    const title =
      length > 0
        ? translate('orchestrate.editor.nodesRemoved', length)
        : translate('orchestrate.editor.lineRemoved')
    notifySuccess(title, undefined, {
      id: NOTICE_ID,
      icon: 'i-ph-trash',
      color: 'primary',
      duration: NOTICE_MS,
      actions: [
        {
          label: translate('common.undo'),
          // The second press of a double click would bring back what went before that.
          onClick: () => removalsFrom(canvas).at(-1) === removal && undoRemoval(),
        },
      ],
    })
  }

  function undoRemoval(): void {
    show(bringBack(canvas))
  }

  return { undoRemoval }
}
