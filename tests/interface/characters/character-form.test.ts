/*
 * The character form is driven through its reactive input, and what it derives from that is read
 * back: errors, whether enough is told, and the draft to be saved. Most tests open a form of their
 * own. The last one opens two on the same stored wishes, to show that a photo on its way outlives
 * the form that asked for it.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ref } from 'vue'
import type { Character } from '#shared/characters/characters.ts'
import { until } from '../../support/until.ts'

// A static import would be loaded before this line runs, so the form is imported dynamically, once
// there is a window.
Object.assign(globalThis, { window: new EventTarget() })
const { characterWishes, inputOf, noWishes, useCharacterForm } =
  await import('#interface/characters/use-character-form.ts')

const newForm = () => useCharacterForm(ref([{ name: 'Żaneta Nowak' } as Character]))

test('a name must be new in any letter case, and no error shows before there is one', () => {
  const { input, nameError, hasUsableName } = newForm()
  // Spaces around and inside a name are evened out before it is compared, so the third case equals
  // the existing name. Part of a taken name is free. A blank name is unusable but shows no error.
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
  const { input, tellsEnough } = newForm()
  // The blank eyes do not count, which leaves two details. The photo of the coat then makes the
  // third.
  Object.assign(input.fields, { hair: 'red', shoes: 'boots', eyes: ' ' })
  assert.equal(tellsEnough.value, false)
  input.itemReferences = ['coat.jpg']
  assert.equal(tellsEnough.value, true)
  const face = newForm()
  face.input.fields.face = 'A retired pilot'
  assert.equal(face.tellsEnough.value, true)
})

test('a photo that is taken out and chosen again has its old role', () => {
  const { input, draft } = newForm()
  input.itemReferences = ['coat.jpg', 'boots.jpg']
  input.roles['boots.jpg'] = 'shoes'
  input.itemReferences = ['coat.jpg']
  // The role is remembered by file name while the photo is out. The coat, for which none was
  // chosen, gets top.
  input.itemReferences = ['coat.jpg', 'boots.jpg']
  assert.deepEqual(draft().itemReferences, [
    { fileName: 'coat.jpg', role: 'top' },
    { fileName: 'boots.jpg', role: 'shoes' },
  ])
})

test('what was told before can be told again, changed in one place', () => {
  const form = newForm()
  const draft = {
    name: 'Ben',
    fields: { ...form.draft().fields, hair: 'red' },
    faceReferences: ['face.jpg'],
    itemReferences: [{ fileName: 'boots.jpg', role: 'shoes' as const }],
  }
  Object.assign(form.input, inputOf(draft))
  form.input.name = 'Benno'
  assert.deepEqual(form.draft(), { ...draft, name: 'Benno' })
})

test('a form that was left while a photo was still being saved waits for it when it is opened again', async () => {
  // Both calls open the wishes under the same key, and that is how the second form learns of the
  // first one's photo.
  const openForm = () => useCharacterForm(ref([]), ref(characterWishes.open('', noWishes).input))
  const { promise, resolve } = Promise.withResolvers<string[]>()
  openForm().awaitPhotos('faceReferences', 3)(promise)
  const { isAwaitingPhotos, input } = openForm()
  assert.equal(isAwaitingPhotos.value, true)
  resolve(['face.jpg'])
  await until(() => !isAwaitingPhotos.value)
  assert.deepEqual(input.faceReferences, ['face.jpg'])
})
