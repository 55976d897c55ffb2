import { useLocalStorage } from '@vueuse/core'
import { computed } from 'vue'

const stored = useLocalStorage<string | null>('vellumtide.activeStyle.v1', null)
const activeStyleId = computed(() => stored.value || null)

/**
 * The style that the user generates with, on every screen. It may name a style that isn't usable now: look it up
 * among the ready ones.
 */
export function useActiveStyle() {
  return { activeStyleId, setActiveStyle }
}

function setActiveStyle(id: string | null): void {
  stored.value = id || null
}
