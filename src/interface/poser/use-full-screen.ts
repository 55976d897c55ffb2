import { useEventListener } from '@vueuse/core'
import { type Ref, ref } from 'vue'

/** Menus and tooltips of the kit hang at the end of the page: nobody sees them over an element that fills the screen. */
export function useFullScreen(element: Readonly<Ref<HTMLElement | null>>) {
  const isFullscreen = ref(false)
  useEventListener(document, 'fullscreenchange', () => {
    isFullscreen.value = document.fullscreenElement !== null && document.fullscreenElement === element.value
  })

  async function toggleFullscreen(): Promise<void> {
    if (document.fullscreenElement) await document.exitFullscreen()
    else await element.value?.requestFullscreen()
  }

  return { isFullscreen, toggleFullscreen }
}
