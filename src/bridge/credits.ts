/** The active account's balance. `maxUsd` is where the balance ring is full. */
export type CreditsResult =
  | { ok: true; kind: 'disconnected' }
  /** The service tells the balance only to management keys. */
  | { ok: true; kind: 'unknown' }
  /** With `keyLimit` it is what the key may still spend, whatever the account holds. */
  | { ok: true; kind: 'balance'; usd: number; maxUsd: number; keyLimit?: true }
