import { captureHandled } from '#main/core/capture-handled.ts'

/**
 * The text that a failed request shows to the user: the error's own message, or `fallback` when something else
 * was thrown. Mistakes in the program itself are reported as well.
 */
export function errorMessage(error: unknown, fallback: string, context = 'ipc'): string {
  if (isCodeBug(error)) captureHandled(error, context)
  return error instanceof Error ? error.message : fallback
}

/** `fetch` reports every failed connection as a type error too. */
const NETWORK_FAILURE = /fetch failed|network|aborted|terminated/i

export function isCodeBug(error: unknown): boolean {
  if (error instanceof ReferenceError || error instanceof SyntaxError) return true
  return error instanceof TypeError && !NETWORK_FAILURE.test(error.message)
}
