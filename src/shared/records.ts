/** A plain object as it arrives from outside: JSON, a column, a request. Lists don't count. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
