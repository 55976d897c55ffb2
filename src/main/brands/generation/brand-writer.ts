import type { ChatAttachment } from '#main/core/chat-completion.ts'
import { runBrandTextCompletion } from '#main/core/brand-text-completion.ts'
import { DEPARTMENT_ATTEMPTS } from '#shared/brand-departments.ts'
import type { Brand } from '#shared/brands.ts'
import { parseJsonOrNull } from '#shared/records.ts'

const TEXT_TIMEOUT_MS = 180_000
const MAX_TOKENS = 8000

export interface WritingOrder {
  system: string
  user: string
  attachments?: ChatAttachment[]
  logPrompt: string
  taskLabel: string
  /** Opens the error of an order that no attempt could fill. */
  failure: string
}

/** What is wrong with an answer is told to the model, which then tries again. */
export type ReadAnswer<T> = (answer: unknown) => { value: T } | { errors: readonly string[] }

/** Asks for one piece of a board's direction, as JSON. A call that itself fails is not repeated here. */
export async function writeForBrand<T>(brand: Brand, order: WritingOrder, read: ReadAnswer<T>): Promise<T> {
  let errors: readonly string[] = []
  for (let attempt = 1; attempt <= DEPARTMENT_ATTEMPTS; attempt += 1) {
    const answer = await ask(brand, order, errors)
    const result = answer === null ? { errors: ['The response was not valid JSON.'] } : read(answer)
    if ('value' in result) return result.value
    errors = result.errors
  }
  throw new Error(`${order.failure}: ${errors.join(' ')}`)
}

async function ask(brand: Brand, order: WritingOrder, errors: readonly string[]): Promise<unknown> {
  const { system, user, attachments, logPrompt, taskLabel } = order
  const complaint = errors.length > 0 ? `\n\nVALIDATION ERRORS (previous attempt):\n${errors.join('\n')}` : ''
  const { content } = await runBrandTextCompletion({
    system,
    user: user + complaint,
    attachments,
    responseFormat: { type: 'json_object' },
    maxTokens: MAX_TOKENS,
    timeoutMs: TEXT_TIMEOUT_MS,
    tier: 'tier_concept',
    preferWeb: false,
    logPrompt,
    recipeTitle: brand.name ? `Brand: ${brand.name}` : 'Brand mood board',
    taskLabel,
  })
  return parseJsonOrNull(content)
}
