import { watchDebounced } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { readStored, store } from '#interface/base/kept-twice.ts'

const SAVE_AFTER_MS = 200
/** The page's storage is small, and a lasso is long. */
const MAX_ENTRIES = 40

/** What somebody has begun, by its id. It is there again after the next start, also when the studio was killed. */
export function keptTable<Value>(name: string, read: (value: unknown, id: string) => Value | null) {
  const key = `vellumtide.photoEdit.${name}.v1`
  const table = shallowReactive(new Map<string, Value>())
  for (const [id, stored] of Object.entries(readStored(key))) {
    const value = read(stored, id)
    if (value !== null) table.set(id, value)
  }
  const save = () => store(key, Object.fromEntries([...table].slice(-MAX_ENTRIES)))
  watchDebounced(table, save, { debounce: SAVE_AFTER_MS })
  // Of a window that closes, the page may hear one or the other.
  for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, save)
  return table
}
