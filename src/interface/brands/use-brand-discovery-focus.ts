import { ref } from 'vue'

const focus = ref<string | null>(null)

/** The part of a brand that an assistant asked to show when it opened the brand. */
export function useBrandDiscoveryFocus() {
  return focus
}
