/*
 * Puts a returned order into a draft, edits the draft, and checks whether taking the order back
 * empties it or leaves it alone.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

Object.assign(globalThis, { window: new EventTarget(), localStorage: { getItem: () => null } })
const { createPromptDraft, giveBack, takeBack } = await import('#interface/prompt/prompt-draft.ts')

test('an order given again takes its words out of the box, but nothing that was added there since', () => {
  const cases: [text: string, references: string[], isTaken: boolean][] = [
    ['A cat', ['own.png'], true],
    ['A cat', [], true],
    ['A black cat', ['own.png'], false],
    ['A cat', ['own.png', 'new.png'], false],
  ]
  for (const [text, references, isTaken] of cases) {
    const draft = createPromptDraft()
    giveBack(draft, 'A cat', ['own.png'])
    draft.text.value = text
    draft.references.value = references
    // The order carries a logo that the box does not hold. Fewer references than the order's still
    // match it, but one extra, such as new.png, keeps the draft.
    takeBack(draft, 'A cat', ['logo.png', 'own.png'])
    assert.deepEqual([draft.text.value, draft.references.value], isTaken ? ['', []] : [text, references])
  }
})
