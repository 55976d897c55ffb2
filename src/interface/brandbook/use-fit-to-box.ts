import { onBeforeUnmount, onMounted, type ShallowRef, watch } from 'vue'

const MAX_ROUNDS = 12
const TOLERANCE = 1.005

interface FitOptions {
  /** The smallest scale of the text. */
  min?: number
  /** Its children are columns that can be too narrow themselves. */
  columns?: boolean
}

/** Shrinks the type of one block until everything in it has room: its styles multiply their sizes by `--fit`. */
export function useFitToBox(
  element: Readonly<ShallowRef<HTMLElement | null>>,
  watched: () => unknown,
  { min = 0.5, columns = false }: FitOptions = {},
): { fit: () => void } {
  function fit(): void {
    const box = element.value
    if (!box?.clientWidth || !box.clientHeight) return
    let scale = 1
    box.style.setProperty('--fit', '1')
    for (let round = 0; round < MAX_ROUNDS; round += 1) {
      const overflow = overflowOf(box, columns)
      if (overflow <= TOLERANCE || scale <= min) return
      scale = Math.max(min, scale * Math.min(0.97, 1 / overflow))
      box.style.setProperty('--fit', String(scale))
    }
  }

  onMounted(() => {
    fit()
    // Other letters need other room.
    void document.fonts.ready.then(fit)
    document.fonts.addEventListener('loadingdone', fit)
  })
  onBeforeUnmount(() => document.fonts.removeEventListener('loadingdone', fit))
  watch(watched, fit, { flush: 'post' })

  return { fit }
}

function overflowOf(box: HTMLElement, columns: boolean): number {
  const across = (part: Element) => part.scrollWidth / (part.clientWidth || part.scrollWidth || 1)
  return Math.max(
    across(box),
    box.scrollHeight / box.clientHeight,
    ...(columns ? Array.from(box.children, across) : []),
  )
}
