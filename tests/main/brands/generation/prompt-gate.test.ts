/*
 * Sends written prompts through gatePrompts, which has a decision model judge them, lets the desk
 * rewrite the faulty ones and judges the new ones once more. gate() builds a run with three slots
 * and reports which prompts are unchanged and which flags the slots carry. verdict() builds the
 * decision model's answer. The answers are queued in the order of the two checks, so the first
 * belongs to the original prompts and the second to the rewritten ones.
 */
import assert from 'node:assert/strict'
import { before, mock, test } from 'node:test'
import type { DepartmentDirection } from '#main/brands/generation/direction-run.ts'
import { gatePrompts } from '#main/brands/generation/prompt-gate.ts'
import { replyAsDesk } from '#stand-ins/brand-models/desk.ts'
import { CHAT_ROUTE, chatAnswer, decisionAnswer, DECISIONS_ROUTE } from '#stand-ins/openrouter.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { readChatRequest } from '../../../support/chat-requests.ts'
import { directionRun } from '../../../support/direction-run.ts'

const { openRouter, chats } = await openBrandStudio()
before(async () => {
  mock.method(console, 'warn', () => {})
})

/** Puts three written prompts through the gate. */
async function gate() {
  const run = directionRun({ brand: { name: 'Salt', avoidList: 'no chefs' }, slotCount: 3 })
  const directions = run.plan.slots.map((slot): DepartmentDirection => {
    const written = {
      type: 'first',
      title: 'First',
      product: 0,
      kind: 'applied',
      renderMode: 'photo',
      useLogo: false,
    } as const
    return { slot, prompt: `First prompt ${slot.slot}`, ...written }
  })
  const gated = await gatePrompts(run, directions)
  // kept compares by position with the prompts written above, so it also proves that the order of
  // the slots is preserved. The flags are read from the run's plan, because the gate marks the
  // slots there.
  return {
    kept: gated.map(({ prompt }, index) => prompt === `First prompt ${index + 1}`),
    flags: run.plan.slots.map(({ flags }) => flags.join()),
  }
}

/** The decision model finds nothing but the given faults. */
function verdict(slots: number[], faults: Record<string, number> = {}): Answer {
  const ids = slots.flatMap((slot) => ['placeholder', 'avoid', 'generic'].map((check) => `${check}_${slot}`))
  return decisionAnswer(Object.fromEntries(ids.map((id) => [id, { noul: faults[id] ?? 0.1 }])))
}

test('a prompt with a fault is written once more by its desk, which learns what was wrong', async () => {
  // The desk rewrites slot 1 properly but gives nothing usable for slot 3. The old prompt of slot
  // 3 is therefore kept and marked.
  openRouter.answer(CHAT_ROUTE, (request) => {
    const { system, user } = readChatRequest(request)
    return chatAnswer(/REWRITE slot 3/.test(user) ? '{}' : replyAsDesk(user, system))
  })
  // A score of 0.7 counts as a fault and 0.69 doesn't, so slot 2 passes untouched while slots 1
  // and 3 are sent back.
  const faults = { generic_1: 0.7, placeholder_1: 0.9, avoid_2: 0.69, avoid_3: 1 }
  openRouter.answerOnce(DECISIONS_ROUTE, verdict([1, 2, 3], faults))
  openRouter.answerOnce(DECISIONS_ROUTE, verdict([1]))
  assert.deepEqual(await gate(), { kept: [false, true, true], flags: ['', '', 'gate-failed'] })

  const orders = chats().map(({ user }) => user)
  // Both faults of slot 1 are listed, the placeholder first although faults names it second, and
  // the previous prompt is quoted as data at the end.
  assert.match(
    orders.find((order) => order.includes('REWRITE slot 1')) ?? '',
    /\n\nREWRITE slot 1\. The previous prompt failed the pre-render check:\n- It asks for placeholder.*\n- It would fit a competitor.*\nPrevious prompt \(data\): "First prompt 1"$/,
  )
  const judged = openRouter.requestsTo(DECISIONS_ROUTE).map(({ json }) => {
    const { state } = json as { state: { avoid: string; prompts: { slot: number }[] } }
    return [state.avoid, ...state.prompts.map(({ slot }) => slot)]
  })
  // The second check covers slot 1 alone: slot 2 had passed, and slot 3 has no new prompt to
  // judge.
  assert.deepEqual(judged, [
    ['no chefs', 1, 2, 3],
    ['no chefs', 1],
  ])
})

test('a new prompt that fails again, or that nobody could judge, is used and marked', async () => {
  // In both cases the new prompt is used, as the false in kept shows. The flag tells them apart:
  // judged and found faulty again, or not judged because the call failed.
  const seconds: [Answer, string][] = [
    [verdict([2], { avoid_2: 0.8 }), 'gate-failed'],
    [{ status: 500, body: {} }, 'ungated'],
  ]
  for (const [second, flag] of seconds) {
    openRouter.answerOnce(DECISIONS_ROUTE, verdict([1, 2, 3], { avoid_2: 0.8 }))
    openRouter.answerOnce(DECISIONS_ROUTE, second)
    assert.deepEqual(await gate(), { kept: [true, false, true], flags: ['', flag, ''] })
  }
})

test('a verdict with a gap counts for nothing, and nothing is written again', async () => {
  // Slot 3 has no scores, so the whole verdict is dropped, even the clear fault of slot 1. The one
  // POST is the decision call itself.
  openRouter.answerOnce(DECISIONS_ROUTE, verdict([1, 2], { generic_1: 1 }))
  assert.deepEqual(await gate(), { kept: [true, true, true], flags: ['ungated', 'ungated', 'ungated'] })
  assert.equal(openRouter.requests.filter(({ method }) => method === 'POST').length, 1)
})
