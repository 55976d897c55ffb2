const seen = new Map<string, string>()

/**
 * What the assistant has last read or written of something that its user can change too. The studio hears of it with
 * the next change, and replaces nothing that has become different since.
 */
export function keepSeen(subject: string, state: unknown): void {
  if (typeof state === 'string') seen.set(subject, state)
}

/** "" for what it has never seen. */
export function lastSeen(subject: string): string {
  return seen.get(subject) ?? ''
}
