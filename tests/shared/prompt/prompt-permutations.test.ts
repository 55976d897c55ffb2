/*
 * Expands option groups in double braces into a list of prompts, or names the error that prevents
 * it. Joining prompts is checked as the inverse of expanding them.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { expandPromptPermutations, joinPrompts } from '#shared/prompt/prompt-permutations.ts'

test('a prompt is made once for each combination of its options', () => {
  // The last group varies fastest. Empty options are dropped and repeated ones kept, and a group
  // reduced to one option still counts as a permutation. Closing braces ahead of the first group
  // stay as text.
  const cases: [text: string, prompts: string[], hasPermutations: boolean][] = [
    ['', [''], false],
    ['a car', ['a car'], false],
    ['a {{ red | blue }} car', ['a red car', 'a blue car'], true],
    ['{{a|b}}-{{1|2}}', ['a-1', 'a-2', 'b-1', 'b-2'], true],
    ['{{a|}} x', ['a x'], true],
    ['{{a|a}}', ['a', 'a'], true],
    ['}} x {{a|b}}', ['}} x a', '}} x b'], true],
    ['{{1|2|3|4|5}}', ['1', '2', '3', '4', '5'], true],
  ]
  for (const [text, prompts, hasPermutations] of cases) {
    const expected = { ok: true, prompts, hasPermutations, count: prompts.length }
    assert.deepEqual(expandPromptPermutations(text), expected, text)
  }
})

test('prompts that are joined come out again', () => {
  for (const prompts of [['a red car'], ['a red car', 'a blue car']]) {
    const expanded = expandPromptPermutations(joinPrompts(prompts))
    // A failed expansion gives false here, which equals no list.
    assert.deepEqual(expanded.ok && expanded.prompts, prompts)
  }
})

test('what is wrong with the braces has a name', () => {
  // The last case multiplies to 3 × 3 = 9 prompts, while five still pass above.
  const cases = {
    'an {{a|b': 'unclosed',
    'a}}': 'mismatched',
    '{{a|b}} }}': 'mismatched',
    '{{a|{{b}}': 'nested',
    '{{ | }}': 'empty',
    '{{1|2|3}}{{1|2|3}}': 'tooMany',
  }
  for (const [text, error] of Object.entries(cases)) {
    assert.deepEqual(expandPromptPermutations(text), { ok: false, error }, text)
  }
})
