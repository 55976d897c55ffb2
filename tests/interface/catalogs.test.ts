/*
 * The English and Polish message catalogues are compared by shape, and the English one also with
 * the failure sentences. Each message is reduced to a short description of its kind and its
 * placeholder names, so wording may differ but values may not.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { failureCatalogue } from '#shared/failures.ts'
import { parseMessage, readCatalog } from '../../scripts/message-catalogs.ts'
import type { Message } from '../../src/interface/message-format.ts'

const locales = `${import.meta.dirname}/../../src/interface/locales`

test('both languages hold the same messages, built alike', () => {
  const [english, polish] = ['en', 'pl'].map((language) => structures(`${locales}/${language}`))
  assert.deepEqual(polish, english)
})

test('what the window says of a failure asks only for values that its sentence holds', () => {
  const english = readCatalog(`${locales}/en`)
  for (const [key, sentence] of Object.entries(failureCatalogue())) {
    const held = placeholders(parseMessage(key, sentence))
    // A message may leave out a value of the sentence but not ask for another one. A key that is
    // missing in English fails too, as placeholders cannot look into undefined.
    assert.deepEqual(
      placeholders(english[key]!).filter((name) => !held.includes(name)),
      [],
      key,
    )
  }
})

function structures(languageFolder: string): Record<string, string> {
  const messages = Object.entries(readCatalog(languageFolder))
  return Object.fromEntries(messages.map(([key, message]) => [key, structure(message)]))
}

function structure(message: Message): string {
  if (typeof message === 'string') return message === '' ? 'empty' : 'text'
  // The items are described one by one, so lists must agree in length and order as well.
  if ('list' in message) return `list(${message.list.map(structure).join()})`
  // A singular form may spell its number out, so only the names of the whole message count.
  if ('plural' in message) return `plural(${placeholders(message).join()})`
  return placeholders(message).join()
}

function placeholders(message: Message): string[] {
  if (typeof message === 'string' || 'list' in message) return []
  const names = 'plural' in message ? message.plural.flatMap(placeholders) : namesIn(message.parts)
  // Sorted and without repeats, since another language may name the same values in another order
  // or more often.
  return [...new Set(names)].toSorted()
}

function namesIn(parts: string[]): string[] {
  // Text and names take turns in parts, beginning with text: in ['Hi ', 'name', '!'] the name is
  // at index 1.
  return parts.filter((_part, index) => index % 2 === 1)
}
