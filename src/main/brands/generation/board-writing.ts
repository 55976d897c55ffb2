import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { DEPARTMENT_ATTEMPTS } from '#shared/brands/brand-departments.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { parseJsonOrNull } from '#shared/records.ts'
import { requireBrand } from '../brand-store.ts'
import { askConceptModel } from './concept-call.ts'

const MAX_TOKENS = 8000
const TIMEOUT_MS = 180_000

export interface WritingOrder {
  system: string
  user: string
  attachments?: ChatAttachment[]
  logPrompt?: string
  taskLabel: string
  /** For an order that no attempt could fill. `details` is what was wrong with the last answer. */
  failed: (details: string) => Error
}

/** What is wrong with an answer is told to the model, which then tries again. */
export type ReadAnswer<T> = (answer: unknown) => { value: T } | { errors: readonly string[] }

/** Has a part of a board's direction written. A call that itself fails is not repeated here. */
export async function writeForBoard<T>(brand: Brand, order: WritingOrder, read: ReadAnswer<T>): Promise<T> {
  let errors: readonly string[] = []
  for (let attempt = 1; attempt <= DEPARTMENT_ATTEMPTS; attempt += 1) {
    const answer = await ask(brand, order, errors)
    const result = answer === null ? { errors: ['The response was not valid JSON.'] } : read(answer)
    if ('value' in result) return result.value
    errors = result.errors
  }
  throw order.failed(errors.join(' '))
}

async function ask(brand: Brand, order: WritingOrder, errors: readonly string[]): Promise<unknown> {
  // While others wrote their part, the user may have deleted the brand.
  requireBrand(brand.id)
  const { user, failed: _failed, ...call } = order
  const complaint = errors.length > 0 ? `\n\nVALIDATION ERRORS (previous attempt):\n${errors.join('\n')}` : ''
  const content = await askConceptModel(brand, {
    ...call,
    user: user + complaint,
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    untitled: 'Brand mood board',
  })
  return parseJsonOrNull(content)
}
