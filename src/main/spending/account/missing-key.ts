import { statement } from '#main/core/database/database.ts'
import { failureSentence } from '#shared/failures.ts'

/** How it is said that there is no key at all. */
export type MissingKey = 'generation.guard.no_key' | 'errors.key.noneSelected'

/** What people read when there is no key to order with: one that they have saved can also be out of reach. */
export function missingKeySentence(none: MissingKey = 'generation.guard.no_key'): string {
  return failureSentence(hasChosenKey() ? 'errors.key.locked' : none)
}

/** Whether one is stored as the active one, readable or not. */
export function hasChosenKey(): boolean {
  return statement('SELECT 1 FROM openrouter_api_keys WHERE is_active = 1').get() !== undefined
}
