import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import { acceptsImageDrop, imageFilesFrom, readImageDragName } from '#interface/media/image-drag.ts'
import { pastedImageFiles } from '#interface/media/pasted-images.ts'
import type { PromptBox } from './use-prompt-box.ts'

/** Takes images dropped on the box or pasted anywhere in the window, as long as there is room for them. */
export function useReferenceDrop(
  { room, addReferences, uploadReferences }: PromptBox,
  element: () => Element | null,
) {
  /** Each element under the pointer tells when a drag enters and leaves it. */
  const entered = ref(0)
  const dropWelcome = computed(() => entered.value > 0 && room.value > 0)

  useEventListener(window, 'paste', (event) => {
    const pasted = room.value > 0 ? pastedImageFiles(event, element()) : null
    if (pasted) uploadReferences(pasted.files)
  })

  const dropTarget = {
    dragenter({ dataTransfer }: DragEvent) {
      if (acceptsImageDrop(dataTransfer)) entered.value += 1
    },
    dragleave({ dataTransfer }: DragEvent) {
      if (acceptsImageDrop(dataTransfer)) entered.value = Math.max(0, entered.value - 1)
    },
    dragover(event: DragEvent) {
      if (!event.dataTransfer || !acceptsImageDrop(event.dataTransfer)) return
      // Also without room: the text field would take the file's name.
      event.preventDefault()
      event.dataTransfer.dropEffect = room.value > 0 ? 'copy' : 'none'
    },
    drop(event: DragEvent) {
      entered.value = 0
      if (room.value === 0 || !acceptsImageDrop(event.dataTransfer)) return
      event.preventDefault()
      const name = readImageDragName(event.dataTransfer)
      if (name) addReferences([name])
      else uploadReferences(imageFilesFrom(event.dataTransfer))
    },
  }

  return { dropWelcome, dropTarget }
}
