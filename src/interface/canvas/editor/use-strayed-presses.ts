import { useVueFlow } from '@vue-flow/core'
import { useEventListener } from '@vueuse/core'

/** Whoever presses a control and lets go beside it has changed their mind: that selects no node either. */
export function useStrayedPresses(): void {
  const { vueFlowRef } = useVueFlow()
  let control: Element | null = null

  useEventListener(
    vueFlowRef,
    'pointerdown',
    ({ target }) => (control = target instanceof Element ? target.closest('.nodrag') : null),
    { capture: true, passive: true },
  )
  useEventListener(
    vueFlowRef,
    'click',
    (event) => {
      // Such a click goes to what holds both places.
      const { target } = event
      if (target instanceof Element && target !== control && target.contains(control)) event.stopPropagation()
    },
    { capture: true },
  )
}
