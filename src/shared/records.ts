/** A plain object as it arrives from outside: JSON, a column, a request. Lists don't count. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** JSON from a column or a service; null when it is no JSON. */
export function parseJsonOrNull(text: unknown): unknown {
  if (typeof text !== 'string' || text === '') return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function parseListOrNull(text: unknown): unknown[] | null {
  const value = parseJsonOrNull(text)
  return Array.isArray(value) ? value : null
}

export function parseRecordOrNull(text: unknown): Record<string, unknown> | null {
  const value = parseJsonOrNull(text)
  return isRecord(value) ? value : null
}

/** The text without white space around it; null when nothing is left or it is no text. */
export function trimmedText(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null
}

/** Cut to a length, but never through an emoji: half of one shows as a broken character. */
export function textStart(text: string, max: number): string {
  return text.length > max ? text.slice(0, max).replace(/[\uD800-\uDBFF]$/, '') : text
}

export function textOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

export function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' ? value : null
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function roundedOrNull(value: unknown): number | null {
  return isFiniteNumber(value) ? Math.round(value) : null
}

/** What is no number takes the fallback; the result always lies within the bounds. */
export function numberWithin(value: unknown, fallback: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, isFiniteNumber(value) ? value : fallback))
}

export function oneOf<T extends string>(value: unknown, list: readonly T[], fallback: T): T {
  return list.find((known) => known === value) ?? fallback
}
