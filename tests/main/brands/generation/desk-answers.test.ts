/*
 * Checks how the raw answer of a desk becomes one direction for each slot, or an error that names
 * the slot. All tests go through validate, which builds a minimal run and passes the prompts on.
 * Slots and types come from the plan, while the prompts stand for untidy model output that is
 * repaired where possible and refused otherwise.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { validateDepartmentResult } from '#main/brands/generation/desk-answers.ts'
import type { DirectionRun } from '#main/brands/generation/direction-run.ts'
import type { BoardSlot } from '#shared/brands/brand-plan.ts'

const CASE_STUDY =
  'Top-tier brand case-study aesthetic; ownable, intentional, art-directed, emotionally alive; never stock; no watermarks, no UI chrome.'
const CLEAN = 'No logos, no text, no lettering, no labels, no watermarks.'

const slot = (number: number, changes: Partial<BoardSlot> = {}): BoardSlot => ({
  slot: number,
  department: 'L',
  kind: 'applied',
  aspect: '1:1',
  hero: false,
  useLogoAllowed: false,
  product: 0,
  people: 'full',
  textRisk: false,
  flags: [],
  ...changes,
})
const words = (count: number) => Array.from({ length: count }, () => 'bread').join(' ')

interface Case {
  slots?: BoardSlot[]
  types?: string[]
  mode?: DirectionRun['medium']['mode']
  request?: string
}

/**
 * The cast hides that the run has only these four fields; a validator that reads another one needs
 * it added here. Two shots mean that product numbers 1 and 2 exist.
 */
function validate(prompts: unknown, { slots = [slot(1)], types = ['one', 'two'], mode, request }: Case = {}) {
  const run = {
    brand: { colors: [{ hex: '#14532D', name: 'Fern', role: 'dominant' }] },
    medium: { mode: mode ?? 'photographic', level: 0, note: '' },
    request: request ?? null,
    shots: ['jar.png', 'lid.png'],
  } as unknown as DirectionRun
  return validateDepartmentResult({ prompts }, slots, types, run)
}

test('a desk is told what is wrong with each slot, and a good prompt is not lost over a few words', () => {
  const slots = [1, 2, 3, 4, 5, 6, 7].map((number) => slot(number))
  // A slot number given as text is accepted, and the first answer for a slot wins. The limits are
  // wider than the message says: 70 and 210 words pass, 69 and 211 do not. Slot 7.5 matches
  // nothing, so slot 7 is missing.
  const { directions, errors } = validate(
    [
      { slot: '1', prompt: words(70) },
      { slot: 1, prompt: 'a second answer for the same slot' },
      { slot: 2, prompt: words(210) },
      { slot: 3, prompt: words(69) },
      { slot: 4, prompt: words(211) },
      { slot: 5, prompt: '  ' },
      { slot: 6, prompt: `${words(90)} with Lorem Ipsum on the page` },
      { slot: 7.5, prompt: words(90) },
    ],
    { slots },
  )
  assert.deepEqual(
    directions.map((direction) => direction.slot),
    slots.slice(0, 2),
  )
  assert.deepEqual(errors, [
    'slot 3: the prompt has 69 words; write 90 to 170.',
    'slot 4: the prompt has 211 words; write 90 to 170.',
    'slot 5: the prompt is empty.',
    'slot 6: the prompt asks for placeholder copy; spell a real phrase or ask for no text.',
    'slot 7 is missing.',
  ])
  // When the list itself is unusable, that is the only error; the slots are not reported as
  // missing as well.
  assert.deepEqual(validate('none').errors, ['"prompts" must be an array.'])
})

test('each type is used once while there are enough, and the logo only where the slot allows it', () => {
  const slots = [slot(1, { useLogoAllowed: true }), slot(2), slot(3), slot(4)]
  const item = (number: number, type: string) => ({ slot: number, type, prompt: words(90), useLogo: true })
  // Slot 2 repeats 'two' and gets the unused 'one'. Slot 3 keeps a type from outside the list.
  // Slot 4 names none when none is left, so it becomes 'custom'. All four ask for the logo, but
  // only slot 1 allows it.
  const { directions } = validate([item(1, 'two'), item(2, 'two'), item(3, 'own'), item(4, '')], { slots })
  assert.deepEqual(
    directions.map(({ type, title, useLogo }) => [type, title, useLogo]),
    [
      ['two', 'two', true],
      ['one', 'one', false],
      ['own', 'own', false],
      ['custom', 'custom', false],
    ],
  )
})

test('a prompt ends as its kind demands, once, and keeps to the palette', () => {
  const text = `${words(80)} #14532D and #ff0000.`
  const finish = (prompt: string, kind: BoardSlot['kind']) =>
    validate([{ slot: 1, prompt }], { slots: [slot(1, { kind })] }).directions[0]?.prompt
  // The palette has a single colour, so #ff0000 turns into it, and both are written in lower case.
  const locked = `${words(80)} #14532d and #14532d.`
  assert.equal(finish(text, 'clean'), `${locked} ${CLEAN}`)
  // The prompt already ends with the closing sentence, which must not be added twice.
  assert.equal(finish(`${text} ${CLEAN}`, 'clean'), `${locked} ${CLEAN}`)
  assert.equal(finish(text, 'product'), `${locked} ${CASE_STUDY}`)
})

test('the desk decides which product a wish shows, the plan which one the board does', () => {
  const slots = [slot(1, { kind: 'clean' }), slot(2, { kind: 'product', product: 1 }), slot(3)]
  // The desk names products 2, 0 and 3. There are only two shots, so 3 is out of range and counts
  // as 0.
  const prompts = [2, 0, 3].map((product, index) => ({ slot: index + 1, prompt: words(90), product }))
  const shown = (request?: string) =>
    validate(prompts, { slots, ...(request && { request }) }).directions.map(({ product, kind, prompt }) => [
      product,
      kind,
      prompt.endsWith(CLEAN),
    ])
  // With a request the desk's choice counts, and even the clean slot becomes 'applied', without
  // the clean ending.
  assert.deepEqual(shown('Our lids on the market stall'), [
    [2, 'applied', false],
    [0, 'applied', false],
    [0, 'applied', false],
  ])
  // Without a request the plan's products 0, 1 and 0 replace the desk's, and the clean slot stays
  // clean.
  assert.deepEqual(shown(), [
    [0, 'clean', true],
    [1, 'applied', false],
    [0, 'applied', false],
  ])
})

test('only a request leaves the medium of the brand', () => {
  const modeOf = (renderMode: string, details: Case) => {
    const [direction] = validate([{ slot: 1, prompt: words(90), renderMode }], details).directions
    // A photo carries no note at the end of its prompt, so a missing note is read as 'photo' and
    // must agree with the direction's own field.
    const note = /\n\nRENDER MODE: (\w+)\.$/.exec(direction?.prompt ?? '')?.[1] ?? 'photo'
    assert.equal(note, direction?.renderMode)
    return note
  }
  const request = 'a drawn fox'
  // Without a request, a photographic brand turns hybrid into photo, and an illustration-led one
  // turns photo into illustration but accepts hybrid. With a request, the desk's mode stands. The
  // unknown 'oil' falls back to the hybrid medium of its brand.
  assert.deepEqual(
    [
      modeOf('hybrid', { mode: 'photographic' }),
      modeOf('hybrid', { mode: 'photographic', request }),
      modeOf('photo', { mode: 'illustration-led' }),
      modeOf('photo', { mode: 'illustration-led', request }),
      modeOf('hybrid', { mode: 'illustration-led' }),
      modeOf('photo', { mode: 'hybrid' }),
      modeOf('oil', { mode: 'hybrid' }),
    ],
    ['photo', 'hybrid', 'illustration', 'photo', 'hybrid', 'photo', 'hybrid'],
  )
})
