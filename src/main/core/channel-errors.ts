import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { isRecord } from '#shared/records.ts'
import { errorText } from './error-text.ts'
import { PaidCallError } from './paid-call-error.ts'

/**
 * The text that a failed request shows to the user: the error's own message, or `fallback` when something else
 * was thrown. Mistakes in the program itself are reported as well.
 */
export function errorMessage(error: unknown, fallback: string, context = 'ipc'): string {
  if (isCodeBug(error)) captureHandled(error, context)
  return errorText(error) || fallback
}

/** The same for work in the background, whose record people read later: of a mistake they only learn that it failed. */
export function workErrorMessage(error: unknown, fallback: string, context: string): string {
  const message = errorMessage(error, fallback, context)
  return isCodeBug(error) ? fallback : message
}

/** `fetch` reports every failed connection as a type error too. */
const NETWORK_FAILURE = /fetch failed|network|aborted|terminated/i

export function isCodeBug(error: unknown): boolean {
  if (error instanceof ReferenceError || error instanceof SyntaxError) return true
  return error instanceof TypeError && !NETWORK_FAILURE.test(error.message)
}

/** What most handlers do: answer what the work gives beside `ok`, or how it failed. */
export async function tryAnswer<Payload extends object = object>(
  fallback: string,
  work: () => Payload | void | Promise<Payload | void>,
): Promise<IpcResult<Payload>> {
  return passAnswer(fallback, async () => ({ ok: true, ...(await work()) }) as { ok: true } & Payload)
}

/** For work whose answer says itself whether it went well. What it throws is a failure too. */
export async function passAnswer<Answer extends object>(
  fallback: string,
  work: () => Answer | Promise<Answer>,
): Promise<Answer | IpcFailure> {
  try {
    return await work()
  } catch (error) {
    return { ok: false, error: errorMessage(error, fallback), ...causeOf(error) }
  }
}

function causeOf(error: unknown): Pick<IpcFailure, 'errorCategory' | 'reason'> {
  if (!(error instanceof PaidCallError)) return {}
  const { errorCategory, reason } = error
  return { ...(errorCategory && { errorCategory }), ...(reason !== null && { reason }) }
}

/** The user closed the dialog in which a file was to be chosen. */
export const CANCELED: IpcFailure = { ok: false, error: 'Canceled.', canceled: true }

const expectedFailures = new WeakSet<object>()

/** A failure that no refresh of models and balance can cure, such as a feature that this build lacks. */
export function expectedFailure(failure: Omit<IpcFailure, 'ok'>): IpcFailure {
  const answer: IpcFailure = { ok: false, ...failure }
  expectedFailures.add(answer)
  return answer
}

export function asksForRecovery(answer: unknown): boolean {
  return isRecord(answer) && answer['ok'] === false && !expectedFailures.has(answer)
}
