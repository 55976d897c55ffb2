/*
 * Builds a Sentry client from the library's core parts and puts it on the current scope, through
 * which captured errors reach it. Breadcrumbs are scrubbed when they are recorded, and the whole
 * event again before it goes out. The transport then posts it with `fetch` and passes the server's
 * rate limits back to the library.
 */
import { homedir } from 'node:os'
import {
  captureException,
  consoleIntegration,
  createStackParser,
  createTransport,
  dedupeIntegration,
  eventFiltersIntegration,
  functionToStringIntegration,
  getCurrentScope,
  linkedErrorsIntegration,
  type BaseTransportOptions,
  type DataCollection,
  type Transport,
} from '@sentry/core'
import { nodeStackLineParser, ServerRuntimeClient } from '@sentry/core/server'
import { fetchWithTimeout } from '../fetch-with-timeout.ts'
import { scrubDeep, withPlainErrors } from './scrub.ts'

export interface CrashClientOptions {
  dsn: string
  release: string
  environment: 'production' | 'development'
}

export interface CrashClient {
  capture: (error: unknown, context: string) => void
  setDevice: (deviceId: string) => void
}

const MAX_BREADCRUMBS = 50

/** Nothing but the error itself. */
const CRASH_REPORT_DATA_COLLECTION: DataCollection = {
  userInfo: false,
  cookies: false,
  httpHeaders: false,
  httpBodies: [],
  urlQueryParams: false,
  graphQL: { document: false, variables: false },
  genAI: { inputs: false, outputs: false },
  mcp: { inputs: false, outputs: false },
  databaseQueryData: false,
  queues: false,
  stackFrameVariables: false,
}

/** Loaded only where crash reports are configured. */
export function createCrashClient({ dsn, release, environment }: CrashClientOptions): CrashClient {
  const client = new ServerRuntimeClient({
    dsn,
    release,
    environment,
    platform: 'node',
    runtime: { name: 'node', version: process.version },
    maxBreadcrumbs: MAX_BREADCRUMBS,
    dataCollection: CRASH_REPORT_DATA_COLLECTION,
    integrations: [
      eventFiltersIntegration(),
      functionToStringIntegration(),
      linkedErrorsIntegration(),
      dedupeIntegration(),
      consoleIntegration(),
    ],
    stackParser: createStackParser(nodeStackLineParser()),
    transport: createFetchTransport,
    beforeBreadcrumb: scrubReport,
    beforeSend: (event) => {
      if (event.request) {
        const { cookies: _cookies, headers: _headers, data: _data, ...request } = event.request
        event.request = request
      }
      // The release reads like an e-mail address, which scrubbing would take away.
      return { ...scrubReport(event), release }
    },
  })
  const scope = getCurrentScope()
  // The scope needs the client before `init` sets up the integrations.
  scope.setClient(client)
  client.init()
  return {
    capture: (error, context) => void captureException(error, { tags: { context } }),
    setDevice: (deviceId) => void scope.setUser({ id: deviceId }),
  }
}

/**
 * Errors become plain data first: `scrubDeep` hands on an `Error` as it is, with its message and
 * stack unscrubbed. Both steps copy, so the given report stays unchanged.
 */
function scrubReport<Report extends object>(report: Report): Report {
  return scrubDeep(withPlainErrors(report), homedir()) as Report
}

function createFetchTransport(options: BaseTransportOptions): Transport {
  return createTransport(options, async ({ body }) => {
    const response = await fetchWithTimeout(options.url, {
      method: 'POST',
      headers: options.headers ?? {},
      body: typeof body === 'string' ? body : Buffer.from(body),
    })
    // Only status and headers are used; an unread body could keep the connection occupied.
    await response.body?.cancel()
    // `createTransport` reads these headers to hold back reports while the server asks for a
    // pause.
    return {
      statusCode: response.status,
      headers: {
        'x-sentry-rate-limits': response.headers.get('x-sentry-rate-limits'),
        'retry-after': response.headers.get('retry-after'),
      },
    }
  })
}
