import { computed, shallowRef } from 'vue'

/**
 * Whether the card is open that explains a button to a resting pointer. Who has pressed the button needs it no more,
 * also where it was about to open.
 */
export function useButtonCard() {
  const isShown = shallowRef(false)
  let isPressed = false

  function press(): void {
    isPressed = true
    isShown.value = false
  }

  return {
    isOpen: computed({
      get: () => isShown.value,
      set: (wanted) => (isShown.value = wanted && !isPressed),
    }),
    press,
    /** Somebody comes to the button anew. Before that, the kit may still open its card though the pointer has left. */
    reach: () => void (isPressed = false),
  }
}
