const DEFAULT_TIMEOUT_MS = 30_000

export interface TimedRequest extends Omit<RequestInit, 'signal'> {
  /** Covers the whole exchange, the reading of the body included. */
  timeoutMs?: number
  signal?: AbortSignal | null | undefined
}

/** Every outside request goes through here: a server that stalls after its headers still fails in time. */
export async function fetchWithTimeout(url: string | URL, options: TimedRequest = {}): Promise<Response> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, signal: callerSignal, ...request } = options
  const timeoutError = new Error(`Request timed out after ${timeoutMs / 1000}s`)
  const deadline = new AbortController()
  const timer = setTimeout(() => deadline.abort(timeoutError), timeoutMs)
  const signal = callerSignal ? AbortSignal.any([deadline.signal, callerSignal]) : deadline.signal
  try {
    const response = await fetch(url, { ...request, signal })
    return withDeadlineBody(response, signal, () => clearTimeout(timer))
  } catch (error) {
    clearTimeout(timer)
    throw deadline.signal.aborted && !callerSignal?.aborted ? timeoutError : error
  }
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

function withDeadlineBody(response: Response, signal: AbortSignal, stopTimer: () => void): Response {
  if (!response.body) {
    stopTimer()
    return response
  }
  const reader = response.body.getReader()
  const listening = new AbortController()
  const release = () => {
    stopTimer()
    listening.abort()
  }
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      const onAbort = () => {
        release()
        controller.error(signal.reason)
        // The exchange is over either way.
        reader.cancel(signal.reason).catch(() => {})
      }
      if (signal.aborted) onAbort()
      else signal.addEventListener('abort', onAbort, { signal: listening.signal })
    },
    async pull(controller) {
      try {
        const { done, value } = await reader.read()
        if (signal.aborted) return
        if (!done) return controller.enqueue(value)
        release()
        controller.close()
      } catch (error) {
        release()
        controller.error(signal.aborted ? signal.reason : error)
      }
    },
    async cancel(reason) {
      release()
      await reader.cancel(reason)
    },
  })
  const { status, statusText, headers } = response
  const wrapped = new Response(body, { status, statusText, headers })
  for (const name of ['url', 'redirected', 'type'] as const) {
    Object.defineProperty(wrapped, name, { value: response[name] })
  }
  return wrapped
}
