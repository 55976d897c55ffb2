import { failure } from '#shared/failures.ts'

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
  // It runs on while the body is read. After that it changes nothing.
  onTime(timeoutMs, () => deadline.abort(failure('errors.timeout', { seconds: timeoutMs / 1000 })))
  const signal = callerSignal ? AbortSignal.any([deadline.signal, callerSignal]) : deadline.signal
  const dispatcher = timeoutMs > PATIENCE_MS ? await patientDispatcher() : undefined
  return fetch(url, { ...request, signal, ...(dispatcher && { dispatcher }) })
}

/** What is as late as this was slept through, or waited for a computer that did nothing else. */
const LATE_MS = 1_000
/** A paid picture that arrived meanwhile lies with the system, or is sent again within this time. */
const AFTER_SLEEP_MS = 30_000

/** On waking, what was due comes before what has arrived: then the answer first gets time to be read. */
function onTime(ms: number, act: () => void): void {
  const due = Date.now() + ms
  const ring = () => {
    if (Date.now() - due < LATE_MS) act()
    else onTime(Math.min(ms, AFTER_SLEEP_MS), act)
  }
  // It keeps no process alive.
  setTimeout(ring, ms).unref()
}

/**
 * After this time without an answer, or without more of it, Node ends a request by itself. A slow image model is
 * paid for all the same.
 */
const PATIENCE_MS = 300_000

type Dispatcher = NonNullable<RequestInit['dispatcher']>

let patient: Promise<Dispatcher> | null = null

/** Leaves the deadline to us. Loaded only when it is needed. */
function patientDispatcher(): Promise<Dispatcher> {
  patient ??= import('undici').then(
    // The types of Node's own `fetch` come from another release.
    ({ Agent }) => new Agent({ headersTimeout: 0, bodyTimeout: 0 }) as unknown as Dispatcher,
  )
  return patient
}

/** `label` names the service in the message when it didn't answer with JSON. The status is the caller's to check. */
export async function parseJsonResponseBody(response: Response, label: string): Promise<unknown> {
  const text = await response.text()
  try {
    return JSON.parse(text)
  } catch {
    throw failure('errors.unreadableAnswer', { label, status: response.status })
  }
}
