import { unsentTable } from '#interface/base/unsent.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { isRecord } from '#shared/records.ts'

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

/** By brand. They wait for the next look into its book, also after a restart. */
const failedOrders = unsentTable('brandbookOrders', readOrders)

function readOrders(stored: unknown): FailedBookOrder[] | null {
  return Array.isArray(stored) ? stored.filter(isFailedOrder) : null
}

function isFailedOrder(stored: unknown): stored is FailedBookOrder {
  if (!isRecord(stored) || typeof stored['place'] !== 'string') return false
  const { kind, instruction, image, order } = stored
  if (kind === 'page') return typeof instruction === 'string'
  if (kind === 'picture') return isRecord(image)
  return kind === 'refused' && isRecord(order) && Array.isArray(order['referenceFileNames'])
}

export function failedOrdersOf(brandId: string): readonly FailedBookOrder[] {
  return failedOrders.get(brandId) ?? []
}

export function noteFailedOrder(brandId: string, order: FailedBookOrder): void {
  const others = failedOrdersOf(brandId).filter(({ place }) => place !== order.place)
  failedOrders.set(brandId, [...others, order])
}

/** Something else was ordered or chosen for its place. */
export function forgetFailedOrder(brandId: string, place: string): void {
  const others = failedOrdersOf(brandId).filter((order) => order.place !== place)
  if (others.length > 0) failedOrders.set(brandId, others)
  else failedOrders.delete(brandId)
}
