import { reactive } from 'vue'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

/** What was ordered for a page and came to nothing: one click orders the same again. */
export type FailedBookOrder = {
  /** A page, or the place of a picture on it. */
  place: string
  reason: string
} & (
  | { kind: 'page'; instruction: string }
  /** It stands on the brand's board, and is drawn again there. Then it comes to its place. */
  | { kind: 'picture'; image: MoodImage }
  | { kind: 'refused'; order: PromptSubmit }
)

/** By brand. They wait for the next look into its book. */
const failedOrders = reactive(new Map<string, FailedBookOrder[]>())

export function failedOrdersOf(brandId: string): readonly FailedBookOrder[] {
  return failedOrders.get(brandId) ?? []
}

export function noteFailedOrder(brandId: string, order: FailedBookOrder): void {
  forgetFailedOrder(brandId, order.place)
  failedOrders.set(brandId, [...failedOrdersOf(brandId), order])
}

/** Something else was ordered or chosen for its place. */
export function forgetFailedOrder(brandId: string, place: string): void {
  failedOrders.set(
    brandId,
    failedOrdersOf(brandId).filter((order) => order.place !== place),
  )
}
