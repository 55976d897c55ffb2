// What is happening to the account right now. Apart from the work itself, so that asking for it loads nothing else.

let attempt: AbortController | null = null

export function isConnecting(): boolean {
  return attempt !== null
}

export function cancelConnect(): void {
  attempt?.abort()
}

/** One sign-in at a time: answers null while another one is under way. */
export async function onlyAttempt<T>(signIn: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
  if (attempt) return null
  attempt = new AbortController()
  try {
    return await signIn(attempt.signal)
  } finally {
    attempt = null
  }
}

let disconnecting = false

/** Until a disconnect is complete, nothing new begins. */
export function isDisconnecting(): boolean {
  return disconnecting
}

export async function whileDisconnecting<T>(work: () => Promise<T>): Promise<T> {
  disconnecting = true
  try {
    return await work()
  } finally {
    disconnecting = false
  }
}
