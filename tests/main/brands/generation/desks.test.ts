import assert from 'node:assert/strict'
import { test } from 'node:test'
import { runDepartments, writeSlots } from '#main/brands/generation/desks.ts'
import type { BoardSlot, DepartmentCode } from '#shared/brands/brand-plan.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { directionRun } from '../../../support/direction-run.ts'

const { openRouter, chats } = await openBrandStudio()

test('every slot of a board gets a prompt of its own, in board order, with one call to each desk', async () => {
  const run = directionRun({ classification: { world: 'food_drink', peopleLevel: 'hero' } })
  const directions = await runDepartments(run)
  assert.deepEqual(
    directions.map(({ slot }) => slot),
    run.plan.slots,
  )
  // Twelve distinct prompts: two slots sharing a text would make the set smaller.
  assert.equal(new Set(directions.map(({ prompt }) => prompt)).size, 12)
  const desks = new Set(run.plan.slots.map(({ department }) => department))
  assert.equal(chats().length, desks.size)
})

test('a desk learns what was wrong with its answer, and a second bad answer is an error', async () => {
  const run = directionRun()
  const [slot] = run.plan.slots
  assert.ok(slot)
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ prompts: [{ slot: 1, prompt: 'Bread.' }] }))
  const [direction] = await writeSlots(run, slot.department, [slot], 'REWRITE slot 1.')
  // The comparison is strict: the direction carries the very slot object passed in, not a copy.
  assert.equal(direction?.slot, slot)
  const [first, second] = chats()
  assert.match(first?.user ?? '', /\n\nREWRITE slot 1\.$/)
  assert.match(
    second?.user ?? '',
    /\n\nVALIDATION ERRORS \(previous attempt\):\nslot 1: the prompt has 1 words; write 90 to 170\.$/,
  )

  // Two bad answers in a row use up both attempts; the error expected below describes the second
  // one.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('Sorry, no.'))
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ prompts: [] }))
  await assert.rejects(writeSlots(run, 'A', [slot]), {
    message: 'Could not write directions for Wordmark and typography: slot 1 is missing.',
  })
})

test('a later batch is offered what its board lacks, as long as that is enough', async () => {
  const run = directionRun({ classification: {} })
  const [slot] = run.plan.slots
  assert.ok(slot)
  const offered = async (
    types: readonly string[],
    purpose: 'build' | 'more',
    request: string | null = null,
  ) => {
    run.brand.moodImages = types.map((type) => moodImage(type, { type }))
    run.plan.purpose = purpose
    openRouter.requests.length = 0
    await writeSlots({ ...run, request }, 'E', [slot])
    // Takes the block between the heading and the next blank line, then the key of each "- key:"
    // line. Without a match the result is an empty list.
    const list = /TYPES \(choose one per slot\):\n([^]*?)\n\n/.exec(chats()[0]?.system ?? '')?.[1] ?? ''
    return [...list.matchAll(/^- ([\w-]+):/gm)].map(([, key = '']) => key)
  }
  const all = await offered([], 'more')
  assert.equal(all.length, 8)
  // Six of the eight types are on the board, so only the two it lacks are offered.
  assert.deepEqual(await offered(all.slice(2), 'more'), all.slice(0, 2))
  // With all eight used, nothing would be left for the slot, so the full list returns.
  assert.deepEqual(await offered(all, 'more'), all)
  assert.deepEqual(await offered(all.slice(2), 'build'), all)
  assert.deepEqual(await offered(all.slice(2), 'more', 'One more of these'), all)
})

test('only an age that somebody has chosen decides who is in the pictures', async () => {
  const run = directionRun()
  const [slot] = run.plan.slots
  assert.ok(slot)
  const rulesAt = async (ageRange: [number, number]) => {
    run.brand.ageRange = ageRange
    openRouter.requests.length = 0
    await writeSlots(run, 'L', [slot])
    const system = chats()[0]?.system ?? ''
    return [system.includes('YOUNG AUDIENCE'), system.includes('no grey hair')]
  }
  // This range turns on neither rule, although 18 to 50 turns on both.
  assert.deepEqual(await rulesAt([15, 50]), [false, false])
  assert.deepEqual(await rulesAt([18, 50]), [true, true])
  assert.deepEqual(await rulesAt([30, 45]), [false, true])
})

test('more desks than a board may ask are folded into the wild card', async () => {
  const run = directionRun()
  const [template] = run.plan.slots
  assert.ok(template)
  // Nine different departments, as M comes twice. Folding L and O into Q leaves seven plus Q,
  // which makes the eight calls.
  const departments: DepartmentCode[] = ['A', 'C', 'D', 'E', 'G', 'K', 'L', 'M', 'O', 'M']
  const slots = departments.map((department, index): BoardSlot => ({
    ...template,
    slot: index + 1,
    department,
    flags: [],
  }))
  run.plan.slots = slots
  assert.equal((await runDepartments(run)).length, 10)
  assert.equal(chats().length, 8)
  // The folding is written into the slot objects themselves, so the array built above shows it.
  assert.deepEqual(
    slots
      .filter(({ flags }) => flags.length > 0)
      .map(({ slot, department, flags }) => [slot, department, flags]),
    [
      [7, 'Q', ['folded-from-L']],
      [9, 'Q', ['folded-from-O']],
    ],
  )
})
