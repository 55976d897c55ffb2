/*
 * Lets a row be dragged once it is armed, and reports where it was let go. The caller arms a row
 * first, then the drag events go through start, over and drop. They share three refs, which end
 * clears for the next drag.
 */
import { computed, shallowRef } from 'vue'

export type RowSide = 'above' | 'below'

/** Rows change their order when they are dragged by their handle, and only by it. */
export function useRowDragging(drop: (id: string, targetId: string, side: RowSide) => void) {
  /** The row whose handle is held. */
  const armed = shallowRef<string | null>(null)
  const dragged = shallowRef<string | null>(null)
  const target = shallowRef<{ id: string; side: RowSide } | null>(null)

  function end(): void {
    armed.value = null
    dragged.value = null
    target.value = null
  }

  function start(event: DragEvent, id: string): void {
    // Calls the drag off when this row isn't the armed one.
    if (armed.value !== id || !event.dataTransfer) return event.preventDefault()
    event.dataTransfer.effectAllowed = 'move'
    event.dataTransfer.setData('text/plain', id)
    dragged.value = id
  }

  function over(event: DragEvent, id: string): void {
    if (dragged.value === null) return
    event.preventDefault()
    const row = (event.currentTarget as HTMLElement).getBoundingClientRect()
    // In a row at 100 with height 40, 119 is above and 120 below.
    const side = event.clientY < row.top + row.height / 2 ? 'above' : 'below'
    // dragover keeps firing at rest; an equal target makes no new object.
    if (target.value?.id !== id || target.value.side !== side) target.value = { id, side }
  }

  function dropHere(event: DragEvent): void {
    event.preventDefault()
    // Read before end clears both.
    const [id, place] = [dragged.value, target.value]
    end()
    if (id !== null && place && place.id !== id) drop(id, place.id, place.side)
  }

  return {
    dragged: computed(() => dragged.value),
    target: computed(() => target.value),
    arm: (id: string | null) => void (armed.value = id),
    isArmed: (id: string) => armed.value === id,
    start,
    over,
    drop: dropHere,
    end,
  }
}
