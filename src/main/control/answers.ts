import type { IncomingMessage, ServerResponse } from 'node:http'
import { errorMessage } from '#main/core/channel-errors.ts'
import { checkWithNewBalance } from '#main/spending/account/account-balance.ts'
import { missingKeySentence } from '#main/spending/account/missing-key.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import {
  checkBalance,
  deny,
  type DenialReason,
  isGenerationPaused,
  peekMcpRate,
  type SendCheck,
} from '#main/spending/account/spend-guard.ts'
import { CONTROL_BODY_MAX_BYTES } from '#shared/control/request-limits.ts'
import { isFailure } from '#shared/failures.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'

export type Fields = Record<string, unknown>

export interface RouteContext {
  request: IncomingMessage
  response: ServerResponse
  url: URL
  /** What follows the prefix of the route, decoded; "" for a route with an exact path. */
  param: string
}

export type RouteHandler = (context: RouteContext) => Promise<void>

/** What the assistant reads instead of an answer. It should say what to do next, and name the tool for it. */
export class Refusal extends Error {
  readonly status: number
  readonly details: Fields

  constructor(status: number, message: string, details: Fields = {}) {
    super(message)
    this.status = status
    this.details = details
  }
}

/** Answers what the work gives, or its refusal. Work that has answered by itself gives nothing. */
export function answering(work: (context: RouteContext) => Answer): RouteHandler {
  return async (context) => {
    try {
      const payload = await work(context)
      if (payload) json(context.response, 200, { ok: true, ...payload })
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      json(context.response, error.status, { ok: false, error: error.message, ...error.details })
    }
  }
}

/** The same for a route that reads a body. */
export function answeringBody(work: (body: Fields, context: RouteContext) => Answer): RouteHandler {
  return answering(async (context) => {
    const body = await readJsonBody(context.request, context.response)
    return body && work(body, context)
  })
}

type Answer = object | void | Promise<object | void>

/** For steps whose own errors tell the assistant enough. The status may follow from what they say. */
export async function orRefuse<T>(
  fallback: string,
  work: () => T | Promise<T>,
  status: number | ((message: string) => number) = 400,
): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof Refusal) throw error
    const message = errorMessage(error, fallback, 'control')
    throw new Refusal(typeof status === 'number' ? status : status(message), message)
  }
}

/** For work that has begun and goes on in the background. */
export function accept(response: ServerResponse, payload: object): void {
  json(response, 202, { ok: true, ...payload })
}

export function json(response: ServerResponse, status: number, body: object): void {
  const text = JSON.stringify(body)
  response
    .writeHead(status, { 'content-type': 'application/json', 'content-length': Buffer.byteLength(text) })
    .end(text)
}

/** Undefined when the body is no JSON with something in it, which has then been answered. */
export async function readJsonBody(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<Fields | undefined> {
  const value = parseBody(await readBody(request))
  if (value) return isRecord(value) ? value : {}
  json(response, 400, { ok: false, error: 'Invalid JSON body.' })
  return undefined
}

function parseBody(text: string): unknown {
  try {
    return JSON.parse(text || '{}')
  } catch {
    return null
  }
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > CONTROL_BODY_MAX_BYTES) {
      request.socket.destroy()
      throw new Error('Request body too large.')
    }
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}

/** The member as trimmed text, or "". */
export function str3(body: Fields, key: string): string {
  return textOrEmpty(body[key]).trim()
}

/** True when one of the texts is too long, which has then been answered. */
export function refuseOverTextLimit(
  response: ServerResponse,
  fields: Fields,
  keys: readonly string[],
  limit: number,
): boolean {
  const tooLong = keys.find((key) => textOrEmpty(fields[key]).length > limit)
  if (tooLong === undefined) return false
  json(response, 400, { ok: false, error: `${tooLong} must be at most ${limit} characters.` })
  return true
}

/**
 * True when the assistant may start no paid work just now, which has then been answered: it has started too much, or the
 * user has paused the studio, or left it without a key or credit. Work in the background would fail only later, where
 * nobody tells the assistant.
 */
export async function refuseOverMcpRate(response: ServerResponse): Promise<boolean> {
  const check = await checkPaidWork()
  if (check.ok) return false
  const { status, message } = refuseByGuard(check)
  json(response, status, { ok: false, error: message })
  return true
}

/** What the spend guard refuses before or while paid work starts. */
export function refuseByGuard({
  reason = '',
  message,
  retryAfterMs,
}: {
  reason?: string | undefined
  message: string
  retryAfterMs?: number | undefined
}): Refusal {
  return new Refusal(guardStatus(reason), guardMessage(reason, message, retryAfterMs))
}

export function checkPaidWork(): Promise<SendCheck> {
  return checkWithNewBalance(() => {
    if (!getActiveOpenRouterKey()) return deny('no_key', 'no_key', missingKeySentence())
    if (isGenerationPaused()) return deny('paused', null, 'Generation is paused.')
    const balance = checkBalance(null)
    return balance.ok ? peekMcpRate() : balance
  })
}

const GUARD_STATUS: Partial<Record<DenialReason, number>> = {
  paused: 409,
  media_folder_unwritable: 409,
  mcp_rate_limit: 429,
  insufficient_balance: 402,
  no_key: 401,
}

export function guardStatus(reason: string): number {
  return GUARD_STATUS[reason as DenialReason] ?? 400
}

/** What the assistant should do about a refusal of the spend guard, whose own words are the fallback. */
export function guardMessage(reason: string, fallback: string, retryAfterMs = 0): string {
  switch (reason) {
    case 'paused':
      return 'Generation is paused by the user in the app. Tell them, and do not retry.'
    case 'media_folder_unwritable':
      return `${fallback} Tell the user, and do not retry until they have fixed it.`
    case 'mcp_rate_limit': {
      const seconds = Math.ceil(retryAfterMs / 1000)
      return `${fallback} Wait ${seconds}s before trying again, and tell the user you hit the limit.`
    }
    case 'insufficient_balance':
      return `${fallback} Tell the user their OpenRouter account needs topping up.`
    case 'no_key':
      if (isFailure(fallback, 'errors.key.locked')) return `${fallback} Only the user can: tell them.`
      return 'No OpenRouter API key is set up in the app. Tell the user to add one in Settings.'
    default:
      return fallback
  }
}
