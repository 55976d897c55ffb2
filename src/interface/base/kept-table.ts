import { watchDebounced } from '@vueuse/core'
import { effectScope, shallowReactive } from 'vue'
import { readStored, store } from './kept-twice.ts'

const SAVE_AFTER_MS = 200
/** The page's storage is small, and a lasso in a photo is long. */
const MAX_ENTRIES = 40

/**
 * What somebody has begun, by its id. It is there again after the next start, also when the studio was killed. `read`
 * gives null for what makes no sense any more.
 */
export function keptTable<Value>(name: string, read: (value: unknown, id: string) => Value | null) {
  const key = `vellumtide.${name}.v1`
  const table = shallowReactive(new Map<string, Value>())
  for (const [id, stored] of Object.entries(readStored(key))) {
    const value = read(stored, id)
    if (value !== null) table.set(id, value)
  }
  const save = () => store(key, Object.fromEntries([...table].slice(-MAX_ENTRIES)))
  // It lasts longer than the component that asked for it first.
  effectScope(true).run(() => watchDebounced(table, save, { debounce: SAVE_AFTER_MS }))
  if (typeof window !== 'undefined') {
    // Of a window that closes, the page may hear one or the other.
    for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, save)
  }

  return {
    get: (id: string): Value | undefined => table.get(id),
    /** The latest stands last: what was begun first may be what is worked on now. */
    set(id: string, value: Value): void {
      table.delete(id)
      table.set(id, value)
    },
    delete: (id: string): void => void table.delete(id),
  }
}
