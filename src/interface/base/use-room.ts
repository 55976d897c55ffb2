import { watchEffect } from 'vue'

/** Tells the style sheets how much room something takes, as long as its component is there. */
export function useRoom(variable: '--room-below' | '--room-asked', height: () => string): void {
  watchEffect((onCleanup) => {
    const { style } = document.documentElement
    style.setProperty(variable, height())
    onCleanup(() => style.removeProperty(variable))
  })
}
