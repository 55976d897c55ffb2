import { errorText } from '#main/core/error-text.ts'

/** How the operations on media answer instead of throwing: `error` is read by the user. */
export interface Failure {
  ok: false
  error: string
}

export function failureOf(error: unknown): Failure {
  return { ok: false, error: error instanceof Error ? errorText(error) : String(error) }
}

export async function orFailure<T>(work: () => Promise<T>): Promise<T | Failure> {
  try {
    return await work()
  } catch (error) {
    return failureOf(error)
  }
}
