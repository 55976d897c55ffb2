/*
 * Checks which kinds of pictures a department offers and which shape a slot gets. Classification
 * and plan facts go into a department's context, and the context picks the types, so a case can
 * change one axis of a neutral brand and compare the keys.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { departmentContext, SCORED_DEPARTMENTS } from '#shared/brand-departments.ts'
import { AXIS_DEFAULTS, type BrandClassification, type PlanFacts } from '#shared/brand-plan.ts'
import { departmentTypes } from '#shared/department-types.ts'
import { aspectForSlot } from '#shared/mood-slots.ts'

/**
 * The defaults are spread first, so the fields below win over them. With every switch off, a
 * difference in a test comes from its own changes.
 */
const plain: BrandClassification = {
  ...AXIS_DEFAULTS,
  secondaryWorld: null,
  worldProbabilities: {},
  peopleConfidence: 0,
  showsChildren: false,
  typeHeroAllowed: false,
  isPersonalBrand: false,
  localFlavour: false,
  hasDigitalTouchpoint: false,
  showsAnimals: false,
  productIsPackaging: false,
  productUsage: {},
  departmentScores: {},
  defaulted: [],
}
const facts: PlanFacts = { medium: 'photographic', hasLogo: true, products: [], ownPatterns: false }

test('a department offers the kinds of pictures that suit the brand', () => {
  const types = (code: 'A' | 'B' | 'I' | 'L' | 'Q', changes: Partial<BrandClassification> = {}) =>
    departmentTypes(code, departmentContext(facts, { ...plain, ...changes }, code)).map(({ key }) => key)
  assert.deepEqual([types('A').length, types('A')[0], types('B').length], [8, 'identity-board', 10])
  assert.ok(types('I', { realism: 'studio' }).includes('levitation') && !types('I').includes('levitation'))
  assert.equal(types('L', { isPersonalBrand: true }).length, types('L').length + 1)
  const wild = types('Q')
  assert.deepEqual([wild.length, new Set(wild).size], [96, 96])
  // Finds departments that share a type with the wild card; filter keeps the order of
  // SCORED_DEPARTMENTS, which the joined letters depend on.
  assert.deepEqual(
    SCORED_DEPARTMENTS.filter((code) =>
      departmentTypes(code, departmentContext(facts, plain, code)).some(({ key }) => wild.includes(key)),
    ).join(''),
    'ACDEGKLMNO',
  )
})

test('a board longer than its template starts the template again', () => {
  // Slots count from 1, and slot 13 gets the 1:1 of slot 1 again.
  assert.deepEqual([1, 3, 9, 13].map(aspectForSlot), ['1:1', '2:3', '3:2', '1:1'])
})
