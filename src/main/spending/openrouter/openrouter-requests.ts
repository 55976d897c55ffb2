import { fetchWithTimeout } from '#main/core/fetch-with-timeout.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import { failure } from '#shared/failures.ts'
import { OPENROUTER_HTTP_REFERER_DEFAULT } from '#shared/generation/generation-rules.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import { parseAnswerWithImage } from './image-in-json.ts'
import { ownTurn } from './own-turn.ts'

const RAW_TEXT_LENGTH = 500

/** The name under which the service lists this application. */
const TITLE = 'Vellumtide'

/** `path` begins with a slash. */
export function openRouterApiUrl(path: string): string {
  return `${serviceOrigin('openrouter')}/api/v1${path}`
}

export function openRouterHeaders(apiKey: string): Record<string, string> {
  return {
    Authorization: `Bearer ${apiKey}`,
    'Content-Type': 'application/json',
    'HTTP-Referer': openRouterReferer(),
    'X-OpenRouter-Title': TITLE,
  }
}

export function openRouterReferer(): string {
  const given = process.env['OPENROUTER_HTTP_REFERER']?.trim() ?? ''
  return URL.canParse(given) ? new URL(given).href : OPENROUTER_HTTP_REFERER_DEFAULT
}

export interface OpenRouterAnswer {
  ok: boolean
  status: number
  /** Null when the answer was no JSON. */
  body: unknown
  /** What such an answer says, cut short. */
  rawText: string | null
}

/** A text cut to its length can end in half an emoji. Providers refuse a whole request for that, so none is sent. */
export function openRouterBody(request: unknown): string {
  return JSON.stringify(request, (_, value: unknown) =>
    typeof value === 'string' ? value.toWellFormed() : value,
  )
}

/** Sends one request and reads the whole answer, whatever its status. `body` is JSON text. */
export async function postToOpenRouter(
  url: string,
  { headers, body, timeoutMs }: { headers: Record<string, string>; body: string; timeoutMs: number },
): Promise<OpenRouterAnswer> {
  const response = await fetchWithTimeout(url, { method: 'POST', headers, body, timeoutMs })
  const pieces: Uint8Array[] = []
  for await (const piece of response.body ?? []) pieces.push(piece)
  await ownTurn()
  const bytes = Buffer.concat(pieces)
  const answer = parseAnswerWithImage(bytes)
  if (response.ok && answer === null && isBrokenOff(bytes)) {
    throw failure('errors.connectionLost')
  }
  const rawText = answer === null ? readableText(bytes.toString('utf8')).slice(0, RAW_TEXT_LENGTH) : null
  const refusal = response.ok ? failureInside(answer) : null
  return refusal
    ? { ok: false, status: refusal.status ?? response.status, body: refusal.body, rawText }
    : { ok: response.ok, status: response.status, body: answer, rawText }
}

/** Over HTTP/2 an answer that breaks off can end like a whole one. It may have been billed all the same. */
function isBrokenOff(answer: Buffer): boolean {
  return /^\s*(?:\{|$)/.test(answer.toString('latin1'))
}

/** A gateway that fails answers with a web page, whose title says what happened. */
function readableText(text: string): string {
  const isPage = /^\s*<(?:!doctype|html)/i.test(text)
  const [, title] = (isPage && /<title[^>]*>([^<]+)/i.exec(text)) || []
  const words = (title ?? text).trim()
  return words === 'null' ? '' : words
}

/**
 * A long answer begins with its success before anybody knows how it ends: then the error stands in its body, perhaps
 * beside half a text.
 */
export function failureInside(answer: unknown): { status: number | null; body: unknown } | null {
  if (!isRecord(answer)) return null
  const [choice] = Array.isArray(answer['choices']) ? answer['choices'].filter(isRecord) : []
  const [image] = Array.isArray(answer['data']) ? answer['data'] : [answer['data']]
  const hasBrokenOff = choice?.['finish_reason'] === 'error'
  const hasResult = Boolean(image || answer['answers'] || (choice && hasContent(choice, !hasBrokenOff)))
  const error = answer['error'] ?? choice?.['error'] ?? (hasBrokenOff && {})
  if (!error || hasResult) return null
  const code = isRecord(error) ? error['code'] : null
  const status = isFiniteNumber(code) ? code : hasBrokenOff ? PROVIDER_FAILED : null
  return { status, body: { ...answer, error } }
}

const PROVIDER_FAILED = 502

function hasContent({ message }: Record<string, unknown>, textCounts: boolean): boolean {
  const { content, images } = isRecord(message) ? message : {}
  return Boolean((textCounts && content) || (Array.isArray(images) && images.length > 0))
}
