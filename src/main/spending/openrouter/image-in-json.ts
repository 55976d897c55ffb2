import { parseJsonOrNull } from '#shared/records.ts'

const KEY = '"b64_json"'
/** A smaller image is no burden as text. */
const LARGE = 100_000

/**
 * Reads an answer as JSON; null when it is none. A large image in it (`b64_json`) becomes a Buffer: as text, its
 * megabytes would be copied several times, and the interface would wait meanwhile.
 */
export function parseAnswerWithImage(answer: Buffer): unknown {
  const found = findLargeImage(answer)
  if (!found) return parseJsonOrNull(answer.toString('utf8'))
  const image = Buffer.from(answer.toString('latin1', found.start, found.end), 'base64')
  const rest = answer.toString('utf8', 0, found.start) + answer.toString('utf8', found.end)
  try {
    return JSON.parse(rest, (key, value) => (key === 'b64_json' && value === '' ? image : value))
  } catch {
    return null
  }
}

function findLargeImage(answer: Buffer): { start: number; end: number } | null {
  const key = answer.indexOf(KEY)
  const start = answer.indexOf('"', key + KEY.length) + 1
  const end = answer.indexOf('"', start)
  if (key < 0 || start === 0 || end - start < LARGE) return null
  const between = answer.toString('latin1', key + KEY.length, start)
  const escape = answer.indexOf('\\', start)
  return /^\s*:\s*"$/.test(between) && (escape < 0 || escape > end) ? { start, end } : null
}
