const MAX_DEPTH = 12

/** What must never leave this computer, in the order in which it is replaced. */
const SECRET_PATTERNS: readonly [RegExp, string][] = [
  [/\bsk-[A-Za-z0-9_-]{8,}/g, '[redacted]'],
  [/\bBearer\s+[A-Za-z0-9._~+/-]{8,}={0,2}/gi, 'Bearer [redacted]'],
  [/([?&](?:api[_-]?key|access[_-]?token|token|key|secret)=)[^&\s"']+/gi, '$1[redacted]'],
  // Google's access tokens, then its refresh tokens.
  [/\bya29\.[A-Za-z0-9._-]+/g, '[redacted]'],
  [/\b1\/\/[A-Za-z0-9._-]{20,}/g, '[redacted]'],
  [
    /((?:^|[?&\s"'{,])(?:code|refresh_token|access_token|client_secret|code_verifier|id_token|upload_id)"?\s*[=:]\s*"?)[^&\s"',}]+/gi,
    '$1[redacted]',
  ],
  // The look behind starts each search at a word's beginning: long texts without any @ stay cheap.
  [/(?<![\w.+-])[\w.+-]+@[\w-]+\.[\w.]{2,}/g, '[redacted-email]'],
]

export function scrubString(text: string, homeFolder: string): string {
  const scrubbed = SECRET_PATTERNS.reduce(
    (current, [pattern, replacement]) => current.replace(pattern, replacement),
    text,
  )
  return homeFolder.length > 1 ? scrubbed.replaceAll(homeFolder, '~') : scrubbed
}

/** A copy without secrets, e-mail addresses and the user's home folder. */
export function scrubDeep(value: unknown, homeFolder: string): unknown {
  return copyDeep(value, {
    text: (text) => scrubString(text, homeFolder),
    entries: (object) => (isPlainRecord(object) ? Object.entries(object) : null),
  })
}

/** Errors as plain data, so that scrubbing reaches what their messages and stacks say. */
export function withPlainErrors(value: unknown): unknown {
  return copyDeep(value, {
    text: (text) => text,
    entries: (object) => {
      if (!(object instanceof Error)) return isPlainRecord(object) ? Object.entries(object) : null
      const { name, message, stack, cause } = object
      const own = { name, message, stack, ...(cause !== undefined && { cause }) }
      return [...Object.entries(own), ...Object.entries(object)]
    },
  })
}

interface Copying {
  text: (text: string) => string
  /** What the copy is made of; null for an object that is handed on as it is. */
  entries: (object: object) => [string, unknown][] | null
}

/** Repeated and circular references stay what they are. Objects that lie too deep are dropped. */
function copyDeep(value: unknown, { text, entries }: Copying): unknown {
  const copies = new WeakMap<object, unknown>()

  function copy(current: unknown, depth: number): unknown {
    if (typeof current === 'string') return text(current)
    if (typeof current !== 'object' || current === null) return current
    if (depth > MAX_DEPTH) return undefined
    if (copies.has(current)) return copies.get(current)
    if (Array.isArray(current)) {
      const list: unknown[] = []
      copies.set(current, list)
      for (const item of current) list.push(copy(item, depth + 1))
      return list
    }
    const parts = entries(current)
    if (!parts) return current
    const record: Record<string, unknown> = {}
    copies.set(current, record)
    for (const [key, part] of parts) record[text(key)] = copy(part, depth + 1)
    return record
  }

  return copy(value, 0)
}

function isPlainRecord(value: object): boolean {
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}
