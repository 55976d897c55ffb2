import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Listener<E extends keyof Events> = (...details: Events[E]) => void
type AnyListener = (details?: never) => void

interface Answer {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

/** Speaks with the browser itself, or with one of its pages. */
export interface BrowserSession {
  send: <C extends keyof Commands>(
    command: C,
    ...parameters: Commands[C]['paramsType']
  ) => Promise<Commands[C]['returnType']>
  on: <E extends keyof Events>(event: E, listener: Listener<E>) => void
}

export interface BrowserConnection extends BrowserSession {
  page: (sessionId: string) => BrowserSession
  /** A page that no longer exists: nobody listens to it any more, and what waits for its answers fails. */
  forget: (sessionId: string) => void
}

interface Request {
  sessionId: string
  resolve: (result: never) => void
  reject: (error: Error) => void
}

const BROWSER = ''

/** Each message is JSON and ends with a zero byte. */
export function connectToBrowser(output: Writable, input: Readable): BrowserConnection {
  const waiting = new Map<number, Request>()
  const listeners = new Map<string, Map<string, AnyListener[]>>()
  let lastId = 0
  let unfinished: Buffer[] = []

  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      receive(Buffer.concat([...unfinished, chunk.subarray(start, end)]).toString('utf8'))
      unfinished = []
      start = end + 1
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start))
  })
  input.on('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('The browser has ended.'))
    waiting.clear()
  })
  // A browser that ends while a command is on its way is told by `close`.
  output.on('error', () => {})

  function receive(text: string): void {
    const answer = JSON.parse(text) as Answer
    if (answer.id === undefined) return tellListeners(answer)
    const request = waiting.get(answer.id)
    waiting.delete(answer.id)
    if (answer.error) request?.reject(new Error(answer.error.message))
    else request?.resolve(answer.result as never)
  }

  function tellListeners({ method = '', params, sessionId = BROWSER }: Answer): void {
    // Before anybody loads the page anew: what is sent from then on gets its answer.
    if (method === 'Inspector.targetCrashed') failRequests(sessionId, 'The page has crashed.')
    for (const listener of listeners.get(sessionId)?.get(method) ?? []) listener(params as never)
  }

  /** The browser itself never answers what a page can no longer do. */
  function failRequests(sessionId: string, reason: string): void {
    for (const [id, request] of waiting) {
      if (request.sessionId !== sessionId) continue
      waiting.delete(id)
      request.reject(new Error(reason))
    }
  }

  function session(sessionId: string): BrowserSession {
    return {
      send: (method, ...[params]) =>
        new Promise((resolve, reject) => {
          if (input.destroyed) return reject(new Error('The browser has ended.'))
          lastId += 1
          waiting.set(lastId, { sessionId, resolve, reject })
          const target = sessionId === BROWSER ? {} : { sessionId }
          output.write(`${JSON.stringify({ id: lastId, method, params, ...target })}\0`)
        }),
      on: (event, listener) => {
        const ofSession = listeners.get(sessionId) ?? new Map<string, AnyListener[]>()
        listeners.set(sessionId, ofSession)
        ofSession.set(event, [...(ofSession.get(event) ?? []), listener as AnyListener])
      },
    }
  }

  return {
    ...session(BROWSER),
    page: session,
    forget: (sessionId) => {
      listeners.delete(sessionId)
      failRequests(sessionId, 'The page was closed.')
    },
  }
}
