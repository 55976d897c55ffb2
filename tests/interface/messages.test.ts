/*
 * Parses catalogue texts with parseMessage, fills them with formatMessage, and checks that broken
 * texts and lone letters are dealt with. A parsed message is what formatMessage takes, so the
 * first test runs the two in a row.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseMessage } from '../../scripts/message-catalogs.ts'
import { bindOneLetterWords, formatMessage } from '../../src/interface/message-format.ts'

test('messages take values, counts and literal characters', () => {
  // A bare number picks the form and fills {n}; in an object, count picks it. Zero takes the
  // second form. In the last case the hard space falls inside the value, so binding happens after
  // filling.
  const cases: [text: string, values: Parameters<typeof formatMessage>[1], expected: string][] = [
    ['Save', undefined, 'Save'],
    ['Tag {count} of {name}', { count: 0, name: 'x' }, 'Tag 0 of x'],
    ["me{'@'}example.com", undefined, 'me@example.com'],
    ['Continue with 1 pattern | Continue with {n} patterns', 1, 'Continue with 1 pattern'],
    ['Continue with 1 pattern | Continue with {n} patterns', 3, 'Continue with 3 patterns'],
    ['one | many', 0, 'many'],
    ['one {name} | many {name}', { count: 1, name: 'x' }, 'one x'],
    ['Pick {what} for me', { what: 'a brand' }, 'Pick a\u00A0brand for me'],
  ]
  for (const [text, values, expected] of cases) {
    assert.equal(formatMessage(parseMessage('key', text), values), expected)
  }
})

test('a message that cannot be read names its key', () => {
  for (const text of ['{open', 'mail@example.com', 'a|b', 'one | two | three']) {
    assert.throws(() => parseMessage('group.key', text), /^Error: group\.key: /)
  }
})

test('a one-letter word stays with the word after it', () => {
  // Several spaces shrink to one hard space. A comma, a line break or a hyphen before the letter
  // prevents the binding.
  const cases = [
    ['I know', 'I\u00A0know'],
    ['i w z domu', 'i\u00A0w\u00A0z\u00A0domu'],
    ['„A   kot”', '„A\u00A0kot”'],
    ['Pick a, then a\nb a', 'Pick a, then a\nb a'],
    ['vitamin-a pill, ćma a', 'vitamin-a pill, ćma a'],
  ]
  for (const [text, expected] of cases) assert.equal(bindOneLetterWords(text), expected)
})
