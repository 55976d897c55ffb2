import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { computed, effectScope, nextTick, reactive } from 'vue'
import { completeDeletion, guardMentionEdit } from '#interface/mentions/mention-edits.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import {
  findTokenRanges,
  insertMention,
  mentionQueryAt,
  removeMentionRanges,
  resolveTokenRanges,
  shortMentionName,
} from '#interface/mentions/mention-tokens.ts'
import { carryMentions, putMention } from '#interface/mentions/carried-mentions.ts'
import { createMentionMemory, useMentionText } from '#interface/mentions/use-mention-text.ts'

test('a long name is cut after 15 letters, never through an emoji', () => {
  const cases = [
    ['  Soft \n light ', 'Soft light'],
    ['exactly fifteen', 'exactly fifteen'],
    ['Sixteen letters!', 'Sixteen letters…'],
    ['ends in a space here', 'ends in a space…'],
    ['fourteen chars🦊', 'fourteen chars…'],
    [' \t', ''],
  ] as const
  // Length counts in UTF-16 units: the fox takes two, which makes 16, and a cut after 15 would
  // halve it. So the whole emoji goes and 14 letters stay.
  for (const [label, name] of cases) assert.equal(shortMentionName(label), name)
})

test('a mention is being typed only at the end of a word that begins with an at sign', () => {
  const cases: [text: string, caret: number, query: string | null][] = [
    ['a @st', 5, 'st'],
    ['@', 1, ''],
    ['mail@home', 9, null],
    ['@st yle', 3, 'st'],
    ['@style', 3, null],
  ]
  for (const [text, caret, query] of cases)
    assert.equal(mentionQueryAt(text, caret)?.text ?? null, query, text)
})

test('the longer of two names wins unless the shorter was put there, and punctuation may follow', () => {
  const tokens = ['@character-Anna', '@character-Anna K']
  const text = '@character-Anna K, @character-Anna, @character-Annabel'
  const [short, long] = tokens.map((token) => resolveTokenRanges(text, tokens).get(token))
  assert.deepEqual(short, [{ start: 19, end: 34 }])
  assert.deepEqual(long, [{ start: 0, end: 17 }])
  // Says that the shorter name was put at 0 to 15. It then keeps that place although ' K' follows,
  // and has two ranges in place of one. Annabel matches neither token.
  const kept = { token: '@character-Anna', start: 0, end: 15 }
  assert.equal(resolveTokenRanges(text, tokens, [kept]).get('@character-Anna')?.length, 2)
  assert.deepEqual(findTokenRanges('@style, @style', '@style', true), [{ start: 8, end: 14 }])
})

test('choosing an item leaves one mention of it and none of the one before', () => {
  const text = '@style-Noir and @style-Ink, then @style now'
  const inserted = insertMention(text, { start: 33, end: 39 }, '@style-Ink', '@style-Noir')
  assert.deepEqual(inserted, { text: 'and, then @style-Ink now', caret: 21 })
})

test('edits beside and inside a mention leave it whole', () => {
  const text = 'a @style-Noir dog'
  // The mention covers 2 to 13 in this text. A null result lets the edit pass as it is; an object
  // replaces its range and its text.
  const groups = [{ kind: 'style', resolved: true, ranges: [{ start: 2, end: 13 }] }]
  const edit = (start: number, end: number, type: string, inserted = '') =>
    guardMentionEdit(text, { start, end }, type, inserted, groups)
  const cases = [
    ['typing inside', edit(5, 5, 'insertText', 'x'), { start: 13, end: 13, inserted: ' x' }],
    ['typing before', edit(2, 2, 'insertText', 'x'), { start: 2, end: 2, inserted: 'x ' }],
    ['a comma after it', edit(13, 13, 'insertText', ','), null],
    ['typing elsewhere', edit(15, 15, 'insertText', 'x'), null],
    ['Backspace after it', edit(13, 13, 'deleteContentBackward'), { start: 2, end: 14, inserted: '' }],
    ['Delete before it', edit(2, 2, 'deleteContentForward'), { start: 2, end: 14, inserted: '' }],
    ['paste over a half', edit(8, 17, 'insertFromPaste', 'cat'), { start: 2, end: 17, inserted: 'cat' }],
    ['typing over what follows', edit(13, 17, 'insertText', 'x'), { start: 13, end: 17, inserted: ' x' }],
  ] as const
  for (const [name, actual, expected] of cases) assert.deepEqual(actual, expected, name)
  assert.deepEqual(completeDeletion({ start: 9, end: 14 }, groups), { start: 2, end: 14 })
})

/**
 * Plays the choices kept outside the text: select writes here when the text changes, and tests
 * write here to choose from outside.
 */
const chosen = reactive<Record<string, string | null>>({})
const WORDS = { trigger: 'character', names: ['Anna', 'Anna K', 'Zoë'], isSpoken: false }
const words = reactive({ ...WORDS })
/**
 * An id is the place in names. Changing a name in place therefore renames the same item, while an
 * emptied list leaves a chosen id without one.
 */
const kinds = computed((): MentionKind[] => [
  {
    key: 'character',
    trigger: words.trigger,
    description: '',
    icon: '',
    searchPlaceholder: '',
    emptyText: '',
    items: words.names.map((label, index) => ({ id: String(index), label })),
    selectedId: chosen['character'] ?? null,
    select: (id) => (chosen['character'] = id),
    isSpoken: words.isSpoken,
  },
])
/**
 * Fields given the same memory share one text, so a second field can carry on where the first
 * stopped.
 */
const field = (text = '', memory = createMentionMemory()) =>
  effectScope().run(() =>
    useMentionText({ text, memory, kinds: () => kinds.value, selection: () => ({ start: 0, end: 0 }) }),
  )!

beforeEach(() => {
  chosen['character'] = null
  Object.assign(words, WORDS)
})

test('no line begins with the comma of a mention that was taken out', () => {
  // The comma or semicolon after a removed mention goes with it, while the comma before 'asleep'
  // belongs to the text and stays.
  const text = '@style-Noir, a dog\n@style-Noir; a cat, asleep'
  assert.equal(removeMentionRanges(text, findTokenRanges(text, '@style-Noir')), 'a dog\na cat, asleep')
})

test('the choice follows the text, and comes back with it', async () => {
  const { edit, undo, redo, text, cleanPrompt } = field()
  edit('a @character-Zoë, smiling')
  assert.equal(chosen['character'], '2')
  await nextTick()
  assert.equal(cleanPrompt.value, 'a, smiling')
  // One letter less and the token matches no name, which clears the choice.
  edit('a @character-Zo, smiling')
  assert.equal(chosen['character'], null)
  await nextTick()
  undo()
  assert.deepEqual([text.value, chosen['character']], ['a @character-Zoë, smiling', '2'])
  redo()
  assert.equal(chosen['character'], null)
})

test('undo brings back the item that was chosen, not one whose name goes on like the text', async () => {
  words.names = ['Anna K', 'Anna']
  const { edit, undo, mention } = field('@')
  const [kind] = kinds.value
  mention(kind!, kind!.items[1]!, { start: 0, end: 1 })
  await nextTick()
  edit('@character-Anna K paints')
  await nextTick()
  assert.equal(chosen['character'], '1')
  edit('paints')
  await nextTick()
  assert.equal(chosen['character'], null)
  // Undo has to restore the choice with the text; reading the text afresh could give '0'.
  undo()
  assert.equal(chosen['character'], '1')
})

test('a choice without a mention outlives every edit', async () => {
  const { edit, text } = field()
  // Chosen without a mention in the text, so no edit can take a mention away and clear it.
  chosen['character'] = '0'
  await nextTick()
  edit('a portrait')
  edit('')
  assert.deepEqual([text.value, chosen['character']], ['', '0'])
})

test('the text follows choice, name and language', async () => {
  const { mention, edit, text, cleanPrompt } = field('@character')
  const [anna] = kinds.value[0]!.items
  // The new caret is 16: 15 letters of the token and the space behind it.
  assert.equal(mention(kinds.value[0]!, anna!, { start: 0, end: 10 }), 16)
  await nextTick()
  // The text now looks like 'Anna K', yet the item put there was Anna, so 'K' stays part of the
  // prompt.
  edit(`${text.value}K smiles`)
  assert.deepEqual([chosen['character'], cleanPrompt.value], ['0', 'K smiles'])

  // The token is rewritten in the text, for a new trigger word, a new name of the same id or
  // another choice alike. A choice of null removes it.
  words.trigger = 'postać'
  await nextTick()
  assert.deepEqual([text.value, cleanPrompt.value], ['@postać-Anna K smiles', 'K smiles'])
  words.names = ['Ania', 'Anna K', 'Zoë']
  await nextTick()
  assert.equal(text.value, '@postać-Ania K smiles')
  chosen['character'] = '2'
  await nextTick()
  assert.equal(text.value, '@postać-Zoë K smiles')
  chosen['character'] = null
  await nextTick()
  assert.equal(text.value, 'K smiles')
})

test('what an input method breaks counts only when it has finished', async () => {
  const { edit, startComposing, endComposing } = field()
  edit('@character-Zoë')
  await nextTick()
  startComposing()
  // The extra letter breaks the token, but the choice is cleared only by endComposing.
  edit('@character-Zoëe')
  assert.equal(chosen['character'], '2')
  endComposing()
  assert.equal(chosen['character'], null)
})

test('a model reads the full name where somebody is spoken of, and nothing of a mention alone', async () => {
  Object.assign(words, { names: ['Maria Magdalena Zawadzka'], isSpoken: true })
  const { edit, cleanPrompt } = field()
  // The token has the name cut after its 15 letters, and the prompt gets the full label back.
  const token = '@character-Maria Magdalena…'
  const cases = [
    [`An old man hands ${token} this cup`, 'An old man hands Maria Magdalena Zawadzka this cup'],
    [`${token}, smiling @character`, 'Maria Magdalena Zawadzka, smiling'],
    [`${token} `, ''],
    [`${token}, `, ''],
  ] as const
  for (const [text, read] of cases) {
    edit(text)
    await nextTick()
    assert.equal(cleanPrompt.value, read, text)
  }
})

test('a mention follows its choice while its text waits, and whoever was deleted is still spoken of', async () => {
  words.isSpoken = true
  const memory = createMentionMemory()
  const before = field('', memory)
  before.edit('@character-Zoë feeds the gulls')
  await nextTick()
  chosen['character'] = '0'
  // No tick is awaited: a field set up on kept text brings the mention in line with the choice
  // straight away.
  assert.equal(field(memory.text.value, memory).text.value, '@character-Anna feeds the gulls')
  // Deleted where nothing else was chosen instead.
  words.names = []
  // The id '0' is still chosen but has no item, so the token turns into the plain name. Undo must
  // not bring the token back.
  const after = field(memory.text.value, memory)
  assert.deepEqual(
    [after.text.value, after.cleanPrompt.value],
    ['Anna feeds the gulls', 'Anna feeds the gulls'],
  )
  after.undo()
  assert.equal(after.text.value, 'Anna feeds the gulls')
})

test('a text that was written anew gets the mention where it has the name, else in front', () => {
  words.isSpoken = true
  chosen['character'] = '0'
  const [kind] = kinds.value
  const cases = [
    [
      'A pier. Anna feeds gulls, Anna’s coat is red',
      'A pier. @character-Anna feeds gulls, @character-Anna’s coat is red',
    ],
    ['Annabel and Anna-Maria (Anna)', '@character-Anna Annabel and Anna-Maria (Anna)'],
    ['', '@character-Anna '],
  ] as const
  // Each free-standing Anna becomes a mention, also before an apostrophe. In the second case none
  // of the three places qualifies, so the mention goes in front.
  for (const [text, expected] of cases) assert.equal(putMention(text, kind!), expected)
  assert.equal(carryMentions('Anna waves', 'a @character-Anna', kinds.value, []), '@character-Anna waves')
  // The old text mentions Anna K, who is not the chosen one, so nothing is carried over.
  assert.equal(carryMentions('Anna waves', 'a @character-Anna K', kinds.value, []), 'Anna waves')
})
