import { inject, type InjectionKey, onBeforeUnmount, onMounted, provide, type Ref, shallowRef } from 'vue'

const REACHED_KEY: InjectionKey<Ref<boolean>> = Symbol('reached node')

/**
 * What a node shows only under the pointer, or to the keyboard, is made when either reaches it for the first time: in
 * large documents that is half of the work of drawing them.
 */
export function provideReached(frame: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<boolean>> {
  const isReached = shallowRef(false)
  const reaching = new AbortController()
  provide(REACHED_KEY, isReached)
  onMounted(() => {
    // The graph's own element, which has the focus before anything in it.
    const node = frame.value?.parentElement
    // Nodes that come under a resting pointer, as while the sheet moves, aren't reached for.
    for (const event of ['pointermove', 'pointerdown', 'focusin']) {
      node?.addEventListener(event, () => (isReached.value = true), { once: true, signal: reaching.signal })
    }
  })
  onBeforeUnmount(() => reaching.abort())
  return isReached
}

/** For what stands in a node's frame. */
export function useReached(): Readonly<Ref<boolean>> {
  return inject(REACHED_KEY, () => shallowRef(true), true)
}
