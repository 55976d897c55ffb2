import { onScopeDispose, ref, shallowRef } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { optionalBridge } from '#interface/bridge.ts'
import { useStylesApi } from '#interface/styles/use-styles-api.ts'
import type { Style } from '#shared/styles/styles.ts'

/** All styles, newest first, as they are made. */
export function useStyleList() {
  const { notifyError } = useNotify()
  const styles = shallowRef<Style[]>([])
  const isLoading = ref(true)

  // Not only once the page is there: the answer arrives while it is being made.
  const stopListening = optionalBridge.onStyleUpdated?.(put)
  void load()
  onScopeDispose(() => stopListening?.())

  async function load(): Promise<void> {
    try {
      const answer = await useStylesApi().list()
      if (answer.ok) styles.value = answer.styles
      else notifyError(answer)
    } catch (error) {
      notifyError(error)
    } finally {
      isLoading.value = false
    }
  }

  /** A style that isn't in the list yet comes first. */
  function put(style: Style): void {
    const known = styles.value.some(({ id }) => id === style.id)
    styles.value = known
      ? styles.value.map((other) => (other.id === style.id ? style : other))
      : [style, ...styles.value]
  }

  function drop(id: string): void {
    styles.value = styles.value.filter((style) => style.id !== id)
  }

  return { styles, isLoading, put, drop }
}
