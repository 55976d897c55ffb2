import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { DRIVE_CONNECT_TIMEOUT_MS } from './drive-limits.ts'

/** How the user's browser came back from the consent page. */
export type ConsentOutcome =
  | { ok: true; code: string }
  | { ok: false; code: 'consent_denied' | 'token_exchange_failed' | 'connect_timeout' | 'connect_cancelled' }

export interface LoopbackServer {
  /** Where the consent page sends the browser to. */
  redirectUri: string
  outcome: Promise<ConsentOutcome>
  /** Ends the wait for the browser. Once it has come back this does nothing. */
  cancel: () => void
  /** What the browser's tab says in the end. It waits for this: nobody reads "connected" too early. */
  answerTab: (succeeded: boolean, title?: string) => void
}

interface LoopbackOptions {
  state: string
  successTitle: string
  failureTitle: string
  timeLimitMs?: number
}

const PAGE_HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'",
  'X-Content-Type-Options': 'nosniff',
}

/** A tab that hears nothing for longer is told that it went wrong. */
const TAB_PATIENCE_MS = 30_000
/** What a browser may need to read the last answer before its connections end. */
const LAST_WORDS_MS = 1_000

/** Waits on this computer for the one request with which the browser returns from the consent page. */
export async function startLoopbackServer(options: LoopbackOptions): Promise<LoopbackServer> {
  const { state, successTitle, failureTitle, timeLimitMs = DRIVE_CONNECT_TIMEOUT_MS } = options
  const { promise: outcome, resolve: reachOutcome } = Promise.withResolvers<ConsentOutcome>()
  let hasOutcome = false
  let waitingTab: ServerResponse | null = null
  let patience: NodeJS.Timeout | undefined

  const server = createServer((request, response) => {
    const answer = (status: number) => sendPage(response, status, failureTitle)
    if (hasOutcome) return answer(410)
    if (request.method !== 'GET') return sendEmpty(response, 405, { Allow: 'GET' })
    const url = addressOf(request)
    if (!url) return answer(400)
    if (url.pathname !== '/') return sendEmpty(response, 404)
    if (url.searchParams.get('state') !== state) return answer(400)
    const code = url.searchParams.get('code')
    if (url.searchParams.has('error') || !code) {
      answer(400)
      return finish({
        ok: false,
        code: url.searchParams.has('error') ? 'consent_denied' : 'token_exchange_failed',
      })
    }
    waitingTab = response
    patience = setTimeout(() => answerTab(false), TAB_PATIENCE_MS).unref()
    return finish({ ok: true, code })
  })
  await new Promise<void>((resolve, reject) => {
    server.on('error', reject).listen(0, '127.0.0.1', resolve)
  })
  const timeLimit = setTimeout(() => finish({ ok: false, code: 'connect_timeout' }), timeLimitMs).unref()

  function finish(reached: ConsentOutcome): void {
    if (hasOutcome) return
    hasOutcome = true
    clearTimeout(timeLimit)
    reachOutcome(reached)
    if (!reached.ok) close()
  }

  function answerTab(succeeded: boolean, title = succeeded ? successTitle : failureTitle): void {
    clearTimeout(patience)
    if (!waitingTab) return
    sendPage(waitingTab, succeeded ? 200 : 400, title)
    waitingTab = null
    close()
  }

  function close(): void {
    server.close()
    setTimeout(() => server.closeAllConnections(), LAST_WORDS_MS).unref()
  }

  const { port } = server.address() as AddressInfo
  return {
    redirectUri: `http://127.0.0.1:${port}`,
    outcome,
    cancel: () => finish({ ok: false, code: 'connect_cancelled' }),
    answerTab,
  }
}

function addressOf({ url = '' }: IncomingMessage): URL | null {
  return URL.parse(url, 'http://127.0.0.1')
}

function sendPage(response: ServerResponse, status: number, title: string): void {
  response.writeHead(status, { ...PAGE_HEADERS, Connection: 'close' }).end(resultPage(title))
}

function sendEmpty(response: ServerResponse, status: number, headers: Record<string, string> = {}): void {
  response.writeHead(status, { ...PAGE_HEADERS, ...headers }).end()
}

export function resultPage(title: string): string {
  const text = escapeHtml(title)
  return `<!doctype html><html><head><meta charset="utf-8"><title>${text}</title></head><body style="font-family:system-ui,sans-serif;display:grid;place-items:center;min-height:90vh;text-align:center"><h1>${text}</h1></body></html>`
}

const HTML_SIGNS: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => HTML_SIGNS[sign] ?? sign)
}
