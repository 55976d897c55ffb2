import type { Brand } from '#shared/brands/brands.ts'
import { isRecord } from '#shared/records.ts'
import { answerBrand, brandActionString } from './brand-requests.ts'
import { getBrand } from './brand-store.ts'
import { assertBrandBalance, assertStepBalance } from './generation/brand-balance.ts'

interface ActionRequest {
  id: string
  /** A text of the request, without blanks around it. */
  text: (key: string) => string
  sent: Record<string, unknown>
}

type Action = (request: ActionRequest) => Brand | null

/** What the user does to a brand through one of its screens. */
export function action(act: Action, check: (request: ActionRequest) => Promise<void> | void = () => {}) {
  return (payload: unknown) =>
    answerBrand('Guided brand action failed.', async () => {
      const sent = isRecord(payload) ? payload : {}
      const text = (key: string) => brandActionString(sent, key)
      const request = { id: text('id'), text, sent }
      await check(request)
      return act(request)
    })
}

/** The same for what needs credit: without it nothing is begun. */
export function paidAction(act: Action) {
  return action(act, () => assertBrandBalance())
}

/** The same for the steps of a build that has begun: each needs what it costs. */
export function buildAction(act: Action, cents: (brand: Brand, request: ActionRequest) => number) {
  return action(act, async (request) => {
    const brand = getBrand(request.id)
    // A missing one is told of by the action.
    if (brand) await assertStepBalance(cents(brand, request))
  })
}
