import { readonly, ref } from 'vue'

const STORAGE_KEY = 'vellumtide.activeStyle.v1'

const activeStyleId = ref<string | null>(null)
let readOnce = false

/**
 * The style that the user generates with, on every screen. It may name a style that isn't usable now: look it up
 * among the ready ones.
 */
export function useActiveStyle() {
  if (!readOnce) {
    readOnce = true
    activeStyleId.value = readStoredId()
  }
  return { activeStyleId: readonly(activeStyleId), setActiveStyle }
}

function setActiveStyle(id: string | null): void {
  activeStyleId.value = id
  try {
    if (id) localStorage.setItem(STORAGE_KEY, id)
    else localStorage.removeItem(STORAGE_KEY)
  } catch {
    // The choice still holds until the studio closes.
  }
}

function readStoredId(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY) || null
  } catch {
    return null
  }
}
