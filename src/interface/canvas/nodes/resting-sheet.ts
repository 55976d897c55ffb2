import { useTimeoutFn } from '@vueuse/core'
import { inject, type InjectionKey, provide, type Ref, shallowRef, watch } from 'vue'

/** Turns of a wheel follow each other more quickly. */
const REST_MS = 250
const RESTING_KEY: InjectionKey<Readonly<Ref<boolean>>> = Symbol('resting sheet')

/**
 * The page tells its nodes whether the sheet lies still. `view` changes with each of its moves, and before `onOpened`
 * while the sheet finds its first place.
 */
export function provideResting(view: () => unknown[], onOpened: (listener: () => void) => void): void {
  const isResting = shallowRef(true)
  let isOpen = false
  onOpened(() => (isOpen = true))
  const { start } = useTimeoutFn(() => (isResting.value = true), REST_MS, { immediate: false })
  watch(
    view,
    () => {
      if (!isOpen) return
      isResting.value = false
      start()
    },
    // Before the nodes are drawn that come into view.
    { flush: 'sync' },
  )
  provide(RESTING_KEY, isResting)
}

/** True as soon as the sheet has lain still with the node in view: what takes long to make isn't made in passing. */
export function useSettled(): Readonly<Ref<boolean>> {
  const isResting = inject(RESTING_KEY, () => shallowRef(true), true)
  const isSettled = shallowRef(isResting.value)
  if (!isSettled.value) watch(isResting, () => (isSettled.value = true), { once: true })
  return isSettled
}
