const DEFAULT_TIMEOUT_MS = 30_000

export interface TimedRequest extends Omit<RequestInit, 'signal'> {
  /** Covers the whole exchange, the reading of the body included. */
  timeoutMs?: number
  signal?: AbortSignal | null | undefined
}

/** Every outside request goes through here: a server that stalls after its headers still fails in time. */
export async function fetchWithTimeout(url: string | URL, options: TimedRequest = {}): Promise<Response> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, signal: callerSignal, ...request } = options
  const deadline = new AbortController()
  // It runs on while the body is read. After that it changes nothing, and it keeps no process alive.
  setTimeout(
    () => deadline.abort(new Error(`Request timed out after ${timeoutMs / 1000}s`)),
    timeoutMs,
  ).unref()
  const signal = callerSignal ? AbortSignal.any([deadline.signal, callerSignal]) : deadline.signal
  return fetch(url, { ...request, signal })
}

/** `label` names the service in the message when it didn't answer with JSON. The status is the caller's to check. */
export async function parseJsonResponseBody(response: Response, label: string): Promise<unknown> {
  const text = await response.text()
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(`The ${label} answer was not valid JSON (status ${response.status}).`)
  }
}
