import type { PictureRequest } from './pictures.ts'
import type { Answer } from './stand-in.ts'

// The forms in which the real service answers when something is wrong, and when it takes long.

export const INSUFFICIENT_CREDITS =
  'Insufficient credits. Add more using https://openrouter.ai/settings/credits'
export const KEY_LIMIT_EXCEEDED =
  'Key limit exceeded (total limit). Manage it using https://openrouter.ai/settings/keys'

export function refusal(code: number, message: string): Answer {
  return { status: code, body: { error: { code, message } } }
}

/** A failure that only showed when the answer had begun. */
export function lateRefusal(code: number, message: string): Answer {
  return { ...refusal(code, message), status: 200 }
}

/** A provider's own refusal lies inside the service's, as text. */
export function providerRefusal(code: number, message: string, details: object = {}): Answer {
  const raw = JSON.stringify({ error: { message, ...details } })
  const error = { code, message: 'Provider returned error', metadata: { raw, provider_name: 'OpenAI' } }
  return { status: code, body: { error } }
}

export function countryRefusal(): Answer {
  return providerRefusal(403, 'Country, region, or territory not supported', {
    code: 'unsupported_country_region_territory',
    param: null,
    type: 'request_forbidden',
  })
}

/** What stands in for the answer when the service's own gateway gives up. */
export function gatewayPage(status: number, title: string): Answer {
  const body = `<!DOCTYPE html>\n<html>\n<head><title>${title}</title></head>\n<body>\n<center><h1>${title}</h1></center>\n<hr><center>cloudflare</center>\n</body>\n</html>\n`
  return { status, headers: { 'content-type': 'text/html' }, body }
}

/** White space goes ahead of a long answer, so that nobody on the way takes the connection for dead. */
export function keptAwake(answer: Answer): Answer {
  if (answer.status !== undefined) return answer
  return {
    ...answer,
    headers: { 'content-type': 'application/json', ...answer.headers },
    body: `\n         \n         \n${JSON.stringify(answer.body)}`,
  }
}

const ACCEPTED_VALUES: Partial<Record<keyof PictureRequest, readonly string[]>> = {
  aspect_ratio:
    'auto 1:1 1:2 1:4 1:8 2:1 2:3 3:2 3:4 4:1 4:3 4:5 5:4 8:1 9:16 9:19.5 9:20 9:21 16:9 19.5:9 20:9 21:9'.split(
      ' ',
    ),
  resolution: ['512', '1K', '2K', '4K'],
  quality: ['auto', 'low', 'medium', 'high'],
  output_format: ['png', 'jpeg', 'webp', 'svg'],
  background: ['auto', 'transparent', 'opaque'],
}

interface InvalidValue {
  path: string[]
  message: string
}

export function invalidValues(request: PictureRequest): InvalidValue[] {
  return Object.entries(ACCEPTED_VALUES).flatMap(([name, accepted]) => {
    const value: unknown = Reflect.get(request, name)
    if (value === undefined || accepted.some((known) => known === value)) return []
    const options = accepted.map((known) => `"${known}"`).join('|')
    return [{ path: [name], message: `Invalid option: expected one of ${options}` }]
  })
}

/** The service's own form for values that it doesn't know: JSON inside the message. */
export function refusedValues(invalid: InvalidValue[]): Answer {
  const issues = invalid.map((value) => ({ code: 'invalid_value', ...value }))
  const error = { name: 'ZodError', message: JSON.stringify(issues, null, 2) }
  return { status: 400, body: { success: false, error } }
}
