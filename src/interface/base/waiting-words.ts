import { computed, type WritableComputedRef } from 'vue'
import { keptTable } from './kept-table.ts'

/**
 * Words that were typed and not sent yet. They wait where they were typed, whatever page or end of the window comes
 * between, until they are sent or emptied. `name` says in which field, an id for which record.
 */
export function waitingWords(name: string) {
  const words = keptTable(`words.${name}`, (text) => (typeof text === 'string' ? text : null))
  const wordsFor = (id: string): string => words.get(id) ?? ''
  function keep(id: string, text: string): void {
    if (text) words.set(id, text)
    else words.delete(id)
  }

  return {
    for: wordsFor,
    keep,
    /** For `v-model`. */
    field: (id: () => string): WritableComputedRef<string> =>
      computed({ get: () => wordsFor(id()), set: (text) => keep(id(), text) }),
  }
}
