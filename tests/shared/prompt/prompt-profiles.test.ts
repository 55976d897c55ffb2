/*
 * Keeps the tables behind the prompt profiles consistent with each other: types against profiles,
 * ids against guidance, and model ids against their notes. A new type needs an entry on both
 * sides, and the totals here change with it.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  FAMILIES,
  getPromptProfile,
  modelAdapter,
  NEUTRAL_PROFILE,
  PROMPT_PROFILES,
  TYPE_CRITERIA,
} from '#shared/prompt/prompt-profiles.ts'

test('every type that the decision model can choose has its profile, and every family a general one', () => {
  for (const family of FAMILIES) {
    const ids = PROMPT_PROFILES.filter((profile) => profile.family === family).map((profile) => profile.id)
    // Criteria have no general type and profiles have no 'unspecified', so each side is given what
    // it lacks before the sorted lists are compared.
    assert.deepEqual(
      [...Object.keys(TYPE_CRITERIA[family]), `${family}_general`].toSorted(),
      [...ids, 'unspecified'].toSorted(),
    )
  }
  assert.equal(new Set(PROMPT_PROFILES.map((profile) => profile.id)).size, 40)
})

test('no two types are described alike', () => {
  for (const profile of PROMPT_PROFILES) {
    assert.ok(profile.fields.length >= 6 && profile.fields.length <= 7, profile.id)
    assert.match(profile.fields.join(' '), /^[A-Z_ ]+$/)
  }
  // As many distinct guidance texts as distinct ids.
  assert.equal(new Set(PROMPT_PROFILES.map((profile) => profile.guidance)).size, 40)
})

test('a profile is found by its exact id', () => {
  assert.equal(getPromptProfile('general'), NEUTRAL_PROFILE)
  assert.equal(getPromptProfile('food')?.label, 'Food photograph')
  for (const id of ['unspecified', '', 'Food']) assert.equal(getPromptProfile(id), null)
})

test('the first matching note for an image model counts, whatever the letter case', () => {
  // The second id contains two model names, and the earlier note wins. An unknown or missing model
  // gives an empty string.
  const notes: [id: string | null, note: RegExp][] = [
    ['vendor/FLUX-3-Image', /^Name the medium first, then/],
    ['seedream/recraft-v4.1', /^Describe the layout/],
    ['recraft/recraft-v4.1-vector', /^Keep the prompt short/],
    ['vendor/other', /^$/],
    [null, /^$/],
  ]
  for (const [id, note] of notes) assert.match(modelAdapter(id), note)
})
