import { ref } from 'vue'

const focus = ref<string | null>(null)
const openedAgain = ref(0)

/** What an assistant asked to show of the brand that it opened. */
export function useBrandDiscoveryFocus() {
  return {
    /** The part of the brand; whoever shows it sets it back. */
    focus,
    /** Counts how often a brand was opened whose page is there already. */
    openedAgain,
  }
}
