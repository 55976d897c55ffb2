/** How the operations on media answer instead of throwing: `error` is read by the user. */
export interface Failure {
  ok: false
  error: string
}

export function failureOf(error: unknown): Failure {
  return { ok: false, error: error instanceof Error ? error.message : String(error) }
}
