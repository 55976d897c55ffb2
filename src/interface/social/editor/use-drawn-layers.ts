import { useEventListener, useResizeObserver } from '@vueuse/core'
import { onMounted, type Ref, shallowRef, watch } from 'vue'
import { fontLoads } from '../fit-width-text.ts'
import type { Size } from './layer-gestures.ts'

/** What only the drawn post can tell of a layer. */
export interface DrawnLayer {
  /** As a share of the canvas height. */
  height: number
  /** Of a text: as a share of the canvas width, and whether it runs out of its frame. */
  textSize?: number
  overflows?: boolean
  /** Of a picture, in its own pixels. */
  picture?: Size & { src: string }
}

/**
 * Measures the layers that the post view draws inside `editor`. Call `measure` when the layout has changed, with the
 * id of the layer if it was only one: every look at the page holds up its drawing.
 */
export function useDrawnLayers(editor: Ref<HTMLElement | null>) {
  const drawn = shallowRef<ReadonlyMap<string, DrawnLayer>>(new Map())

  onMounted(() => measure())
  watch(fontLoads, () => measure(), { flush: 'post' })
  useResizeObserver(editor, () => measure())
  // A picture that arrives late; the event doesn't bubble.
  useEventListener(editor, 'load', () => measure(), { capture: true })

  function measure(layerId?: string): void {
    if (!editor.value?.clientWidth) return
    const canvas = { width: editor.value.clientWidth, height: editor.value.clientHeight }
    const wanted = layerId === undefined ? '' : `="${CSS.escape(layerId)}"`
    const boxes = [...editor.value.querySelectorAll<HTMLElement>(`[data-social-layer${wanted}]`)]
    const measured = new Map(layerId === undefined ? [] : drawn.value)
    for (const box of boxes) measured.set(box.dataset['socialLayer']!, measureLayer(box, canvas))
    // During a drag mostly nothing changes, and nothing needs to be drawn again.
    if (JSON.stringify([...measured]) !== JSON.stringify([...drawn.value])) drawn.value = measured
  }

  return { drawn, measure }
}

function measureLayer(box: HTMLElement, canvas: Size): DrawnLayer {
  const height = box.offsetHeight / canvas.height
  const picture = box.querySelector<HTMLImageElement>('img:not([data-logo])')
  if (picture?.naturalWidth) {
    const { naturalWidth, naturalHeight, src } = picture
    return { height, picture: { width: naturalWidth, height: naturalHeight, src } }
  }
  const text = box.querySelector('p')
  if (!text) return { height }
  const fontSize = Number.parseFloat(getComputedStyle(text).fontSize)
  const isTaller = text.offsetHeight - box.offsetHeight > Math.max(1, fontSize / 4)
  const isWider = Math.max(text.scrollWidth, text.offsetWidth) - box.offsetWidth > 1
  return { height, textSize: fontSize / canvas.width, overflows: isTaller || isWider }
}
