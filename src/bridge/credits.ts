/** The active account's balance. `maxUsd` is where the balance ring is full. */
export type CreditsResult =
  /** With `isLocked` there is an active key, but the system's keyring doesn't give it out. */
  | { ok: true; kind: 'disconnected'; isLocked?: true }
  /** The service tells the balance only to management keys. */
  | { ok: true; kind: 'unknown' }
  /** With `keyLimit` it is what the key may still spend, whatever the account holds. */
  | { ok: true; kind: 'balance'; usd: number; maxUsd: number; keyLimit?: true }
