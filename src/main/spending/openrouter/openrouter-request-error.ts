import { type OpenRouterUsage, parseOpenRouterUsage } from '#shared/account/openrouter-errors.ts'
import { isRecord, parseJsonOrNull, textOrEmpty, trimmedText } from '#shared/records.ts'

/** An answer of OpenRouter that tells of a failure. */
export class OpenRouterRequestError extends Error {
  override readonly name = 'OpenRouterRequestError'
  readonly status: number
  readonly metadata: { limit_source?: string }
  /**
   * What the status says of this request. A provider that refuses the service itself, for its country or its account
   * there, says nothing of the user's key: the model is out of reach.
   */
  readonly verdict: number
  /** A call that failed half-way may have cost something all the same. */
  readonly usage: OpenRouterUsage

  constructor(status: number, body: unknown, detail?: string) {
    super(detail ?? formatOpenRouterErrorMessage(body, status))
    this.status = status
    this.verdict = (status === 401 || status === 403) && isFromProvider(body) ? 404 : status
    this.metadata = readLimitSource(body)
    this.usage = parseOpenRouterUsage(body)
  }
}

/** Asynchronous and given the key so that later the account behind the failure can be looked at here. */
export async function openRouterRequestError(
  _apiKey: string,
  status: number,
  body: unknown,
  detail?: string,
): Promise<OpenRouterRequestError> {
  return new OpenRouterRequestError(status, body, detail)
}

/** Also for an answer that was no JSON: then its own words stand behind the status. */
export async function openRouterAnswerError(
  apiKey: string,
  { status, body, rawText }: { status: number; body: unknown; rawText: string | null },
): Promise<OpenRouterRequestError> {
  const detail = rawText ? `${formatOpenRouterErrorMessage(null, status)}: ${rawText}` : undefined
  return openRouterRequestError(apiKey, status, body, detail)
}

/** One sentence out of an error answer; the provider's own words are preferred to the service's summary. */
export function formatOpenRouterErrorMessage(body: unknown, status?: number): string {
  const fallback =
    status === undefined ? 'OpenRouter request failed' : `OpenRouter request failed with status ${status}`
  if (!isRecord(body)) return fallback
  const { error } = body
  const plain = trimmedText(error)
  if (plain) return plain
  if (!isRecord(error)) return fallback
  const metadata = metadataOf(body)
  const message = trimmedText(error['message'])
  const summary = message && (refusedValuesText(message) ?? message)
  const provider = trimmedText(metadata['provider_name'])
  const words = extractRawProviderMessage(metadata['raw']) ?? summary ?? fallback
  return provider ? `[${provider}] ${words}` : words
}

/** Values that the service refuses are listed as JSON inside the message. */
function refusedValuesText(message: string): string | null {
  const issues = parseJsonOrNull(message)
  const sentences = (Array.isArray(issues) ? issues : []).filter(isRecord).map((issue) => {
    const place = Array.isArray(issue['path']) ? issue['path'].join('.') : ''
    return [place, textOrEmpty(issue['message'])].filter(Boolean).join(': ')
  })
  return sentences.filter(Boolean).join('; ') || null
}

/** Providers wrap their message in many ways, as text, JSON text or nested objects. */
export function extractRawProviderMessage(raw: unknown): string | null {
  if (typeof raw === 'string') {
    const text = raw.trim()
    if (!text) return null
    try {
      return messageInside(JSON.parse(text))
    } catch {
      return text
    }
  }
  return messageInside(raw)
}

const MESSAGE_KEYS = ['message', 'detail', 'details', 'msg', 'error']

function messageInside(value: unknown): string | null {
  if (typeof value === 'string') return extractRawProviderMessage(value)
  if (typeof value !== 'object' || value === null) return null
  for (const key of MESSAGE_KEYS) {
    const inner: unknown = Reflect.get(value, key)
    const text = trimmedText(inner) ?? (typeof inner === 'object' ? messageInside(inner) : null)
    if (text) return text
  }
  return null
}

function isFromProvider(body: unknown): boolean {
  const { provider_name, raw } = metadataOf(body)
  return Boolean(provider_name || raw)
}

function readLimitSource(body: unknown): { limit_source?: string } {
  const source = metadataOf(body)['limit_source']
  return typeof source === 'string' ? { limit_source: source } : {}
}

function metadataOf(body: unknown): Record<string, unknown> {
  const error = isRecord(body) && isRecord(body['error']) ? body['error'] : {}
  return isRecord(error['metadata']) ? error['metadata'] : {}
}
