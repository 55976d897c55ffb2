/*
 * Follows a character from its typed name to the prompt that uses it. Names and drafts are
 * normalised or refused, mentions in a prompt are matched against known names, a model's analysis
 * is merged with the user's fields, and the finished character is added to a request. The data is
 * plain and built within each test, so no order between them is needed.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  applyCharacterContext,
  buildCharacterLayer,
  emptyCharacterFields,
  findCharacterMentions,
  normalizeCharacterDraft,
  normalizeCharacterName,
  resolveCharacterAnalysis,
} from '#shared/characters/character-rules.ts'
import { CHARACTER_FIELDS } from '#shared/characters/characters.ts'

test('one name is one character, however it is typed', () => {
  assert.deepEqual(normalizeCharacterName('  Anna   Nowak '), { name: 'Anna Nowak', key: 'anna nowak' })
  // These names contain combining marks, which a rule that allows letters alone would refuse.
  for (const name of ['प्रिया', 'กิ่ง', 'مُحَمَّد']) assert.equal(normalizeCharacterName(name).name, name)
  for (const name of ['_Anna', 'Anna!', '', 'a'.repeat(51)]) {
    assert.throws(() => normalizeCharacterName(name), /unique name/, name)
  }
})

test('a mention finds the longest name that fits, wherever the text goes on', () => {
  // Several names begin alike on purpose: "Anna" and "Anna Nowak", "I" and "İpek". A search that
  // stopped at the first fit would find the wrong one.
  const people = ['Anna', 'Anna Nowak', 'Zoë', 'İpek', 'I', 'Maria Magdalena Zawadzka', 'प्रिया', 'क'].map(
    (name) => ({
      name,
    }),
  )
  const cases: [prompt: string, mentioned: string][] = [
    ['@Anna Nowak and @anna', 'Anna Nowak, Anna'],
    ['(@ANNA.) with @anna', 'Anna'],
    ['@Anna-Maria, me@anna, @@anna', ''],
    // As the prompt box writes it, with the beginning of a long name.
    [
      '@character-Anna, @postać-Zoë, @Character-Maria Magdalena… waves',
      'Anna, Zoë, Maria Magdalena Zawadzka',
    ],
    ['@character-Anna-Maria, @style-Anna, @character', ''],
    // Typed with a separate dot above, and in capitals that are longer in small letters.
    ['@zoe\u0308 meets @İpek and @Anna', 'Zoë, İpek, Anna'],
    // Its first small letter is a name of its own.
    ['@İzmir with @Anna', 'Anna'],
    ['@प्रिया, @कि', 'प्रिया'],
  ]
  for (const [prompt, mentioned] of cases) {
    assert.equal(
      findCharacterMentions(prompt, people)
        .map(({ name }) => name)
        .join(', '),
      mentioned,
      prompt,
    )
  }
})

test('a draft is refused for the first thing that is wrong', () => {
  const refused: [draft: unknown, message: RegExp][] = [
    [null, /data is required/],
    [{ name: 'A', faceReferences: ['a.png', 'b.png', 'c.png'] }, /at most 2 face/],
    [{ name: 'A', itemReferences: [{ fileName: 'a.png', role: 'hat' }] }, /role of each item/],
    [{ name: 'A', faceReferences: ['../a.png'] }, /Invalid reference/],
    [{ name: 'A', faceReferences: ['a.svg'] }, /raster/],
  ]
  for (const [draft, message] of refused) assert.throws(() => normalizeCharacterDraft(draft), message)
  // The same file given twice counts once.
  assert.deepEqual(
    normalizeCharacterDraft({ name: 'A', faceReferences: ['a.png', 'a.png'] }).faceReferences,
    ['a.png'],
  )
})

test('what the user typed wins over the model, but only in a first version', () => {
  const draft = {
    ...normalizeCharacterDraft({ name: 'A' }),
    fields: { ...emptyCharacterFields(), hair: 'red' },
  }
  // Each field holds its own name as its value, so a result shows where it came from.
  const told = Object.fromEntries(CHARACTER_FIELDS.map((key) => [key, key]))
  const first = resolveCharacterAnalysis(
    { fields: { ...told, marks: '' }, summary: 'x '.repeat(80) },
    draft,
    null,
  )
  // The typed "red" beats the model's "hair", empty marks become "none", and a summary of 160
  // characters is cut to 100.
  assert.deepEqual([first.fields.hair, first.fields.marks, first.summary.length], ['red', 'none', 100])
  // With earlier fields at hand the model's "grey" wins over the typed "red", and what it leaves
  // out, such as the eyes, is taken from the first version.
  const refined = resolveCharacterAnalysis({ fields: { hair: 'grey' } }, draft, first.fields)
  assert.deepEqual([refined.fields.hair, refined.fields.eyes], ['grey', 'eyes'])
  // Blank shoes are refused in a first version: nothing earlier could fill them.
  assert.throws(
    () => resolveCharacterAnalysis({ fields: { ...told, shoes: ' ' } }, draft, null),
    /incomplete/,
  )
  assert.throws(() => resolveCharacterAnalysis('words', draft, null), /no character details/)
})

test('the sheets come first among the references, and leave room for eight others', () => {
  const anna = {
    id: 'a',
    name: 'Anna',
    summary: 's'.repeat(100),
    faceFileName: 'f.png',
    bodyFileName: 'b.png',
  }
  const others = Array.from({ length: 8 }, (_, index) => `${index}.png`)
  const asked = {
    fullPrompt: 'A hill',
    referenceFileNames: ['b.png', ...others],
  }
  const request = applyCharacterContext(asked, anna)
  // b.png was already among the nine files asked for. It moves up behind the face instead of
  // appearing twice, which makes ten in all.
  assert.deepEqual(request.referenceFileNames, ['f.png', 'b.png', ...others])
  assert.equal(request.fullPrompt, `A hill\n\nAnna is the CHARACTER. ${buildCharacterLayer(anna)}`)
  // Both ways of writing a mention are replaced by the plain name.
  const written = { ...asked, fullPrompt: 'Tea with @character-anna, then @Anna sleeps' }
  assert.match(applyCharacterContext(written, anna).fullPrompt, /^Tea with Anna, then Anna sleeps\n/)
  assert.equal(buildCharacterLayer(anna).length, 350)
  // Nine other files and two sheets would be eleven, one more than fits.
  assert.throws(
    () => applyCharacterContext({ referenceFileNames: [...others, '9.png'] }, anna),
    /2 reference slots/,
  )
})
