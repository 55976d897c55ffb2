/*
 * Tracks which posts are selected and which are being dragged, and sends both through the same
 * `move`. A drag begins with `drag(ids)` and ends with `drag([])`; in between, the listeners of a
 * folder's card mark it as the target and take the drop. The lists change only after the store has
 * answered.
 */
import { computed, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { useSocialStore } from '../use-social-store.ts'
import type { PostLists } from './use-post-lists.ts'

/** Several posts at once: selected, and moved into folders by a menu or by dragging. */
export function usePostSelection(lists: PostLists) {
  const store = useSocialStore()
  const { isRunning: isMoving, run } = useOneCall()

  const isSelecting = ref(false)
  /** Ids of posts. */
  const selected = ref<string[]>([])
  const dragged = ref<string[]>([])
  const dropTarget = ref<string | null>(null)

  const route = useRoute()
  // Posts selected in one place must not be moved from another where they may not be visible.
  watch(() => route.fullPath, stop)

  function stop(): void {
    isSelecting.value = false
    selected.value = []
    drag([])
  }

  // Null takes posts out of their folder. Only moved posts leave the selection: with a, b and c
  // selected, dragging b leaves a and c.
  async function move(ids: readonly string[], folderId: string | null): Promise<void> {
    if (ids.length === 0 || !(await run(() => store.move(ids, folderId)))) return
    lists.putIntoFolder(ids, folderId)
    selected.value = selected.value.filter((id) => !ids.includes(id))
  }

  function drag(ids: string[]): void {
    dragged.value = ids
    dropTarget.value = null
  }

  /** For the card of a folder, on which posts can be dropped. */
  function dropListeners(folderId: string) {
    return {
      dragover(event: DragEvent) {
        // Something else is being dragged, such as a file, so the browser handles it.
        if (dragged.value.length === 0) return
        // Browsers allow a drop only where this event's default is prevented.
        event.preventDefault()
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'move'
        dropTarget.value = folderId
      },
      // The event also fires when the pointer passes onto a child of the card, which would make
      // the mark flicker. The second check spares a mark that another folder has set meanwhile.
      dragleave({ currentTarget, relatedTarget }: DragEvent) {
        const isInside = (currentTarget as Element).contains(relatedTarget as Node | null)
        if (!isInside && dropTarget.value === folderId) dropTarget.value = null
      },
      drop(event: DragEvent) {
        if (dragged.value.length === 0) return
        event.preventDefault()
        // Taken first, because `drag([])` empties the list.
        const ids = dragged.value
        drag([])
        void move(ids, folderId)
      },
    }
  }

  return {
    isSelecting,
    selected,
    isMoving,
    dropTarget: computed(() => dropTarget.value),
    stop,
    move,
    drag,
    dropListeners,
  }
}
