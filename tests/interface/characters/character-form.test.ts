import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ref } from 'vue'
import { inputOf, useCharacterForm } from '#interface/characters/use-character-form.ts'
import type { Character } from '#shared/characters/characters.ts'

const form = useCharacterForm(ref([{ name: 'Żaneta Nowak' } as Character]))
const { input, nameError, hasUsableName, tellsEnough } = form

test('a name must be new in any letter case, and no error shows before there is one', () => {
  const cases: [name: string, error: string | null, usable: boolean][] = [
    ['  ', null, false],
    ['Anna!', 'characters.nameInvalid', false],
    [' żaneta   NOWAK ', 'characters.nameTaken', false],
    ['Żaneta', null, true],
  ]
  for (const [name, error, usable] of cases) {
    input.name = name
    assert.deepEqual([nameError.value, hasUsableName.value], [error, usable], name)
  }
})

test('three details or photos of clothes tell enough, and so does a face alone', () => {
  form.reset()
  Object.assign(input.fields, { hair: 'red', shoes: 'boots', eyes: ' ' })
  assert.equal(tellsEnough.value, false)
  input.itemReferences = ['coat.jpg']
  assert.equal(tellsEnough.value, true)
  form.reset()
  input.fields.face = 'A retired pilot'
  assert.equal(tellsEnough.value, true)
})

test('a photo that is taken out and chosen again has its old role', () => {
  form.reset()
  input.itemReferences = ['coat.jpg', 'boots.jpg']
  input.roles['boots.jpg'] = 'shoes'
  input.itemReferences = ['coat.jpg']
  input.itemReferences = ['coat.jpg', 'boots.jpg']
  assert.deepEqual(form.draft().itemReferences, [
    { fileName: 'coat.jpg', role: 'top' },
    { fileName: 'boots.jpg', role: 'shoes' },
  ])
})

test('what was told before can be told again, changed in one place', () => {
  const draft = {
    name: 'Ben',
    fields: { ...form.draft().fields, hair: 'red' },
    faceReferences: ['face.jpg'],
    itemReferences: [{ fileName: 'boots.jpg', role: 'shoes' as const }],
  }
  Object.assign(input, inputOf(draft))
  input.name = 'Benno'
  assert.deepEqual(form.draft(), { ...draft, name: 'Benno' })
})
