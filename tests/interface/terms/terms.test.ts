/*
 * Checks that the English and Polish terms share one structure, and that a terms document turns
 * into plain text with the expected line breaks.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { termsPlainText } from '#interface/terms/terms-document.ts'
import { termsDocumentFor } from '#interface/terms/terms.ts'

test('the terms say the same in both languages, section by section', () => {
  // Wording is dropped on purpose: a section becomes its leading number, 'p' per paragraph and the
  // item count per list, so a translation missing one list item no longer matches.
  const [english, polish] = (['en', 'pl'] as const).map((language) =>
    termsDocumentFor(language).sections.map(({ heading, blocks }) => [
      Number.parseInt(heading, 10),
      ...blocks.map((block) => (block.type === 'p' ? 'p' : block.items.length)),
    ]),
  )
  assert.deepEqual(polish, english)
  assert.equal(english?.length, 16)
})

test('the copied terms keep a blank line between everything but the items of a list', () => {
  const text = termsPlainText({
    title: 'Terms',
    meta: 'Version 1',
    sections: [
      {
        heading: '1. Use',
        blocks: [
          { type: 'p', text: 'You may:' },
          { type: 'ul', items: ['read', 'write'] },
        ],
      },
      { heading: '2. End', blocks: [{ type: 'p', text: 'Bye.' }] },
    ],
  })
  assert.equal(text, 'Terms\nVersion 1\n\n1. Use\n\nYou may:\n\n- read\n- write\n\n2. End\n\nBye.')
})
