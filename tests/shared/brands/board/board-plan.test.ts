/*
 * Runs the planner from a brand's classification and facts to the slots of a first board, of a
 * later batch and of a request. The mode passed to composeBoardPlan decides what steers the
 * choice: world and scores for a build, coverage of the existing pictures for more, the requested
 * scores for a request. Most expected boards are written as one department letter per slot, so a
 * change in weighting or order shows up as another string.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { coverageFor } from '#shared/brands/board/board-batches.ts'
import { composeBoardPlan, fallbackClassification } from '#shared/brands/board/board-plan.ts'
import { departmentContext, SCORED_DEPARTMENTS } from '#shared/brands/brand-departments.ts'
import type { BoardPlan, BoardRequest, BrandClassification, PlanFacts } from '#shared/brands/brand-plan.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { departmentTypes } from '#shared/brands/department-types.ts'
import { aspectForSlot } from '#shared/brands/board/mood-slots.ts'

const plain = fallbackClassification()
const facts: PlanFacts = { medium: 'photographic', hasLogo: true, products: [], ownPatterns: false }

test('a department offers the kinds of pictures that suit the brand', () => {
  const types = (code: 'A' | 'B' | 'I' | 'L' | 'Q', changes: Partial<BrandClassification> = {}) =>
    departmentTypes(code, departmentContext(facts, { ...plain, ...changes }, code)).map(({ key }) => key)
  assert.deepEqual([types('A').length, types('A')[0], types('B').length], [8, 'identity-board', 10])
  assert.ok(types('I', { realism: 'studio' }).includes('levitation') && !types('I').includes('levitation'))
  assert.equal(types('L', { isPersonalBrand: true }).length, types('L').length + 1)
  const wild = types('Q')
  // The set is as large as the list, so no key comes twice.
  assert.deepEqual([wild.length, new Set(wild).size], [96, 96])
  assert.deepEqual(
    SCORED_DEPARTMENTS.filter((code) =>
      departmentTypes(code, departmentContext(facts, plain, code)).some(({ key }) => wild.includes(key)),
    ).join(''),
    'ACDEGKLMNO',
  )
})

test('a board longer than its template starts the template again', () => {
  assert.deepEqual([1, 3, 9, 13].map(aspectForSlot), ['1:1', '2:3', '3:2', '1:1'])
})

/**
 * Keeps the slot order, for boards where the position matters.
 */
const letters = ({ slots }: BoardPlan) => slots.map(({ department }) => department).join('')
/**
 * The spread is shallow: products or scores given here replace the whole field, they are not
 * merged into it.
 */
const build = (changes: Partial<BrandClassification>, more: Partial<PlanFacts> = {}) =>
  composeBoardPlan({ ...facts, ...more }, { ...plain, ...changes }, 'build', 12)
/**
 * Sorts the letters, for boards where the number per department matters and not the position.
 */
const sorted = (plan: BoardPlan) =>
  plan.slots
    .map(({ department }) => department)
    .toSorted()
    .join('')

const bakery = { world: 'food_drink', howUsed: 'consumed' } as const

test('a board without product photos follows its world, long cells go to fitting pictures', () => {
  const plan = build(bakery)
  // The second letter is slot 2: K is an applied picture without logo there, and N in slot 4 shows
  // hands.
  assert.equal(letters(plan), 'AKINLBDMLICB')
  assert.deepEqual(
    plan.slots.map(({ kind }) => kind),
    [
      'identity',
      'applied',
      'clean',
      'clean',
      'applied',
      'identity',
      'identity',
      'clean',
      'clean',
      'clean',
      'identity',
      'identity',
    ],
  )
  // Slot numbers start at 1, and product 0 means that no product photo is used.
  assert.deepEqual(plan.slots[0], {
    slot: 1,
    department: 'A',
    kind: 'identity',
    aspect: '1:1',
    hero: true,
    useLogoAllowed: true,
    product: 0,
    people: 'none',
    textRisk: true,
    flags: [],
  })
  assert.deepEqual(
    [plan.slots[3]?.people, plan.slots[1]?.useLogoAllowed, plan.source],
    ['hands', false, 'tobrin'],
  )
})

test('every product photo gets its picture, and the hero shows the first', () => {
  const plan = build(
    {
      world: 'worn_product',
      howUsed: 'worn',
      peopleLevel: 'hands',
      identityCarrier: 'photography',
      productUsage: { 'ring.png': 'worn', 'box.png': 'held' },
      departmentScores: { A: 3, G: 0 },
    },
    { products: [{ fileName: 'ring.png' }, { fileName: 'box.png' }], ownPatterns: true },
  )
  // G with a score of 0 gets no slot, A with 3 gets two. Product numbers count the photos from 1,
  // so ring.png fills the hero and four more slots, and box.png fills slot 3.
  assert.equal(letters(plan), 'KJIABEOQAJJJ')
  assert.deepEqual(
    plan.slots.map(({ product }) => product),
    [1, 1, 2, 0, 0, 0, 0, 0, 0, 1, 1, 1],
  )
  assert.deepEqual(plan.slots[1]?.flags, ['hands-only'])
})

test('unusual brands keep to the limits of their departments', () => {
  // A classification of null still gives a full board of twelve.
  assert.equal(sorted(composeBoardPlan(facts, null, 'build', 12)), 'AAACDDLLLMOQ')
  assert.equal(sorted(build({ visualWorld: 'abstract' })), 'AAACEMMORRRR')
  const photo = { products: [{ fileName: 'a.png' }] }
  const banned = build(
    { world: 'packaged_product', identityCarrier: 'packaging', departmentScores: { B: 0 } },
    photo,
  )
  // The score of 0 does not keep B from the hero slot, where the packaged product is shown; with
  // one more B there are two in all.
  assert.deepEqual([banned.slots[0]?.department, banned.slots[0]?.product], ['B', 1])
  assert.equal(banned.slots.filter(({ department }) => department === 'B').length, 2)

  const worn = { products: Array.from({ length: 6 }, (_, n) => ({ fileName: `${n}.png` })) }
  const crowded = build({ world: 'worn_product', howUsed: 'worn', peopleLevel: 'hero' }, worn)
  // 0 marks the slots without a product. Of the six photos, number 5 finds no slot on this board.
  assert.deepEqual(new Set(crowded.slots.map(({ product }) => product)), new Set([0, 1, 2, 3, 4, 6]))
  const printed = build({ world: 'culture_community', howUsed: 'experienced_in_place' })
  assert.equal(printed.slots.filter(({ department }) => department === 'E').length, 1)
  const { slots } = build({ world: 'digital_product', hasDigitalTouchpoint: true, howUsed: 'on_screen' })
  const risky = slots.filter(({ textRisk, flags }) => textRisk || flags.includes('no-readable-text'))
  // Only the first three risky slots keep textRisk; later ones carry no-readable-text instead. The
  // check below demands more than three, or this limit would go untested.
  assert.deepEqual(
    risky.map(({ textRisk }) => textRisk),
    risky.map((_, index) => index < 3),
  )
  assert.ok(risky.length > 3)
})

test('a later batch shows what the board lacks', () => {
  const board = Object.entries({ A: 3, B: 2, C: 2, D: 2, I: 2, K: 1, L: 1, M: 2, N: 1 })
  const images = board.flatMap(([department, count]) =>
    Array.from({ length: count }, () => ({ department, status: 'completed' }) as MoodImage),
  )
  // A disliked and a failed picture do not count: 18 go in, boardCount is 16, and L still has just
  // one, so it leads the batch.
  const ignored = [
    { department: 'L', disliked: true },
    { department: 'L', status: 'failed' },
  ] as MoodImage[]
  const coverage = coverageFor([...images, ...ignored])
  const more = (change: Partial<PlanFacts> = {}) =>
    composeBoardPlan({ ...facts, ...change }, { ...plain, ...bakery }, 'more', 4, coverage)
  assert.deepEqual([coverage.boardCount, letters(more()), more().slots[0]?.hero], [16, 'LIBK', false])
  const withPhoto = more({ products: [{ fileName: 'a.png' }] }).slots
  assert.deepEqual(
    withPhoto.map(({ department, product }) => [department, product]),
    [
      ['L', 1],
      ['I', 1],
      ['B', 0],
      ['K', 1],
    ],
  )
})

test('of departments that a board lacks equally, the more important one comes first', () => {
  // B has 4 of the 16 pictures and still gets the second slot, behind I, which has none.
  const coverage = { coverage: { B: 4 }, boardCount: 16 }
  const more = composeBoardPlan(facts, { ...plain, world: 'packaged_product' }, 'more', 2, coverage)
  assert.equal(letters(more), 'IB')
})

test('a request goes to the departments that it asks for, and else to the wild card', () => {
  const plan = (scores: BoardRequest['scores'], wantsLogo = false) =>
    composeBoardPlan(facts, { ...plain, world: 'packaged_product' }, 'request', 4, null, {
      text: 'More screens',
      scores,
      wantsLogo,
    })
  const screens = plan({ F: 3, A: 2, L: 2, M: 1 }, true)
  // F with 3 fills three slots and A the fourth. L has the same score as A, but the four slots are
  // used up.
  assert.deepEqual([letters(screens), screens.request, screens.wantsLogo], ['FFFA', 'More screens', true])
  // The wish for a logo reaches every slot: the logo is allowed in each, and no picture is of the
  // clean kind.
  assert.ok(screens.slots.every(({ useLogoAllowed, kind }) => useLogoAllowed && kind !== 'clean'))
  assert.equal(letters(plan({})), 'QQQQ')
})
