import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'

/** A failed paid call for code that throws. Why it failed stays known up to the interface. */
export class PaidCallError extends Error {
  readonly errorCategory: ErrorCategory | null
  /** Set when the call was refused before it was sent. */
  readonly reason: string | null

  constructor(failure: {
    error: string
    errorCategory: ErrorCategory | null
    denial?: { reason: string } | undefined
  }) {
    super(failure.error)
    this.errorCategory = failure.errorCategory
    this.reason = failure.denial?.reason ?? null
  }
}
