import { computed, type WritableComputedRef } from 'vue'
import { unsentTable } from './unsent.ts'

/** Components come and go, and several may show one field: all share what was typed. */
const tables = new Map<string, ReturnType<typeof unsentTable<string>>>()

/**
 * Words that were typed and not sent yet. They wait where they were typed, whatever page or end of the window comes
 * between, until they are sent or emptied. `name` says in which field, an id for which record.
 */
export function waitingWords(name: string) {
  const words =
    tables.get(name) ?? unsentTable(`words.${name}`, (text) => (typeof text === 'string' ? text : null))
  tables.set(name, words)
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
