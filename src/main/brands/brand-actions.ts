import type { Brand } from '#shared/brands/brands.ts'
import { isRecord } from '#shared/records.ts'
import { answerBrand, brandActionString } from './brand-requests.ts'
import { assertBrandBalance } from './generation/brand-balance.ts'

interface ActionRequest {
  id: string
  /** A text of the request, without blanks around it. */
  text: (key: string) => string
  sent: Record<string, unknown>
}

type Action = (request: ActionRequest) => Brand | null

/** What the user does to a brand through one of its screens. */
export function action(act: Action, check: () => Promise<void> | void = () => {}) {
  return (payload: unknown) =>
    answerBrand('Guided brand action failed.', async () => {
      await check()
      const sent = isRecord(payload) ? payload : {}
      const text = (key: string) => brandActionString(sent, key)
      return act({ id: text('id'), text, sent })
    })
}

/** The same for what needs credit: without it nothing is begun. */
export function paidAction(act: Action) {
  return action(act, assertBrandBalance)
}
