import { createSlots } from '#main/core/call-slots.ts'
import type { PaidCallResult } from '#main/spending/account/paid-call.ts'

export const BRAND_PANEL_CONCURRENCY = 4

/** The provider's words for too many pictures at a time. It lets the next one in as soon as the others are done. */
const IN_FLIGHT_REFUSAL = /in-flight requests/i

const slots = createSlots(BRAND_PANEL_CONCURRENCY)
const retryTurn = createSlots(1)

/** One queue for the board pictures of all brands. A picture that the provider had no room for is sent once more. */
export function sendBrandPanel<Result extends PaidCallResult>(send: () => Promise<Result>): Promise<Result> {
  return slots.run(async () => {
    const result = await sendCounted(send)
    if (result.ok || !IN_FLIGHT_REFUSAL.test(result.error)) return result
    return retryTurn.run(async () => {
      await nothingInFlight()
      return sendCounted(send)
    })
  })
}

let inFlight = 0
let whenNothingInFlight: (() => void)[] = []

async function sendCounted<Result>(send: () => Promise<Result>): Promise<Result> {
  inFlight += 1
  try {
    return await send()
  } finally {
    inFlight -= 1
    if (inFlight === 0) {
      for (const wake of whenNothingInFlight) wake()
      whenNothingInFlight = []
    }
  }
}

async function nothingInFlight(): Promise<void> {
  if (inFlight === 0) return
  await new Promise<void>((resolve) => {
    whenNothingInFlight.push(resolve)
  })
}
