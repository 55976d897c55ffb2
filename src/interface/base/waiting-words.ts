import { reactive } from 'vue'
import { readStored, store } from './kept-twice.ts'

/**
 * Words that were typed and not sent yet. They wait where they were typed, whatever page or end of the window comes
 * between, until they are sent or emptied. `name` says in which field, an id for which record.
 */
export function waitingWords(name: string) {
  const key = `vellumtide.words.${name}.v1`
  const words = reactive(new Map<string, string>())
  for (const [id, text] of Object.entries(readStored(key))) if (typeof text === 'string') words.set(id, text)

  return {
    for: (id: string): string => words.get(id) ?? '',
    keep(id: string, text: string): void {
      if (text) words.set(id, text)
      else words.delete(id)
      store(key, Object.fromEntries(words))
    },
  }
}
