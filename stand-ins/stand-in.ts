import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/** A request as the stand-in received it, whole, for tests to read. */
export interface ReceivedRequest {
  method: string
  /** The path without its query. */
  path: string
  query: URLSearchParams
  headers: Record<string, string>
  body: Uint8Array
  /** The body read as JSON, or null when it isn't any. */
  json: unknown
  at: number
}

export interface Answer {
  status?: number
  headers?: Record<string, string>
  /** Text and bytes go out as they are, everything else as JSON. */
  body?: unknown
  /** Wait before the headers. */
  delayMs?: number
  /** Send the headers and half of the body, then nothing more. */
  stall?: boolean
  /** Send half of the body, then close the connection. */
  cutOff?: boolean
  /** Close the connection without an answer. */
  hangUp?: boolean
}

export type Answering = Answer | ((request: ReceivedRequest) => Answer | Promise<Answer>)

export interface StandIn {
  origin: string
  requests: ReceivedRequest[]
  /** What a route answers from now on, as `GET /api/models`; a path may end in `*`. */
  answer: (route: string, answering: Answering) => void
  /** What only the next request of a route is answered, before `answer` counts again. Several queue up. */
  answerOnce: (route: string, answering: Answering) => void
  /** Lets requests of the route wait for their answers, until the function that it gives is called. */
  hold: (route: string) => () => void
  requestsTo: (route: string) => ReceivedRequest[]
  close: () => Promise<void>
}

/** A local server that answers as an outside service does, can be scripted, slowed and made to fail. */
export async function startStandIn(routes: Record<string, Answering> = {}, port = 0): Promise<StandIn> {
  const answers = new Map(Object.entries(routes))
  const queued = new Map<string, Answering[]>()
  const requests: ReceivedRequest[] = []
  const holds = new Map<string, Promise<void>>()

  function answeringFor(request: ReceivedRequest): Answering {
    for (const [route, list] of queued) {
      const next = isRouteOf(route, request) ? list.shift() : undefined
      if (next) return next
    }
    const route = [...answers.keys()].findLast((candidate) => isRouteOf(candidate, request))
    return (route && answers.get(route)) || { status: 404, body: { error: 'Not found' } }
  }

  const server = createServer(async (incoming, response) => {
    try {
      const request = await receive(incoming)
      requests.push(request)
      for (const [route, released] of holds) if (isRouteOf(route, request)) await released
      const answering = answeringFor(request)
      await send(response, typeof answering === 'function' ? await answering(request) : answering)
    } catch (error) {
      // A script that throws is a mistake in the test, instructions that no model knows are one in the stand-in.
      console.error('[stand-in]', error)
      response.writeHead(500).end(String(error))
    }
  })
  await new Promise<void>((resolve) => {
    server.listen(port, '127.0.0.1', resolve)
  })
  const { port: openPort } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${openPort}`,
    requests,
    answer: (route, answering) => {
      answers.delete(route)
      answers.set(route, answering)
    },
    answerOnce: (route, answering) => {
      queued.set(route, [...(queued.get(route) ?? []), answering])
    },
    hold: (route) => {
      const { promise, resolve } = Promise.withResolvers<void>()
      holds.set(route, promise)
      return () => {
        holds.delete(route)
        resolve()
      }
    },
    requestsTo: (route) => requests.filter((request) => isRouteOf(route, request)),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

export function isRouteOf(route: string, request: ReceivedRequest): boolean {
  const [method, path = ''] = route.split(' ')
  if (method !== request.method) return false
  return path.endsWith('*') ? request.path.startsWith(path.slice(0, -1)) : path === request.path
}

async function receive(incoming: IncomingMessage): Promise<ReceivedRequest> {
  const chunks: Buffer[] = []
  for await (const chunk of incoming) chunks.push(chunk)
  const body = Buffer.concat(chunks)
  const url = new URL(incoming.url ?? '/', 'http://stand-in')
  const headers = Object.entries(incoming.headers).map(([name, value]) => [name, String(value)])
  return {
    method: incoming.method ?? 'GET',
    path: url.pathname,
    query: url.searchParams,
    headers: Object.fromEntries(headers),
    body,
    // Read only when it is asked for: files come this way too.
    get json() {
      return readJson(body)
    },
    at: Date.now(),
  }
}

function readJson(body: Uint8Array): unknown {
  try {
    return JSON.parse(Buffer.from(body).toString('utf8'))
  } catch {
    return null
  }
}

async function send(response: ServerResponse, answer: Answer): Promise<void> {
  if (answer.delayMs) {
    await new Promise((resolve) => {
      // An answer that nobody waits for any more must not keep the process alive.
      setTimeout(resolve, answer.delayMs).unref()
    })
  }
  if (answer.hangUp) return void response.destroy()
  const raw = typeof answer.body === 'string' || answer.body instanceof Uint8Array
  const body = Buffer.from(raw ? (answer.body as string | Uint8Array) : JSON.stringify(answer.body ?? null))
  const type = raw ? 'application/octet-stream' : 'application/json'
  response.writeHead(answer.status ?? 200, {
    'content-type': type,
    'content-length': body.length,
    ...answer.headers,
  })
  const half = body.subarray(0, Math.floor(body.length / 2))
  if (answer.stall) response.write(half)
  else if (answer.cutOff) response.write(half, () => response.destroy())
  else response.end(body)
}
