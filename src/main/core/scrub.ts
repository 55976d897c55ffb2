/*
 * Replaces secrets, e-mail addresses and the home folder in text, either in one string or
 * throughout a nested value. `scrubDeep` copies arrays and plain records and passes each string
 * and key through `scrubString`. It hands back other objects as they are, so errors have to go
 * through `withPlainErrors` first, which turns them into records it can walk. Both walks remember
 * their copies by source object, so shared and circular references end in the same copy.
 */
import { isRecord } from '#shared/records.ts'

/**
 * The value passed in has depth 0, so an object or array at depth 13 becomes undefined. Strings,
 * numbers and null are handled before the depth check and still come through there.
 */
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
  // An empty folder would put a tilde between all characters, and a lone "/" would turn each slash
  // into one, so folders this short are skipped.
  return homeFolder.length > 1 ? scrubbed.replaceAll(homeFolder, '~') : scrubbed
}

/** A copy without secrets, e-mail addresses and the user's home folder. */
export function scrubDeep(value: unknown, homeFolder: string): unknown {
  const copies = new WeakMap<object, unknown>()

  function scrub(current: unknown, depth: number): unknown {
    if (typeof current === 'string') return scrubString(current, homeFolder)
    if (typeof current !== 'object' || current === null) return current
    if (depth > MAX_DEPTH) return undefined
    if (copies.has(current)) return copies.get(current)
    if (Array.isArray(current)) {
      const list: unknown[] = []
      // Registered before its items are visited: an array that contains itself then finds this
      // copy instead of recursing without end.
      copies.set(current, list)
      for (const item of current) list.push(scrub(item, depth + 1))
      return list
    }
    if (!isPlainRecord(current)) return current
    const record: Record<string, unknown> = {}
    copies.set(current, record)
    for (const [key, entry] of Object.entries(current)) {
      // Keys are scrubbed too, since a path or an address can serve as one. If two keys become the
      // same text, the later entry wins.
      record[scrubString(key, homeFolder)] = scrub(entry, depth + 1)
    }
    return record
  }

  return scrub(value, 0)
}

/** Errors as plain data, so that scrubbing reaches what their messages and stacks say. */
export function withPlainErrors(value: unknown): unknown {
  const copies = new WeakMap<object, unknown>()

  function convert(current: unknown): unknown {
    if (typeof current !== 'object' || current === null) return current
    if (copies.has(current)) return copies.get(current)
    if (Array.isArray(current)) {
      const list: unknown[] = []
      copies.set(current, list)
      for (const item of current) list.push(convert(item))
      return list
    }
    if (!(current instanceof Error) && !isPlainRecord(current)) return current
    const record: Record<string, unknown> = {}
    copies.set(current, record)
    if (current instanceof Error) {
      const { name, message, stack, cause } = current
      // `Object.entries` below wouldn't find these: message and stack aren't enumerable, and the
      // name is usually inherited. Extra fields such as a `code` come from that loop.
      Object.assign(record, { name, message, stack }, cause === undefined ? {} : { cause: convert(cause) })
    }
    for (const [key, entry] of Object.entries(current)) record[key] = convert(entry)
    return record
  }

  return convert(value)
}

function isPlainRecord(value: object): value is Record<string, unknown> {
  const prototype: unknown = Object.getPrototypeOf(value)
  return isRecord(value) && (prototype === Object.prototype || prototype === null)
}
