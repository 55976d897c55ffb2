/*
 * Checks both directions of the brand form: editedBrief picks the fields to store, and newsFor
 * picks which outside changes may enter a form that is being edited.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { editedBrief, emptyBrandForm, newsFor } from '#interface/brand-studio/brief/brand-form.ts'

test('only what the user has changed is stored, with the archetype that was picked for moved sliders', () => {
  const stored = { ...emptyBrandForm(), archetype: 'outlaw' }
  const moved = { ...stored, sliders: { ...stored.sliders, calmBold: 90 } }
  const fieldsOf = (form: typeof stored) => Object.keys(editedBrief(stored, form)).toSorted()
  assert.deepEqual(fieldsOf({ ...stored }), [])
  assert.deepEqual(fieldsOf({ ...stored, avoidList: 'gulls' }), ['avoidList'])
  // Some fields travel together: a new illustration level also rewrites the imagery style.
  assert.deepEqual(fieldsOf({ ...stored, illustrationLevel: 100 }), ['illustrationLevel', 'imageryStyle'])
  assert.deepEqual(fieldsOf(moved), ['archetype', 'archetypeScores', 'sliders'])
  assert.equal(editedBrief(stored, moved).archetype, 'outlaw')
})

test('what somebody and an assistant do at the same time stays, both', () => {
  const saved = { ...emptyBrandForm(), name: 'Salt', referenceFileNames: ['a', 'b', 'c'] }
  // Against the saved list the user removed 'a' and added 'ours', while the news removed 'c' and
  // added 'theirs'. All four changes survive. The user's own 'bakery' keeps 'mill' out.
  const form = { ...saved, avoidList: 'gulls', industry: 'bakery', referenceFileNames: ['b', 'c', 'ours'] }
  const news = { industry: 'mill', targetAudience: 'bakers', referenceFileNames: ['theirs', 'a', 'b'] }
  assert.deepEqual(newsFor(form, saved, news), {
    targetAudience: 'bakers',
    referenceFileNames: ['b', 'ours', 'theirs'],
  })
})
