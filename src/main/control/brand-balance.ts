import { assertBrandBalance, assertStepBalance } from '#main/brands/generation/brand-balance.ts'
import { INSUFFICIENT_KEY_LIMIT } from '#shared/account/spend-limits.ts'
import { Refusal } from './answers.ts'

const KEY_LIMIT =
  "The spending limit of the user's OpenRouter key does not cover this. Ask them to raise it on openrouter.ai, or to choose another key in Settings."

/** Brand work is refused where it couldn't be paid to its end. With `cents` it is a step of that price. */
export async function refuseLowBalance(message: string, cents?: number): Promise<void> {
  try {
    await (cents === undefined ? assertBrandBalance() : assertStepBalance(cents))
  } catch (error) {
    const isKeyLimit = error instanceof Error && error.message === INSUFFICIENT_KEY_LIMIT
    throw new Refusal(402, isKeyLimit ? KEY_LIMIT : message)
  }
}
